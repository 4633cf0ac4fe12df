/*
 * Exercises the sync manager, the session that a cashier watches and the upload queue against a
 * simulated server whose failures and delays each test sets through `control`. Tests put rows into
 * the queue or the orders table, let a timer or a direct call start a run, then compare the
 * requests that reached the server with the manager's state and the rows left behind. Where a
 * delay matters, timers are faked before the step that sets them, since a timer set earlier would
 * not follow `advanceTimersByTime`. `expect.poll` covers the asynchronous work that a fired timer
 * begins.
 */
import { autorun } from 'mobx';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Control } from '../../../demo/control';
import { demoMerchant } from '../../../demo/server';
import { openShop } from '../../../test/shop';
import { database } from '../../database/database-helper';
import { LocalizationService } from '../../l10n/localization-service';
import { shared } from '../../utils/registry';
import { SessionSteps } from '../session/session-steps';
import { StorageService } from '../session/storage-service';
import { DataSyncSession } from './data-sync-session';
import { NetworkManager } from './network-manager';
import { SyncManager } from './sync-manager';
import { listTasks, SyncQueueService } from './sync-queue-service';

let control: Control;
let manager: SyncManager;

beforeEach(async () => {
  control = await openShop();
  // What follows a login fetches its own data, on a slow machine within the test.
  shared(SessionSteps).dispose();
  manager = shared(SyncManager);
});

/**
 * Filters anew at each call, so a poll around it sees requests that arrive later.
 */
const asked = (action: string) => control.requests.filter((request) => request.action === action);
/**
 * The row goes straight into `orders`, with no queue entry made here, so the search for missing
 * orders has to find it. Its date lies in 2020, which only a search without a recent lower limit
 * covers.
 */
const soldLongAgo = (order_no: string) => database().insert('orders', { order_no, merchant_id: Number(demoMerchant.merchantId), payment_status: 'paid', created_at: 1_600_000_000, final_amount: 5 });

test('one run at a time, whoever stands in line; a reset ends the run, which then makes room', async () => {
  let running = 0;
  const steps: string[] = [];
  const work = (name: string) => async () => {
    // Fails as soon as two pieces of work overlap, because the second would raise the counter to
    // 2.
    expect(++running).toBe(1);
    await new Promise((resolve) => setTimeout(resolve, 20));
    running--;
    steps.push(name);
    return name;
  };
  const first = manager.exclusive('upload', work('first'));
  await vi.waitFor(() => expect(running).toBe(1), { interval: 1 });
  // Both wait on the same `ended` promise. Between finding the place empty and taking it
  // `exclusive` awaits nothing, so the first to wake gets it and the other goes back to waiting.
  const waiting = ['second', 'third'].map((name) => manager.exclusive('full', work(name), { wait: 5000 }));
  // Without `wait` the time left is zero at once, so the answer is a refusal instead of a place in
  // line.
  expect(await manager.exclusive('orders', work('none'))).toEqual({ refusal: 'busy' });
  // Refused as well, but `syncAll` notes a wanted download, which a timer starts 100 ms after a
  // run has ended. The `get_levels` request at the end of this test comes from there.
  expect(await manager.syncAll()).toBe(false);
  manager.forceResetToIdle();
  // Cancelling only tells the run to stop. The place stays taken until the work returns and
  // `run.check()` throws, which is why 'first' still appears among the steps although its promise
  // rejects.
  expect(manager.isBusy).toBe(true);
  await expect(first).rejects.toThrow('同步已中止');
  expect(await Promise.all(waiting)).toEqual([{ result: 'second' }, { result: 'third' }]);
  expect(steps).toEqual(['first', 'second', 'third']);
  // What the cashier has asked for meanwhile is not lost.
  await expect.poll(() => asked('get_levels').length).toBe(1);
});

test('what is queued is sent soon, in one run; what comes meanwhile, and what the server announces, follows it', async () => {
  const states: string[] = [];
  onTestFinished(autorun(() => states.push(manager.state)));
  // Three units at 100 ms each keep the first run going long enough for the next change and the
  // announcement to fall into it.
  control.fail({ delay: 100 }, { action: 'add-unit' });
  // Each insert restarts the 500 ms timer for new tasks, so the three rows go up in one run.
  for (const name of ['扎', '捆', '板']) await database().addToSyncQueue('product_units', name.charCodeAt(0), 'INSERT', { name });
  await expect.poll(() => asked('add-unit').length).toBe(1);
  await database().addToSyncQueue('product_units', 7, 'INSERT', { name: '筐' });
  expect(await manager.syncDownload()).toBe(false);
  await expect.poll(() => asked('get_levels').length).toBe(1);
  await expect.poll(() => manager.state).toBe('idle');
  expect(asked('add-unit')).toHaveLength(4);
  // The follow-up starts 100 ms after the first run, while 'success' would be shown for 500 ms, so
  // 'syncing' follows it directly with no 'idle' between. The states between the fourth and the
  // last are left open.
  expect([...states.slice(0, 4), states.at(-1)]).toEqual(['idle', 'syncing', 'success', 'syncing', 'idle']);
});

test('what the server announces does not bring the members’ whole history again', async () => {
  const histories = () => ['get_levels', 'get_balance_details', 'get_member_transactions'].map((action) => asked(action).length);
  await manager.syncDownload();
  expect(histories()).toEqual([1, 1, 1]);
  await manager.syncDownload();
  // The second announcement fetches the levels again but neither history. Data counts as complete
  // all the same, since leaving out a known history is no failure.
  expect([...histories(), manager.isDataComplete]).toEqual([2, 1, 1, true]);
  // Without `onlyNews` the histories are fetched in full once more, so all three counts rise by
  // one.
  await manager.syncAll();
  expect(histories()).toEqual([3, 2, 2]);
});

test('a till that starts online looks after orders that got lost, of whatever day', async () => {
  // Only intervals are faked, and before `initialize`, which creates them. At 180 000 ms the timer
  // for missing orders fires once, while the one for steady uploads needs 300 000 ms.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  await manager.initialize();
  await soldLongAgo('OLD1');
  vi.advanceTimersByTime(180_000);
  await expect.poll(() => control.timesApplied('create', { order_no: 'OLD1' })).toBe(1);
  await expect.poll(() => database().query("SELECT sync_status FROM orders WHERE order_no = 'OLD1'")).toEqual([{ sync_status: 1 }]);
});

test('a run is no full success while an order could not be brought to the server', async () => {
  const states: string[] = [];
  onTestFinished(autorun(() => states.push(manager.state)));
  await soldLongAgo('OLD2');
  control.fail('html', { action: 'create' });
  // True means that the run took place and threw no error. The order that failed shows only in the
  // state, because `sendMissingOrders` reports the orders type as failed.
  expect(await manager.syncAll()).toBe(true);
  expect(states).toEqual(['idle', 'syncing', 'partialSuccess']);
});

test('the server comes back, and gets what was sold meanwhile', async () => {
  await control.goOffline();
  for (let check = 0; check < 3; check++) await shared(NetworkManager).checkConnection();
  await database().addToSyncQueue('orders', 1, 'INSERT', { order_no: 'A1' });
  // A refusal for being offline leaves no note in `wanted` and sets no retry timer. The row simply
  // stays in the queue until the manager is online again.
  expect(await manager.syncUpload()).toBe(false);
  await control.comeBack();
  await shared(NetworkManager).checkConnection();
  await expect.poll(() => control.timesApplied('create', { order_no: 'A1' })).toBe(1);
});

test('what a short silence of the server has left behind follows soon, without another change', async () => {
  // A till that has everything catches up with nothing at its start.
  await manager.syncDownload();
  // Ends the listeners and timers set with the real clock, so that `initialize` sets them up again
  // under the faked one.
  manager.dispose();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  await manager.initialize();
  control.fail('drop');
  await database().addToSyncQueue('orders', 1, 'INSERT', { order_no: 'A1' });
  vi.advanceTimersByTime(500);
  await expect.poll(() => manager.state).toBe('error');
  control.heal();
  // The manager never counted as offline, so no change of network can start the upload. What does
  // is the retry set 10 000 ms after the failed run.
  expect(shared(NetworkManager).isOnline).toBe(true);
  vi.advanceTimersByTime(10_000);
  await expect.poll(() => control.timesApplied('create', { order_no: 'A1' })).toBe(1);
});

test('a server that is busy for some minutes makes no change fail for good', async () => {
  await manager.syncDownload();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  control.fail({ status: 200, body: { success: false, message: '系统繁忙，请稍后重试' } }, { action: 'add-unit' });
  await database().addToSyncQueue('product_units', 1, 'INSERT', { name: '扎' });
  // The first wait is the delay for a new task. The others are the growing patience, which doubles
  // after each run that leaves something behind: 10 000, 20 000, then 40 000 ms.
  for (const [index, wait] of [500, 10_000, 20_000, 40_000].entries()) {
    vi.advanceTimersByTime(wait);
    // Waiting for `isBusy` to turn false matters: the next retry timer is set in the same step
    // that ends the run, and advancing the clock earlier would miss it.
    await expect.poll(() => [asked('add-unit').length, manager.isBusy]).toEqual([index + 1, false]);
  }
  vi.advanceTimersByTime(80_000);
  // With `setTimeout` faked, a few database round trips give a wrongly started run the time to
  // show itself.
  for (let turn = 0; turn < 5; turn++) await database().query('SELECT 1');
  // The row is still pending after four attempts, not failed, and no fifth one was made:
  // `tryAgain` asks `canTryAgainSoon` before it starts anything.
  expect([manager.isBusy, await database().query('SELECT status, retry_count, last_error FROM sync_queue')]).toEqual([false, [{ status: 0, retry_count: 4, last_error: null }]]);
});

test('a manager that has ended begins nothing more, also where a run was under way', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  control.fail({ delay: 600_000 }, { action: 'add-unit' });
  await database().addToSyncQueue('product_units', 1, 'INSERT', { name: '扎' });
  vi.advanceTimersByTime(500);
  await expect.poll(() => asked('add-unit').length).toBe(1);
  manager.dispose();
  // The answer is 600 000 ms away, so the place can only become free because `dispose` cancelled
  // the run.
  await expect.poll(() => manager.isBusy).toBe(false);
  // This is the first patience, when a retry would be due. None was set, because `dispose` clears
  // `stopListening` and the end of a run checks it.
  vi.advanceTimersByTime(10_000);
  for (let turn = 0; turn < 5; turn++) await database().query('SELECT 1');
  expect(manager.isBusy).toBe(false);
});

test('what waits for something that the server refuses is not tried again and again', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  await database().addToSyncQueue('product_categories', 1_000_000_001, 'INSERT', { id: 1_000_000_001, name: '水果' });
  // Has no condition and so marks every queued row as failed. It must run before the product is
  // queued, which has to stay pending and wait for its category.
  await database().execute("UPDATE sync_queue SET status = 3, sync_status = 'failed', retry_count = 5, error_message = '不要', last_error = '不要'");
  await database().addToSyncQueue('products', 7, 'UPDATE', { id: 7, category_id: 1_000_000_001 });
  vi.advanceTimersByTime(500);
  await expect.poll(() => [manager.state, manager.pendingCount, manager.failedCount]).toEqual(['partialSuccess', 1, 1]);
  const states: string[] = [];
  // `autorun` records the current state at once and each change after it, so a retry at 10 000 ms
  // would leave 'syncing' in the list.
  onTestFinished(autorun(() => states.push(manager.state)));
  vi.advanceTimersByTime(10_000);
  for (let turn = 0; turn < 5; turn++) await database().query('SELECT 1');
  expect(states).not.toContain('syncing');
});

test('a token that no longer holds ends the run, and asks for a new login', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  await database().addToSyncQueue('product_units', 1, 'INSERT', { name: '扎' });
  await database().addToSyncQueue('product_units', 2, 'INSERT', { name: '捆' });
  control.expireTokens();
  expect(await manager.syncUpload()).toBe(false);
  // Two rows were queued, but the refusal of the first request ends the run before the second is
  // sent.
  expect(asked('add-unit')).toHaveLength(1);
  expect(manager.state).toBe('error');
  expect(await shared(StorageService).isLoginExpired()).toBe(true);
  const untried = { last_attempt_at: null, retry_count: 0 };
  // The refused request does not count as an attempt, so the rows lose none of their tries to an
  // expired login.
  expect(await database().query('SELECT last_attempt_at, retry_count FROM sync_queue')).toEqual([untried, untried]);
  // Until then nothing is tried, and nothing flickers on screen.
  vi.advanceTimersByTime(5000);
  // The error is shown for 3000 ms, so after 5000 ms the state is idle. No timer remains, because
  // a run that ends with a login needed sets no retry.
  expect([manager.state, vi.getTimerCount()]).toEqual(['idle', 0]);
});

test('the exchange that a cashier watches is a success only when everything got through', async () => {
  const connection = await database().database();
  const session = new DataSyncSession(Number(demoMerchant.merchantId));
  control.fail('html', { action: 'saveSupplier' });
  control.fail('drop', { action: 'get_levels' });
  await database().addToSyncQueue('suppliers', 1, 'INSERT', { supplier_name: '新疆果业' });
  await session.start();
  expect(session.phase).toBe('incomplete');
  expect([...session.upload.values(), ...session.download.values()].filter(({ hasError }) => hasError).map(({ type }) => type)).toEqual(['suppliers', 'memberLevels']);

  control.heal();
  await session.start();
  expect([session.phase, session.ratio]).toEqual(['completed', 1]);
  // The same connection object shows that the exchange did not close and reopen the database.
  expect(await database().database()).toBe(connection);

  control.fail({ delay: 200 });
  const stopped = session.start();
  // The delay on every request keeps the download going long enough to be stopped in the middle.
  await expect.poll(() => session.phase).toBe('downloading');
  session.stop();
  await stopped;
  expect(session.phase).toBe('failed');
});

test('whoever waits for a run waits as long as it gets on, and is told how', async () => {
  control.fail({ delay: 60 }, { action: 'add-unit' });
  // Twelve answers at 60 ms come to about 720 ms, more than the 300 ms of `wait` below. The wait
  // succeeds only because each new answer seen moves its limit on.
  for (let id = 1; id <= 12; id++) await database().addToSyncQueue('product_units', id, 'INSERT', { name: `单位${id}` });
  const running = manager.syncUpload();
  await expect.poll(() => asked('add-unit').length).toBeGreaterThan(0);
  const seen: number[] = [];
  const waiting = manager.exclusive('full', async () => asked('add-unit').length, { wait: 300, meanwhile: ({ current }) => seen.push(current) });
  // The work counts the requests at the moment it begins, so 12 proves that it began after the
  // whole upload.
  expect([await waiting, await running]).toEqual([{ result: 12 }, true]);
  expect(seen.length).toBeGreaterThan(0);

  control.heal();
  control.fail({ delay: 1000 }, { action: 'add-unit' });
  await database().addToSyncQueue('product_units', 20, 'INSERT', { name: '筐' });
  const slow = manager.syncUpload();
  await expect.poll(() => manager.isBusy).toBe(true);
  // Here nothing is answered within 100 ms, so the run counts as standing still and the caller is
  // refused.
  expect(await manager.exclusive('full', async () => 0, { wait: 100 })).toEqual({ refusal: 'busy' });
  await slow;
});

test.each([
  ['another merchant', [100002]],
  ['whoever comes back from another merchant', [100002, Number(demoMerchant.merchantId)]],
])('%s does not wait for an answer about data that was closed', async (_, merchants) => {
  control.fail({ delay: 600_000 }, { action: 'add-unit' });
  await database().addToSyncQueue('product_units', 1, 'INSERT', { name: '扎' });
  const former = manager.syncUpload();
  await expect.poll(() => asked('add-unit').length).toBe(1);
  for (const merchant of merchants) await database().switchToMerchant(merchant);
  // `exclusive` cancels the run that was cut off, but still needs `wait` until that one has given
  // the place free. The former upload then answers false, as a cancelled run does.
  expect([await manager.exclusive('full', async () => 'begun', { wait: 5000 }), await former]).toEqual([{ result: 'begun' }, false]);
});

test('a sync that the cashier asks for tries again what had failed, and is incomplete as long as it fails', async () => {
  await database().addToSyncQueue('wholesalers', 400, 'UPDATE', { id: 400, wholesaler_name: '无此客户' });
  await database().execute("UPDATE sync_queue SET status = 3, sync_status = 'failed', retry_count = 5");
  const session = new DataSyncSession(Number(demoMerchant.merchantId));
  await session.start();
  expect(session.phase).toBe('incomplete');
  // The condition '1' holds for every row, so this empties the queue and takes away what kept the
  // session incomplete.
  await database().delete('sync_queue', '1');
  await session.start();
  expect([session.phase, manager.isDataComplete]).toEqual(['completed', true]);
  control.fail('html', { action: 'get_levels' });
  await session.start();
  expect([session.phase, manager.isDataComplete]).toEqual(['incomplete', false]);
});

test('a till whose first download failed does not call itself synced', async () => {
  control.fail('html', { path: '.php' });
  control.fail('html', { path: 'categories' });
  await manager.syncDownload();
  // An empty queue alone does not mean synced: nothing waits to go up, yet data is still missing
  // on the way down.
  expect([manager.pendingCount, manager.isDataComplete]).toEqual([0, false]);

  // Whoever opens the till the next time finds it brought up to date.
  control.heal();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  // Finds the data incomplete and sets the catch-up timer of 10 000 ms, which then runs the
  // exchange although nothing is pending.
  await manager.initialize();
  vi.advanceTimersByTime(10_000);
  vi.useRealTimers();
  await expect.poll(() => manager.isDataComplete).toBe(true);
});

test('what is given up is written down; money, what is on its way and what those name is not given up', async () => {
  await shared(LocalizationService).initialize();
  const service = shared(SyncQueueService);
  control.fail('drop', { path: '.php' });
  await database().addToSyncQueue('products', 1_000_000_001, 'INSERT', { id: 1_000_000_001, product_name: '砖茶' });
  // Names the product queued above it, which must therefore stay: without it the order would refer
  // to something the server never received.
  await database().addToSyncQueue('orders', 1, 'INSERT', { order_no: 'A1', items: [{ product_id: 1_000_000_001 }] });
  await database().addToSyncQueue('member_recharge_records', 1, 'INSERT', { member_id: 3, recharge_amount: 100 });
  await database().addToSyncQueue('suppliers', 1, 'UPDATE', { id: 1, phone: '139' });
  // A recorded attempt means that the change may already have reached the server, so this row is
  // kept too.
  await database().execute("UPDATE sync_queue SET last_attempt_at = '2026-03-01T08:00:00Z' WHERE table_name = 'suppliers'");
  await database().addToSyncQueue('product_categories', 7, 'UPDATE', { id: 7, name: '水果' });
  await database().addToSyncQueue('products', 8, 'UPDATE', { id: 8, retail_price: 5 });
  // Of the six rows only category 7 and product 8 remain clearable: neither is money, was
  // attempted, or is named by a row that stays.
  expect(listTasks(await service.getClearableTasks())).toBe('商品分类 1 条、商品 1 条');
  expect(await service.clearAllTasks()).toBe(2);
  expect((await database().query('SELECT table_name FROM sync_queue ORDER BY id')).map(({ table_name }) => table_name)).toEqual(['products', 'orders', 'member_recharge_records', 'suppliers']);
  await expect.poll(() => database().query("SELECT description FROM operation_logs WHERE operation_type = 'sync_tasks_clear'")).toEqual([{ description: '清除同步任务 2 条，不再上传: 商品分类 1 条、商品 1 条' }]);
});
