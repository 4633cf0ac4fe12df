import { makeAutoObservable, runInAction } from 'mobx';
import { S } from '../../l10n/localization-service';
import { dateTime, filledText, integer, text } from '../../models/read-json';
import { platform } from '../../platform';
import { isPrivateLine } from '../../platform/http';
import { fromBase64, toBase64 } from '../../utils/base64';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { exchange, type JsonRequest } from '../../utils/http';
import { type JsonObject, objectOf, objectsOf, parseJson } from '../../utils/json';
import { localTimeText } from '../../utils/local-time';
import { pause } from '../../utils/pause';
import { fetchOutsideKeys } from '../sync/outside-keys';

/** The preference that names the address of the installation's face service. Without it there is none. */
export const faceServiceAddress = 'face_api_base';

/** Where its keys and its token lie among the till's secrets. */
const places = { apiKey: 'baidu_face_api_key', secretKey: 'baidu_face_secret_key', token: 'baidu_face_access_token' };
const tokenEnd = 'baidu_face_token_expire';

/** In milliseconds. */
const renewedBefore = 300_000;
const betweenFaces = 100;
/** In seconds. */
const usualTokenLife = 2_592_000;

/** The service no longer takes the token, though it should have lasted. */
const tokenFaults: ReadonlySet<unknown> = new Set([110, 111]);

interface KeyPair {
  apiKey: string;
  secretKey: string;
}

/** The outside service that puts a face into figures. The merchant back-end hands out its keys. */
export class BaiduFaceService {
  private keys: KeyPair | null = null;
  private nextFaceAt = 0;

  constructor() {
    makeAutoObservable(this, {}, { deep: false });
  }

  get isConfigured(): boolean {
    return this.keys !== null && Boolean(platform.preferences.getString(faceServiceAddress));
  }

  /** Has the keys at hand that were kept. */
  async recall(): Promise<void> {
    const [apiKey, secretKey] = await Promise.all([platform.secrets.get(places.apiKey), platform.secrets.get(places.secretKey)]);
    if (apiKey && secretKey) runInAction(() => (this.keys = { apiKey, secretKey }));
  }

  /** Gets ready before it is needed. Never fails. */
  async initialize(): Promise<void> {
    await this.prepare().catch((error: unknown) => debugLog(`⚠️ 人脸识别服务未就绪: ${errorText(error)}`));
  }

  /** Takes the keys that the server has now; where it gives none, the old ones stay. Throws where the service takes neither. */
  async forceRefresh(): Promise<void> {
    await this.recall();
    await this.fetchKeys();
    if (this.isConfigured) await this.fetchToken();
  }

  /** Throws, with words for the cashier, where no face is seen or the service can't be asked. */
  async extractFaceFeature(jpeg: Uint8Array): Promise<number[]> {
    const access_token = await this.prepare();
    const wait = this.nextFaceAt - performance.now();
    this.nextFaceAt = Math.max(this.nextFaceAt, performance.now()) + betweenFaces;
    if (wait > 0) await pause(wait);
    const body = { image: toBase64(jpeg), image_type: 'BASE64', max_face_num: 1, version: 'Windows_8001' };
    const extract = (token: string): Promise<JsonObject> => ask('/rest/2.0/face/v1/feature', { query: { access_token: token }, body });
    const first = await extract(access_token);
    const answer = tokenFaults.has(first.error_code) ? await extract(await this.fetchToken()) : first;
    if (answer.error_code !== 0) throw new Error(filledText(answer.error_msg) ?? S('faces.not_answered'));
    const feature = readFloats(text(objectsOf(objectOf(answer.result)?.face_list)[0]?.feature) ?? '');
    if (!feature.length) throw new Error(S('faces.none_seen'));
    return feature;
  }

  /** Answers the token by which it can be asked. */
  private async prepare(): Promise<string> {
    if (!this.keys) await this.recall();
    if (!this.keys) await this.fetchKeys();
    if (!this.isConfigured) throw new Error(S('faces.not_ready'));
    const kept = await platform.secrets.get(places.token);
    const end = dateTime(platform.preferences.getString(tokenEnd))?.getTime() ?? 0;
    return kept && end - Date.now() > renewedBefore ? kept : this.fetchToken();
  }

  private async fetchKeys(): Promise<void> {
    const data = await fetchOutsideKeys('baidu_face');
    const [apiKey, secretKey] = [filledText(data?.api_key), filledText(data?.secret_key)];
    if (!apiKey || !secretKey) return debugLog('⚠️ 云端未配置人脸识别服务');
    runInAction(() => (this.keys = { apiKey, secretKey }));
    await platform.secrets.set(places.apiKey, apiKey);
    await platform.secrets.set(places.secretKey, secretKey);
  }

  private async fetchToken(): Promise<string> {
    const { apiKey, secretKey } = this.keys!;
    const query = { grant_type: 'client_credentials', client_id: apiKey, client_secret: secretKey };
    const answer = await ask('/oauth/2.0/token', { query, headers: { 'content-type': 'application/x-www-form-urlencoded' } });
    const token = filledText(answer.access_token);
    if (!token) throw new Error(S('faces.keys_refused'));
    await platform.secrets.set(places.token, token);
    await platform.preferences.setString(tokenEnd, localTimeText(new Date(Date.now() + (integer(answer.expires_in) ?? usualTokenLife) * 1000)));
    return token;
  }
}

async function ask(path: string, request: JsonRequest): Promise<JsonObject> {
  const url = new URL(path, platform.preferences.getString(faceServiceAddress)!);
  if (!isPrivateLine(url)) throw new Error(`face service without encryption: ${url.origin}`);
  const { status, text } = await exchange('POST', url.href, request);
  const answer = status >= 200 && status < 300 ? objectOf(parseJson(text)) : null;
  if (!answer) throw new Error(S('faces.not_answered'));
  return answer;
}

/** Four bytes each, the lowest first. What is no number counts nothing. */
function readFloats(base64: string): number[] {
  const view = new DataView(fromBase64(base64).buffer);
  const floats = Array.from({ length: view.byteLength >> 2 }, (_, place) => view.getFloat32(4 * place, true));
  return floats.map((value) => (Number.isFinite(value) ? value : 0));
}
