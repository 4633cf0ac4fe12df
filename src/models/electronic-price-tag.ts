import { objectOf } from '../utils/json';
import { newRecordId } from './label-scale';
import { type JsonRecord, text } from './read-json';

/** The server of a vendor whose electronic labels hang on the shop's shelves. */
export interface ElectronicPriceTagConfig {
  id: string;
  name: string;
  /** A key of `priceTagFields`. */
  brand: string;
  /** What the brand's fields hold, by their keys. */
  extra: Record<string, string>;
}

/** What a connection to the servers of a brand needs to know. */
export interface EslFieldDef {
  key: string;
  /** Its text's key, or the name itself where it is the same in every language. */
  label: string;
  defaultValue?: string;
  required?: boolean;
  /** Typed masked, and shown nowhere. */
  obscure?: boolean;
  /** Chosen as a file with this ending. */
  fileExtension?: string;
}

export const hanshow = '汉朔(Prismart)';

const host: EslFieldDef = { key: 'host', label: 'label_scales.field_host', required: true };
const store: EslFieldDef = { key: 'storeCode', label: 'label_scales.field_store', required: true };

/** In the order in which the brands are offered. */
const fields: Readonly<Record<string, readonly EslFieldDef[]>> = {
  [hanshow]: [
    { key: 'baseUrl', label: 'label_scales.field_address', defaultValue: 'https://esl.example.com/proxy/integration', required: true },
    { key: 'customerStoreCode', label: 'label_scales.field_customer', required: true },
    { key: 'storeCode', label: 'label_scales.field_store_code', required: true },
    { key: 'certPath', label: 'label_scales.field_certificate', required: true, fileExtension: 'p12' },
    { key: 'keyPass', label: 'KEYPASS', required: true, obscure: true },
    { key: 'storePass', label: 'STOREPASS', required: true, obscure: true },
  ],
  雅量: [host, { key: 'appKey', label: 'AppKey', required: true }, { key: 'appSecret', label: 'AppSecret', obscure: true }, store],
  攀藤: [host, { key: 'apiKey', label: 'API Key', obscure: true }, store],
  'SES-imagotag': [host, { key: 'username', label: 'label_scales.field_user', required: true }, { key: 'password', label: 'label_scales.field_password', obscure: true }, { key: 'storeId', label: 'Store ID', required: true }],
  云码: [host, { key: 'token', label: 'label_scales.field_token', obscure: true }, store],
  其他: [host, { key: 'apiKey', label: 'API Key / Token', obscure: true }, { ...store, required: false }],
};

export const priceTagBrands = Object.keys(fields);

export const priceTagFields = (brand: string): readonly EslFieldDef[] => fields[brand] ?? fields.其他!;

export const ElectronicPriceTagConfig = {
  create: (): ElectronicPriceTagConfig => ({ id: newRecordId(), name: '电子价签1', brand: hanshow, extra: {} }),

  fromJson: (json: JsonRecord): ElectronicPriceTagConfig => {
    const usual = ElectronicPriceTagConfig.create();
    const extra = Object.entries(objectOf(json.extra) ?? {}).map(([key, value]) => [key, text(value) ?? '']);
    return { id: text(json.id) ?? usual.id, name: text(json.name) ?? usual.name, brand: text(json.brand) ?? usual.brand, extra: Object.fromEntries(extra) as Record<string, string> };
  },
};
