import { platform } from '../../platform';
import { isPrivateLine, type MultipartPart } from '../../platform/http';
import { debugLog } from '../../utils/debug-logger';
import { exchange } from '../../utils/http';
import { objectOf, objectsOf, parseJson } from '../../utils/json';
import { callServer } from '../sync/server-client';

/** The preference that names the address of the installation's language model. Without it there is none. */
export const modelAddress = 'glm_api_base';
/** Where its key lies among the till's secrets. */
const keyPlace = 'glm_api_key';

/** The language model: an outside service, whose key the merchant back-end hands out. What fails throws, with words for the cashier. */
export class GlmService {
  private key = '';

  /** Has the key at hand, the last known one where the server gives none. Never fails. */
  async init(): Promise<void> {
    if (this.key) return;
    try {
      const fetched = await fetchKey();
      if (fetched !== null) await platform.secrets.set(keyPlace, fetched);
      this.key = fetched ?? (await platform.secrets.get(keyPlace)) ?? '';
    } catch (error) {
      debugLog(`❌ GLM API Key: ${String(error)}`);
    }
  }

  get isConfigured(): boolean {
    return Boolean(this.key && platform.preferences.getString(modelAddress));
  }

  /** What the model answers to a text under the rules of `prompt`; null where it answers nothing. */
  async chatCompletion(prompt: string, text: string): Promise<string | null> {
    const messages = [
      { role: 'system', content: prompt },
      { role: 'user', content: text },
    ];
    const answer = await this.ask('chat/completions', { body: { model: 'glm-4-flash', messages, max_tokens: 500 }, patience: 30_000, failure: '请求失败' });
    const content = objectOf(objectsOf(answer.choices)[0]?.message)?.content;
    return content == null ? null : String(content);
  }

  /** What is said in a recording of the till's own folder; null where nothing is. */
  async transcribeAudio(file: string): Promise<string | null> {
    const multipart = [
      { name: 'model', text: 'glm-asr-2512' },
      { name: 'stream', text: 'false' },
      { name: 'file', file, contentType: 'application/octet-stream' },
    ];
    const { text } = await this.ask('audio/transcriptions', { multipart, patience: 60_000, failure: '语音识别失败' });
    return text == null ? null : String(text);
  }

  private async ask(work: string, { patience, failure, ...content }: { body?: unknown; multipart?: MultipartPart[]; patience: number; failure: string }): Promise<Record<string, unknown>> {
    if (!this.isConfigured) throw new Error('请先配置GLM API Key');
    const url = `${platform.preferences.getString(modelAddress)}/api/paas/v4/${work}`;
    if (!isPrivateLine(new URL(url))) throw new Error('语言模型地址必须以 https:// 开头');
    const { status, text } = await exchange('POST', url, { ...content, headers: { authorization: `Bearer ${this.key}` }, timeouts: { connect: patience, send: patience, receive: patience } });
    const answer = objectOf(parseJson(text)) ?? {};
    if (status !== 200) throw new Error(`API错误: ${String(objectOf(answer.error)?.message ?? failure)}`);
    return answer;
  }
}

/** Null where the server gives none. */
async function fetchKey(): Promise<string | null> {
  const { status, body } = await callServer({ path: '/api/ai_config.php', query: { type: 'glm' }, timeouts: { connect: 5000, send: 5000, receive: 5000 }, keepsLogin: true });
  const key = status === 200 && body.code === 200 ? objectOf(body.data)?.api_key : null;
  return typeof key === 'string' ? key : null;
}
