export interface PackageParent {
  barcode: string;
  stock: number;
  /** How many of the smaller package one of these holds. */
  packagingQuantity: number | null;
}

const levelsAtMost = 5;

/** What can be sold of a product when its larger packages are opened for it. */
export class PackageStockCalculator {
  async effectiveSellableStock(barcode: string | null, parentOf: (barcode: string) => Promise<PackageParent | null>, ownStock: number): Promise<number> {
    let current = barcode?.trim() ?? '';
    if (!current) return ownStock;
    const seen = new Set([current]);
    let total = ownStock;
    let multiplier = 1;
    for (let level = 0; level < levelsAtMost; level++) {
      const parent = await parentOf(current);
      current = parent?.barcode.trim() ?? '';
      if (!parent || !current || seen.has(current)) break;
      seen.add(current);
      if (!parent.packagingQuantity || parent.packagingQuantity <= 0) break;
      multiplier *= parent.packagingQuantity;
      total += Math.max(0, Math.floor(parent.stock)) * multiplier;
    }
    return total;
  }

  static formatQty(quantity: number): string {
    const whole = Math.sign(quantity) * Math.round(Math.abs(quantity));
    return Math.abs(quantity - whole) < 0.000001 ? String(whole) : quantity.toFixed(3);
  }
}
