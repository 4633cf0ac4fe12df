import { type Fields, filledText, integer, type JsonRecord, type Reader, real, recordReader, recordWriter, text } from './read-json';

/** One product of the merchant's catalogue. Amounts are in yuan; a switch is 1 or 0, and null where nobody set it. */
export interface Product {
  /** Local row id. */
  id: number | null;
  /** Product name. */
  name: string;
  /** Main barcode. */
  barcode: string | null;
  /** PLU code for label scales. */
  pluCode: string | null;
  /** Category row id. */
  categoryId: number | null;
  /** Category name (filled from the category join). */
  categoryName: string | null;
  /** Retail price. */
  price: number;
  /** Purchase (cost) price. */
  costPrice: number | null;
  /** Wholesale price. */
  wholesalePrice: number | null;
  /** Member price. */
  memberPrice: number | null;
  /** Stock in the product's unit (fractional for weighed goods). */
  stock: number;
  /** Unit of measure. */
  unit: string | null;
  /** Specification shown with the name. */
  spec: string | null;
  /** Image path or address. */
  image: string | null;
  /** Description. */
  description: string | null;
  /** 1 = active; readers of the catalogue skip status 0. */
  status: number;
  /** Owning merchant. */
  merchantId: number | null;
  /** Creation time as stored (text). */
  createdAt: string | null;
  /** Last change as stored. */
  updatedAt: string | null;
  /** 1 when the product is also sold in a big package. */
  hasBigPackage: number | null;
  /** Price of the big package. */
  bigPackagePrice: number | null;
  /** Units per big package. */
  bigPackageRatio: number | null;
  /** Unit name of the big package. */
  bigPackageUnit: string | null;
  /** The package product this one belongs to. */
  parentProductId: number | null;
  /** Barcode of the small (single) package that this product contains. */
  smallPackageBarcode: string | null;
  /** Name of that small package. */
  smallPackageName: string | null;
  /** Price of that small package. */
  smallPackagePrice: number | null;
  /** Small packages contained in one of this product. */
  packagingQuantity: number | null;
  /** Name of the large package that contains this product. */
  largePackageName: string | null;
  /** Units of this product in that large package. */
  largePackageQuantity: number | null;
  /** Barcode of that large package. */
  largePackageBarcode: string | null;
  /** Id of the master product of a sub code. */
  masterProductId: number | null;
  /** Barcode of the master product of a sub code. */
  masterProductBarcode: string | null;
  /** Further barcodes that find this product. */
  extraBarcodes: string[] | null;
  /** 1 = sold by weight, 0 = counted. */
  isWeighed: number | null;
  /** Product type as the server names it. */
  productType: string | null;
  /** Mnemonic code (initial letters of the name's pinyin). */
  mnemonic: string | null;
  /** Full pinyin of the name. */
  pinyin: string | null;
  /** Display order. */
  sortOrder: number | null;
  /** Remarks. */
  remarks: string | null;
  /** Stored recognition feature in text form. */
  aiFeatureVector: string | null;
  /** Time stamp of that feature. */
  aiFeatureUpdatedAt: number | null;
  /** Number of recognitions. */
  aiRecognitionCount: number | null;
  /** Production date. */
  productionDate: string | null;
  /** Shelf life in days. */
  shelfLife: number | null;
  /** 1 = expiry alert switched on. */
  enableExpiryAlert: number | null;
  /** Days before expiry at which to alert. */
  alertDays: number | null;
  /** Supplier. */
  supplierName: string | null;
  /** Place of origin. */
  origin: string | null;
  /** Specifications (a second text next to `spec`). */
  specifications: string | null;
  /** Low-stock threshold. */
  safetyStock: number | null;
  /** 1 = the sale earns member points. */
  allowPoints: number | null;
  /** 1 = discounts may apply. */
  allowDiscount: number | null;
  /** Points granted with the product. */
  giftPoints: number | null;
  /** 1 = the member price applies. */
  enableMemberPrice: number | null;
  /** 1 = shown in the mini-program shop. */
  allowMiniprogramDisplay: number | null;
  /** 1 = may be sold when the stock is not enough. */
  allowOversell: number | null;
}

/** A product's further barcodes: a list, the JSON text of one, or a single code. An empty list in a text is none. */
const texts: Reader<string[]> = (value) => {
  if (Array.isArray(value)) return value.map(String).filter(Boolean);
  if (typeof value !== 'string' || !value) return null;
  const list = value.startsWith('[') ? listIn(value) : null;
  if (!list) return [value];
  const codes = list.map(String).filter(Boolean);
  return codes.length ? codes : null;
};

function listIn(json: string): unknown[] | null {
  try {
    const list: unknown = JSON.parse(json);
    return Array.isArray(list) ? list : null;
  } catch {
    return null;
  }
}

const fields: Fields<Product> = {
  id: { read: integer, keys: ['id'], json: 'id' },
  name: { read: text, keys: ['product_name', 'name'], otherwise: '', json: 'name', always: true },
  barcode: { read: text, keys: ['barcode'], json: 'barcode' },
  pluCode: { read: text, keys: ['plu_code', 'pluCode'], json: 'plu_code' },
  categoryId: { read: integer, keys: ['category_id', 'categoryId'], json: 'category_id' },
  categoryName: { read: text, keys: ['category_name', 'categoryName'], json: 'category_name' },
  price: { read: real, keys: ['retail_price', 'price'], otherwise: 0, json: 'price', always: true },
  costPrice: { read: real, keys: ['purchase_price', 'cost_price', 'costPrice'], json: 'cost_price' },
  wholesalePrice: { read: real, keys: ['wholesale_price', 'wholesalePrice'], json: 'wholesale_price' },
  memberPrice: { read: real, keys: ['member_price', 'memberPrice'], json: 'member_price' },
  stock: { read: real, keys: ['current_stock', 'stock'], otherwise: 0, json: 'stock', always: true },
  unit: { read: filledText, keys: ['unit_name', 'unit'], otherwise: '件', json: 'unit' },
  spec: { read: text, keys: ['spec', 'specifications'], json: 'spec' },
  image: { read: text, keys: ['product_image', 'image'], json: 'image' },
  description: { read: text, keys: ['description'], json: 'description' },
  status: { read: integer, keys: ['status'], otherwise: 1, json: 'status', always: true },
  merchantId: { read: integer, keys: ['merchant_id', 'merchantId'], json: 'merchant_id' },
  createdAt: { read: text, keys: ['created_at', 'createdAt'], json: 'created_at' },
  updatedAt: { read: text, keys: ['updated_at', 'updatedAt'], json: 'updated_at' },
  hasBigPackage: { read: integer, keys: ['has_big_package', 'hasBigPackage'], json: 'has_big_package' },
  bigPackagePrice: { read: real, keys: ['big_package_price', 'bigPackagePrice'], json: 'big_package_price' },
  bigPackageRatio: { read: real, keys: ['big_package_ratio', 'bigPackageRatio'], json: 'big_package_ratio' },
  bigPackageUnit: { read: text, keys: ['big_package_unit', 'bigPackageUnit'], json: 'big_package_unit' },
  parentProductId: { read: integer, keys: ['parent_product_id', 'parentProductId'], json: 'parent_product_id' },
  smallPackageBarcode: { read: text, keys: ['small_package_barcode', 'smallPackageBarcode'], json: 'small_package_barcode' },
  smallPackageName: { read: text, keys: ['small_package_name', 'smallPackageName'], json: 'small_package_name' },
  smallPackagePrice: { read: real, keys: ['small_package_price', 'smallPackagePrice'], json: 'small_package_price' },
  packagingQuantity: { read: real, keys: ['packaging_quantity', 'packagingQuantity'], json: 'packaging_quantity' },
  largePackageName: { read: text, keys: ['large_package_name', 'largePackageName'], json: 'large_package_name' },
  largePackageQuantity: { read: integer, keys: ['large_package_quantity', 'largePackageQuantity'], json: 'large_package_quantity' },
  largePackageBarcode: { read: text, keys: ['large_package_barcode', 'largePackageBarcode'], json: 'large_package_barcode' },
  masterProductId: { read: integer, keys: ['master_product_id', 'masterProductId'], json: 'master_product_id' },
  masterProductBarcode: { read: text, keys: ['master_product_barcode', 'masterProductBarcode'], json: 'master_product_barcode' },
  extraBarcodes: { read: texts, keys: ['extra_barcodes', 'extraBarcodes'], json: 'extra_barcodes' },
  isWeighed: { read: integer, keys: ['is_weight_product', 'is_weighed', 'isWeighed'], json: 'is_weighed' },
  productType: { read: text, keys: ['product_type'], json: 'product_type' },
  mnemonic: { read: text, keys: ['mnemonic_code', 'mnemonic'], json: 'mnemonic_code' },
  pinyin: { read: text, keys: ['pinyin'], json: 'pinyin' },
  sortOrder: { read: integer, keys: ['sort_order', 'sortOrder'], json: 'sort_order' },
  remarks: { read: text, keys: ['remarks', 'remark'], json: 'remarks' },
  aiFeatureVector: { read: text, keys: ['ai_feature_vector', 'aiFeatureVector'], json: 'ai_feature_vector' },
  aiFeatureUpdatedAt: { read: integer, keys: ['ai_feature_updated_at', 'aiFeatureUpdatedAt'], json: 'ai_feature_updated_at' },
  aiRecognitionCount: { read: integer, keys: ['ai_recognition_count', 'aiRecognitionCount'], json: 'ai_recognition_count' },
  productionDate: { read: text, keys: ['production_date', 'productionDate'], json: 'production_date' },
  shelfLife: { read: integer, keys: ['shelf_life', 'shelfLife'], json: 'shelf_life' },
  enableExpiryAlert: { read: integer, keys: ['enable_expiry_alert', 'enableExpiryAlert'], json: 'enable_expiry_alert' },
  alertDays: { read: integer, keys: ['alert_days', 'alertDays'], json: 'alert_days' },
  supplierName: { read: text, keys: ['supplier_name', 'supplierName'], json: 'supplier_name' },
  origin: { read: text, keys: ['origin'], json: 'origin' },
  specifications: { read: text, keys: ['specifications'], json: 'specifications' },
  safetyStock: { read: integer, keys: ['safety_stock', 'safetyStock'], json: 'safety_stock' },
  allowPoints: { read: integer, keys: ['allow_points', 'allowPoints', 'enable_points'], json: 'allow_points' },
  allowDiscount: { read: integer, keys: ['allow_discount', 'allowDiscount', 'is_discount'], json: 'allow_discount' },
  giftPoints: { read: integer, keys: ['gift_points', 'giftPoints'], json: 'gift_points' },
  enableMemberPrice: { read: integer, keys: ['enable_member_price', 'enableMemberPrice'], json: 'enable_member_price' },
  allowMiniprogramDisplay: { read: integer, keys: ['allow_miniprogram_display', 'allowMiniprogramDisplay'], json: 'allow_miniprogram_display' },
  allowOversell: { read: integer, keys: ['allow_oversell', 'allowOversell'], otherwise: 1, json: 'allow_oversell' },
};

const read = recordReader(fields);
const write = recordWriter(fields);

/** Older records say it by their type only. */
const weighedTypes: Readonly<Record<string, number>> = { weight: 1, normal: 0, count: 0 };

function withType(product: Product, map: JsonRecord): Product {
  product.isWeighed ??= weighedTypes[String(map.product_type)] ?? weighedTypes[String(map.unit_type)] ?? null;
  return product;
}

export const Product = {
  /** A product with nothing set but what is given. */
  create(values: Partial<Product> & Pick<Product, 'name' | 'price'>): Product {
    return { ...read({}), unit: null, allowOversell: null, ...values };
  },

  /** From a table row, from the server or from what the till itself saved. */
  fromJson: (map: JsonRecord): Product => withType(read(map), map),

  /** Rows of one query. */
  fromRows: (rows: readonly JsonRecord[]): Product[] => read.rows(rows).map((product, index) => withType(product, rows[index]!)),

  toJson(product: Product): Record<string, unknown> {
    const map = write(product);
    if (!product.extraBarcodes?.length) delete map.extra_barcodes;
    return map;
  },
};
