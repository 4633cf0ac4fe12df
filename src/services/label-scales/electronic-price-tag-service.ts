import type { DatabaseConnection } from '../../database/connection';
import { currentId, database } from '../../database/database-helper';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { type ElectronicPriceTagConfig, hanshow } from '../../models/electronic-price-tag';
import { errorCode, platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { exchange } from '../../utils/http';
import { objectOf, parseJson } from '../../utils/json';
import { shared } from '../../utils/registry';
import { Turns } from '../../utils/turns';
import { storedUnit } from '../cart/sold-unit';
import { Notices, tell } from '../shell/notices';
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

/** On which the cashier is told of servers that lack something. */
export const priceTagTopic = 'shelf_labels';

/** Sends names and prices to the servers of electronic shelf labels. Never fails: what went wrong is in the result. */
export class ElectronicPriceTagService {
  private readonly turns = new Turns();

  /** Every product, with what it costs when its turn has come. */
  syncProducts(server: ElectronicPriceTagConfig): Promise<EslSyncResult> {
    return this.inTurn(server, (connection) => bringUp(connection, server, true));
  }

  /** Reachable is a server that answers, whatever it says. */
  testConnection(server: Server): Promise<EslSyncResult> {
    return attempt(async () => {
      const { message, isReachable } = await postBatch(lineTo(server), [], `TEST-${Date.now()}`);
      return result(isReachable ? {} : { message });
    });
  }

  /** Also what the server lacks from before. What it doesn't take now, it lacks until it does. */
  syncProductsByIds(server: ElectronicPriceTagConfig, ids: readonly number[]): Promise<EslSyncResult> {
    return attempt(async () => {
      if (ids.length) await noteLacking(server, ids);
      return this.inTurn(server, (connection) => bringUp(connection, server, false));
    });
  }

  /** To every server that this till can speak with. Answers whether none of them lacks anything; the cashier is told of those that do. */
  async autoSyncByIds(ids: readonly number[]): Promise<boolean> {
    const merchant = database().currentMerchantIdStr;
    try {
      const servers = (await shared(PriceTagServers).load()).filter(({ brand }) => brand === hanshow);
      const results = await Promise.all(servers.map(async (server) => ({ name: server.name, ...(await this.syncProductsByIds(server, ids)) })));
      if (database().currentMerchantIdStr !== merchant) return true;
      const failures = results.filter(({ success }) => !success);
      if (failures.length) {
        const reasons = failures.map(({ name, message }) => `${name}: ${message}`).join('\n');
        tell(S('label_scales.old_tags', { reasons }), { kind: 'warning', topic: priceTagTopic, isRepeated: true, action: { text: S('common.retry'), run: () => this.autoSyncByIds([]) } });
      } else shared(Notices).takeBack(priceTagTopic);
      return !failures.length;
    } catch (error) {
      debugLog(`❌ 电子价签自动同步异常: ${errorText(error)}`);
      return false;
    }
  }

  private async inTurn(server: Server, work: (connection: DatabaseConnection) => Promise<EslSyncResult>): Promise<EslSyncResult> {
    // Another merchant may work here by then.
    const connection = await database().database();
    return this.turns.take(() => attempt(() => work(connection)), addressOf(server));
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
    unit: storedUnit({ unit: row.unit, isWeighed: Number(row.is_weighed) }),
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

/** A product that changes while it is told gets another row, which outlives the push. */
const noteLacking = ({ id }: ElectronicPriceTagConfig, products: readonly number[]) =>
  database().execute('INSERT OR REPLACE INTO price_tag_changes (server_id, product_id) SELECT ?, value FROM json_each(?)', [id, JSON.stringify(products.map((product) => currentId('products', product)))]);

/** Pushes every product, or those that the server lacks. */
async function bringUp(connection: DatabaseConnection, server: ElectronicPriceTagConfig, isAll: boolean): Promise<EslSyncResult> {
  const changes = await connection.query<{ id: number; product: number }>('SELECT id, product_id AS product FROM price_tag_changes WHERE server_id = ? ORDER BY id', [server.id]);
  const lacking = new Set(changes.map(({ product }) => product));
  const items = isAll || lacking.size ? (await readNumberedProducts()).filter(({ id }) => isAll || lacking.has(id)).map(itemOf) : [];
  if (isAll && !items.length) return result({ message: S('label_scales.nothing_to_send') });
  const outcome = items.length ? await push(server, items) : result();
  if (outcome.success && changes.length) await connection.delete('price_tag_changes', 'server_id = ? AND id <= ?', [server.id, changes.at(-1)!.id]);
  return outcome;
}

interface BatchAnswer {
  isAccepted: boolean;
  isReachable: boolean;
  message: string;
}

/** Whatever is wrong with the line itself has a name of its own. */
const certificateTroubles: Readonly<Record<string, TextKey>> = { OTHER: 'label_scales.bad_certificate', OLD_CERTIFICATE: 'label_scales.old_certificate' };

async function postBatch({ url, storeCode, customerStoreCode, certificate }: Line, items: readonly VendorItem[], batchNo: string): Promise<BatchAnswer> {
  if (certificate && !(await platform.files.status(certificate.file))) throw new Error(S('label_scales.no_certificate', { file: certificate.file }));
  const body = { storeCode, customerStoreCode, batchNo, batchSize: String(items.length), items };
  const headers = { 'content-type': 'application/json; charset=utf-8' };
  const { status, text } = await exchange('POST', url, { headers, body, timeouts: { connect: 15_000 } }, (request) => platform.http.request({ ...request, certificate })).catch((error: unknown) => {
    const ofCertificate = certificate && certificateTroubles[errorCode(error)];
    throw new Error(S(ofCertificate || 'label_scales.push_failed', { error: errorText(error) }));
  });
  const refused = (message: string): BatchAnswer => ({ isAccepted: false, isReachable: true, message });
  if (status !== 200) return refused(`HTTP ${status}`);
  const answer = objectOf(parseJson(text));
  if (!answer) return refused(S('label_scales.unreadable_answer', { text: text.slice(0, 200) }));
  if (String(answer.resultCode) === '1001') return { isAccepted: true, isReachable: true, message: '' };
  return refused(`${answer.result ?? ''} ${answer.message ?? ''}`.trim());
}
