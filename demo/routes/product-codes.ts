/*
 * Hands out product codes and answers for the barcode library. PLU numbers are reserved in the
 * shop's own records under a random token, and confirming or releasing one needs both the number
 * and that token. Generated barcodes take their number from a counter of the shop. The library
 * lies in the backend's records instead, so every shop reads and fills the same one.
 */
import { randomUUID } from 'node:crypto';
import type { Shop } from '../backend';
import type { Routes } from '../call';
import { present } from './resource';

const api = '/api/merchant/products';
const library = '/backend/platform-admin/api/barcode-client.php';

/** Tills without a connection take theirs from 2000 to 2999; scales know four digits. */
const firstPlu = 3000;
const lastPlu = 9999;

export const productCodeRoutes: Routes = {
  [`GET ${api} reserve-plu`]: {
    answer({ shop }) {
      // Nothing is awaited between the search and the reservation, so two requests cannot get the
      // same number.
      const plu = freePlu(shop);
      if (plu === undefined) return { success: false, message: 'PLU已用完' };
      const reserve_token = randomUUID();
      shop.records('plu_reservations').add({ plu, reserve_token });
      // The barcode is the PLU filled up to five digits: 3000 becomes 03000.
      return { success: true, data: { plu, barcode: String(plu).padStart(5, '0'), reserve_token } };
    },
  },
  [`POST ${api} confirm-plu`]: {
    answer({ shop, body: { plu, reserve_token } }) {
      // Confirming only checks the reservation. It stays in the records, so `freePlu` counts the
      // number as taken until it is released.
      const known = shop.records('plu_reservations').find({ plu, reserve_token });
      return known ? { success: true, message: 'PLU已确认' } : { success: false, message: 'PLU预留不存在' };
    },
  },
  [`POST ${api} release-plu`]: {
    answer({ shop, body: { plu, reserve_token } }) {
      const reservations = shop.records('plu_reservations');
      const known = reservations.find({ plu, reserve_token });
      if (known) reservations.remove(known);
      return known ? { success: true, message: 'PLU已释放' } : { success: false, message: 'PLU预留不存在' };
    },
  },
  [`GET ${api} generate_barcode`]: {
    answer({ shop }) {
      // The empty row is added for its id alone: id 7 gives 99000007.
      const { id } = shop.records('own_barcodes').add({});
      return { success: true, data: { barcode: `99${String(id).padStart(6, '0')}` } };
    },
  },

  [`GET ${library} query`]: {
    open: true,
    answer({ backend, query: { barcode } }) {
      const known = backend.records('barcode_library').find({ barcode });
      return known ? { success: true, data: known } : { success: false, message: '未找到该条码' };
    },
  },
  [`POST ${library} upload`]: {
    open: true,
    answer({ backend, body }) {
      const { barcode, product_name, unit_name, category_name, retail_price, image_url } = body;
      if (!present(barcode) || !present(product_name)) return { success: false, message: '条码和名称不能为空' };
      const records = backend.records('barcode_library');
      const exists = records.find({ barcode }) !== undefined;
      // The first upload of a barcode wins. A later one changes nothing, yet succeeds with
      // `uploaded` false.
      if (!exists) records.add({ barcode, product_name, unit_name, category_name, retail_price, image_url });
      return { success: true, message: exists ? '条码已存在' : '上传成功', data: { uploaded: !exists, exists } };
    },
  },
};

/** The next after the greatest; at the end of the range, the lowest that is free. */
function freePlu(shop: Shop): number | undefined {
  const codes = [...shop.records('products').all().map(({ plu_code }) => plu_code), ...shop.records('plu_reservations').all().map(({ plu }) => plu)];
  // Products without a PLU drop out here, as do codes outside the range, such as 2001.
  const taken = new Set(codes.map(Number).filter((code) => code >= firstPlu && code <= lastPlu));
  // With nothing taken this gives 3000; with 3000 and 3005 taken, 3006. Once 9999 is taken it
  // gives 10000, and the search below looks for gaps.
  const next = Math.max(firstPlu - 1, ...taken) + 1;
  if (next <= lastPlu) return next;
  for (let plu = firstPlu; plu <= lastPlu; plu++) if (!taken.has(plu)) return plu;
  return undefined;
}
