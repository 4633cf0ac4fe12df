import { localFrom } from '../../database/adopt-server-id';
import { database } from '../../database/database-helper';
import { storeChanges } from '../../database/store-change';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { type Product, productFields } from '../../models/product';
import { localTimeText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { OperationLogService } from '../logs/operation-log-service';
import { NotAllowed } from '../session/not-allowed';
import { PermissionService } from '../session/permission-service';
import { type JobFailure, type JobStep, LongJob } from '../shell/long-job';
import { ProductCodeService } from './codes/product-code-service';
import { removeProducts } from './edit-product';

/** What many products can be given at once. */
export interface BatchEdit {
  unit?: string;
  categoryId?: number;
  allowPoints?: 1 | 0;
  allowDiscount?: 1 | 0;
}

/** So many are written in one transaction, which holds up no sale. */
const together = 100;

const gone = (): string => S('product_management.no_such_product');

/** There is nothing left of it that could be tried again. */
export const isGone = ({ reason }: JobFailure<Product>): boolean => reason === gone();

/** What is done to all products that are ticked. It goes on when its page is left, and ends with the login. */
export class ProductBatch {
  readonly job = new LongJob<Product>();
  /** What the job does, or did last. */
  isDeletion = false;

  /** Only these columns are written: whatever else has changed since the list was read stays. Answers whether all of them were gone through. */
  edit(products: readonly Product[], changes: BatchEdit): Promise<boolean> {
    mustBeAllowed(shared(PermissionService).canEditProduct, 'rights.edit_product');
    if (!this.job.isRunning) this.isDeletion = false;
    return this.job.start(products, (part) => editTogether(part, changes), { together });
  }

  delete(products: readonly Product[]): Promise<boolean> {
    mustBeAllowed(shared(PermissionService).canDeleteProduct, 'rights.delete_product');
    if (!this.job.isRunning) this.isDeletion = true;
    return this.job.start(products, deleteTogether, { together });
  }

  dispose(): void {
    this.job.dispose();
  }
}

function mustBeAllowed(isAllowed: boolean, right: TextKey): void {
  if (!isAllowed) throw new NotAllowed(right);
}

async function editTogether(products: readonly Product[], changes: BatchEdit): Promise<JobFailure<Product>[]> {
  const ids = products.map(({ id }) => id!);
  const columns = { ...productFields.columnsFor({ ...changes, ...weighing(changes.unit) }), updated_at: localTimeText() };
  const rows = await database().transaction('batch edit', (txn) => storeChanges(txn, 'products', 'UPDATE', ids, columns, ({ id, barcode }) => (barcode && id >= localFrom ? { locate_barcode: barcode } : {})));
  if (rows.length) void shared(OperationLogService).log(`批量修改 ${rows.length} 个商品`, 'product_edit');
  return missing(products, rows);
}

/** Goods that go over from 斤 to 个 are no longer weighed. */
function weighing(unit: string | undefined): Partial<Product> {
  if (unit === undefined) return {};
  const productType = shared(ProductCodeService).getProductTypeByUnit(unit);
  return { productType, isWeighed: Number(productType === 'weight') };
}

const deleteTogether: JobStep<Product> = async (products) => {
  const removed = await removeProducts(products.map(({ id }) => id!));
  if (removed.length) void shared(OperationLogService).log(`批量删除 ${removed.length} 个商品`, 'product_batch_delete');
  return missing(products, removed);
};

function missing(products: readonly Product[], found: readonly { id: number }[]): JobFailure<Product>[] {
  const ids = new Set(found.map(({ id }) => id));
  return products.filter(({ id }) => !ids.has(database().currentId('products', id!))).map((item) => ({ item, reason: gone() }));
}
