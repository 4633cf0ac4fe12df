/*
 * Gathers the facts for a new link from the till's products and has the shared validator judge
 * them. Each check looks up who holds the entered code now, compares that with the stored version
 * of the product, and returns the verdict without writing anything. Optional values become null or
 * an empty string on the way, as the validator expects.
 */
import type { Product } from '../../models/product';
import { getLargeProductBySmallBarcode, getProductByBarcode, getProductByPluCode, getSubProductByMasterBarcode } from './product-lookups';
import { ProductRelationValidator, type RelationCheckResult } from './product-relation-validator';

const validator = new ProductRelationValidator();

/** The product whose links are judged: as it is entered, and as it is stored, if it is. */
export interface LinkedSelf {
  barcode: string;
  stored: Product | null;
}

export async function checkSmallPackage({ barcode, stored }: LinkedSelf, small: string): Promise<RelationCheckResult> {
  const parent = await getLargeProductBySmallBarcode(small);
  // For a product not stored yet the id is undefined, so any parent found counts as another one.
  const isOther = parent !== null && parent.id !== stored?.id;
  // The walk starts with the entered code because the new link is not stored yet. With A entering
  // B, B holding C and C holding A, it yields A → B → C → A.
  return validator.checkSmallPackage({
    selfBarcode: barcode,
    smallBarcode: small,
    currentSmallBarcode: stored?.smallPackageBarcode ?? '',
    otherParentBarcode: isOther ? parent.barcode : null,
    otherParentName: isOther ? parent.name : null,
    cyclePath: await validator.findPackageCyclePath(barcode, async (code) => (await getProductByBarcode(code))?.smallPackageBarcode ?? null, small),
  });
}

/** `target` is the product that has the code already. */
export async function checkSubCode({ barcode, stored }: LinkedSelf, subCode: string, target: Product | null): Promise<RelationCheckResult> {
  // Without a barcode the target cannot be named as a master, so there is nothing to look up.
  const further = target?.barcode ? await getSubProductByMasterBarcode(target.barcode) : null;
  return validator.checkSubCode({
    selfBarcode: barcode,
    subCode,
    selfMasterBarcode: stored?.masterProductBarcode ?? '',
    targetExists: target !== null,
    targetName: target?.name ?? null,
    // It may name this one by the barcode that it has had so far.
    targetMasterBarcode: target?.masterProductBarcode === stored?.barcode ? barcode : (target?.masterProductBarcode ?? ''),
    targetSubBarcode: further?.barcode ?? null,
    targetSubName: further?.name ?? null,
  });
}

export async function checkPlu(newPlu: string, stored: Product | null): Promise<RelationCheckResult> {
  // The lookup ignores leading zeros, so the holder can be this very product under another
  // spelling; its id settles that.
  const holder = await getProductByPluCode(newPlu);
  return validator.checkPlu({ newPlu, currentPlu: stored?.pluCode ?? '', holderId: holder?.id ?? null, holderName: holder?.name ?? null, selfId: stored?.id ?? null });
}
