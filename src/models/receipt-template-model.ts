import { exactFlag, exactInteger, exactText, required } from './read-exactly';
import type { JsonRecord } from './read-json';

/** Stored by its place in this list. */
export const fontSizes = ['normal', 'medium', 'large'] as const;
export type FontSize = (typeof fontSizes)[number];

/** What a sale's receipt is made of, in the order of the stored record. */
const receiptElements = [
  'ticketName', 'storeName', 'orderNumber', 'orderTime', 'cashierName', 'salesName', 'serialNumber',
  'productList', 'productSpec', 'productCount',
  'totalAmount', 'payableAmount', 'paidAmount', 'changeAmount', 'paymentMethod', 'discount',
  'orderRemark', 'priceAdjustment', 'prepaymentDetail',
  'memberName', 'memberCard', 'memberPhone', 'memberLevel', 'memberPoints', 'memberPointsEarned', 'memberBalance', 'memberAddress',
  'storeAddress', 'contactPhone', 'customText', 'orderBarcode', 'electronicInvoice', 'customImage',
] as const;
export type ReceiptElement = (typeof receiptElements)[number];

/** Whether and how one element prints. */
export interface ReceiptFieldConfig {
  enabled: boolean;
  fontSize: FontSize;
  /** The shop's own words, in the place of the usual ones. */
  customValue: string | null;
  imagePath: string | null;
}

/** The layout of a sale's receipt. */
export interface ReceiptTemplateModel extends Record<ReceiptElement, ReceiptFieldConfig> {
  id: string;
  name: string;
  /** Can't be deleted. */
  isDefault: boolean;
}

const readElement = (json: JsonRecord): ReceiptFieldConfig => ({
  enabled: exactFlag(json, 'enabled') ?? true,
  fontSize: required(fontSizes[exactInteger(json, 'fontSize') ?? 0] ?? null, 'fontSize'),
  customValue: exactText(json, 'customValue'),
  imagePath: exactText(json, 'imagePath'),
});

/** What a stored template has had from the first version on: without one of them it is damaged. Any other may be missing, as in the layouts of earlier versions. */
const firstElements = new Set<ReceiptElement>([
  'ticketName', 'storeName', 'orderNumber', 'orderTime', 'cashierName', 'salesName', 'serialNumber', 'productList', 'productCount',
  'totalAmount', 'payableAmount', 'paidAmount', 'changeAmount', 'paymentMethod', 'discount', 'orderRemark', 'priceAdjustment', 'prepaymentDetail',
  'memberName', 'memberCard', 'memberPhone', 'memberLevel', 'memberPoints', 'memberBalance', 'memberAddress',
  'storeAddress', 'contactPhone', 'customText', 'orderBarcode', 'electronicInvoice', 'customImage',
]);

function elementOf(json: JsonRecord, name: ReceiptElement): ReceiptFieldConfig {
  const element = json[name] ?? (firstElements.has(name) ? null : {});
  if (typeof element !== 'object' || element === null || Array.isArray(element)) throw new TypeError(`${name}: ${JSON.stringify(element)}`);
  return readElement(element as JsonRecord);
}

/** An entry for every element. */
export const forEachElement = <Value>(make: (name: ReceiptElement) => Value): Record<ReceiptElement, Value> =>
  Object.fromEntries(receiptElements.map((name) => [name, make(name)])) as Record<ReceiptElement, Value>;

export const ReceiptTemplateModel = {
  /** Throws where the template is damaged. */
  fromJson: (json: JsonRecord): ReceiptTemplateModel => ({
    id: required(exactText(json, 'id'), 'id'),
    name: required(exactText(json, 'name'), 'name'),
    isDefault: exactFlag(json, 'isDefault') ?? false,
    ...forEachElement((name) => elementOf(json, name)),
  }),

  toJson: (template: ReceiptTemplateModel): Record<string, unknown> => ({
    id: template.id,
    name: template.name,
    isDefault: template.isDefault,
    ...forEachElement((name) => ({ ...template[name], fontSize: fontSizes.indexOf(template[name].fontSize) })),
  }),
};
