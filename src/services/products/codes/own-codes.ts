import type { Executor } from '../../../database/executor';
import { S } from '../../../l10n/localization-service';

/** Numbers for loose goods that every till hands out by itself while the server cannot be asked; scales know four digits. */
const own = { first: 2000, last: 2999 } as const;

/** Every number of the till's own range belongs to a product. */
export class PluExhaustedError extends Error {
  override readonly name = 'PluExhaustedError';
  constructor() {
    super(S('product.own_plus_used_up'));
  }
}

export const pluToBarcode = (plu: number): string => String(plu).padStart(5, '0');

/** Two tills hand out the same ones: such a barcode does not say that two products are the same. */
export const isOwnBarcode = (barcode: unknown): boolean => /^02\d{3}$/.test(String(barcode));

/** The number after the greatest: scales may still hold one that was freed below it. After the last, the lowest free one. `promised`: to products that are not stored yet. */
export async function nextOwnPlu(executor: Executor, promised: readonly number[] = []): Promise<number> {
  const { first, last } = own;
  const taken = new Set([...(await takenPlus(executor)), ...promised]);
  const greatest = Math.max(first - 1, ...[...taken].filter((plu) => plu >= first && plu <= last));
  const range = Array.from({ length: last - first + 1 }, (_, index) => first + index);
  for (const plu of [...range.filter((number) => number > greatest), ...range]) {
    if (!taken.has(plu) && !(await isTaken(executor, pluToBarcode(plu)))) return plu;
  }
  throw new PluExhaustedError();
}

export async function takenPlus(executor: Executor): Promise<Set<number>> {
  const rows = await executor.query<{ plu: number }>("SELECT DISTINCT CAST(plu_code AS INTEGER) AS plu FROM products WHERE plu_code IS NOT NULL AND plu_code != ''");
  return new Set(rows.map(({ plu }) => plu));
}

export async function isTaken(executor: Executor, barcode: string): Promise<boolean> {
  const rows = await executor.query('SELECT id FROM products WHERE barcode = ? UNION ALL SELECT product_id FROM product_extra_barcodes WHERE barcode = ? LIMIT 1', [barcode, barcode]);
  return rows.length > 0;
}
