/*
 * Plays the group-buying platform for a demo shop, on records that settingsOf creates at first
 * use. A scanned code goes to quickVerify, which redeems a lone coupon at once but answers with a
 * choice when an order holds several; verifyConfirm then redeems the chosen ones through the same
 * redeem function. Redeeming marks the coupon, writes a record and turns mapped packages into cart
 * lines, and cancelVerify finds its way back from the record to the coupon by origin_code. Coupons
 * hold amounts in hundredths of a yuan, records hold them as text in yuan.
 */
import type { Shop } from '../backend';
import type { Call, Routes } from '../call';
import { localTime } from '../clock';
import type { Fields, Row } from '../records';
import { page, rowsOf } from './resource';

const script = '/backend/merchant-backend/api/pos_douyin_api.php';

const solutions = [
  { solution_key: 'retail', label: '零售', desc: '超市、便利店、生鲜' },
  { solution_key: 'catering', label: '餐饮', desc: '餐厅、小吃、饮品' },
];

const packages = [
  { sku_id: '7001', sku_title: '水果双人套餐', pay_amount: 1990, original_amount: 2980 },
  { sku_id: '7002', sku_title: '早餐牛奶套餐', pay_amount: 1280, original_amount: 0 },
];

/** With what customers have bought: codes 90010001 to 90010040, the last three in one order, which has a link; and the goods of the first package. */
function settingsOf(shop: Shop): Row {
  // The settings row doubles as the sign that the shop has been filled, so it is added last and
  // coupons and mappings are created no second time. Nothing in here may call coupons() or
  // mappings(): they call settingsOf again, which would recurse without end while the row is
  // missing.
  const records = shop.records('group_settings');
  const [stored] = records.all();
  if (stored) return stored;
  for (let index = 1; index <= 40; index++) {
    // Even numbers get the first package and odd ones the second, so 90010002 is sku 7001 and
    // 90010001 is sku 7002. From index 38 on the coupons share order 5501.
    shop.records('group_coupons').add({ ...packages[index % 2]!, origin_code: String(90_010_000 + index), encrypted_code: `E${index}`, order_id: index > 37 ? '5501' : null, is_used: false });
  }
  // Takes the first two products the shop has at this moment, in quantities 1 and 2. A shop with
  // fewer products gets a shorter list.
  const items = shop.records('products').all().slice(0, 2).map(({ id }, sort_order) => ({ local_product_id: id, quantity: 1 + sort_order, price_mode: 0, sort_order }));
  shop.records('group_mappings').add({ dy_sku_id: '7001', dy_sku_title: '水果双人套餐', dy_product_id: '', items });
  return records.add({ bound: true, platform_ready: true, poi_id: '6601', account_id: '8801', poi_name: '示范超市', bound_at: localTime(), solution_key: 'retail', source: 'auto', auto_add_cart: true, print_verify_receipt: true, auto_add_cart_from: 'auto', print_from: 'auto' });
}

/**
 * The comma runs settingsOf for its filling alone and drops its result. Reading group_coupons
 * directly could find nothing in a shop that has not been asked before.
 */
const coupons = (shop: Shop): Row[] => (settingsOf(shop), shop.records('group_coupons').all());
const mappings = (shop: Shop): Row[] => (settingsOf(shop), shop.records('group_mappings').all());

/**
 * Redeems whatever it is given without looking at is_used, so callers must pass unused coupons.
 * For 90010038 to 90010040 the records say 19.90, 12.80 and 19.90 and total_pay_amount is 5260.
 * With the initial mapping and two products, the two coupons of sku 7001 give four cart lines, and
 * the one of sku 7002 lands in unmapped_skus.
 */
function redeem({ shop, body }: Call, chosen: Row[]): Fields {
  const details = chosen.map((coupon) => {
    const { sku_title, sku_id, origin_code, pay_amount } = coupon;
    shop.records('group_coupons').change(coupon, { is_used: true });
    const amount = (Number(pay_amount) / 100).toFixed(2);
    shop.records('group_records').add({ status: 1, can_cancel: true, status_text: '已核销', sku_id, sku_title, origin_code, verified_at: localTime(), verified_by: body.verified_by, result_msg: '', pay_amount_yuan: amount });
    return { success: true, sku_title, sku_id, origin_code, pay_amount, message: '核销成功' };
  });
  // With the switch off no mapping is looked up, which leaves the cart empty. unmapped_skus below
  // asks for the switch again, since otherwise each redeemed coupon would be reported as unmapped.
  const known = settingsOf(shop).auto_add_cart ? mappings(shop) : [];
  const mappingOf = ({ sku_id }: Fields): Row | undefined => known.find(({ dy_sku_id }) => dy_sku_id === sku_id);
  const cart_items = details.flatMap((detail) =>
    rowsOf(mappingOf(detail)?.items).map(({ local_product_id, quantity, price_mode }) => {
      // A mapped product may have been deleted since; its line then stays in the cart without a
      // product_name.
      const product = shop.records('products').get(local_product_id);
      return { product_id: local_product_id, quantity, price_mode, product_name: product?.product_name, from_sku_title: detail.sku_title };
    }),
  );
  const { auto_add_cart, print_verify_receipt } = settingsOf(shop);
  const total_pay_amount = details.reduce((sum, { pay_amount }) => sum + Number(pay_amount), 0);
  const unmapped_skus = auto_add_cart ? details.filter((detail) => !mappingOf(detail)) : [];
  return { success: true, message: '核销成功', data: { result: 'verified', verified_count: details.length, total_pay_amount, details, cart_items, unmapped_skus, print_verify_receipt } };
}

const sayNo = (message: string): Fields => ({ success: false, message });

/** Group-buying coupons, as the platform has sold them for this shop. Each request redeems: numbers and keys are not heeded here. */
export const groupCouponRoutes: Routes = {
  [`GET ${script} getBindStatus`]: { answer: ({ shop }) => ({ success: true, data: settingsOf(shop) }) },
  [`GET ${script} getAuthUrl`]: {
    answer({ shop, origin }) {
      // Whoever asks for the address has a merchant who agrees at once.
      shop.records('group_settings').change(settingsOf(shop), { bound: true, bound_at: localTime() });
      return { success: true, data: { auth_url: `${origin}/douyin/authorise` } };
    },
  },
  [`POST ${script} unbind`]: { answer: ({ shop }) => (shop.records('group_settings').change(settingsOf(shop), { bound: false }), { success: true, message: '已解除绑定' }) },
  [`GET ${script} testConnect`]: { answer: () => ({ success: true, message: '连接正常' }) },
  [`GET ${script} getSolutionInfo`]: {
    answer({ shop }) {
      const { solution_key, source } = settingsOf(shop);
      return { success: true, data: { solution_key, source, solution_label: solutions.find((each) => each.solution_key === solution_key)?.label, version_label: '零售版', options: solutions } };
    },
  },
  [`POST ${script} setSolution`]: {
    answer({ shop, body }) {
      // The key auto resolves to retail and is remembered with source auto, while catering sent
      // outright is stored as override. An unknown key is refused before anything changes.
      const isAuto = body.solution_key === 'auto';
      const chosen = solutions.find(({ solution_key }) => solution_key === (isAuto ? 'retail' : body.solution_key));
      if (!chosen) return sayNo('经营类型不存在');
      const source = isAuto ? 'auto' : 'override';
      shop.records('group_settings').change(settingsOf(shop), { solution_key: chosen.solution_key, source });
      return { success: true, message: '已保存', data: { solution_key: chosen.solution_key, solution_label: chosen.label, source } };
    },
  },
  [`POST ${script} setVerifySwitches`]: {
    answer({ shop, body: { auto_add_cart: adds, print_verify_receipt: prints } }) {
      const changes: Fields = {};
      // A switch that is not sent stays as it is, hence the object that collects changes. The
      // comparison is strict: the number 1 turns a switch on, the text '1' does not.
      if (adds !== undefined) Object.assign(changes, { auto_add_cart: adds === 1, auto_add_cart_from: adds === 'auto' ? 'auto' : 'manual' });
      if (prints !== undefined) Object.assign(changes, { print_verify_receipt: prints === 1, print_from: 'manual' });
      shop.records('group_settings').change(settingsOf(shop), changes);
      // Reads the settings again after the change, so the answer also carries the switch that was
      // not sent.
      return { success: true, message: '已保存', data: settingsOf(shop) };
    },
  },
  [`GET ${script} getRecords`]: { answer: ({ shop, query }) => page('list', shop.records('group_records').all().toReversed(), query) },
  [`GET ${script} getTodayStats`]: {
    answer({ shop }) {
      const records = shop.records('group_records').all();
      const count = (status: number): number => records.filter((record) => record.status === status).length;
      // Amounts are stored as text and need Number, or the sum would join strings. A cancelled
      // record has status 3 and drops out: of 19.90 and 12.80 with the first cancelled, 12.80
      // remains.
      const taken = records.reduce((sum, record) => sum + (record.status === 1 ? Number(record.pay_amount_yuan) : 0), 0);
      return { success: true, data: { ok_count: count(1), fail_count: count(2), cancel_count: count(3), pay_amount_yuan: taken.toFixed(2) } };
    },
  },
  [`POST ${script} quickVerify`]: {
    answer(call) {
      const code = String(call.body.code);
      const isLink = code.includes('://');
      // A link picks the coupons whose order id follows a slash in it, so one that ends in /5501
      // finds three. A plain code must equal origin_code in full.
      const meant = coupons(call.shop).filter(({ origin_code, order_id }) => (isLink ? code.includes(`/${String(order_id)}`) : origin_code === code));
      // An unknown code is a successful answer with its own result, which lets the caller tell it
      // from a coupon that is refused as used.
      if (!meant.length) return { success: true, data: { result: 'not_douyin' } };
      const open = meant.filter(({ is_used }) => !is_used);
      if (!open.length) return sayNo('该券已核销');
      // Counts all coupons of the order, not the open ones. An order of three with one left
      // therefore still goes through the choice, where the used ones appear with status 2.
      if (meant.length === 1) return redeem(call, open);
      const certificates = meant.map(({ is_used, ...coupon }) => ({ ...coupon, can_verify_status: is_used ? 2 : 1 }));
      return { success: true, data: { result: 'need_confirm', certificates, verify_token: 'T5501', order_id: '5501' } };
    },
  },
  [`POST ${script} verifyConfirm`]: {
    answer(call) {
      const codes = Array.isArray(call.body.encrypted_codes) ? call.body.encrypted_codes : [];
      // All or nothing: an unknown, used or repeated code makes the lengths differ, and the
      // request is refused before any coupon is touched. E39 sent twice gives one coupon for two
      // codes.
      const chosen = coupons(call.shop).filter(({ encrypted_code, is_used }) => codes.includes(encrypted_code) && !is_used);
      return chosen.length && chosen.length === codes.length ? redeem(call, chosen) : sayNo('该券已核销');
    },
  },
  [`POST ${script} cancelVerify`]: {
    answer({ shop, body }) {
      const record = shop.records('group_records').get(body.record_id);
      // Stops a second cancellation, which could otherwise reopen a coupon that has been redeemed
      // again under a newer record.
      if (!record || record.status !== 1) return sayNo('该记录不可撤销');
      shop.records('group_records').change(record, { status: 3, can_cancel: false, status_text: '已撤销' });
      const coupon = coupons(shop).find(({ origin_code }) => origin_code === record.origin_code);
      if (coupon) shop.records('group_coupons').change(coupon, { is_used: false });
      return { success: true, message: '已撤销' };
    },
  },
  [`GET ${script} getSkuMappings`]: {
    answer({ shop, query }) {
      const described = mappings(shop).map((mapping) => ({
        ...mapping,
        items: rowsOf(mapping.items).map((item) => {
          // Products are looked up at each request, so a new name or price shows at once. A
          // deleted one keeps its line, with price 0 and product_exists false.
          const product = shop.records('products').get(item.local_product_id);
          return { ...item, product_name: product?.product_name ?? '', retail_price: product?.retail_price ?? 0, product_exists: Boolean(product) };
        }),
      }));
      // Searches the JSON text of the whole row, which is why the product names joined above can
      // be found too.
      return { success: true, data: { list: described.filter((each) => JSON.stringify(each).includes(String(query.keyword ?? ''))) } };
    },
  },
  [`POST ${script} saveSkuMapping`]: {
    answer({ shop, body: { dy_sku_id, dy_sku_title, dy_product_id, items } }) {
      // dy_sku_id identifies a mapping, so saving the same package again replaces its goods as a
      // whole. The former dy_product_id survives when none is sent.
      const known = mappings(shop).find((mapping) => mapping.dy_sku_id === dy_sku_id);
      const fields = { dy_sku_id, dy_sku_title, dy_product_id: dy_product_id ?? known?.dy_product_id ?? '', items };
      if (known) shop.records('group_mappings').change(known, fields);
      else shop.records('group_mappings').add(fields);
      return { success: true, message: '已保存' };
    },
  },
  [`POST ${script} deleteSkuMapping`]: {
    answer({ shop, body }) {
      const known = mappings(shop).find(({ dy_sku_id }) => dy_sku_id === body.dy_sku_id);
      if (!known) return sayNo('映射不存在');
      shop.records('group_mappings').remove(known);
      return { success: true, message: '已删除' };
    },
  },
  [`GET ${script} getUnmappedSkus`]: {
    answer({ shop }) {
      const mapped = new Set(mappings(shop).map(({ dy_sku_id }) => dy_sku_id));
      // Works from past redemptions, cancelled ones included, so a package nobody has redeemed
      // does not appear. Three records of sku 7002 become one entry with verify_times 3.
      const records = shop.records('group_records').all().filter(({ sku_id }) => !mapped.has(sku_id));
      const ids = [...new Set(records.map(({ sku_id }) => sku_id))];
      const list = ids.map((id) => {
        const own = records.filter(({ sku_id }) => sku_id === id);
        return { dy_sku_id: id, sku_title: own[0]!.sku_title, dy_product_id: '', verify_times: own.length, last_verified_at: own.at(-1)!.verified_at };
      });
      return { success: true, data: { list } };
    },
  },
};
