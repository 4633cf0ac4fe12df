import { parseJson } from '../utils/json';
import { filledText, given, integer, type JsonRecord, real, text } from './read-json';

/** One product of the merchant's catalogue. Amounts are in yuan; a switch is 1 or 0, and null where nobody set it. */
export interface Product {
  id: number | null;
  name: string;
  barcode: string | null;
  /** Its number on label scales. */
  pluCode: string | null;
  categoryId: number | null;
  /** Filled in where the category was read along. */
  categoryName: string | null;
  price: number;
  costPrice: number | null;
  wholesalePrice: number | null;
  memberPrice: number | null;
  /** In the product's unit; a fraction for weighed goods. */
  stock: number;
  unit: string | null;
  /** Shown beside the name. */
  spec: string | null;
  /** A path or an address. */
  image: string | null;
  description: string | null;
  /** 1 = on sale, 0 = taken off. */
  status: number;
  merchantId: number | null;
  createdAt: string | null;
  updatedAt: string | null;
  /** Whether it is sold in a big package too. */
  hasBigPackage: number | null;
  bigPackagePrice: number | null;
  /** Units in a big package. */
  bigPackageRatio: number | null;
  bigPackageUnit: string | null;
  /** The package product that this one belongs to. */
  parentProductId: number | null;
  /** The single package that this product contains. */
  smallPackageBarcode: string | null;
  smallPackageName: string | null;
  smallPackagePrice: number | null;
  /** Single packages in one of this product. */
  packagingQuantity: number | null;
  /** The package that contains this product. */
  largePackageName: string | null;
  /** Units of this product in that package. */
  largePackageQuantity: number | null;
  largePackageBarcode: string | null;
  /** The product of which this one is a further code. */
  masterProductId: number | null;
  masterProductBarcode: string | null;
  /** Codes that find this product as well. */
  extraBarcodes: string[] | null;
  /** 1 = sold by weight, 0 = counted. */
  isWeighed: number | null;
  /** As the server names it. */
  productType: string | null;
  /** The first letters of the name's pinyin. */
  mnemonic: string | null;
  pinyin: string | null;
  sortOrder: number | null;
  remarks: string | null;
  /** What the camera knows the product by. */
  aiFeatureVector: string | null;
  aiFeatureUpdatedAt: number | null;
  aiRecognitionCount: number | null;
  productionDate: string | null;
  /** In days. */
  shelfLife: number | null;
  enableExpiryAlert: number | null;
  /** Days before the expiry at which to warn. */
  alertDays: number | null;
  supplierName: string | null;
  origin: string | null;
  /** A second text next to `spec`. */
  specifications: string | null;
  /** Below it the stock is low. */
  safetyStock: number | null;
  /** Whether its sale earns points. */
  allowPoints: number | null;
  allowDiscount: number | null;
  /** Points that come with it. */
  giftPoints: number | null;
  enableMemberPrice: number | null;
  /** Whether the mini-program shop shows it. */
  allowMiniprogramDisplay: number | null;
  /** Whether it is sold when the stock does not suffice. */
  allowOversell: number | null;
}

/** What `copyWith` can change. */
type Changes = Pick<
  Product,
  'allowDiscount' | 'allowPoints' | 'categoryId' | 'categoryName' | 'costPrice' | 'masterProductBarcode' | 'memberPrice' | 'price' | 'stock' | 'unit' | 'updatedAt' | 'wholesalePrice'
>;

/** Written out field by field: it reads the whole catalogue, and a loop over a table of fields takes four times as long. */
const read = (map: JsonRecord): Product => ({
  id: integer(map.id),
  name: text(map.product_name ?? map.name) ?? '',
  barcode: text(map.barcode),
  pluCode: text(map.plu_code ?? map.pluCode),
  categoryId: integer(map.category_id ?? map.categoryId),
  categoryName: text(map.category_name ?? map.categoryName),
  price: real(map.retail_price ?? map.price) ?? 0,
  costPrice: real(map.purchase_price ?? map.cost_price ?? map.costPrice),
  wholesalePrice: real(map.wholesale_price ?? map.wholesalePrice),
  memberPrice: real(map.member_price ?? map.memberPrice),
  stock: real(map.current_stock ?? map.stock) ?? 0,
  unit: filledText(map.unit_name) ?? filledText(map.unit) ?? '件',
  spec: text(map.spec ?? map.specifications),
  image: text(map.product_image ?? map.image),
  description: text(map.description),
  status: integer(map.status) ?? 1,
  merchantId: integer(map.merchant_id ?? map.merchantId),
  createdAt: text(map.created_at ?? map.createdAt),
  updatedAt: text(map.updated_at ?? map.updatedAt),
  hasBigPackage: integer(map.has_big_package ?? map.hasBigPackage),
  bigPackagePrice: real(map.big_package_price ?? map.bigPackagePrice),
  bigPackageRatio: real(map.big_package_ratio ?? map.bigPackageRatio),
  bigPackageUnit: text(map.big_package_unit ?? map.bigPackageUnit),
  parentProductId: integer(map.parent_product_id ?? map.parentProductId),
  smallPackageBarcode: text(map.small_package_barcode ?? map.smallPackageBarcode),
  smallPackageName: text(map.small_package_name ?? map.smallPackageName),
  smallPackagePrice: real(map.small_package_price ?? map.smallPackagePrice),
  packagingQuantity: real(map.packaging_quantity ?? map.packagingQuantity),
  largePackageName: text(map.large_package_name ?? map.largePackageName),
  largePackageQuantity: integer(map.large_package_quantity ?? map.largePackageQuantity),
  largePackageBarcode: text(map.large_package_barcode ?? map.largePackageBarcode),
  masterProductId: integer(map.master_product_id ?? map.masterProductId),
  masterProductBarcode: text(map.master_product_barcode ?? map.masterProductBarcode),
  extraBarcodes: barcodes(map.extra_barcodes ?? map.extraBarcodes),
  isWeighed: weighed(map),
  productType: text(map.product_type),
  mnemonic: text(map.mnemonic_code ?? map.mnemonic),
  pinyin: text(map.pinyin),
  sortOrder: integer(map.sort_order ?? map.sortOrder),
  remarks: text(map.remarks ?? map.remark),
  aiFeatureVector: text(map.ai_feature_vector ?? map.aiFeatureVector),
  aiFeatureUpdatedAt: integer(map.ai_feature_updated_at ?? map.aiFeatureUpdatedAt),
  aiRecognitionCount: integer(map.ai_recognition_count ?? map.aiRecognitionCount),
  productionDate: text(map.production_date ?? map.productionDate),
  shelfLife: integer(map.shelf_life ?? map.shelfLife),
  enableExpiryAlert: integer(map.enable_expiry_alert ?? map.enableExpiryAlert),
  alertDays: integer(map.alert_days ?? map.alertDays),
  supplierName: text(map.supplier_name ?? map.supplierName),
  origin: text(map.origin),
  specifications: text(map.specifications),
  safetyStock: integer(map.safety_stock ?? map.safetyStock),
  allowPoints: integer(map.allow_points ?? map.allowPoints ?? map.enable_points),
  allowDiscount: integer(map.allow_discount ?? map.allowDiscount ?? map.is_discount),
  giftPoints: integer(map.gift_points ?? map.giftPoints),
  enableMemberPrice: integer(map.enable_member_price ?? map.enableMemberPrice),
  allowMiniprogramDisplay: integer(map.allow_miniprogram_display ?? map.allowMiniprogramDisplay),
  allowOversell: integer(map.allow_oversell ?? map.allowOversell) ?? 1,
});

/** Older records say it by their type only. */
function weighed(map: JsonRecord): number | null {
  const said = map.is_weight_product ?? map.is_weighed ?? map.isWeighed;
  if (said !== null && said !== undefined) return integer(said);
  if (map.product_type === 'weight') return 1;
  if (map.product_type === 'normal' || map.product_type === 'count') return 0;
  return map.unit_type === 'weight' ? 1 : map.unit_type === 'count' ? 0 : null;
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

const blank: Product = { ...read({}), unit: null, allowOversell: null };

export const Product = {
  /** A product with nothing set but what is given. */
  create: (values: Partial<Product> & Pick<Product, 'name' | 'price'>): Product => ({ ...blank, ...given(values) }),

  /** From a table row, from the server or from what the till itself saved. */
  fromJson: (map: JsonRecord): Product => read(map),
  fromRows: (rows: readonly JsonRecord[]): Product[] => rows.map(read),

  toJson: (product: Product): Record<string, unknown> => given({
    id: product.id,
    name: product.name,
    barcode: product.barcode,
    plu_code: product.pluCode,
    category_id: product.categoryId,
    category_name: product.categoryName,
    price: product.price,
    cost_price: product.costPrice,
    wholesale_price: product.wholesalePrice,
    member_price: product.memberPrice,
    stock: product.stock,
    unit: product.unit,
    spec: product.spec,
    image: product.image,
    description: product.description,
    status: product.status,
    merchant_id: product.merchantId,
    created_at: product.createdAt,
    updated_at: product.updatedAt,
    has_big_package: product.hasBigPackage,
    big_package_price: product.bigPackagePrice,
    big_package_ratio: product.bigPackageRatio,
    big_package_unit: product.bigPackageUnit,
    parent_product_id: product.parentProductId,
    small_package_barcode: product.smallPackageBarcode,
    small_package_name: product.smallPackageName,
    small_package_price: product.smallPackagePrice,
    packaging_quantity: product.packagingQuantity,
    large_package_name: product.largePackageName,
    large_package_quantity: product.largePackageQuantity,
    large_package_barcode: product.largePackageBarcode,
    master_product_id: product.masterProductId,
    master_product_barcode: product.masterProductBarcode,
    extra_barcodes: product.extraBarcodes?.length ? product.extraBarcodes : null,
    is_weighed: product.isWeighed,
    product_type: product.productType,
    mnemonic_code: product.mnemonic,
    pinyin: product.pinyin,
    sort_order: product.sortOrder,
    remarks: product.remarks,
    ai_feature_vector: product.aiFeatureVector,
    ai_feature_updated_at: product.aiFeatureUpdatedAt,
    ai_recognition_count: product.aiRecognitionCount,
    production_date: product.productionDate,
    shelf_life: product.shelfLife,
    enable_expiry_alert: product.enableExpiryAlert,
    alert_days: product.alertDays,
    supplier_name: product.supplierName,
    origin: product.origin,
    specifications: product.specifications,
    safety_stock: product.safetyStock,
    allow_points: product.allowPoints,
    allow_discount: product.allowDiscount,
    gift_points: product.giftPoints,
    enable_member_price: product.enableMemberPrice,
    allow_miniprogram_display: product.allowMiniprogramDisplay,
    allow_oversell: product.allowOversell,
  }),

  /** What is null or left out stays as it was. */
  copyWith: (product: Product, changes: Partial<Changes>): Product => ({ ...product, ...given(changes) }),
};
