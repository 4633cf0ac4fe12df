/*
 * Runs logins of an owner, a cashier and a manager against a demo server and a till with its own
 * data folder, and checks who gets in, with which rights, and what is left behind. Each test
 * begins with openShop; server.control then takes the server away, falsifies its answers or edits
 * its records, and restart starts the till again on the same data. Several expectations hold an
 * array of awaited calls: these run from left to right, and later ones build on the state that
 * earlier ones left, so their order is part of the test.
 */
import dayjs from 'dayjs';
import { expect, onTestFinished, test, vi } from 'vitest';
import { sealPassword } from '../../../demo/backend';
import type { Fault } from '../../../demo/control';
import { demoCashier, demoManager, demoMerchant, type DemoServer, startDemoServer } from '../../../demo/server';
import { download } from '../../../test/shop';
import { startTill, temporaryFolder } from '../../../test/till';
import { database } from '../../database/database-helper';
import { platform } from '../../platform';
import { clearShared, shared } from '../../utils/registry';
import { StatisticsService } from '../statistics/statistics-service';
import { ApiService } from '../sync/api-service';
import { NetworkManager } from '../sync/network-manager';
import { afterLoginSteps } from './after-login';
import { AuthService } from './auth-service';
import { PermissionService } from './permission-service';
import { StorageService } from './storage-service';

/**
 * Looked up at each call, since restart drops the shared instances and a kept reference would
 * still point to the service from before.
 */
const auth = (): AuthService => shared(AuthService);
const loginAsOwner = (password: string = demoMerchant.password) => auth().loginWithPhone(demoMerchant.phone, password);
const loginAsCashier = (password: string = demoCashier.password) => auth().loginWithEmployee(demoCashier.merchantId, demoCashier.employeeNo, password);

/**
 * The folder and the server outlive a restart, so whatever the till knows afterwards was read back
 * from its stored data or fetched anew.
 */
async function openShop(): Promise<{ server: DemoServer; restart: () => Promise<void> }> {
  const server = await startDemoServer();
  const data = temporaryFolder();
  // Reassigned by restart, so that a second restart releases the machine that is running by then.
  let till = await startTill({ data, server: server.url });
  const restart = async (): Promise<void> => {
    clearShared();
    await till.machine.release();
    till = await startTill({ data, server: server.url });
    // Opens the data file only. Whether the session goes on is decided by checkLoginStatus, which
    // the tests call themselves.
    await database().openLastMerchant();
  };
  return { server, restart };
}

test('whoever logged in with the server works on without it, with the same rights, after a restart too', async () => {
  const { server, restart } = await openShop();
  expect(await loginAsOwner()).toEqual({ success: true, message: 'login.login_success' });
  expect(auth().currentUser).toMatchObject({ merchantId: '100001', employeeId: '1001', userName: '老板', userType: 'merchant' });
  expect(shared(PermissionService).canRefund).toBe(true);
  expect(await loginAsCashier()).toEqual({ success: true, message: 'login.login_success' });
  // Reads the service anew each time, as the permissions before and after a restart come from
  // different instances.
  const rights = () => {
    const { canRefund, canPrintOrder, canOrderDiscount } = shared(PermissionService);
    return { canRefund, canPrintOrder, canOrderDiscount };
  };
  const cashierRights = { canRefund: false, canPrintOrder: true, canOrderDiscount: false };
  expect(rights()).toEqual(cashierRights);

  // Goes away before the restart, so the session and the rights checked next can come only from
  // what the till has stored.
  await server.control.goOffline();
  await restart();
  expect(await auth().checkLoginStatus()).toBe(true);
  expect(auth().currentUser).toMatchObject({ merchantId: '100001', employeeId: '101', userName: demoCashier.name, userType: 'employee' });
  expect(rights()).toEqual(cashierRights);

  // The till checks the password itself here, so a wrong one is still refused; trouble tells in
  // addition why the server was not asked.
  expect(await loginAsCashier('wrong!')).toMatchObject({ success: false, message: 'login.offline_employee_wrong', trouble: 'login.error.no_line' });
  expect(await loginAsOwner()).toEqual({ success: true, message: 'login.offline_success' });
  // The owner takes over from the cashier completely: no employee number may remain from the
  // session before.
  expect(auth()).toMatchObject({ isOfflineMode: true, loginEmployeeNo: null, currentEmployeeId: '1001' });
  expect(await loginAsCashier()).toEqual({ success: true, message: 'login.offline_success' });
  expect(rights()).toEqual(cashierRights);
  // The last login before this restart was made without the server, and it has to be resumed as
  // well.
  await restart();
  expect(await auth().checkLoginStatus()).toBe(true);
  expect(auth().userType).toBe('employee');

});

// Two ways to lose access: the cashier through a staff row with status 0 in the till's own data,
// the manager through a server that no longer accepts the old password.
test('whom the shop has dismissed, or who has a new password, the till lets in no longer either', async () => {
  const { server, restart } = await openShop();
  const loginAsManager = (password: string = demoManager.password) => auth().loginWithEmployee(demoManager.merchantId, demoManager.employeeNo, password);
  await loginAsManager();
  await loginAsCashier();
  // As the download of the staff leaves them.
  await database().insert('employees', { merchant_id: '100001', employee_code: demoCashier.employeeNo, employee_name: demoCashier.name, status: 0 });
  await restart();
  // The cashier was the last to log in, so this is their stored session, which the dismissal ends.
  expect(await auth().checkLoginStatus()).toBe(false);

  const staff = server.control.shop().records('employees');
  staff.change(staff.find({ employee_code: demoManager.employeeNo })!, { password: sealPassword('brand-new') });
  const refusal = { success: false, message: '商户ID、员工号或密码错误' };
  // A mistyped password is refused but must not cost the till its remembered one: the manager
  // still gets in with the old password once the server is away.
  expect(await loginAsManager('mistyped')).toMatchObject(refusal);
  await server.control.goOffline();
  expect([await loginAsCashier(), await loginAsManager()]).toMatchObject([{ success: false, message: 'login.dismissed' }, { success: true }]);
  await server.control.comeBack();
  // Has the till look at the network again, so that the next login is put to the server and not
  // judged locally.
  await shared(NetworkManager).refresh();
  // Now the server has refused the very password that the till remembers. After that the till must
  // refuse it as well, which the last expectation checks without the server.
  expect(await loginAsManager()).toMatchObject(refusal);
  await server.control.goOffline();
  expect(await loginAsManager()).toMatchObject({ success: false });
});

test('whom the shop dismisses while they work here is locked out; a list that lacks them does so once, and one without anybody never', async () => {
  const { server, restart } = await openShop();
  const staff = server.control.shop().records('employees');
  const login = () => auth().loginWithEmployee(demoManager.merchantId, demoManager.employeeNo, demoManager.password);
  // Downloads once, with the staff list replaced if a fault is given and with the server's real
  // one otherwise. Healing afterwards keeps the false list from reaching the next call.
  const isRefusedAfter = async (fault?: Fault): Promise<boolean> => {
    if (fault) server.control.fail(fault, { path: 'employees.php' });
    await download();
    server.control.heal();
    return auth().isRefused;
  };
  await login();
  const listing = (employees: unknown[]): Fault => ({ status: 200, body: { success: true, data: { employees } } });
  const others = staff.all().filter(({ employee_code }) => employee_code !== demoManager.employeeNo);
  // The real list and an empty one leave the manager alone; a list that names others but not the
  // manager locks them out.
  expect([await isRefusedAfter(), await isRefusedAfter(listing([])), await isRefusedAfter(listing(others))]).toEqual([false, false, true]);
  await restart();
  await login();
  // After a fresh login the same incomplete list no longer locks them out, even across the
  // restart. A list that names them with status 0 still does, as the last step shows.
  expect([await isRefusedAfter(listing(others)), await isRefusedAfter()]).toEqual([false, false]);
  staff.change(staff.find({ employee_code: demoManager.employeeNo })!, { status: 0 });
  expect(await isRefusedAfter()).toBe(true);
});

test('a right that the shop takes away ends with the next staff list; one that says nothing readable of them changes nothing, after a restart too', async () => {
  const { server, restart } = await openShop();
  const staff = server.control.shop().records('employees');
  const manager = staff.find({ employee_code: demoManager.employeeNo })!;
  await auth().loginWithEmployee(demoManager.merchantId, demoManager.employeeNo, demoManager.password);
  // Changes the permissions on the server and downloads the staff, without a new login in between,
  // so the answer shows what the list alone brings about.
  const mayRefundAfter = async (permissions: unknown): Promise<boolean> => {
    staff.change(manager, { permissions });
    await download();
    return shared(PermissionService).canRefund;
  };
  const withoutRefunds = { pos: ['cashier.process_sale'], schema_version: 2 };
  // "{" cannot be parsed and leaves the refund right from the login. The second value takes it
  // away, and "{}" does not bring it back, as it names no rights.
  expect([await mayRefundAfter('{'), await mayRefundAfter(withoutRefunds), await mayRefundAfter('{}')]).toEqual([true, false, false]);
  await restart();
  await auth().checkLoginStatus();
  const permission = shared(PermissionService);
  // The restart restores the rights of the last readable list: refunds stay off while process_sale
  // stays on, so it is not simply a matter of all rights being gone.
  expect([permission.canRefund, permission.hasPosPermission('cashier', 'process_sale')]).toEqual([false, true]);
});

test('what staff do whose number has letters is not written down as the owner’s', async () => {
  const { server, restart } = await openShop();
  const staff = server.control.shop().records('employees');
  const cashier = staff.find({ employee_code: demoCashier.employeeNo })!;
  // The server's record gets a number that cannot be converted to a numeric id; the record's own
  // id has to serve as operatorNumber instead.
  staff.change(cashier, { employee_code: 'A7' });
  await auth().loginWithEmployee(demoCashier.merchantId, 'A7', demoCashier.password);
  expect(auth()).toMatchObject({ currentEmployeeId: 'A7', operatorNumber: Number(cashier.id) });
  await server.control.goOffline();
  const loginAgain = () => auth().loginWithEmployee(demoCashier.merchantId, 'A7', demoCashier.password);
  // Without a staff row the till cannot tell the numeric id of A7 and answers 0, so the work is
  // not booked under the id of somebody else.
  expect([await loginAgain(), auth().operatorNumber]).toMatchObject([{ success: true }, 0]);
  // As the download of the staff leaves them.
  await database().insert('employees', { id: cashier.id, merchant_id: '100001', employee_code: 'A7', employee_name: demoCashier.name });
  // With the row present the id is found locally, although the server is still away.
  expect([await loginAgain(), auth().operatorNumber]).toMatchObject([{ success: true }, Number(cashier.id)]);
  await restart();
  expect([await auth().checkLoginStatus(), auth().operatorNumber]).toEqual([true, Number(cashier.id)]);
});

test('without the server each owner who has worked here gets in, whoever was here last', async () => {
  const { server } = await openShop();
  server.control.openShop({ merchantId: 'shop-a', phone: '13700000000', password: 'abcdef', name: '甲店' });
  await loginAsOwner();
  await auth().loginWithPhone('13700000000', 'abcdef');
  await server.control.goOffline();
  // A wrong password must not switch the data file: shop-a stays open. With the right one the file
  // of 100001 is opened in its place.
  expect([await loginAsOwner('wrong!'), database().currentMerchantIdStr]).toMatchObject([{ success: false }, 'shop-a']);
  expect([await loginAsOwner(), database().currentMerchantIdStr]).toMatchObject([{ success: true }, '100001']);

  // Refused by the server while another merchant's file is open, they are refused by the till as well.
  await server.control.comeBack();
  await shared(NetworkManager).refresh();
  await auth().loginWithPhone('13700000000', 'abcdef');
  // One refusal only, by a message about the account. It reaches the till while the file of shop-a
  // is open, so the till has to note it for a merchant whose file is not the current one.
  server.control.fail({ status: 200, body: { success: false, message: '账号已停用' } }, { path: '/merchants/login', times: 1 });
  expect([await loginAsOwner(), auth().currentMerchantIdStr, database().currentMerchantIdStr]).toMatchObject([{ success: false }, 'shop-a', 'shop-a']);
  await server.control.goOffline();
  expect(await loginAsOwner()).toMatchObject({ success: false });
});

test('a merchant who never logged in here cannot without the server', async () => {
  const { server } = await openShop();
  // Holds for every path, as no path is given, so neither login gets an answer.
  server.control.fail('drop');
  expect(await loginAsOwner()).toMatchObject({ success: false, message: 'login.online_first' });
  expect(await loginAsCashier()).toMatchObject({ success: false, message: 'login.no_local_data' });
  // Failed logins must not leave an empty data file behind, which would look like a merchant known
  // here.
  expect((await platform.sqlite.list()).map(({ file }) => file)).toEqual([]);
});

test('the server decides where it answers; where it says nothing sound, the till does', async () => {
  const { server } = await openShop();
  const { control } = server;
  const log = vi.spyOn(console, 'log');
  // Gives the till a login that it can check by itself; without it the unsound answers below could
  // not end in an offline login.
  await loginAsOwner();
  const offline = { success: true, message: 'login.offline_success' };
  const refused = (message: string) => ({ success: false, message });
  // An answer counts as a decision if it can be read or has status 401, even with an empty body.
  // HTML with 403, a cut body or a success without data does not count, so the till decides. In
  // the last case a warning precedes valid JSON, and the login is still taken from it.
  const cases: [Fault, unknown][] = [
    ['html', offline],
    ['cut-json', offline],
    ['lose-answer', offline],
    [{ status: 500 }, offline],
    [{ status: 200, body: '' }, offline],
    [{ status: 200, body: { success: true, data: {} } }, offline],
    [{ status: 403, body: '<html>403 Forbidden</html>' }, offline],
    [{ status: 401, body: '' }, refused('login.refused_status')],
    [{ status: 200, body: `<br>Warning: x\n${JSON.stringify({ success: true, data: { merchant_id: 100001 } })}` }, { success: true, message: 'login.login_success' }],
  ];
  for (const [fault, expected] of cases) {
    control.fail(fault, { path: '/merchants/login' });
    expect(await loginAsOwner(), JSON.stringify(fault)).toEqual(expected);
    control.heal();
  }
  // The till would have to judge alone if the server were away; here the message shows that the
  // refusal came from the server.
  expect(await loginAsOwner('wrong!')).toEqual(refused('手机号或密码错误'));
  // Covers everything logged in the cases above, failures included.
  expect(log.mock.calls.join('\n')).not.toMatch(/token|123456/);
});

test('whom the server refuses stays outside, in whatever words; the till forgets the password only where they speak of the account', async () => {
  const { server: { control } } = await openShop();
  // Status and wording count together: the same message about login rights keeps the password with
  // 200 and forgets it with 403. "let in" means that the till took the answer for a disturbance
  // and checked the password itself; "outside" means refused with the password still remembered;
  // "forgotten" means refused with the password gone.
  const cases: [number, string | undefined, 'outside' | 'forgotten' | 'let in'][] = [
    [200, '您没有登录权限', 'outside'],
    [200, undefined, 'outside'],
    [200, '套餐已到期', 'outside'],
    [404, '数据不存在', 'outside'],
    [404, 'Employee not found', 'outside'],
    [403, '您没有登录权限', 'forgotten'],
    [404, '员工不存在', 'forgotten'],
    [200, '密码已修改，请重新登录', 'forgotten'],
    [403, '请求失败，请重试', 'forgotten'],
    [200, '登录失败，账号异常，请重试', 'forgotten'],
    [200, '工号错误，请重试', 'outside'],
    [200, '员工状态异常，请重试', 'outside'],
    [200, '商户已过期，登录失败，请重试', 'outside'],
    [200, 'Failed to log in: account suspended', 'outside'],
    [401, '请重新登录', 'let in'],
    [429, '账号登录受限', 'let in'],
    [200, '服务器开小差了', 'let in'],
    [200, '请求失败，请重试', 'let in'],
    [200, '系统开小差了', 'let in'],
    [200, '登录失败: Redis server went away', 'let in'],
    [200, 'Failed to create user session', 'let in'],
    [200, '服务暂时不可用', 'let in'],
    [200, '系统正在升级', 'let in'],
    [200, 'SQLSTATE[HY000]: General error', 'let in'],
    [200, 'Too many connections', 'let in'],
    [200, '系统出错，请联系管理员', 'let in'],
    [200, 'Undefined array key "token"', 'let in'],
    [404, '页面不存在', 'let in'],
    [404, '接口不存在', 'let in'],
    [404, 'Not Found', 'let in'],
  ];
  // The form under which the till keeps an employee's credentials: merchant id and employee number
  // joined by a hyphen.
  const account = `${demoCashier.merchantId}-${demoCashier.employeeNo}`;
  for (const [status, message, expected] of cases) {
    // A sound login before each case stores the password again, so a case that made the till
    // forget it does not influence the next one.
    await loginAsCashier();
    control.fail({ status, body: { success: false, message } }, { path: '/employee-login', times: 1 });
    const { success } = await loginAsCashier();
    // Asks the store directly, since a refused login looks the same whether or not the password
    // was kept.
    const isKnown = (await shared(StorageService).verifyCredentials(account, demoCashier.password)) !== null;
    // The second argument names status and message, so that a failure in the loop tells which row
    // it was.
    expect(success ? 'let in' : isKnown ? 'outside' : 'forgotten', `${status} ${message}`).toBe(expected);
  }
});

test('who cannot log in is told what to mend: the server, or the data file', async () => {
  const { server } = await openShop();
  // The page is unreadable and nothing is stored yet, so the till cannot step in; trouble names
  // the server's answer as the cause.
  server.control.fail('html', { path: '/merchants/login' });
  expect(await loginAsOwner()).toEqual({ success: false, message: 'login.online_first', trouble: 'login.error.unreadable' });
  server.control.heal();
  await loginAsOwner();
  // Closed first, so that the next login has to open the file and meets the mocked error.
  await database().close();
  vi.spyOn(platform.sqlite, 'open').mockRejectedValue(Object.assign(new Error('file is not a database'), { code: 'SQLITE_NOTADB' }));
  const damaged = { success: false, message: 'database.damaged', damagedFile: 'merchant_100001.db' };
  expect(await loginAsOwner()).toEqual(damaged);
  await server.control.goOffline();
  // The damage is reported the same way without the server, and not as a wrong password or missing
  // data. The cashier gets it too, as the file belongs to the merchant.
  expect([await loginAsOwner(), await loginAsCashier()]).toEqual([damaged, damaged]);
});

test('a login that fails leaves everything as it was', async () => {
  const { server, restart } = await openShop();
  server.control.openShop({ merchantId: 'shop-a', phone: '13700000000', password: 'abcdef', name: '甲店' });
  // The three places that name the current merchant: the session, the open data file and the
  // stored choice for the next start. A failed login may move none of them.
  const here = () => [auth().currentMerchantIdStr, database().currentMerchantIdStr, platform.preferences.getString('last_login_merchant_id')];
  expect(await auth().loginWithPhone('13700000000', 'abcdef')).toEqual({ success: true, message: 'login.login_success' });
  // currentMerchantId is null because "shop-a" is not a number; the string form carries such ids.
  expect([...here(), auth().currentMerchantId]).toEqual(['shop-a', 'shop-a', 'shop-a', null]);
  await loginAsOwner();
  await server.control.goOffline();
  // A merchant known here with an unknown employee, a merchant unknown here, and an id shaped like
  // a path.
  for (const merchantId of ['shop-a', '999', '../x']) {
    expect(await auth().loginWithEmployee(merchantId, '5', 'abcdef')).toMatchObject({ success: false });
    expect(here()).toEqual(['100001', '100001', '100001']);
  }
  // The failed attempts must not have written accounts into the file that stayed open.
  expect(await database().query('SELECT login_account FROM local_employees')).toEqual([{ login_account: demoMerchant.phone }]);

  // Now nobody is logged in and no file is open. The failed login leaves it so, and the stored
  // merchant still lets the restart resume the owner's session.
  clearShared();
  expect(await auth().loginWithEmployee('shop-a', '5', 'abcdef')).toMatchObject({ success: false });
  expect(here()).toEqual([null, null, '100001']);
  await restart();
  expect(await auth().checkLoginStatus()).toBe(true);
  expect(here()).toEqual(['100001', '100001', '100001']);
});

test('the owner may log in without the server for seven days after the last login with it, with an account that is the owner\'s', async () => {
  const { server } = await openShop();
  await loginAsCashier();
  await loginAsOwner();
  await server.control.goOffline();
  const loginDaysLater = async (days: number) => {
    // Dates the last login with the server back instead of moving the clock. There is no
    // condition, so all rows of the table are changed.
    await database().execute('UPDATE local_employees SET last_sync_time = ?', [dayjs().subtract(days, 'day').format('YYYY-MM-DDTHH:mm:ss.SSS')]);
    return (await loginAsOwner()).message;
  };
  // The seventh day is still within the limit, the eighth is not.
  expect([await loginDaysLater(7), await loginDaysLater(8)]).toEqual(['login.offline_success', 'login.offline_too_old']);
  // The stored times are still eight days old, yet the cashier gets in: the limit applies to the
  // owner's login alone.
  expect(await loginAsCashier()).toMatchObject({ success: true });
  // An employee's stored account with its right password must not pass as a phone login, or it
  // would open the owner's session. The cashier's session goes on.
  expect(await auth().loginWithPhone('100001-101', demoCashier.password)).toMatchObject({ success: false });
  expect(auth().userType).toBe('employee');
});

test('a second login waits outside until the first has gone its whole way', async () => {
  await openShop();
  // Deliberately not awaited, so the second login arrives while this one is under way. It is
  // refused at once and not queued, and works when repeated afterwards.
  const first = loginAsOwner();
  expect(await loginAsCashier()).toMatchObject({ success: false });
  expect(await first).toMatchObject({ success: true });
  expect(auth().userType).toBe('phone');
  expect(await loginAsCashier()).toMatchObject({ success: true });
});

test('a server that lets somebody in late is heard, unless somebody else works here by then', async () => {
  const { server } = await openShop();
  const taken: string[] = [];
  // Runs only in sessions that the server let in, so each entry in taken stands for one such login
  // and names who was working then.
  afterLoginSteps.push({ name: 'with the server', delay: 0, offline: false, run: () => taken.push(auth().currentEmployeeId!) });
  onTestFinished(() => void afterLoginSteps.pop());
  await loginAsCashier();
  await loginAsOwner();
  await expect.poll(() => taken).toEqual(['101', '1001']);
  const { control } = server;
  /** The till opens without the server; answers how to have that speak. */
  const openLate = async (login: () => Promise<unknown>, path: string): Promise<() => void> => {
    let speak!: () => void;
    // The answer is held back until speak is called. The promise runs its function at once, so
    // speak is set before it is returned.
    control.fail({ until: new Promise<void>((resolve) => (speak = resolve)) }, { path, times: 1 });
    const opening = login();
    // Moves the clock past the till's patience while the login is still pending; awaiting it first
    // would mean waiting in real time.
    vi.advanceTimersByTime(6000);
    expect(await opening).toEqual({ success: true, message: 'login.offline_success' });
    return speak;
  };
  // Only these two timers are faked, and they also advance with real time, so polling and requests
  // go on.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  // Makes the earlier tokens useless. The product request below can then succeed only with the
  // token from the late answer.
  control.expireTokens();
  (await openLate(loginAsOwner, '/merchants/login'))();
  await expect.poll(() => taken).toEqual(['101', '1001', '1001']);
  expect(auth().isOfflineMode).toBe(false);
  expect(await new ApiService().get('/backend/merchant-backend/api/products.php')).toMatchObject({ success: true });

  const answer = await openLate(loginAsCashier, '/employee-login');
  // The owner takes over before the cashier's answer arrives, so that answer must be dropped.
  await loginAsOwner();
  answer();
  await expect.poll(() => taken).toHaveLength(4);
  vi.useRealTimers();
  // Gives a late takeover real time to show itself. It would make the cashier the current user, or
  // add 101 as the last entry.
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect([auth().userType, (await auth().getCurrentUser())?.userType, taken.at(-1)]).toEqual(['phone', 'phone', '1001']);
});

test('after a refused token the next start asks for a login, which works without the server too', async () => {
  const { server, restart } = await openShop();
  await loginAsOwner();
  server.control.expireTokens();
  // This refusal marks the login as expired; the effect shows only at the next start.
  await expect(new ApiService().get('/backend/merchant-backend/api/products.php')).rejects.toThrow('未授权，请重新登录');
  await server.control.goOffline();
  await restart();
  expect([await auth().checkLoginStatus(), auth().currentUser]).toEqual([false, null]);
  expect(await loginAsOwner()).toEqual({ success: true, message: 'login.offline_success' });
  await restart();
  // The new login without the server lifts the expiry, so this restart resumes the session in
  // offline mode.
  expect([await auth().checkLoginStatus(), auth().isOfflineMode]).toEqual([true, true]);
});

test('a script of the server that refuses the login does not end it, where others decide about that', async () => {
  const { server: { control } } = await openShop();
  await loginAsOwner();
  // Both faults stay in force for the whole test. This one hits only staff requests with a page
  // size of 100.
  control.fail({ status: 401 }, { path: 'employees.php', when: ({ query }) => query.size === '100' });
  control.fail({ status: 401 }, { action: 'today_stats' });
  expect(await auth().getEmployees()).toMatchObject({ success: false });
  await shared(StatisticsService).getTodayStatistics();
  // Waits until the refused request has really been made; otherwise the login could count as
  // unexpired just because nothing had been refused yet.
  await expect.poll(() => control.requests.some(({ action }) => action === 'today_stats')).toBe(true);
  await auth().getEmployees();
  expect(await shared(StorageService).isLoginExpired()).toBe(false);
});

test('logging out forgets the login', async () => {
  const { restart } = await openShop();
  await loginAsOwner();
  expect(await auth().getEmployees()).toMatchObject({ success: true });
  await auth().logout();
  expect(auth()).toMatchObject({ isLoggedIn: false, currentUser: null, currentMerchantIdStr: null });
  // The same call succeeded before the logout, so the refusal comes from the missing session and
  // not from the server.
  expect(await auth().getEmployees()).toEqual({ success: false, message: 'login.not_logged_in' });
  await restart();
  expect(await auth().checkLoginStatus()).toBe(false);
});

test('what follows a login begins after it, with the server only where it needs it, and ends with the session', async () => {
  const { server } = await openShop();
  server.control.openShop({ merchantId: 'shop-a', phone: '13700000000', password: 'abcdef', name: '甲店' });
  const taken: string[] = [];
  // The end notes which data file is open at that moment. This proves that a step ends before
  // another merchant's file takes its place.
  const step = (name: string, delay: number, offline: boolean) => ({
    name, delay, offline, run: () => taken.push(name), end: () => taken.push(`${name} ends for ${database().currentMerchantIdStr}`),
  });
  afterLoginSteps.push(step('caches', 0, true), step('push', 10, false));
  onTestFinished(() => void afterLoginSteps.splice(-2));
  // Waits for the expected number of entries and then 50 ms more, longer than the delay of 10, so
  // that surplus ones show up too. Emptying the list lets each stage start from nothing.
  const following = async (expected: string[]): Promise<void> => {
    await expect.poll(() => taken.length).toBe(expected.length);
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(taken.splice(0)).toEqual(expected);
  };
  await loginAsOwner();
  await following(['caches', 'push']);
  await loginAsCashier();
  // The same merchant's next user starts the steps again without ending them first.
  await following(['caches', 'push']);
  await auth().loginWithPhone('13700000000', 'abcdef');
  await following(['caches ends for 100001', 'push ends for 100001', 'caches', 'push']);
  // Who is refused leaves everything to those who work here.
  await auth().loginWithEmployee('100001', '5', 'abcdef');
  // Even a refused attempt at another merchant ends the steps, and they start again for shop-a,
  // whose file is named in both ends.
  await following(['caches ends for shop-a', 'push ends for shop-a', 'caches', 'push']);
  await auth().logout();
  // At a logout the steps end while the merchant's file is still open, and nothing starts
  // afterwards.
  await following(['caches ends for shop-a', 'push ends for shop-a']);
});
