import type { Values } from '../../database/executor';
import { shared } from '../../utils/registry';
import { ProductEvents, type ScaleProduct } from './product-events';

type Weighing = Pick<ScaleProduct, 'is_weighed' | 'product_type'>;

/** Label-printing scales know goods by a number of up to four digits; others do not concern them. */
export function tellScales(id: number, row: Values, weighing: Weighing): void {
  const plu = Number(row.plu_code);
  if (!Number.isInteger(plu) || plu < 1 || plu > 9999) return;
  const { product_name, plu_code, retail_price, unit, category_id, barcode } = row as unknown as ScaleProduct;
  shared(ProductEvents).tell({ kind: 'plu', product: { id, product_name, plu_code, retail_price, unit, unit_name: unit, category_id, barcode, ...weighing } });
}
