import { S } from '../../../l10n/localization-service';
import type { Product } from '../../../models/product';
import { generateMnemonicCode } from '../../../services/products/codes/mnemonic-code';
import { ProductCodeService } from '../../../services/products/codes/product-code-service';
import { localDateText } from '../../../utils/local-time';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import type { ProductChoice } from '../../../services/products/product-choices';
import { partOfCentFault, priceFault } from '../../../services/products/product-prices';

const texts = {
  name: '',
  barcode: '',
  plu: '',
  mnemonic: '',
  price: '0.00',
  memberPrice: '0.00',
  wholesalePrice: '0.00',
  costPrice: '0.00',
  stock: '0',
  shelfLife: '365',
  alertDays: '30',
  safetyStock: '10',
  smallBarcode: '',
  /** Of a small package that is still to be made. */
  smallName: '',
  smallPrice: '0.00',
  /** It has no field. */
  smallPlu: '',
  packageQuantity: '1',
  subBarcode: '',
  subPlu: '',
  /** Of a sub code that is still to be made. */
  subName: '',
  subPrice: '0.00',
  subMemberPrice: '0.00',
  /** Not among the further codes yet. */
  extraBarcode: '',
};

/** What is typed, as it stands in its field. */
export type ProductText = keyof typeof texts;

/** What a form holds of a product. */
export interface ProductEntry extends Readonly<Record<ProductText, string>> {
  category: Pick<ProductChoice, 'id' | 'name'> | null;
  unit: string;
  supplier: string | null;
  productionDate: Date | null;
  allowPoints: boolean;
  allowDiscount: boolean;
  allowOversell: boolean;
  /** A path or an address. */
  image: string | null;
  extraBarcodes: readonly string[];
}

/** The form, for its parts. */
export interface EntryHolder {
  readonly entry: ProductEntry;
  set(changes: Partial<ProductEntry>): void;
  /** Sets a text, and what hangs on it follows. */
  type(field: ProductText, text: string): void;
}

export const blankEntry: ProductEntry = {
  ...texts,
  category: null,
  unit: '个',
  supplier: null,
  productionDate: null,
  allowPoints: true,
  allowDiscount: true,
  allowOversell: true,
  image: null,
  extraBarcodes: [],
};

/** Goods of one delivery have much in common. */
export const nextEntry = (entry: ProductEntry): ProductEntry => ({ ...entry, ...texts, image: null, extraBarcodes: [] });

/** To the last digit: goods are priced by the gram, too. */
export function priceText(yuan: number | null): string {
  const text = Money.format(yuan ?? 0);
  return Math.abs(Number(text) - (yuan ?? 0)) < 1e-9 ? text : String(yuan);
}

export function entryOf(product: Product): ProductEntry {
  const count = (field: 'shelfLife' | 'alertDays' | 'safetyStock'): string => ((product[field] ?? 0) > 0 ? String(product[field]) : blankEntry[field]);
  const isOn = (value: number | null): boolean => (value ?? 1) === 1;
  return {
    ...texts,
    name: product.name,
    barcode: product.barcode ?? '',
    plu: product.pluCode ?? '',
    mnemonic: product.mnemonic ?? '',
    price: priceText(product.price),
    memberPrice: priceText(product.memberPrice),
    wholesalePrice: priceText(product.wholesalePrice),
    costPrice: priceText(product.costPrice),
    stock: String(product.stock),
    // The usual one is proposed for what is new; stored goods without one have none.
    shelfLife: product.id && !product.shelfLife ? '' : count('shelfLife'),
    alertDays: count('alertDays'),
    safetyStock: product.id && !product.safetyStock ? '' : count('safetyStock'),
    category: product.categoryId || product.categoryName ? { id: product.categoryId ?? 0, name: product.categoryName ?? '' } : null,
    unit: product.unit || blankEntry.unit,
    supplier: product.supplierName || null,
    productionDate: dayOf(product.productionDate),
    allowPoints: isOn(product.allowPoints),
    allowDiscount: isOn(product.allowDiscount),
    allowOversell: isOn(product.allowOversell),
    image: product.image || null,
    smallBarcode: product.smallPackageBarcode ?? '',
    smallName: product.smallPackageName ?? '',
    smallPrice: priceText(product.smallPackagePrice),
    packageQuantity: String(product.packagingQuantity ?? blankEntry.packageQuantity),
    extraBarcodes: product.extraBarcodes ?? [],
  };
}

/** What an entry says of its product. */
export function recordOf(entry: ProductEntry) {
  const productType = shared(ProductCodeService).getProductTypeByUnit(entry.unit);
  const shelfLife = Number(entry.shelfLife);
  return {
    name: entry.name.trim(),
    price: Number(entry.price),
    barcode: entry.barcode.trim() || null,
    pluCode: entry.plu.trim() || null,
    mnemonic: entry.mnemonic.trim() || null,
    memberPrice: Number(entry.memberPrice) || null,
    wholesalePrice: Number(entry.wholesalePrice) || null,
    costPrice: Number(entry.costPrice) || null,
    stock: Number(entry.stock),
    shelfLife,
    enableExpiryAlert: Number(shelfLife > 0),
    alertDays: Number(entry.alertDays),
    safetyStock: Number(entry.safetyStock),
    categoryId: entry.category?.id || null,
    categoryName: entry.category?.name ?? null,
    unit: entry.unit,
    productType,
    isWeighed: Number(productType === 'weight'),
    supplierName: entry.supplier,
    productionDate: entry.productionDate && localDateText(entry.productionDate),
    allowPoints: Number(entry.allowPoints),
    allowDiscount: Number(entry.allowDiscount),
    allowOversell: Number(entry.allowOversell),
    image: entry.image,
    packagingQuantity: Number(entry.packageQuantity),
    extraBarcodes: entry.extraBarcodes.length ? [...entry.extraBarcodes] : null,
  };
}

/** Whether somebody has chosen the code: one that was made from the name follows the name. */
export const isMnemonicChosen = ({ name, mnemonic }: ProductEntry): boolean => mnemonic.trim() !== '' && mnemonic.trim().toUpperCase() !== generateMnemonicCode(name);

function dayOf(text: string | null): Date | null {
  const day = new Date(`${text?.slice(0, 10)}T00:00`);
  return Number.isNaN(day.getTime()) ? null : day;
}

const priceLabels = {
  price: 'product_edit_form.retail_price',
  memberPrice: 'product_management.member_price',
  wholesalePrice: 'product_edit_form.wholesale_price',
  costPrice: 'product_edit_form.purchase_price',
  smallPrice: 'product_edit_form.small_package_price',
  subPrice: 'product_edit_form.sub_code_price',
  subMemberPrice: 'product_edit_form.sub_code_member_price',
} as const;

/** Those that goods are sold for. */
const salePrices = ['price', 'memberPrice', 'wholesalePrice'] as const;

/** Why a product cannot be stored as it stands, and which field is to be put right, where it is one. */
export interface EntryFault {
  message: string;
  field?: ProductText;
}

/** What a product cannot be stored with. What nobody has changed of `before`, the stored one, stays as it is. */
export function entryFault(entry: ProductEntry, before: ProductEntry | null = null): EntryFault | null {
  if (!entry.name.trim()) return { field: 'name', message: S('product_edit_form.enter_product_name_msg') };
  if (!(Number(entry.price) > 0)) return { field: 'price', message: S('product_edit_form.enter_valid_price') };
  const fields = Object.keys(priceLabels) as (keyof typeof priceLabels)[];
  const faults = [
    ...fields.map((field) => ({ field, message: priceFault(priceLabels[field], entry[field]) })),
    ...salePrices.map((field) => ({ field, message: entry[field] === before?.[field] ? null : partOfCentFault(entry[field]) })),
  ];
  return faults.find((fault): fault is typeof fault & EntryFault => fault.message !== null) ?? null;
}

/** Goods without a barcode get one. */
export function settleBarcode({ barcode, unit, plu }: Pick<ProductEntry, 'barcode' | 'unit' | 'plu'>): string | Promise<string> {
  const codes = shared(ProductCodeService);
  if (barcode.trim()) return barcode.trim();
  return codes.needsPlu(unit) && Number.isInteger(Number(plu)) && Number(plu) > 0 ? codes.pluToBarcode(Number(plu)) : codes.generateBarcode();
}
