import { database } from '../../../database/database-helper';
import { S } from '../../../l10n/localization-service';
import { text } from '../../../models/read-json';
import { type JsonObject, objectOf } from '../../../utils/json';
import { changeRules } from '../../sync/change-rules';
import { callServer } from '../../sync/server-client';

const path = '/backend/merchant-backend/api/products.php';

/** The columns that are sent, as the server calls them. */
const columns = ['barcode', 'product_name', 'unit', 'category', 'retail_price', 'purchase_price', 'product_type', 'plu_code', 'supplier', 'initial_stock'];

/**
 * A part of a spreadsheet for the shop of `merchant`, whoever has logged in since: `rows` are sent, and `probe` is the barcode or the name of the last one that the shop lacks. Sent
 * twice, goods without a barcode would be there twice.
 */
changeRules.importProducts = {
  target: ({ data }) => JSON.stringify(data.rows),
  name: ({ data }) => S('sync.change_of_import', { count: (data.rows as unknown[]).length }),
  lostAfter: 120_000,
  look: async ({ data }) => ({ isThere: data.probe !== null && (await isAtServer(String(data.probe))) }),
  hasHappened: (before, now) => now.isThere === true && (before.isThere === true ? null : true),
  async send({ no, data }) {
    const merchant = String(data.merchant);
    if (merchant !== database().currentMerchantIdStr) return { verdict: 'never sent', status: 0, body: {}, message: S('sync.change_lost') };
    const body = {
      rows: data.rows,
      header_mapping: Object.fromEntries(columns.entries()),
      type_encoding: 'use_barcode',
      auto_create_category: true,
      auto_create_supplier: true,
    };
    const answer = await callServer({ method: 'POST', path, query: { action: 'import' }, headers: { 'X-Merchant-ID': merchant }, body, idempotencyKey: no, timeouts: { receive: 120_000 } });
    // A refusal that speaks of single rows says of each what became of it.
    const { success_count, errors } = objectOf(answer.body.data) ?? {};
    const isByRow = answer.verdict === 'refused' && (Number(success_count) > 0 || (Array.isArray(errors) && errors.length > 0));
    return isByRow ? { ...answer, verdict: 'accepted' } : answer;
  },
};

async function isAtServer(probe: string): Promise<boolean> {
  const { verdict, body, message } = await callServer({ path, query: { action: 'list', page: '1', size: '50', search: probe } });
  if (verdict !== 'accepted') throw new Error(message);
  const data = objectOf(body.data);
  const products = [data?.list, data?.products, body.data].find(Array.isArray) as JsonObject[] | undefined;
  return (products ?? []).some(({ barcode, product_name, name }) => [barcode, product_name, name].map(text).includes(probe));
}
