import { S } from '../../../l10n/localization-service';
import { Product } from '../../../models/product';
import { getProductByBarcode } from '../../../services/products/product-lookups';
import { partOfCentFault } from '../../../services/products/product-prices';
import { ProductRelationValidator } from '../../../services/products/product-relation-validator';
import { checkPlu, checkSmallPackage, checkSubCode } from '../../../services/products/relation-checks';
import type { ProductSave } from '../../../services/products/save-product';
import { PermissionService } from '../../../services/session/permission-service';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { type EntryFault, type ProductEntry, recordOf } from './product-entry';
import type { SubCode } from './sub-code';

/** What saving a product does to others. */
export interface ProductLinks {
  /** What the product says of the one that it holds several of. */
  smallPackage: Pick<Product, 'smallPackageBarcode' | 'smallPackageName' | 'smallPackagePrice'>;
  newSmallPackage: boolean;
  /** A further code that is linked: a stored product, or one that is made; null where nothing was entered. */
  subCode: { target: Product | null } | null;
  /** It is no further code any longer. */
  released: Product | null;
}

interface LinkedDraft {
  stored: Product | null;
  hasSubCode: boolean;
  subCode: Pick<SubCode, 'bound' | 'isNamed'>;
}

type Confirm = (message: string) => Promise<boolean>;

const noSmallPackage = { smallPackageBarcode: null, smallPackageName: null, smallPackagePrice: null };

/**
 * Looks the codes up as they stand now, and judges all of it before anything is written. What nobody has touched stays as it
 * is stored. Answers why it cannot be; null where somebody thought better of it.
 */
export async function findLinks(draft: LinkedDraft, entry: ProductEntry, confirm: Confirm): Promise<ProductLinks | EntryFault | null> {
  const small = await findSmallPackage(draft, entry, confirm);
  if (!small || 'message' in small) return small;
  const sub = await findSubCode(draft, entry);
  if ('message' in sub) return sub;
  const { message } = await checkPlu(entry.plu, draft.stored);
  return message ? { message } : { ...small, ...sub };
}

async function findSmallPackage({ stored }: LinkedDraft, entry: ProductEntry, confirm: Confirm): Promise<Pick<ProductLinks, 'smallPackage' | 'newSmallPackage'> | EntryFault | null> {
  const code = entry.smallBarcode.trim();
  if (!code) return { smallPackage: noSmallPackage, newSmallPackage: false };
  if (stored && code === stored.smallPackageBarcode) {
    const { smallPackageBarcode, smallPackageName, smallPackagePrice } = stored;
    return { smallPackage: { smallPackageBarcode, smallPackageName, smallPackagePrice }, newSmallPackage: false };
  }
  const target = await getProductByBarcode(code);
  const barcode = target?.barcode || code;
  const { verdict, message } = await checkSmallPackage({ barcode: entry.barcode.trim(), stored }, barcode);
  if (verdict === 'block') return { message: message! };
  if (!target && !entry.smallName.trim()) return { field: 'smallName', message: S('product_edit_form.enter_small_name') };
  if (!target && !(Number(entry.smallPrice) > 0)) return { field: 'smallPrice', message: S('product_edit_form.enter_valid_small_price') };
  const fault = target ? null : partOfCentFault(entry.smallPrice);
  if (fault) return { field: 'smallPrice', message: fault };
  // A case that holds nothing is never opened.
  if (!(Number(entry.packageQuantity) > 0)) return { field: 'packageQuantity', message: S('common.number_unreadable', { name: S('product_edit_form.package_quantity') }) };
  if (verdict === 'warn' && !(await confirm(message!))) return null;
  const { name, price } = target ?? { name: entry.smallName.trim(), price: Number(entry.smallPrice) };
  return { smallPackage: { smallPackageBarcode: barcode, smallPackageName: name, smallPackagePrice: price || null }, newSmallPackage: !target };
}

async function findSubCode({ stored, hasSubCode, subCode: { bound, isNamed } }: LinkedDraft, entry: ProductEntry): Promise<Pick<ProductLinks, 'subCode' | 'released'> | EntryFault> {
  const code = entry.subBarcode.trim();
  const untouched = { subCode: null, released: null };
  if (!hasSubCode || stored?.masterProductBarcode) return untouched;
  // What has neither code nor number could not be emptied.
  if (!isNamed) return bound?.barcode || bound?.pluCode ? { subCode: null, released: bound } : untouched;
  if (bound && code === (bound.barcode ?? '')) return untouched;
  const target = code ? await getProductByBarcode(code) : null;
  const { message } = await checkSubCode({ barcode: entry.barcode.trim(), stored }, target?.barcode || code, target);
  if (message) return { message };
  // From then on goods that the shop has sell from another stock.
  if (target) return shared(PermissionService).canEditProduct ? { subCode: { target }, released: null } : { message: S('rights.missing', { right: S('rights.edit_product') }) };
  if (!entry.subName.trim()) return { field: 'subName', message: S('product_edit_form.enter_sub_code_name') };
  if (!(Number(entry.subPrice) > 0)) return { field: 'subPrice', message: S('product_edit_form.enter_valid_sub_code_price') };
  const fault = partOfCentFault(entry.subPrice) ?? partOfCentFault(entry.subMemberPrice) ?? (await pluFault(entry));
  return fault ? { message: fault } : { subCode: { target }, released: null };
}

/** Nobody finds the number of a product that is new itself. */
async function pluFault({ subPlu, plu, name }: ProductEntry): Promise<string | null> {
  if (subPlu.trim() !== plu.trim()) return (await checkPlu(subPlu, null)).message;
  return new ProductRelationValidator().checkPlu({ newPlu: subPlu, currentPlu: '', holderId: 0, holderName: name, selfId: null }).message;
}

/** What is stored together with `product`, the one of the form. */
export function linkedProducts({ smallPackage, newSmallPackage, subCode, released }: ProductLinks, entry: ProductEntry, product: Product): ProductSave[] {
  const { categoryId, categoryName, unit, productType, isWeighed } = recordOf(entry);
  const common = { categoryId, categoryName, unit, productType, isWeighed, stock: 0, status: 1 };
  const saves: ProductSave[] = [];
  if (newSmallPackage) {
    const price = smallPackage.smallPackagePrice!;
    const costPrice = Money.centsToYuan(Money.yuanToCents(Number(entry.costPrice) / Number(entry.packageQuantity))) || null;
    saves.push({ product: Product.create({ ...common, name: smallPackage.smallPackageName!, price, memberPrice: price, costPrice, barcode: smallPackage.smallPackageBarcode, pluCode: isWeighed ? entry.smallPlu : null }) });
  }
  if (released) saves.push({ product: { ...released, masterProductBarcode: null }, before: released });
  const masterProductBarcode = product.barcode;
  if (subCode?.target) saves.push({ product: { ...subCode.target, masterProductBarcode }, before: subCode.target });
  else if (subCode) {
    const [name, barcode, pluCode] = [entry.subName, entry.subBarcode, entry.subPlu].map((text) => text.trim() || null);
    saves.push({ product: Product.create({ ...common, name: name!, price: Number(entry.subPrice), memberPrice: Number(entry.subMemberPrice) || null, barcode, pluCode, masterProductBarcode }) });
  }
  return saves;
}
