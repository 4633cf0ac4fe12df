import { database } from '../../database/database-helper';
import { text } from '../../models/read-json';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { type JsonObject, objectOf, parseJson } from '../../utils/json';
import { shared } from '../../utils/registry';
import { SealedText } from '../../utils/sealed-text';
import { AuthService } from '../session/auth-service';
import { StorageService } from '../session/storage-service';
import { ApiService } from '../sync/api-service';
import { type ChannelConfig, type ChannelKey, channelKeys, isEnabled, isTerminalNo, readChannelConfig } from './channel-configs';

const storedUnder = 'payment_config_cache';
const versionStoredUnder = 'payment_config_version';

/** Nobody can pay by code with it. */
const nothingSetUp: JsonObject = { jialian: { enabled: false, message: '未配置' }, suixingfu: { enabled: false, message: '未配置' }, config_version: '0' };

/** Which aggregators the merchant has set up, as the back-end says, with their numbers and keys. */
export class PaymentConfigService {
  /** The document of one merchant. */
  private known: { merchantId: string; document: JsonObject } | null = null;

  /** Never fails: without a configuration, no channel is on. */
  async getPaymentConfig({ forceRefresh = false } = {}): Promise<JsonObject> {
    if (forceRefresh) return this.refreshConfig();
    return (await this.find(shared(AuthService).currentMerchantIdStr)) ?? this.refreshConfig();
  }

  /** From the back-end, or what it said last. */
  async refreshConfig(): Promise<JsonObject> {
    try {
      return await this.askServer();
    } catch (error) {
      debugLog(`❌ 获取支付配置失败: ${errorText(error)}`);
      const former = await this.find(shared(AuthService).currentMerchantIdStr);
      if (former) debugLog('⚠️ 使用缓存的支付配置');
      return former ?? nothingSetUp;
    }
  }

  /** What the back-end says now; fails where it says nothing. */
  async askServer(): Promise<JsonObject> {
    const merchantId = shared(AuthService).currentMerchantIdStr;
    if (!merchantId) throw new Error('商户ID不存在');
    const answer = await shared(ApiService).get('/backend/merchant-backend/api/pos_payment_api.php', { params: { action: 'config' }, headers: { 'X-Merchant-ID': merchantId } });
    const document = answer.success === true ? objectOf(answer.data) : null;
    if (!document) throw new Error(text(answer.message) || '获取配置失败');
    return this.keep(merchantId, withTerminal(document, await this.find(merchantId)));
  }

  /** The next use reads what is stored. */
  clearCache(): void {
    this.known = null;
  }

  async getChannelConfig<Key extends ChannelKey>(key: Key, options?: { mustBeOn: boolean }): Promise<ChannelConfig<Key> | null> {
    return readChannelConfig(await this.getPaymentConfig(), key, options);
  }

  /** All that are switched on, complete or not. */
  async getAvailableChannels(): Promise<ChannelKey[]> {
    const document = await this.getPaymentConfig();
    return channelKeys.filter((key) => isEnabled(document, key));
  }

  async hasAvailablePaymentChannel(): Promise<boolean> {
    return (await this.getAvailableChannels()).length > 0;
  }

  /** Keeps the terminal under which the till was registered, unless another merchant has come meanwhile. */
  async saveJialianTerminalNo(terminalNo: string, merchantNo: string): Promise<boolean> {
    const merchantId = shared(AuthService).currentMerchantIdStr;
    const document = await this.find(merchantId);
    const jialian = objectOf(document?.jialian);
    if (!merchantId || text(jialian?.mch_id) !== merchantNo) return false;
    await this.keep(merchantId, { ...document, jialian: { ...jialian, terminal_no: terminalNo } });
    return true;
  }

  private async find(merchantId: string | null): Promise<JsonObject | null> {
    if (!merchantId) return null;
    if (this.known?.merchantId === merchantId) return this.known.document;
    const document = await readStored();
    if (!document || !isHere(merchantId)) return null;
    this.known = { merchantId, document };
    return document;
  }

  /** An answer that comes after its merchant has gone is not kept: it holds keys. */
  private async keep(merchantId: string, document: JsonObject): Promise<JsonObject> {
    if (!isHere(merchantId)) return document;
    this.known = { merchantId, document };
    try {
      const sealed = await shared(SealedText).seal(JSON.stringify(document));
      if (!isHere(merchantId)) return document;
      await shared(StorageService).saveSetting(storedUnder, sealed);
      const version = text(document.config_version);
      if (version !== null) await shared(StorageService).saveSetting(versionStoredUnder, version);
    } catch (error) {
      debugLog(`⚠️ 保存支付配置缓存失败: ${errorText(error)}`);
    }
    return document;
  }
}

/** Whether a merchant is still the one who is logged in, and whose file is open. */
const isHere = (merchantId: string): boolean => shared(AuthService).currentMerchantIdStr === merchantId && database().currentMerchantIdStr === merchantId;

/** An earlier version of the till stored the document in the clear. */
async function readStored(): Promise<JsonObject | null> {
  try {
    const stored = await shared(StorageService).getSetting(storedUnder);
    if (!stored) return null;
    const document = objectOf(parseJson(stored.startsWith('{') ? stored : await shared(SealedText).open(stored)));
    if (!document) throw new Error('不是JSON对象');
    return document;
  } catch (error) {
    debugLog(`⚠️ 加载支付配置缓存失败: ${errorText(error)}`);
    return null;
  }
}

/** The back-end need not know the terminal that this till has registered: it stays with the merchant's number. */
function withTerminal(document: JsonObject, former: JsonObject | null): JsonObject {
  const jialian = objectOf(document.jialian);
  const before = objectOf(former?.jialian);
  if (!jialian || text(jialian.mch_id) !== text(before?.mch_id) || isTerminalNo(jialian.terminal_no) || !isTerminalNo(before?.terminal_no)) return document;
  return { ...document, jialian: { ...jialian, terminal_no: before?.terminal_no } };
}
