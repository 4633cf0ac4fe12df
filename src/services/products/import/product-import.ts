import { makeAutoObservable, observableRef, runInAction, when } from 'mobx';
import { database } from '../../../database/database-helper';
import { places } from '../../../database/executor';
import { S } from '../../../l10n/localization-service';
import { type JsonObject, objectOf } from '../../../utils/json';
import { shared } from '../../../utils/registry';
import { NotAllowed } from '../../session/not-allowed';
import { PermissionService } from '../../session/permission-service';
import { type JobFailure, LongJob } from '../../shell/long-job';
import { hasFetched } from '../../sync/download/completeness';
import { NetworkManager } from '../../sync/network-manager';
import { decideChange, sendChange } from '../../sync/send-change';
import { SyncManager } from '../../sync/sync-manager';
import { pluToBarcode } from '../codes/own-codes';
import { ProductCatalogue } from '../search/product-catalogue';
import './import-change';
import type { ImportRow } from './import-rows';

export interface ImportResult {
  succeeded: number;
  failures: readonly JobFailure<ImportRow>[];
  newCategories: number;
  newSuppliers: number;
}

/** Milliseconds that another sync may take before the goods are fetched. */
const patience = 120_000;

/** As many as one request takes. */
const together = 300;

/** So many values does one question to the database take. */
const askedTogether = 5000;

/** Brings the goods of a spreadsheet into the shop, by way of the server. It goes on when its panel is closed. */
export class ProductImport {
  file: string | null = null;
  rows: readonly ImportRow[] = [];
  result: ImportResult | null = null;
  /** What follows the last request: the goods come here as well. */
  isFinishing = false;
  /** From its first question to its result: also while one that was stopped ends what it has sent. */
  isRunning = false;
  readonly job = new LongJob<ImportRow>();
  private merchant: string | null = null;
  /** Whether some of these rows may be in the shop already, and whether this till has learned all that was imported. */
  private wasSent = false;
  private isUpToDate = true;
  /** Those of which nobody said what became of them. */
  private unsure: ImportRow[] = [];

  constructor() {
    makeAutoObservable<this, 'merchant' | 'wasSent' | 'isUpToDate' | 'unsure'>(
      this,
      { rows: observableRef, result: observableRef, job: false, merchant: false, wasSent: false, isUpToDate: false, unsure: false },
      { deep: false, autoBind: true },
    );
  }

  /** For whoever opens the panel: another merchant's file is none of theirs. */
  open(): void {
    if (this.merchant !== database().currentMerchantIdStr) this.take(null, []);
  }

  /** In place of the file before. */
  take(file: string | null, rows: readonly ImportRow[]): void {
    this.job.forget();
    const merchant = database().currentMerchantIdStr;
    // What came of the file before may still have to be fetched.
    const isUpToDate = this.isUpToDate || this.merchant !== merchant;
    Object.assign(this, { file, rows, result: null, isFinishing: false, wasSent: false, isUpToDate, merchant });
  }

  /** A second time, only what the shop lacks is sent. Throws where it cannot begin; null where the login ended first. */
  async start(): Promise<ImportResult | null> {
    if (!shared(PermissionService).canImportExportProducts) throw new NotAllowed('rights.import_products');
    if (this.isRunning) return null;
    this.isRunning = true;
    this.job.forget();
    try {
      return await this.carryOut();
    } finally {
      runInAction(() => (this.isRunning = false));
    }
  }

  private async carryOut(): Promise<ImportResult | null> {
    // Another till, or this one before it was started anew, may have brought in the same sheet.
    const { isUpToDate } = this;
    if (!(await this.fetchGoods()) && !(isUpToDate && (await hasFetched('products')))) throw new Error(S('batch_import.no_sync'));
    const { rows, merchant } = this;
    const lacking = await lackingRows(rows);
    const firstByPlu = new Map([...lacking].filter(({ pluCode }) => pluCode).toReversed().map((row) => [row.pluCode, row]));
    await shared(ProductCatalogue).load();
    const wanted = this.wasSent ? rows.filter((row) => lacking.has(row)) : rows;
    const made = { newCategories: 0, newSuppliers: 0 };
    Object.assign(this, { result: null, wasSent: true, isUpToDate: false, unsure: [] });
    const work = async (part: readonly ImportRow[]): Promise<JobFailure<ImportRow>[]> => {
      const faultOf = (row: ImportRow): string | null => row.fault ?? (lacking.has(row) ? takenCode(row, firstByPlu.get(row.pluCode) ?? row) : barcodeOf(row) ? null : S('batch_import.is_there'));
      const faulty = part.flatMap((item) => ({ item, reason: faultOf(item) })).filter((row): row is JobFailure<ImportRow> => row.reason !== null);
      const sound = part.filter((row) => !faultOf(row));
      return sound.length ? [...faulty, ...(await this.send(sound, lacking, made))] : faulty;
    };
    await this.job.start(wanted, work, { together });
    // What was begun before somebody stopped it counts as well.
    if (this.job.state === 'idle' || this.rows !== rows || merchant !== database().currentMerchantIdStr) return null;
    return this.finish(made);
  }

  private async finish(made: Pick<ImportResult, 'newCategories' | 'newSuppliers'>): Promise<ImportResult> {
    this.isFinishing = true;
    try {
      await this.fetchGoods();
      const missing = await lackingRows(this.unsure);
      const unsaid = this.unsure.filter((row) => missing.has(row)).map((item) => ({ item, reason: S('batch_import.no_answer') }));
      const failures = [...this.job.failures, ...unsaid].toSorted((one, other) => one.item.rowNumber - other.item.rowNumber);
      const result = { succeeded: this.job.done - new Set(failures.map(({ item }) => item)).size, failures, ...made };
      runInAction(() => (this.result = result));
      return result;
    } finally {
      runInAction(() => (this.isFinishing = false));
    }
  }

  private async fetchGoods(): Promise<boolean> {
    const manager = shared(SyncManager);
    // What is under way now may have begun before the goods were there.
    await when(() => !manager.isBusy, { timeout: patience }).catch(() => undefined);
    // The till may not have noticed yet that the server is back.
    await shared(NetworkManager).checkConnection();
    this.isUpToDate = (await manager.syncDownload()) && (await hasFetched('products'));
    return this.isUpToDate;
  }

  /** Answers those that the server refused. */
  private async send(rows: readonly ImportRow[], lacking: ReadonlySet<ImportRow>, made: { newCategories: number; newSuppliers: number }): Promise<JobFailure<ImportRow>[]> {
    const last = rows.findLast((row) => lacking.has(row));
    const no = crypto.randomUUID();
    const data = { merchant: this.merchant, rows: rows.map(requestRow), probe: last ? barcodeOf(last) || last.name : null };
    const outcome = await sendChange({ no, kind: 'importProducts', data });
    if (outcome.state !== 'done') {
      if (outcome.state === 'refused') return rows.map((item) => ({ item, reason: outcome.message }));
      this.unsure.push(...rows);
      // The goods themselves will tell: nobody needs to be asked.
      await decideChange(no, true);
      return [];
    }
    const { data: answer } = outcome;
    const created = objectOf(answer.auto_created) ?? {};
    made.newCategories += Number(created.categories) || 0;
    made.newSuppliers += Number(created.suppliers) || 0;
    const failures = failuresOf(rows, answer);
    const refused = new Set(failures.map(({ item }) => item));
    const isWhole = !('isThere' in answer) && refused.size >= (Number(answer.fail_count) || 0) && Number(answer.success_count ?? rows.length) + refused.size >= rows.length;
    if (!isWhole) this.unsure.push(...rows.filter((row) => !refused.has(row)));
    return failures;
  }
}

/** The server counts the rows of a request from 1. */
function failuresOf(rows: readonly ImportRow[], { errors }: JsonObject): JobFailure<ImportRow>[] {
  const reasons = new Map<ImportRow, string[]>();
  for (const entry of Array.isArray(errors) ? errors.map(objectOf) : []) {
    const item = rows[Number(entry?.row) - 1];
    if (item) reasons.set(item, [...(reasons.get(item) ?? []), String(entry!.error ?? '未知错误')]);
  }
  return [...reasons].map(([item, texts]) => ({ item, reason: texts.join('; ') }));
}

const barcodeOf = ({ barcode, pluCode }: ImportRow): string => barcode || (pluCode ? pluToBarcode(pluCode) : '');

/** Why goods that the shop lacks can't have their codes: scans would sell the others that have them. Of those in the sheet with one PLU, the first has it. */
function takenCode(row: ImportRow, firstOfPlu: ImportRow): string | null {
  const catalogue = shared(ProductCatalogue);
  const holder = catalogue.findByBarcode(barcodeOf(row));
  if (holder) return S('product_edit_form.extra_taken', { name: holder.name });
  const plu = row.pluCode ? String(row.pluCode) : '';
  const weighed = catalogue.findByPlu(plu) ?? (firstOfPlu === row ? null : firstOfPlu);
  return weighed && S('relations.plu_taken', { plu, name: weighed.name });
}

/** Always with a fraction, as the server's own sheets have it. */
const priceText = (price: number): string => (Number.isInteger(price) ? price.toFixed(1) : String(price));

function requestRow(row: ImportRow): string[] {
  const { name, unit, category, retailPrice, purchasePrice, productType, pluCode, supplier, stock } = row;
  const price = purchasePrice === null ? '0' : priceText(purchasePrice);
  return [barcodeOf(row), name, unit, category, priceText(retailPrice), price, productType || (pluCode && unit !== '份' ? '称重商品' : ''), pluCode === null ? '' : String(pluCode), supplier, String(stock)];
}

/** Those that this till does not know as goods of the shop: by their barcode, else by their name. */
async function lackingRows(rows: readonly ImportRow[]): Promise<Set<ImportRow>> {
  const codes = await knownAmong('barcode', rows.map(barcodeOf).filter(Boolean));
  const names = await knownAmong('product_name', rows.filter((row) => !barcodeOf(row)).map(({ name }) => name));
  return new Set(rows.filter((row) => (barcodeOf(row) ? !codes.has(barcodeOf(row)) : !names.has(row.name))));
}

async function knownAmong(column: 'barcode' | 'product_name', values: readonly string[]): Promise<Set<string>> {
  const known = new Set<string>();
  for (let first = 0; first < values.length; first += askedTogether) {
    const part = values.slice(first, first + askedTogether);
    const rows = await database().query<{ value: string }>(`SELECT ${column} AS value FROM products WHERE merchant_id = ? AND ${column} IN (${places(part)})`, [database().currentMerchantIdStr, ...part]);
    for (const { value } of rows) known.add(String(value));
  }
  return known;
}
