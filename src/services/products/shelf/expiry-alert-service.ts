import { currentId, database } from '../../../database/database-helper';
import { containing } from '../../../database/like';
import { localDateText, localTimeText } from '../../../utils/local-time';
import { attempt } from '../attempt';

export type ExpiryStatus = 'expired' | 'expiring' | 'normal';
export type ExpiryStats = Record<ExpiryStatus, number>;

export interface BatchRow {
  id: number;
  batch_no: string | null;
  product_id: number;
  production_date: string | null;
  expiry_date: string | null;
  shelf_life: number | null;
  quantity: number;
  remaining_quantity: number | null;
  purchase_price: number | null;
  supplier_name: string | null;
  remark: string | null;
  product_name: string | null;
  barcode: string | null;
  plu_code: string | null;
  unit: string | null;
  retail_price: number | null;
  status_type: ExpiryStatus;
  /** Days since the batch expired, or until it does. */
  days_diff: number | null;
}

const listedAtMost = 100;

/** What is left of the merchant's deliveries, judged by the day of this place: goods do not expire in Greenwich. */
const activeBatches = `WITH active AS (
  SELECT *, CASE WHEN date(expiry_date) < ? THEN 'expired' WHEN date(expiry_date) <= date(?, ?) THEN 'expiring' ELSE 'normal' END AS status_type
  FROM product_batches WHERE merchant_id = ? AND status = 1 AND remaining_quantity > 0
)`;

const activeArgs = (alertDays: number): (string | null)[] => [localDateText(), localDateText(), `+${Math.trunc(alertDays)} days`, database().currentMerchantIdStr];

/** Tells which deliveries have expired or soon will. Throws where they can't be read: that none has expired must be true. */
export class ExpiryAlertService {
  /** The first to expire first; all kinds when none is given. */
  getAllBatches(alertDays: number, status: ExpiryStatus | null = null, search: string | null = null): Promise<BatchRow[]> {
    const conditions = [...(status ? ['b.status_type = ?'] : []), ...(search ? ["(p.product_name LIKE ? ESCAPE '\\' OR p.barcode LIKE ? ESCAPE '\\' OR b.batch_no LIKE ? ESCAPE '\\')"] : [])];
    const args = [...(status ? [status] : []), ...(search ? Array<string>(3).fill(containing(search)) : [])];
    return database().query<BatchRow>(
      `${activeBatches}
       SELECT b.id, b.batch_no, b.product_id, b.production_date, b.expiry_date, b.shelf_life, b.quantity, b.remaining_quantity, b.purchase_price, b.supplier_name, b.remark,
         p.product_name, p.barcode, p.plu_code, p.unit, p.retail_price, b.status_type,
         (julianday(?) - julianday(b.expiry_date)) * CASE b.status_type WHEN 'expired' THEN 1 ELSE -1 END AS days_diff
       FROM active b LEFT JOIN products p ON p.id = b.product_id
       ${conditions.length ? `WHERE ${conditions.join(' AND ')}` : ''}
       ORDER BY b.expiry_date, b.id LIMIT ?`,
      [...activeArgs(alertDays), localTimeText(), ...args, listedAtMost],
    );
  }

  async getExpiryStats(alertDays: number): Promise<ExpiryStats> {
    const rows = await database().query<{ status: ExpiryStatus; count: number }>(`${activeBatches} SELECT status_type AS status, COUNT(*) AS count FROM active GROUP BY status_type`, activeArgs(alertDays));
    return { expired: 0, expiring: 0, normal: 0, ...Object.fromEntries(rows.map(({ status, count }) => [status, count])) };
  }

  /** Takes a batch off sale; the product's stock stays as it is. */
  markBatchAsProcessed(id: number, remark: string): Promise<boolean> {
    return attempt('标记批次处理失败', false, async () => (await database().update('product_batches', { status: -1, remark, updated_at: localTimeText() }, 'id = ?', [currentId('product_batches', id)])) > 0);
  }
}
