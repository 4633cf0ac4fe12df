import type { Product } from '../../../models/product';
import { generateMnemonicCode } from '../../../services/products/codes/mnemonic-code';
import { ProductCodeService } from '../../../services/products/codes/product-code-service';
import { localDateText } from '../../../utils/local-time';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import type { ProductChoice } from '../../../services/products/product-choices';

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
};

/** Goods of one delivery have much in common. */
export const nextEntry = (entry: ProductEntry): ProductEntry => ({ ...entry, ...texts, image: null });

export function entryOf(product: Product): ProductEntry {
  const price = (yuan: number | null): string => Money.format(yuan ?? 0);
  const count = (field: 'shelfLife' | 'alertDays' | 'safetyStock'): string => ((product[field] ?? 0) > 0 ? String(product[field]) : blankEntry[field]);
  const isOn = (value: number | null): boolean => (value ?? 1) === 1;
  return {
    name: product.name,
    barcode: product.barcode ?? '',
    plu: product.pluCode ?? '',
    mnemonic: product.mnemonic ?? '',
    price: price(product.price),
    memberPrice: price(product.memberPrice),
    wholesalePrice: price(product.wholesalePrice),
    costPrice: price(product.costPrice),
    stock: String(product.stock),
    // The usual one is proposed for what is new; stored goods without one have none.
    shelfLife: product.id && !product.shelfLife ? '' : count('shelfLife'),
    alertDays: count('alertDays'),
    safetyStock: count('safetyStock'),
    category: product.categoryId || product.categoryName ? { id: product.categoryId ?? 0, name: product.categoryName ?? '' } : null,
    unit: product.unit || blankEntry.unit,
    supplier: product.supplierName || null,
    productionDate: dayOf(product.productionDate),
    allowPoints: isOn(product.allowPoints),
    allowDiscount: isOn(product.allowDiscount),
    allowOversell: isOn(product.allowOversell),
    image: product.image || null,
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
  };
}

/** Whether somebody has chosen the code: one that was made from the name follows the name. */
export const isMnemonicChosen = ({ name, mnemonic }: ProductEntry): boolean => mnemonic.trim() !== '' && mnemonic.trim().toUpperCase() !== generateMnemonicCode(name);

function dayOf(text: string | null): Date | null {
  const day = new Date(`${text?.slice(0, 10)}T00:00`);
  return Number.isNaN(day.getTime()) ? null : day;
}
