/*
 * Maps a product to the column values that are stored for it, filling some empty fields with
 * defaults and passing the others on as they are. The product's id, its merchant and the times are
 * not among them, so whoever writes the row has to supply those.
 */
import type { Values } from '../../database/executor';
import type { Product } from '../../models/product';

/** The type under which scales and the server know a product. */
const typeOf = ({ productType, isWeighed }: Product): string => productType ?? (isWeighed === 1 ? 'weight' : 'normal');

/** The columns that an edit of a product writes. */
export function productRow(product: Product): Values {
  // Goes into both unit columns, which keeps them alike.
  const unit = product.unit ?? '件';
  // The one cost price fills purchase_price and cost_price, so an edit makes them equal. Defaults
  // replace only null or undefined: alertDays of 0 stays 0 and does not become 7, and
  // allowDiscount of 0 stays off. An empty list of extra barcodes is stored as null, not as '[]'.
  return {
    product_name: product.name,
    barcode: product.barcode,
    plu_code: product.pluCode,
    category_id: product.categoryId,
    retail_price: product.price,
    purchase_price: product.costPrice,
    cost_price: product.costPrice,
    wholesale_price: product.wholesalePrice,
    member_price: product.memberPrice,
    current_stock: product.stock,
    unit,
    unit_name: unit,
    product_image: product.image,
    status: product.status,
    product_type: typeOf(product),
    mnemonic_code: product.mnemonic,
    small_package_barcode: product.smallPackageBarcode,
    small_package_name: product.smallPackageName,
    small_package_price: product.smallPackagePrice,
    packaging_quantity: product.packagingQuantity,
    large_package_name: product.largePackageName,
    large_package_quantity: product.largePackageQuantity,
    large_package_barcode: product.largePackageBarcode,
    master_product_barcode: product.masterProductBarcode,
    extra_barcodes: product.extraBarcodes?.length ? JSON.stringify(product.extraBarcodes) : null,
    production_date: product.productionDate,
    shelf_life: product.shelfLife,
    enable_expiry_alert: product.enableExpiryAlert ?? 0,
    alert_days: product.alertDays ?? 7,
    safety_stock: product.safetyStock ?? 10,
    supplier_name: product.supplierName,
    allow_points: product.allowPoints ?? 1,
    is_discount: product.allowDiscount ?? 1,
    allow_oversell: product.allowOversell ?? 1,
  };
}
