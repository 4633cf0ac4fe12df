import type { DatabaseConnection } from '../../database/connection';
import { type Executor, places } from '../../database/executor';
import { integer } from '../../models/read-json';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { ServerStock } from '../inventory/server-stock';
import { OwnWrites } from '../sync/download/own-writes';
import type { ServerRow } from '../sync/download/page-reader';
import { saveRuleFor, watchedTable } from '../sync/download/rules';
import type { SaveRule, Slice } from '../sync/download/save-rule';
import type { SyncRun } from '../sync/sync-run';
import { SoonSync } from './soon-sync';
import { storePushed } from './store-pushed';

/** A burst is written together, so long after its last product. */
const quiet = 500;
/** However long it lasts, its first product waits no longer. */
const patience = 3000;
/** Goods are often sold several times in a row: their stock is asked for so long after the first. */
const stockDelay = 2000;
/** So few that neither a frame nor a sale has to wait for them. */
const sliceSize = 50;

interface Told {
  product: ServerRow;
  /** By the machine's clock, in milliseconds. */
  at: number;
}

/** Changed products on their way into the table. */
export class PushedProducts {
  private run: SyncRun | null = null;
  private readonly waiting = new Map<number, Told>();
  private waitingSince = 0;
  /** What is written here while they wait, for as long as the merchant's file is open: a sale can move the same stock. */
  private writes: { connection: DatabaseConnection; noted: Promise<OwnWrites> } | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** Of which the server told a stock that was moved here since. */
  private readonly moved = new Set<number>();
  private asking: ReturnType<typeof setTimeout> | undefined;
  private isWriting = false;

  add(run: SyncRun, product: ServerRow): void {
    const id = integer(product.id);
    if (!id) return debugLog('⚠️ [推送] 商品缺少ID');
    if (run.merchantId !== this.run?.merchantId) this.waiting.clear();
    this.run = run;
    const earlier = this.waiting.get(id);
    this.waiting.set(id, { product: { ...earlier?.product, ...product }, at: Date.now() });
    void this.watch(run.connection);
    if (!this.timer) this.waitingSince = performance.now();
    else if (performance.now() - this.waitingSince > patience - quiet) return;
    clearTimeout(this.timer);
    this.timer = setTimeout(this.write, quiet);
  }

  /** What was changed a moment ago must not come back. */
  async remove(run: SyncRun, ids: readonly number[]): Promise<void> {
    for (const id of ids) this.waiting.delete(id);
    await run.connection.delete('products', `id IN (${places(ids)})`, ids);
  }

  dispose(): void {
    clearTimeout(this.timer);
    clearTimeout(this.asking);
    this.waiting.clear();
  }

  private watch(connection: DatabaseConnection): Promise<OwnWrites> {
    if (this.writes?.connection !== connection) {
      this.writes = { connection, noted: OwnWrites.note(connection, 'push', [watchedTable({ name: 'products', tableName: 'products' })]) };
      this.writes.noted.catch(() => (this.writes = null));
    }
    return this.writes.noted;
  }

  private readonly write = async (): Promise<void> => {
    this.timer = undefined;
    if (this.isWriting) return;
    this.isWriting = true;
    try {
      while (this.waiting.size && this.run?.isLive) await this.writeSlice(this.run);
    } catch (error) {
      if (!this.run?.isLive) return;
      debugLog(`⚠️ [推送] 批量更新商品失败: ${errorText(error)}`);
      // The rest comes with everything else: written after that, it would bring old prices back.
      this.waiting.clear();
      shared(SoonSync).ask();
    } finally {
      this.isWriting = false;
    }
  };

  private async writeSlice(run: SyncRun): Promise<void> {
    const writes = await this.watch(run.connection);
    const toldAt = new Map<number, number>();
    const take = (): ServerRow[] => {
      const slice = [...this.waiting].slice(0, sliceSize);
      for (const [id, { at }] of slice) {
        this.waiting.delete(id);
        toldAt.set(id, at);
      }
      return slice.map(([, { product }]) => product);
    };
    const outdated = await storePushed(run, 'products', take, { uniqueBy: 'barcode', rule, since: { writes, toldAt: (id) => toldAt.get(id)! } });
    if (outdated.whole.length) shared(SoonSync).ask();
    else if (outdated.figures.length) this.askForStock(run, outdated.figures);
    if (!this.waiting.size) await writes.forget(Date.now());
  }

  /** Neither figure is right: the server did not know of what moved here, nor the till of what moved there. */
  private askForStock({ connection }: SyncRun, ids: readonly number[]): void {
    for (const id of ids) this.moved.add(id);
    this.asking ??= setTimeout(() => {
      const goods = [...this.moved];
      this.asking = undefined;
      this.moved.clear();
      if (connection.isOpen) shared(ServerStock).moved(goods);
    }, stockDelay);
  }
}

const usual = saveRuleFor('products');

const rule: SaveRule = {
  ...usual,
  fields(row) {
    usual.fields?.(row);
    const isWeighed = integer(row.is_weight_product ?? row.is_weighed);
    if (isWeighed !== null) row.product_type ??= isWeighed === 1 ? 'weight' : 'normal';
  },
  async merge(slice, txn) {
    await keepUnits(slice, txn);
    return usual.merge?.(slice, txn);
  },
};

/** Whoever knows no unit says 件: that is no reason to forget the one that a price is meant for. */
async function keepUnits({ drafts }: Slice, txn: Executor): Promise<void> {
  const vague = [...drafts].filter(([, { unit }]) => unit === '件').map(([id]) => id);
  if (!vague.length) return;
  const rows = await txn.query<{ id: number }>(`SELECT id FROM products WHERE id IN (${places(vague)}) AND COALESCE(NULLIF(unit, ''), unit_name, '') NOT IN ('', '件')`, vague);
  for (const { id } of rows) for (const column of ['unit', 'unit_name']) delete drafts.get(id)![column];
}
