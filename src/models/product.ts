import { parseJson } from '../utils/json';
import { filledText, given, integer, type JsonRecord, real, text } from './read-json';
import { field, RecordFields, type RecordOf } from './record-fields';

/** One product of the merchant's catalogue. Amounts are in yuan; a switch is 1 or 0, and null where nobody set it. */
const list = {
  id: field(integer, { sent: 'id' }),
  name: field(text, { column: 'product_name', otherwise: '', edited: true, sent: 'name' }),
  barcode: field(text, { edited: true }),
  /** Its number on label scales. */
  pluCode: field(text, { edited: true }),
  /** The server knows the category by its name. */
  categoryId: field(integer, { edited: true, sent: [] }),
  /** Filled in where the category was read along. */
  categoryName: field(text, { sent: 'category_name' }),
  price: field(real, { column: 'retail_price', otherwise: 0, edited: true }),
  costPrice: field(real, { column: ['purchase_price', 'cost_price'], edited: true, sent: 'cost_price' }),
  wholesalePrice: field(real, { edited: true }),
  memberPrice: field(real, { edited: true }),
  /** In the product's unit; a fraction for weighed goods. */
  stock: field(real, { column: 'current_stock', otherwise: 0, edited: true, sent: 'initial_stock' }),
  unit: field<string | null>(filledText, { column: ['unit_name', 'unit'], otherwise: '件', edited: true }),
  /** Shown beside the name. */
  spec: field(text, { names: ['spec', 'specifications'] }),
  /** A path or an address. */
  image: field(text, { column: 'product_image', edited: true }),
  description: field(text),
  /** 1 = on sale, 0 = taken off. */
  status: field(integer, { otherwise: 1, edited: true }),
  merchantId: field(integer, { sent: 'merchant_id' }),
  createdAt: field(text),
  updatedAt: field(text),
  /** Whether it is sold in a big package too. */
  hasBigPackage: field(integer),
  bigPackagePrice: field(real),
  /** Units in a big package. */
  bigPackageRatio: field(real),
  bigPackageUnit: field(text),
  /** The package product that this one belongs to. */
  parentProductId: field(integer),
  /** The single package that this product contains. */
  smallPackageBarcode: field(text, { edited: true }),
  smallPackageName: field(text, { edited: true }),
  smallPackagePrice: field(real, { edited: true }),
  /** Single packages in one of this product. */
  packagingQuantity: field(real, { edited: true }),
  /** The package that contains this product. */
  largePackageName: field(text, { edited: true }),
  /** Units of this product in that package. */
  largePackageQuantity: field(integer, { edited: true }),
  largePackageBarcode: field(text, { edited: true }),
  /** The product of which this one is a further code. */
  masterProductId: field(integer),
  masterProductBarcode: field(text, { edited: true }),
  /** Codes that find this product as well. */
  extraBarcodes: field(barcodes, { edited: true }),
  /** 1 = sold by weight, 0 = counted. The server knows it by the type. */
  isWeighed: field(integer, { names: ['is_weight_product', 'is_weighed', 'isWeighed'], edited: true, sent: [] }),
  /** As the server names it. */
  productType: field(text, { edited: true }),
  /** The first letters of the name's pinyin. */
  mnemonic: field(text, { key: 'mnemonic_code', edited: true }),
  pinyin: field(text),
  sortOrder: field(integer),
  remarks: field(text, { names: ['remarks', 'remark'] }),
  /** What the camera knows the product by. */
  aiFeatureVector: field(text),
  aiFeatureUpdatedAt: field(integer),
  aiRecognitionCount: field(integer),
  productionDate: field(text, { edited: true }),
  /** In days. */
  shelfLife: field(integer, { edited: true }),
  enableExpiryAlert: field(integer, { edited: true, unset: 0 }),
  /** Days before the expiry at which to warn. */
  alertDays: field(integer, { edited: true, unset: 7 }),
  supplierName: field(text, { edited: true }),
  /** Whoever brought it first, where a delivery did. */
  supplierId: field(integer, { sent: 'supplier_id' }),
  origin: field(text, { edited: true }),
  /** A second text next to `spec`. */
  specifications: field(text, { edited: true }),
  /** Below it the stock is low. */
  safetyStock: field(integer, { edited: true, unset: 10 }),
  /** Whether its sale earns points. */
  allowPoints: field(integer, { names: ['allow_points', 'allowPoints', 'enable_points'], edited: true, unset: 1, sent: 'enable_points' }),
  allowDiscount: field(integer, { column: 'is_discount', names: ['allow_discount', 'allowDiscount', 'is_discount'], edited: true, unset: 1 }),
  /** Points that come with it. */
  giftPoints: field(integer, { edited: true }),
  enableMemberPrice: field(integer, { edited: true }),
  /** Whether the mini-program shop shows it. */
  allowMiniprogramDisplay: field(integer),
  /** Whether it is sold when the stock does not suffice. */
  allowOversell: field<number | null>(integer, { otherwise: 1, edited: true }),
};

export const productFields = new RecordFields(list);

export interface Product extends RecordOf<typeof list> {}

/** What `copyWith` can change. */
type Changes = Pick<
  Product,
  'allowDiscount' | 'allowPoints' | 'categoryId' | 'categoryName' | 'costPrice' | 'masterProductBarcode' | 'memberPrice' | 'price' | 'stock' | 'unit' | 'updatedAt' | 'wholesalePrice'
>;

/** Whether a picture can be had from anywhere; what is no address is a file of one till. */
export const isAddress = (picture: unknown): picture is string => typeof picture === 'string' && /^https?:\/\//i.test(picture);

/** Whether goods of a type are sold by weight; null where the type does not tell. */
export const isWeighedType = (type: unknown): 1 | 0 | null => (type === 'weight' ? 1 : type === 'normal' || type === 'count' ? 0 : null);

/** Older records say by their type only whether they are weighed. */
function complete(product: Product, map: JsonRecord): Product {
  product.isWeighed ??= isWeighedType(map.product_type) ?? isWeighedType(map.unit_type);
  return product;
}

/** A list, the JSON text of one, or a single code. */
function barcodes(value: unknown): string[] | null {
  if (Array.isArray(value)) return value.map(text).filter((code) => code !== null && code !== '') as string[];
  if (typeof value !== 'string' || !value) return null;
  const list = value.startsWith('[') ? parseJson(value) : undefined;
  if (!Array.isArray(list)) return [value];
  const codes = barcodes(list);
  return codes?.length ? codes : null;
}

const blank: Product = { ...productFields.fromJson({}), unit: null, allowOversell: null };

export const Product = {
  /** A product with nothing set but what is given. */
  create: (values: Partial<Product> & Pick<Product, 'name' | 'price'>): Product => ({ ...blank, ...given(values) }),

  /** From a table row, from the server or from what the till itself saved. */
  fromJson: (map: JsonRecord): Product => complete(productFields.fromJson(map), map),
  fromRows: (rows: readonly JsonRecord[]): Product[] => productFields.fromRows(rows).map((product, index) => complete(product, rows[index]!)),

  toJson: (product: Product): Record<string, unknown> => productFields.toJson(product),

  /** What is null or left out stays as it was. */
  copyWith: (product: Product, changes: Partial<Changes>): Product => ({ ...product, ...given(changes) }),
};
