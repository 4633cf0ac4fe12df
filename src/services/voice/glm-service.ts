import { platform } from '../../platform';
import { isPrivateLine, type MultipartPart } from '../../platform/http';
import { toBase64 } from '../../utils/base64';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { exchange } from '../../utils/http';
import { type JsonObject, objectOf, objectsOf, parseJson } from '../../utils/json';
import { shrinkPicture } from '../pictures/picture-file';
import { fetchOutsideKeys } from '../sync/outside-keys';
import { photographPrompt, spokenGoodsPrompt } from './product-prompts';

/** The preference that names the address of the installation's language model. Without it there is none. */
export const modelAddress = 'glm_api_base';
/** Where its key lies among the till's secrets. */
const keyPlace = 'glm_api_key';

/** What the model takes the goods of a photograph for. */
export interface ProposedGoods {
  name: string;
  category: string;
  unit: string;
  isWeighed: boolean;
  description: string;
}

export type GlmProductResult = ({ success: true } & ProposedGoods) | { success: false; errorMessage: string };

interface Message {
  role: 'system' | 'user';
  content: unknown;
}

/** The model, or its lack, has said in words what is wrong. */
class ModelRefusal extends Error {}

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
  chatCompletion(prompt: string, text: string): Promise<string | null> {
    return this.chat('glm-4-flash', underRules(prompt, text));
  }

  /** The goods that are named in a sentence, as the model writes them down: "name", "price", "unit", "category" and "quantity". */
  async parseVoiceProducts(text: string): Promise<JsonObject[]> {
    const answer = parseJson(withoutFence((await this.chat('glm-4-flash', underRules(spokenGoodsPrompt, text), 1000)) ?? ''));
    return objectsOf(Array.isArray(answer) ? answer : [answer]);
  }

  /** What a photograph shows. What fails is an answer too. */
  async analyzeProduct(photograph: Blob): Promise<GlmProductResult> {
    try {
      const picture = toBase64(new Uint8Array(await (await shrinkPicture(photograph)).arrayBuffer()));
      const content = [
        { type: 'image_url', image_url: { url: `data:image/jpeg;base64,${picture}` } },
        { type: 'text', text: photographPrompt },
      ];
      const answer = await this.chat('glm-4v-flash', [{ role: 'user', content }]);
      return answer === null ? { success: false, errorMessage: '返回内容为空' } : readProposal(answer);
    } catch (error) {
      return { success: false, errorMessage: error instanceof ModelRefusal ? error.message : `网络错误: ${errorText(error)}` };
    }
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

  /** Answers whether there is another one than that which is no longer taken. */
  private async renewKey(): Promise<boolean> {
    const former = this.key;
    this.key = '';
    await this.init();
    return Boolean(this.key) && this.key !== former;
  }

  private async chat(model: string, messages: readonly Message[], max_tokens = 500): Promise<string | null> {
    const answer = await this.ask('chat/completions', { body: { model, messages, max_tokens }, patience: 30_000, failure: '请求失败' });
    const content = objectOf(objectsOf(answer.choices)[0]?.message)?.content;
    return content == null ? null : String(content);
  }

  private async ask(work: string, { patience, failure, ...content }: { body?: unknown; multipart?: MultipartPart[]; patience: number; failure: string }): Promise<Record<string, unknown>> {
    if (!this.isConfigured) throw new ModelRefusal('请先配置GLM API Key');
    const url = `${platform.preferences.getString(modelAddress)}/api/paas/v4/${work}`;
    if (!isPrivateLine(new URL(url))) throw new ModelRefusal('语言模型地址必须以 https:// 开头');
    const send = () => exchange('POST', url, { ...content, headers: { authorization: `Bearer ${this.key}` }, timeouts: { connect: patience, send: patience, receive: patience } });
    const first = await send();
    const { status, text } = first.status === 401 && (await this.renewKey()) ? await send() : first;
    const answer = objectOf(parseJson(text)) ?? {};
    if (status !== 200) throw new ModelRefusal(`API错误: ${String(objectOf(answer.error)?.message ?? failure)}`);
    return answer;
  }
}

const underRules = (rules: string, text: string): Message[] => [
  { role: 'system', content: rules },
  { role: 'user', content: text },
];

/** Models like to wrap what they write for programs. */
export const withoutFence = (answer: string): string => answer.trim().replace(/^```(json)?|```$/g, '').trim();

function readProposal(answer: string): GlmProductResult {
  const goods = objectOf(parseJson(withoutFence(answer)));
  if (!goods) return { success: false, errorMessage: `解析失败: ${answer}` };
  const { name, category, unit, isWeighed, description } = goods;
  return { success: true, name: String(name ?? ''), category: String(category ?? '其他'), unit: String(unit ?? 'kg'), isWeighed: isWeighed === true, description: String(description ?? '') };
}

/** Null where the server gives none. */
async function fetchKey(): Promise<string | null> {
  const key = (await fetchOutsideKeys('glm'))?.api_key;
  return typeof key === 'string' ? key : null;
}
