import { currentId } from '../../database/database-helper';
import { S } from '../../l10n/localization-service';
import { type ElectronicPriceTagConfig, hanshow } from '../../models/electronic-price-tag';
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { exchange } from '../../utils/http';
import { objectOf, parseJson } from '../../utils/json';
import { shared } from '../../utils/registry';
import { Turns } from '../../utils/turns';
import { tell } from '../shell/notices';
import { PriceTagServers } from './price-tag-servers';
import { readNumberedProducts, type ScaleProductRow } from './scale-products';

/** How a push to a shelf-label server, or a test of it, has ended. */
export interface EslSyncResult {
  success: boolean;
  total: number;
  /** In batches that the server has accepted. */
  sent: number;
  /** After a failure, the number of the batch that failed. */
  batches: number;
  message: string | null;
}

type Server = Pick<ElectronicPriceTagConfig, 'brand' | 'extra'>;

const result = (values: Partial<EslSyncResult> = {}): EslSyncResult => ({ success: !values.message, total: 0, sent: 0, batches: 0, message: null, ...values });

const batchSize = 1000;

/** Sends names and prices to the servers of electronic shelf labels. Never fails: what went wrong is in the result. */
export class ElectronicPriceTagService {
  private readonly turns = new Turns();
  /** Changed products that wait for a server. */
  private readonly waiting = new Map<string, Set<number>>();

  /** Every product, with what it costs when its turn has come. */
  syncProducts(server: Server): Promise<EslSyncResult> {
    return this.inTurn(server, async () => {
      const items = (await readNumberedProducts()).map(itemOf);
      return items.length ? push(server, items) : result({ message: S('label_scales.nothing_to_send') });
    });
  }

  /** Reachable is a server that answers, whatever it says. */
  testConnection(server: Server): Promise<EslSyncResult> {
    return attempt(async () => {
      const { message, isReachable } = await postBatch(lineTo(server), [], `TEST-${Date.now()}`);
      return result(isReachable ? {} : { message });
    });
  }

  syncProductsByIds(server: Server, ids: readonly number[]): Promise<EslSyncResult> {
    const address = addressOf(server);
    const waiting = this.waiting.get(address) ?? new Set();
    this.waiting.set(address, waiting);
    for (const id of ids) waiting.add(id);
    return this.inTurn(server, async () => {
      const taken = [...waiting];
      waiting.clear();
      const outcome = await attempt(() => pushThese(server, taken));
      // Others may have asked for some of them: whoever comes next takes them along.
      if (!outcome.success) for (const id of taken) waiting.add(id);
      return outcome;
    });
  }

  /** To every server that this till can speak with; the cashier is told of those that did not take them. */
  async autoSyncByIds(ids: readonly number[]): Promise<void> {
    if (!ids.length) return;
    try {
      const servers = (await shared(PriceTagServers).load()).filter(({ brand }) => brand === hanshow);
      const results = await Promise.all(servers.map(async (server) => ({ name: server.name, ...(await this.syncProductsByIds(server, ids)) })));
      const failures = results.filter(({ success }) => !success);
      if (!failures.length) return;
      const reasons = failures.map(({ name, message }) => `${name}: ${message}`).join('\n');
      tell(S('label_scales.old_tags', { reasons }), { kind: 'warning', topic: 'shelf_labels', seconds: 20, action: { text: S('common.retry'), run: () => this.autoSyncByIds(ids) } });
    } catch (error) {
      debugLog(`❌ 电子价签自动同步异常: ${errorText(error)}`);
    }
  }

  private inTurn(server: Server, work: () => Promise<EslSyncResult>): Promise<EslSyncResult> {
    return this.turns.take(() => attempt(work), addressOf(server));
  }
}

const addressOf = ({ brand, extra }: Server): string => JSON.stringify([brand, extra.baseUrl, extra.customerStoreCode, extra.storeCode]);

async function attempt(work: () => Promise<EslSyncResult>): Promise<EslSyncResult> {
  try {
    return await work();
  } catch (error) {
    const message = errorText(error);
    debugLog(`❌ 电子价签: ${message}`);
    return result({ message });
  }
}

type VendorItem = Record<string, string>;

/** A product without a barcode is known by its number. */
function itemOf({ barcode, plu_code, product_name, retail_price, ...row }: ScaleProductRow): VendorItem {
  const more = {
    ean: barcode,
    brand: row.brand,
    unit: row.unit,
    placeOfOrigin: row.origin,
    specification: row.specifications,
    supplierName: row.supplier_name,
    level1CategoryName: row.category_name,
  };
  const filled = Object.entries(more).flatMap(([key, value]) => (value && String(value).trim() ? [[key, String(value).trim()]] : []));
  return { sku: barcode || plu_code, itemName: product_name ?? '', price1: (Number(retail_price) || 0).toFixed(2), ...(Object.fromEntries(filled) as VendorItem) };
}

interface Line {
  url: string;
  storeCode: string;
  customerStoreCode: string;
  certificate: { file: string; password: string } | undefined;
}

/** Throws, in words for the cashier, where something is missing. */
function lineTo({ brand, extra }: Server): Line {
  if (brand !== hanshow) throw new Error(S('label_scales.brand_not_connected', { brand }));
  const [baseUrl, customerStoreCode, storeCode, file, storePass, keyPass] = ['baseUrl', 'customerStoreCode', 'storeCode', 'certPath', 'storePass', 'keyPass'].map((key) => extra[key]?.trim() ?? '') as [string, string, string, string, string, string];
  if (!baseUrl || !customerStoreCode || !storeCode) throw new Error(S('label_scales.server_incomplete'));
  const url = `${baseUrl.replace(/\/+$/, '')}/${encodeURIComponent(customerStoreCode)}/${encodeURIComponent(storeCode)}`;
  return { url, storeCode, customerStoreCode, certificate: file ? { file, password: storePass || keyPass } : undefined };
}

async function push(server: Server, items: readonly VendorItem[]): Promise<EslSyncResult> {
  const line = lineTo(server);
  const total = items.length;
  for (let sent = 0, batches = 1; ; batches++) {
    const batch = items.slice(sent, sent + batchSize);
    const { isAccepted, message } = await postBatch(line, batch, `${Date.now()}-${batches}`);
    if (!isAccepted) return result({ total, sent, batches, message: S('label_scales.batch_failed', { number: batches, message }) });
    sent += batch.length;
    if (sent === total) return result({ total, sent, batches });
  }
}

async function pushThese(server: Server, ids: readonly number[]): Promise<EslSyncResult> {
  const wanted = new Set(ids.map((id) => currentId('products', id)));
  const items = wanted.size ? (await readNumberedProducts()).filter(({ id }) => wanted.has(id)).map(itemOf) : [];
  return items.length ? push(server, items) : result();
}

interface BatchAnswer {
  isAccepted: boolean;
  isReachable: boolean;
  message: string;
}

async function postBatch({ url, storeCode, customerStoreCode, certificate }: Line, items: readonly VendorItem[], batchNo: string): Promise<BatchAnswer> {
  if (certificate && !(await platform.files.status(certificate.file))) throw new Error(S('label_scales.no_certificate', { file: certificate.file }));
  const body = { storeCode, customerStoreCode, batchNo, batchSize: String(items.length), items };
  const headers = { 'content-type': 'application/json; charset=utf-8' };
  const { status, text } = await exchange('POST', url, { headers, body, timeouts: { connect: 15_000 } }, (request) => platform.http.request({ ...request, certificate })).catch((error: unknown) => {
    // Whatever is wrong with the line itself has a name of its own.
    const isOwnCertificate = certificate && (error as { code?: unknown }).code === 'OTHER';
    throw new Error(S(isOwnCertificate ? 'label_scales.bad_certificate' : 'label_scales.push_failed', { error: errorText(error) }));
  });
  const refused = (message: string): BatchAnswer => ({ isAccepted: false, isReachable: true, message });
  if (status !== 200) return refused(`HTTP ${status}`);
  const answer = objectOf(parseJson(text));
  if (!answer) return refused(S('label_scales.unreadable_answer', { text: text.slice(0, 200) }));
  if (String(answer.resultCode) === '1001') return { isAccepted: true, isReachable: true, message: '' };
  return refused(`${answer.result ?? ''} ${answer.message ?? ''}`.trim());
}
