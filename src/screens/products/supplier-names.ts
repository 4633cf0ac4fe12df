/*
 * Gathers supplier names with their mnemonics, first from the supplier choices, then from the
 * given products. The Map is keyed by the trimmed name, so a supplier appears once and its
 * existing mnemonic wins over a generated one.
 */
import type { Product } from '../../models/product';
import { generateMnemonicCode } from '../../services/products/codes/mnemonic-code';
import { readChoices } from '../../services/products/product-choices';

export interface SupplierName {
  name: string;
  /** Its initials find it too. */
  mnemonic: string;
}

/** The suppliers of the shop, and those that only its goods name. */
export async function readSupplierNames(products: readonly Product[]): Promise<SupplierName[]> {
  const mnemonics = new Map((await readChoices('supplier')).map(({ name, mnemonic }) => [name.trim(), mnemonic.trim().toUpperCase()]));
  for (const { supplierName } of products) {
    const name = supplierName?.trim();
    if (name && !mnemonics.has(name)) mnemonics.set(name, generateMnemonicCode(name));
  }
  // Choices, unlike products, are not tested for blank names above.
  mnemonics.delete('');
  return [...mnemonics].map(([name, mnemonic]) => ({ name, mnemonic })).sort((one, other) => (one.name < other.name ? -1 : 1));
}
