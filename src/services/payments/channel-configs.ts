import { text } from '../../models/read-json';
import { platform } from '../../platform';
import { isPrivateLine } from '../../platform/http';
import { debugLog } from '../../utils/debug-logger';
import { type JsonObject, objectOf } from '../../utils/json';

/** What each aggregator's entry must hold before anything is sent to it, and what it may hold besides. */
const fields = {
  jialian: { needed: ['mch_id', 'app_id', 'org_code', 'private_key_pem', 'jialian_public_key_pem'], optional: { terminal_no: '', sub_appid: '' } },
  suixingfu: { needed: ['mno', 'org_id', 'merchant_private_key'], optional: {} },
  aifu: { needed: ['mch_no', 'app_id', 'api_key'], optional: {} },
  haoda: { needed: ['mcht_no', 'store_no', 'app_id', 'app_secret'], optional: { sign_type: 'MD5', wx_app_id: '' } },
  leshua: { needed: ['merchant_no', 'trade_key'], optional: { sub_appid: '' } },
  shouqianba: { needed: ['terminal_sn', 'terminal_key'], optional: {} },
  bichengfu: { needed: ['app_id', 'user_id', 'private_key'], optional: {} },
  zhangyin: { needed: ['app_code', 'secret_id', 'mcht_no', 'store_no'], optional: { biz_no: 'CM', sub_appid: '' } },
} as const satisfies Record<string, { needed: readonly string[]; optional: Readonly<Record<string, string>> }>;

export type ChannelKey = keyof typeof fields;

/** One aggregator's numbers, keys and address. What the merchant has not got is empty. */
export type ChannelConfig<Key extends ChannelKey> = Readonly<Record<(typeof fields)[Key]['needed'][number] | keyof (typeof fields)[Key]['optional'] | 'api_url', string>>;

/** All of them, in the order in which the settings list them. */
export const channelKeys = Object.keys(fields) as ChannelKey[];

export const channelNames: Readonly<Record<ChannelKey, string>> = {
  jialian: '嘉联',
  suixingfu: '随行付',
  aifu: '爱付',
  haoda: '好哒',
  leshua: '乐刷',
  shouqianba: '收钱吧',
  bichengfu: '必诚付',
  zhangyin: '掌银',
};

export const isEnabled = (document: JsonObject, key: ChannelKey): boolean => objectOf(document[key])?.enabled === true;

function isPrivate(address: string): boolean {
  try {
    return isPrivateLine(new URL(address));
  } catch {
    return false;
  }
}

/** The merchant's entry names it, or else the till's own setting. Customers' codes go there: where others could read them on the way, there is none. */
function addressOf(key: ChannelKey, entry: JsonObject): string {
  const named = [text(entry.api_url), platform.preferences.getString(`payment_api_url_${key}`)].flatMap((address) => address || []);
  const address = named.find(isPrivate);
  if (named.length && !address) debugLog(`⚠️ [支付] ${channelNames[key]}: 通道地址必须以 https:// 开头`);
  return address ?? '';
}

/** Null unless the channel is complete, and switched on where that is needed: what it once took is its own to give back. */
export function readChannelConfig<Key extends ChannelKey>(document: JsonObject, key: Key, { mustBeOn = true } = {}): ChannelConfig<Key> | null {
  const entry = objectOf(document[key]);
  if (!entry || (mustBeOn && !isEnabled(document, key))) return null;
  const { needed, optional } = fields[key];
  const config: Record<string, string> = { api_url: addressOf(key, entry) };
  for (const name of needed) config[name] = text(entry[name]) ?? '';
  if (Object.values(config).includes('')) return null;
  for (const [name, usual] of Object.entries(optional)) config[name] = text(entry[name]) ?? usual;
  return config as ChannelConfig<Key>;
}

/** Whether Jialian can have given this number to a till. */
export const isTerminalNo = (value: unknown): boolean => /^[A-Za-z0-9]{4,20}$/.test(text(value) ?? '');
