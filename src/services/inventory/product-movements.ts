import { currentId, database } from '../../database/database-helper';
import { dateTime, filledText, type JsonRecord, real } from '../../models/read-json';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { InventoryService } from './inventory-service';

/** What came to the stock of a product, or left it. */
export interface StockMovement {
  /** As it was written down. */
  time: string;
  /** What the server counts it as: "sale", "purchase_inbound". */
  type: string;
  /** What the server calls it. */
  typeName: string | null;
  change: number;
  /** Null where nobody wrote it down. */
  before: number | null;
  after: number | null;
  operator: string;
  remark: string;
  documentNo: string | null;
}

export interface ProductMovements {
  /** The newest first. */
  movements: readonly StockMovement[];
  /** Whether the server has told what it knows; without it there are only those of this till. */
  isWhole: boolean;
}

const localAtMost = 100;

export async function readProductMovements(givenId: number): Promise<ProductMovements> {
  const id = currentId('products', givenId);
  const [there, here] = await Promise.all([
    shared(InventoryService).rows('getProductStockDetails', id).catch((error: unknown) => {
      debugLog(`⚠️ 读取服务器库存记录失败: ${errorText(error)}`);
      return null;
    }),
    database().query('SELECT * FROM stock_records WHERE product_id = ? ORDER BY created_at DESC LIMIT ?', [id, localAtMost]),
  ]);
  return { movements: joinMovements((there ?? []).map(movementOf), here.map(movementOf)), isWhole: there !== null };
}

/** Each that is known on both sides stands once, as the server tells it. */
export function joinMovements(there: readonly StockMovement[], here: readonly StockMovement[]): StockMovement[] {
  const unmatched = [...there];
  const onlyHere = here.filter((movement) => {
    const place = unmatched.findIndex((other) => isSame(movement, other));
    if (place >= 0) unmatched.splice(place, 1);
    return place < 0;
  });
  return [...there, ...onlyHere].sort((one, other) => secondsOf(other) - secondsOf(one));
}

/** The server notes a movement when it hears of it; the number of its document is the same on both sides. */
function isSame(one: StockMovement, other: StockMovement): boolean {
  if (one.change !== other.change) return false;
  if (one.documentNo && other.documentNo) return one.documentNo === other.documentNo;
  return one.type === other.type && secondsOf(one) === secondsOf(other);
}

const secondsOf = ({ time }: StockMovement): number => Math.floor((dateTime(time)?.getTime() ?? 0) / 1000);

function movementOf(record: JsonRecord): StockMovement {
  const first = (...names: string[]): string | null => names.map((name) => filledText(record[name])).find((text) => text !== null) ?? null;
  return {
    time: first('change_time', 'created_at') ?? '',
    type: first('change_type', 'record_type') ?? '',
    typeName: first('change_type_name'),
    change: real(record.change_amount ?? record.change_quantity ?? record.quantity_change) ?? 0,
    before: real(record.stock_before),
    after: real(record.stock_after),
    operator: first('operator_name') ?? '',
    remark: first('remark', 'reason') ?? '',
    documentNo: first('reference_no', 'document_no'),
  };
}
