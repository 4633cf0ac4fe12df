/*
 * Runs the till against a demo server and checks what ends up in its local database when that
 * server pushes events, breaks the line or refuses a login. Before each test a shop is opened, a
 * first download fills the tables and one listener is awaited, since an event told earlier would
 * reach nobody. Most tests then change the server's records, tell an event and poll the local rows
 * until the work, which runs in the background, has shown its result. Some hand a product straight
 * to PushedProducts with a SyncRun of their own, to control what happens between telling and
 * storing. How often everything was fetched is read from the server's log of requests and compared
 * with a count taken earlier in the same test.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Control } from '../../../demo/control';
import { demoMerchant } from '../../../demo/server';
import { download, openShop } from '../../../test/shop';
import { localFrom } from '../../database/adopt-server-id';
import { database } from '../../database/database-helper';
import { shared } from '../../utils/registry';
import { MemberService } from '../members/member-service';
import { AuthService } from '../session/auth-service';
import { saveTokens } from '../session/login/login-tokens';
import { SessionSteps } from '../session/session-steps';
import { StorageService } from '../session/storage-service';
import { fetchOrdersToSort } from '../sorting/orders-elsewhere';
import { ordersToSort } from '../sorting/orders-to-sort';
import { NetworkManager } from '../sync/network-manager';
import { SyncManager } from '../sync/sync-manager';
import { SyncRun } from '../sync/sync-run';
import { PushedProducts } from './pushed-products';
import { WebSocketService } from './web-socket-service';

/**
 * Replaced before each test. The helpers below are functions so that they read the present one
 * when called, and not whichever was there when the module was loaded.
 */
let control: Control;
let line: WebSocketService;

/** Has the till's own waits go by while `work` runs; the machine and the server take their time. */
async function hurry(work: () => Promise<unknown>): Promise<void> {
  // Date.now and performance are left alone, because whether a till is outdated is judged by
  // comparing them with the stored sync time. With shouldAdvanceTime the faked clock also moves
  // along with the real one, so a short wait passes without being wound forward.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  try {
    await work();
  } finally {
    // Restored even when `work` throws; otherwise a failing test would hand its stopped timers to
    // the next one.
    vi.useRealTimers();
  }
}

/**
 * Exactly one: a second connection left open for the same merchant fails this just as none at all
 * does.
 */
const listening = (merchantId?: string) => expect.poll(() => control.push.listeners(merchantId)).toBe(1);

beforeEach(async () => {
  await hurry(async () => {
    control = await openShop();
    await download();
    await listening();
  });
  line = shared(WebSocketService);
});

const merchant_id = Number(demoMerchant.merchantId);
const there = (kind: Parameters<ReturnType<Control['shop']>['records']>[0]) => control.shop().records(kind);
const all = (sql: string, ...args: (string | number)[]) => database().query(sql, args);
const one = async (sql: string, ...args: (string | number)[]) => (await all(sql, ...args))[0];
/**
 * A full download asks for the member levels once, so these requests stand for the number of full
 * downloads. The one made before each test is already among them, which is why tests compare with
 * an earlier count plus one and not with 1.
 */
const downloads = () => control.requests.filter(({ action }) => action === 'get_levels').length;
const tell = (event: string, data?: unknown) => control.push.tell(event, data);

type Known = { id: number };

test('a pushed price is there at once; what was not named or can’t be read, and what was changed here and not sent, stays', async () => {
  const [apple, pear, tea, nuts, figs] = there('products').all() as [Known, Known, Known, Known, Known];
  // Holds the columns of the apple that the push below does not name, to be compared again at the
  // end.
  const before = await one('SELECT product_name, current_stock, unit, member_price FROM products WHERE id = ?', apple.id);
  await database().update('products', { retail_price: 5 }, 'id = ?', [pear.id]);
  // The entry names the price alone. The server then tells 9 and a new name, and the row ends with
  // 5 and the new name: what is protected is the column that waits to be sent, not the whole row.
  await database().addToSyncQueue('products', pear.id, 'UPDATE', { id: pear.id, retail_price: 5 });
  await database().execute('UPDATE sync_queue SET status = 3');
  const push = (id: number, product: object) => tell('products:updated', { action: 'updated', product_id: id, product: { id, ...product } });
  // Told as text and stored as the number 8.8.
  push(apple.id, { retail_price: '8.80' });
  push(pear.id, { retail_price: 9, product_name: '雪梨' });
  // A price of null does not overwrite the stored one, while the stock told beside it arrives in
  // current_stock as 3.
  push(figs.id, { retail_price: null, stock: 3 });
  // Updated first and deleted two events later. Were the two worked on in the other order, the row
  // could outlive its deletion.
  push(tea.id, { retail_price: 7 });
  push(nuts.id, { retail_price: 7 });
  tell('products:deleted', { product_ids: [tea.id] });
  // Neither this nor the next event leads to a row: here the product has no id, there the data is
  // a list instead of an object. Both must pass without harming what was told before them.
  tell('products:updated', { product: { product_name: '没有编号' } });
  tell('products:updated', [1]);
  await expect.poll(() => one('SELECT retail_price FROM products WHERE id = ?', nuts.id)).toEqual({ retail_price: 7 });
  expect(await one('SELECT product_name, current_stock, unit, member_price FROM products WHERE id = ?', apple.id)).toEqual(before);
  expect(await one('SELECT retail_price FROM products WHERE id = ?', apple.id)).toEqual({ retail_price: 8.8 });
  expect(await one('SELECT retail_price, product_name FROM products WHERE id = ?', pear.id)).toEqual({ retail_price: 5, product_name: '雪梨' });
  expect(await one('SELECT retail_price, current_stock FROM products WHERE id = ?', figs.id)).toEqual({ retail_price: there('products').get(figs.id)!.retail_price, current_stock: 3 });
  expect(await all('SELECT id FROM products WHERE id = ?', tea.id)).toEqual([]);
});

test('what was sold or changed here after it was told keeps that; a price that came too late is asked for anew', async () => {
  const [apple, pear, tea] = there('products').all() as [Known, Known, Known];
  const price = (id: number) => one('SELECT retail_price, current_stock FROM products WHERE id = ?', id);
  // Goes around the line and PushWork, so that the test can write to the same rows right after the
  // product was handed over and before it is stored.
  const push = (id: number) => shared(PushedProducts).add(run, { id, retail_price: 7, stock: 70 });
  const run = SyncRun.forCurrentMerchant()!;
  // PushWork awaits this for real events before it lets a handler work; whoever hands over
  // products directly has to do it first.
  await run.begin();
  // An undisturbed push as a yardstick: with nothing written here in between, both price and stock
  // are taken over.
  push(tea.id);
  await expect.poll(() => price(tea.id)).toEqual({ retail_price: 7, current_stock: 70 });
  const fetched = downloads();
  push(apple.id);
  push(pear.id);
  push(tea.id);
  // These writes start after the pushes were handed over and before they are stored. The apple's
  // stock of 1 therefore outlasts the told 70 while its price still becomes 7, and the pear keeps
  // its price of 2.
  await Promise.all([database().update('products', { current_stock: 1, updated_at: 'now' }, 'id = ?', [apple.id]), database().update('products', { retail_price: 2 }, 'id = ?', [pear.id])]);
  await expect.poll(() => price(apple.id)).toEqual({ retail_price: 7, current_stock: 1 });
  expect(await price(pear.id)).toMatchObject({ retail_price: 2 });
  // The pear's skipped price is what costs a full download. Three products were pushed, yet one
  // download has to do.
  await expect.poll(downloads).toBe(fetched + 1);
});

test('a piece of goods that are not here yet has them fetched whole', async () => {
  // Added on the server without an event, so the till knows neither name nor price. The push below
  // brings just an id and a stock, from which no usable row could be made; both missing values
  // have to come from the server.
  const { id } = there('products').add({ product_name: '新梨', retail_price: 9, barcode: '6901999000011', status: 1 });
  const run = SyncRun.forCurrentMerchant()!;
  await run.begin();
  shared(PushedProducts).add(run, { id, current_stock: 5 });
  await expect.poll(() => all('SELECT product_name, retail_price FROM products WHERE id = ?', id)).toEqual([{ product_name: '新梨', retail_price: 9 }]);
});

test('a stock that was told while the same goods were sold here is asked for, without all the rest', async () => {
  const [apple, pear, tea] = there('products').all() as [Known, Known, Known];
  const stocks = () => all('SELECT current_stock AS stock FROM products WHERE id IN (?, ?, ?)', apple.id, pear.id, tea.id);
  const run = SyncRun.forCurrentMerchant()!;
  await run.begin();
  const deliver = ({ id }: Known) => {
    // The server's own record is changed as well, because a stock that is asked for again is
    // answered from there and not from the event.
    there('products').change(there('products').get(id)!, { current_stock: 150 });
    shared(PushedProducts).add(run, { id, current_stock: 150 });
  };
  deliver(tea);
  await expect.poll(stocks).toContainEqual({ stock: 150 });
  const fetched = downloads();
  for (const product of [apple, pear]) {
    deliver(product);
    // Writing 9 after the delivery makes the told 150 look older than the sale, so it is not
    // stored. That the rows still end at 150 shows that the stock was asked for afterwards.
    await database().update('products', { current_stock: 9 }, 'id = ?', [product.id]);
  }
  await expect.poll(stocks).toEqual([{ stock: 150 }, { stock: 150 }, { stock: 150 }]);
  // Unlike a price that came too late, a stock is fetched without a full download.
  expect(downloads()).toBe(fetched);
});

test('a till hears from its login on what changes, and not only once it has fetched everything', async () => {
  await line.disconnect();
  await expect.poll(() => control.push.listeners()).toBe(0);
  // Kept before the timers are faked, because the loop below needs pauses in real time in which
  // machine and server can work.
  const { setTimeout: trueTimeout } = globalThis;
  // Without shouldAdvanceTime, unlike in `hurry`: here the till's clock moves just as far as the
  // test winds it.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Runs when the test ends, however it ends, so a failed expectation does not leave the faked
  // timers behind.
  onTestFinished(() => void vi.useRealTimers());
  shared(SessionSteps).begin({ offline: false });
  // The till's own clock all but stands still; a poll would wind it forward.
  for (let time = 0; time < 300 && !control.push.listeners(); time++) {
    // One millisecond for the till against 50 real ones. Over at most 300 rounds that is 0.3
    // seconds of the till's time and about 15 real seconds, so a line that waited longer on the
    // till's own clock would not be open in time.
    vi.advanceTimersByTime(1);
    await new Promise((resolve) => trueTimeout(resolve, 50));
  }
  expect(control.push.listeners()).toBe(1);
});

test('what was written while the clock was ahead does not pass for newer than all that is told until then', async () => {
  const [apple] = there('products').all() as [Known];
  const run = SyncRun.forCurrentMerchant()!;
  await run.begin();
  const push = (retail_price: number) => shared(PushedProducts).add(run, { id: apple.id, retail_price });
  const price = () => one('SELECT retail_price FROM products WHERE id = ?', apple.id);
  push(7);
  await expect.poll(price).toEqual({ retail_price: 7 });
  await database().update('products', { retail_price: 2 }, 'id = ?', [apple.id]);
  // Moves the noted times of local writes into the future, as a clock that ran ahead would have
  // left them. Compared with these, whatever is told now seems older than the price written here.
  await database().execute('UPDATE own_writes_push SET written_at = written_at + 3600000');
  const fetched = downloads();
  push(8);
  // The 8 is not trusted against a write that seems newer, so everything is fetched instead.
  await expect.poll(downloads).toBe(fetched + 1);
  // The count rises as soon as the levels are asked for, while the download is still under way.
  // The next push has to wait until that has ended.
  await expect.poll(() => shared(SyncManager).state).toBe('idle');
  push(9);
  // The 9 is stored straight away, so the time that lay ahead no longer stands in the way after
  // the download.
  await expect.poll(price).toEqual({ retail_price: 9 });
});

test('what is known here under another number gets the one that the server tells', async () => {
  // Made here and unknown to the server, so the row gets a number above localFrom until the
  // server's own number is learned.
  const made = await database().insert('products', { merchant_id, product_name: '瓜子', barcode: '6901', status: 1, unit: '斤', unit_name: '斤' });
  const card = await database().insert('members', { merchant_id, member_no: 'M9', phone: '13100000009', status: 1 });
  expect(made).toBeGreaterThan(localFrom);
  // The barcode is what the two have in common: the row takes the number 9001 and the new name.
  // The unit stays 斤 although 件 is told.
  tell('products:updated', { product: { id: 9001, product_name: '香瓜子', barcode: '6901', unit: '件' } });
  // Found by the card number. The phone is not told and stays, and the balance told as text
  // becomes 12.5.
  tell('members:updated', { member: { id: 9002, member_no: 'M9', total_balance: '12.50', created_at: '2026-01-02 03:04:05' } });
  // No such card is known here, so a row is made from very little: the phone is filled in as WX_
  // and the card number, the name with a general one, and the balance is 0.
  tell('members:created', { member: { id: 9003, member_no: 'M10' } });
  await expect.poll(() => all("SELECT id, product_name, unit FROM products WHERE barcode = '6901'")).toEqual([{ id: 9001, product_name: '香瓜子', unit: '斤' }]);
  expect(await all("SELECT id, phone, total_balance, member_name FROM members WHERE member_no IN ('M9', 'M10') ORDER BY id")).toEqual([
    { id: 9002, phone: '13100000009', total_balance: 12.5, member_name: '' },
    { id: 9003, phone: 'WX_M10', total_balance: 0, member_name: '微信会员' },
  ]);
  // Whoever still holds the old local number is led to the new one, so references made before the
  // exchange go on working.
  expect([database().currentId('products', made), database().currentId('members', card)]).toEqual([9001, 9002]);
});

test('a card that is told to be a newcomer’s leaves whoever had it as they are, and brings what else has changed', async () => {
  const [former] = there('members').all() as [{ id: number; member_no: string }];
  const { member_no } = former;
  // On the server the former holder now has M30, but no event says so. The till still finds the
  // old card number on the former's row when the newcomer is told with it.
  there('members').change(there('members').get(former.id)!, { member_no: 'M30' });
  const newcomer = there('members').add({ member_no, phone: '13100000030', status: 1 });
  tell('members:created', { member: newcomer });
  await expect.poll(() => all('SELECT id, member_no FROM members WHERE id IN (?, ?) ORDER BY id', former.id, Number(newcomer.id))).toEqual([
    { id: former.id, member_no: 'M30' },
    { id: newcomer.id, member_no },
  ]);
  // Matching by card number alone would have given the former's row the newcomer's id and led the
  // old number there. It must still lead to itself.
  expect(database().currentId('members', former.id)).toBe(former.id);
});

test("a member whose money has moved here keeps it; only a card number has the member's figures fetched", async () => {
  const [paid, other] = there('members').all() as [{ id: number; member_no: string }, { id: number; member_no: string }];
  // A recharge that waits in the queue has changed the balance here in a way the server does not
  // know yet, so the server's figure must not replace the local one.
  await database().addToSyncQueue('member_recharge_records', 1, 'INSERT', { member_id: paid.id, recharge_amount: 5 });
  await database().execute('UPDATE sync_queue SET status = 3');
  const balance = (id: number) => one('SELECT total_balance AS yuan FROM members WHERE id = ?', id);
  const before = await balance(paid.id);
  // Both members now have 777 on the server, so a difference between them at the end can come only
  // from the waiting recharge.
  for (const member of [paid, other]) there('members').change(there('members').get(member.id)!, { total_balance: 777 });
  tell('members:updated', { member: { id: paid.id, member_no: paid.member_no, total_balance: 777 } });
  // Without any figures in the event, the till has to fetch them. The waiting recharge protects
  // the balance on this way too, and not just when the figure comes with the event.
  tell('members:updated', { member_no: paid.member_no });
  tell('members:updated', { member_no: other.member_no });
  await expect.poll(() => balance(other.id)).toEqual({ yuan: 777 });
  expect(await balance(paid.id)).toEqual(before);
  // Read before the deletion, so that the last poll can tell its change from earlier ones: it
  // yields false until the counter has risen, and from then on the card number that was changed.
  const { changes } = shared(MemberService);
  tell('members:deleted', { member_no: other.member_no });
  await expect.poll(() => balance(other.id)).toBeUndefined();
  // Of any member would empty a list that somebody has searched.
  await expect.poll(() => shared(MemberService).changes > changes && shared(MemberService).changedCardNo).toBe(other.member_no);
});

test('of members told by their card alone everything comes: a new one has prices, a known one the new name', async () => {
  const { id: gold } = there('member_levels').find({ level_code: 'gold' })!;
  const known = there('members').find({ member_level: 'silver' })!;
  there('members').change(known, { member_name: '新名字', level_id: gold, member_level: 'gold', total_balance: 66 });
  // Has the code of a level but no level_id. The stored row must have the id all the same, found
  // through the level whose code is gold.
  const added = there('members').add({ member_no: 'M20', member_name: '新会员', phone: '13100000020', member_level: 'gold', total_balance: 5, status: 1 });
  for (const { member_no } of [known, added]) tell('members:updated', { member_no });
  const stored = ({ id }: { id: unknown }) => one('SELECT member_name, level_id, total_balance FROM members WHERE id = ?', Number(id));
  await expect.poll(() => stored(added)).toEqual({ member_name: '新会员', level_id: gold, total_balance: 5 });
  await expect.poll(() => stored(known)).toEqual({ member_name: '新名字', level_id: gold, total_balance: 66 });
});

test('categories, units and customers follow; what only says that something has changed has everything fetched once', async () => {
  const [category] = there('product_categories').all();
  const fetched = downloads();
  tell('categories:updated', { category: { id: category!.id, name: '新水果' } });
  tell('categories:created', { category: { id: 801, name: '节日' } });
  // Has no name and becomes no row: the query below also asks for 802 and gets nothing for it.
  tell('categories:created', { category: { id: 802 } });
  tell('units:created', { unit: { id: 803, name: '扎' } });
  tell('wholesalers:created', { customer: { id: 804, customer_name: '城北' } });
  // The row is not removed but marked, with status 0 and deleted 1. The number comes as
  // customer_id here, while the creation has it inside the customer.
  tell('wholesalers:deleted', { customer_id: 804 });
  // The coupon without an id is passed over and does not spoil the one beside it.
  tell('coupons:distributed', { coupons: [{ id: 805, member_id: 1, coupon_name: '五元券' }, { coupon_name: '没有编号' }] });
  // Told last, so its arrival is the sign to look at the others. Its status was not told and is
  // filled in as unused.
  await expect.poll(() => one("SELECT status FROM coupons WHERE id = 805 AND status = 'unused'")).toBeDefined();
  expect(await all('SELECT id, category_name AS name, status FROM product_categories WHERE id IN (?, 801, 802)', category!.id)).toEqual([{ id: category!.id, name: '新水果', status: 1 }, { id: 801, name: '节日', status: 1 }]);
  expect(await one('SELECT unit_name FROM product_units WHERE id = 803')).toEqual({ unit_name: '扎' });
  expect(await one('SELECT status, deleted FROM wholesalers WHERE id = 804')).toEqual({ status: 0, deleted: 1 });
  // What an event brings along is stored from the event; none of those above has cost a full
  // download.
  expect(downloads()).toBe(fetched);
  // These three carry no records and can just ask for a download. Asked for in quick succession,
  // they share one.
  for (const event of ['member_levels:updated', 'promotion_update', 'member_levels:updated']) tell(event);
  await expect.poll(downloads).toBe(fetched + 1);
});

test('the same order pushed twice is stored once, with all that picking it needs', async () => {
  // Amounts come as text or as numbers. The bag has neither a product_id nor a quantity: it is
  // stored as one piece for 1 and does not enter the sorting queue. For the pears 3.35 × 1.5 gives
  // 5.025, stored as 5.02.
  const order = { order_no: 'MP7', order_id: '71', total_amount: '16.70', pay_amount: 15, pay_method: 'balance', source: 'mall', enter_sorting: true, items: [{ product_id: 3, product_name: '梨', price: 3.35, quantity: 1.5, linked_product_id: 3 }, { product_name: '袋', price: 1 }] };
  tell('online_order:created', order);
  tell('online_order:new', order);
  tell('online_order:new', { ...order, order_no: 'MP8' });
  // Each order is stored before the next event's turn begins, so once MP8 is there both tellings
  // of MP7 have been dealt with.
  await expect.poll(() => one("SELECT id FROM orders WHERE order_no = 'MP8'")).toBeDefined();
  expect(await all("SELECT cloud_id, original_amount, paid_amount, member_card_amount, payment_status, sorting_status, sync_status FROM orders WHERE order_no = 'MP7'")).toEqual([
    { cloud_id: 71, original_amount: 16.7, paid_amount: 15, member_card_amount: 15, payment_status: 'paid', sorting_status: 'pending', sync_status: 1 },
  ]);
  expect(await all("SELECT product_name, subtotal FROM order_items JOIN orders ON orders.id = order_id WHERE order_no = 'MP7'")).toEqual([{ product_name: '梨', subtotal: 5.02 }, { product_name: '袋', subtotal: 1 }]);
  expect(await all("SELECT product_id FROM sorting_queue WHERE order_no = 'MP7'")).toEqual([{ product_id: 3 }]);
});

test('an order that another till picks is not packed here as well, though nobody has looked since it was told', async () => {
  // Requests that have not been answered yet do not count, so a rise means that the till has been
  // given a list.
  const listed = () => control.requests.filter(({ action, answer }) => action === 'sorting_pending' && answer).length;
  await expect.poll(listed).toBe(1);
  const items = [{ product_id: 3, product_name: '梨', price: 5, quantity: 6 }];
  const order = there('orders').add({ order_no: 'A1', order_type: 'wholesale', payment_status: 'sorting_pending', original_amount: 30, final_amount: 30, items });
  tell('online_order:new', { order_no: 'A1', order_id: order.id, pay_amount: 30, order_type: 'wholesale', enter_sorting: true, items });
  const waiting = async () => (await ordersToSort({ isPicked: false, day: null }, [])).length;
  await expect.poll(waiting).toBe(1);
  // The push itself has the list fetched once more. Only after that list has named the order can
  // its absence from a later one mean that somebody else has picked it.
  await expect.poll(listed).toBe(2);
  there('orders').change(order, { payment_status: 'sorting_completed' });
  // The row came from a push and not from the list, yet it has to leave when the list no longer
  // names it.
  await expect.poll(() => fetchOrdersToSort().then(waiting)).toBe(0);
});

test('what one merchant was told does not reach the next, and nobody listens for the first any more', async () => {
  control.openShop({ merchantId: '100002', phone: '13900139000', password: '654321', name: '二店' });
  // Told to the first merchant and not awaited, so this work can still be pending when the login
  // below opens the second merchant's file.
  tell('products:updated', { product: { id: 9001, product_name: '香瓜子', barcode: '6901' } });
  const order = { order_no: 'MP7', order_id: 71, items: [] };
  tell('online_order:created', order);
  await hurry(async () => {
    await shared(AuthService).loginWithPhone('13900139000', '654321');
    await listening('100002');
  });
  expect(control.push.listeners()).toBe(0);
  control.push.tell('products:updated', { product: { id: 9002, product_name: '核桃' } }, '100002');
  // The whole table is compared: neither 9001 nor any of the first merchant's own goods may show
  // up beside the one product told to the second.
  await expect.poll(() => all('SELECT id FROM products')).toEqual([{ id: 9002 }]);
  expect(await all('SELECT id FROM orders')).toEqual([]);
});

test('a line that breaks comes back, and what was pushed meanwhile is fetched; a silent server is left alone', async () => {
  const fetched = downloads();
  control.push.isSilent = true;
  const [apple] = there('products').all();
  await hurry(async () => {
    control.push.cut();
    await expect.poll(() => line.status).toBe('reconnecting');
    // Changed without an event while the line is down, so nothing but the download after the
    // reconnection can bring this price.
    there('products').change(apple!, { retail_price: 3.21 });
    vi.advanceTimersByTime(3000);
    await expect.poll(() => line.status).toBe('connected');
    // A minute in which the server says nothing must neither end the line nor lead to further
    // downloads.
    vi.advanceTimersByTime(60_000);
    await expect.poll(downloads).toBe(fetched + 1);
    expect(line.status).toBe('connected');
  });
  await expect.poll(() => one('SELECT retail_price FROM products WHERE id = ?', apple!.id)).toEqual({ retail_price: 3.21 });
});

test.each([
  ['was off', () => 1],
  ['had a clock that was ahead', () => Date.now() / 1000 + 86_400],
])('a till that %s has missed what was told meanwhile', async (_, fetchedAt) => {
  const fetched = downloads();
  const listenAnew = async () => {
    await line.disconnect();
    await line.initialize();
    vi.advanceTimersByTime(5000);
  };
  await hurry(async () => {
    // Opened once with the sync time as the first download left it. That is neither older than the
    // program nor ahead of the clock, so nothing is due, and the one download awaited below
    // belongs to the second round.
    await listenAnew();
    await database().execute('UPDATE sync_metadata SET last_sync_time = ?', [Math.floor(fetchedAt())]);
    await listenAnew();
    await expect.poll(downloads).toBe(fetched + 1);
  });
});

test('a server that stays away is tried ever more seldom, and at once when the network is back', async () => {
  const network = shared(NetworkManager);
  await hurry(async () => {
    await control.goOffline();
    // The wait grows by three seconds with each attempt, from 3 up to 30, which makes 165 seconds
    // for all ten.
    for (let attempt = 1; attempt <= 10; attempt++) {
      await expect.poll(() => line.status).toBe('reconnecting');
      // Stops a second short, to show that no attempt comes early. A whole second is left because
      // the clock also moves by itself inside `hurry`.
      vi.advanceTimersByTime(attempt * 3000 - 1000);
      expect(line.status).toBe('reconnecting');
      vi.advanceTimersByTime(1000);
    }
    await expect.poll(() => line.status).toBe('error');
    // After the tenth failure time alone brings no further attempt.
    vi.advanceTimersByTime(60_000);
    expect(line.status).toBe('error');
    // Set by hand so that the check below finds a change from offline to online, which is what has
    // the line opened again.
    network.status = 'offline';
    await control.comeBack();
    await network.checkConnection();
    await expect.poll(() => line.status).toBe('connected');
  });
});

test('a login that has ended is not tried again; the next one is', async () => {
  control.expireTokens();
  control.push.cut();
  await line.initialize();
  // Not reconnecting: another attempt with the same expired login could only be refused again.
  await expect.poll(() => line.status).toBe('disconnected');
  await expect.poll(() => control.push.farewells.at(-1)).toBe(1001);
  await hurry(async () => {
    await shared(AuthService).loginWithPhone(demoMerchant.phone, demoMerchant.password);
    await listening();
  });
});

test('a server that hangs up with its refusal is not asked again either', async () => {
  // The refusal arrives before the break, so the till must remember it; a break by itself would
  // have it try again.
  tell('auth:failed', { message: '登录已过期' });
  control.push.cut();
  await expect.poll(() => line.status).toBe('disconnected');
});

test('a line whose token is refused after somebody has logged in anew is opened with theirs', async () => {
  const [books, storage] = [await database().database(), shared(StorageService)];
  const token = (await storage.getToken())!;
  await line.disconnect();
  // The line is opened with this token, while the good one is put back before the refusal comes.
  await saveTokens(books, { auth_token: 'yesterday' });
  // Keeps the server from answering by itself, so that the test decides when the refusal arrives.
  control.push.isSilent = true;
  await line.initialize();
  await saveTokens(books, { auth_token: token });
  control.push.isSilent = false;
  // Refused is the token the line was opened with, but another one is stored by now. So the till
  // must not give up as it does after other refusals, but connect with the stored token.
  control.push.tell('auth:failed', { message: '登录已过期' }, '');
  await listening();
});
