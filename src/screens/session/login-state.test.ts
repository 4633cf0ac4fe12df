/*
 * Plays whole logins against a demo server and a real local database, from the filled-in form to
 * the open till. Most tests open a shop, make a `LoginState` as the login page would, and run it
 * through the `logIn` helper with the list of dialogs they expect. A dialog that is missing from
 * the list leaves the login hanging, and one too many is never found, so the lists are checks in
 * themselves. Locking is played by making a new state with `isLockScreen`, while services and
 * database live on between the states of one test.
 */
import { openSync, readdirSync, readFileSync, writeFileSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import dayjs from 'dayjs';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { sealPassword } from '../../../demo/backend';
import { demoCashier, demoMerchant, type DemoServer, startDemoServer } from '../../../demo/server';
import { speakChinese } from '../../../test/chinese';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { platform } from '../../platform';
import { addChoice } from '../../services/products/product-choices';
import { AuthService } from '../../services/session/auth-service';
import { StorageService } from '../../services/session/storage-service';
import { isTillLocked } from '../../services/session/till-lock';
import { Interruption } from '../../services/shell/interruption';
import { Notices } from '../../services/shell/notices';
import { callServer } from '../../services/sync/server-client';
import { shared } from '../../utils/registry';
import { navigator } from '../../widgets/shell/layers/navigator';
import { watchLogin } from './login-again';
import { LoginState } from './login-state';
import { TillModeChoice } from './operation-mode';

beforeEach(speakChinese);

/**
 * An owner is known by the phone number alone, so the merchant and the employee stay empty here.
 */
const owner = { type: 'phone', phone: demoMerchant.phone, merchantId: '', employeeNo: '', password: demoMerchant.password } as const;
const cashier = { type: 'employee', phone: '', ...demoCashier } as const;

async function openShop(): Promise<DemoServer> {
  const server = await startDemoServer();
  await startTill({ server: server.url });
  navigator().replaceAll('/login');
  return server;
}

async function openScreen({ isLockScreen = false } = {}): Promise<LoginState> {
  const state = new LoginState(isLockScreen);
  await state.start();
  return state;
}

/**
 * Dialogs are loaded and opened asynchronously, so the top layer is polled and not read once.
 */
const inFront = (name: string) => vi.waitFor(() => expect(navigator().top?.name).toBe(name));

/** Closes the dialogs in the order in which they must come, until the till stands open. */
async function logIn(state: LoginState, dialogs: readonly [name: string, answer?: boolean][] = []): Promise<void> {
  // Not awaited yet: the login ends only after its dialogs have been closed, and waiting here
  // would block for good. The order follows from `enterTill`: a damaged file first, then the
  // shift, then the data.
  const done = state.logIn();
  for (const [name, answer] of dialogs) {
    await inFront(name);
    navigator().top!.close(answer);
  }
  await done;
  expect(navigator().top?.name).toBe('/pos');
}

// Presses three times: twice in a row, and once more while the data dialog is open. The third call
// can be awaited although the first still runs, which shows that it returns without joining it.
test('a login is one however often it is pressed, until the data has been brought into step', async () => {
  const { control } = await openShop();
  const state = await openScreen();
  state.form.fillIn(owner);
  const done = state.logIn();
  void state.logIn();
  await inFront('DataSyncDialog');
  await state.logIn();
  expect(state.isLoading).toBe(true);
  expect(control.requests.filter(({ path }) => path.endsWith('/login'))).toHaveLength(1);
  navigator().top!.close(true);
  await done;
  expect(navigator().top?.name).toBe('/pos');
  expect(state.isLoading).toBe(false);
});

test('a remembered login is filled in the next time, and never on a locked till', async () => {
  await openShop();
  let state = await openScreen();
  state.form.fillIn(cashier);
  state.form.remember = true;
  await logIn(state, [['DataSyncDialog']]);
  state = await openScreen();
  expect(state.form.login).toMatchObject({ type: 'employee', merchantId: '100001', employeeNo: '101', password: demoCashier.password });
  // Nobody can uncover it, and it goes with no other account.
  expect(JSON.stringify(state.form.texts.values)).not.toContain(demoCashier.password);
  // The remembered password counts only while merchant and employee number both match what was
  // filled in. With 201 typed over 101 it no longer does, so the password is empty and its field
  // is the first one to fill.
  state.form.texts.set({ employeeNo: '201' });
  expect([state.form.login.password, state.form.firstEmpty]).toEqual(['', 'employeePassword']);

  // A locked till knows the account but not the password, even though the login was to be
  // remembered; that choice itself is kept.
  state = await openScreen({ isLockScreen: true });
  expect(state).toMatchObject({ lockedUserName: demoCashier.name, form: { active: 'employeePassword', remember: true } });
  expect(state.form.login).toMatchObject({ type: 'employee', merchantId: '100001', employeeNo: '101', password: '' });
  // A start that finds no session shows the usual login screen.
  expect((await openScreen()).form.login.password).toBe('');

  // This state is still the lock screen for the same merchant, so the login passes with no dialog.
  // With `remember` off, the stored password has to be gone afterwards.
  state.form.fillIn(cashier);
  state.form.remember = false;
  await logIn(state);
  expect(await isTillLocked()).toBe(false);
  expect([(await openScreen()).form.login.password, await platform.secrets.get('saved_password')]).toEqual(['', null]);
});

test('the owner opens a locked till too, with and without the server; another merchant gets the data first', async () => {
  const { control } = await openShop();
  const other = { ...owner, phone: '13911112222' };
  control.openShop({ phone: other.phone, password: other.password, name: '另一家' });
  const state = await openScreen();
  state.form.fillIn(owner);
  await logIn(state, [['DataSyncDialog']]);

  // The first round runs with the server, the second without it. Neither expects a dialog, since
  // the merchant is the one the till was locked for.
  for (const prepare of [() => undefined, control.goOffline]) {
    await prepare();
    const locked = await openScreen({ isLockScreen: true });
    expect(locked).toMatchObject({ lockedUserName: '老板', form: { active: 'password', login: { ...owner, merchantId: '100001', password: '' } } });
    locked.form.fillIn(owner);
    await logIn(locked);
  }
  // Offline, `beginWork` would open the local data and show no data dialog, which the last login
  // here waits for.
  await control.comeBack();
  const locked = await openScreen({ isLockScreen: true });
  expect(locked.form.active).toBe('password');
  locked.form.fillIn(other);
  await logIn(locked, [['DataSyncDialog']]);
  expect(shared(AuthService).currentMerchantIdStr).not.toBe('100001');
});

// The owner logs in last and is therefore the one in store when the disk fills up. From then on
// each write to books, preferences and secrets fails, and the login has to get by without them.
test('on a full disk the right password opens the locked till, and a restart opens it for nobody else', async () => {
  const { control } = await openShop();
  const state = await openScreen();
  state.form.fillIn(cashier);
  await logIn(state, [['DataSyncDialog']]);
  state.form.fillIn(owner);
  await logIn(state, [['DataSyncDialog']]);
  const full = Object.assign(new Error('disk full'), { code: 'ENOSPC' });
  const books = await database().database();
  const writes = [vi.spyOn(books, 'transaction'), vi.spyOn(platform.preferences, 'set'), vi.spyOn(platform.secrets, 'set')];
  for (const write of writes) write.mockRejectedValue(full);
  // Restored when the test ends, even by a failure, so that no later test meets the full disk.
  onTestFinished(() => writes.forEach((write) => write.mockRestore()));
  for (const prepare of [() => undefined, control.goOffline]) {
    await prepare();
    // With the server and without it, both people get in. Only the owner's unlocking holds, since
    // it matches what is in store; after the cashier's the till still counts as locked.
    for (const [login, isOpen] of [[owner, true], [cashier, false]] as const) {
      const locked = await openScreen({ isLockScreen: true });
      expect(await isTillLocked()).toBe(true);
      locked.form.fillIn(login);
      await logIn(locked);
      // What the next start brings back is the owner, whom the till could store before.
      expect([shared(AuthService).userType, !(await isTillLocked())]).toEqual([login.type, isOpen]);
    }
  }
});

// The till is locked for merchant 100001 when the other merchant logs in and the preferences
// cannot be written. The other one may work, but the next opening falls back to 100001, which has
// to be locked still.
test('a till that could not store which merchant has opened it does not open for the former one', async () => {
  const { control } = await openShop();
  const other = { ...owner, phone: '13911112222' };
  control.openShop({ phone: other.phone, password: other.password, name: '另一家' });
  const state = await openScreen();
  for (const login of [other, owner]) {
    state.form.fillIn(login);
    await logIn(state, [['DataSyncDialog']]);
  }
  const locked = await openScreen({ isLockScreen: true });
  const write = vi.spyOn(platform.preferences, 'set').mockRejectedValue(Object.assign(new Error('disk full'), { code: 'ENOSPC' }));
  onTestFinished(() => write.mockRestore());
  locked.form.fillIn(other);
  await logIn(locked, [['DataSyncDialog']]);
  expect([shared(AuthService).currentMerchantIdStr === '100001', await isTillLocked()]).toEqual([false, false]);
  // As the next start does.
  await database().openLastMerchant();
  expect([database().currentMerchantIdStr, await isTillLocked()]).toEqual(['100001', true]);
});

test('wholesale, chosen before the login, waits for somebody who may choose it', async () => {
  await openShop();
  const state = await openScreen();
  // Makes a new object each time, to read the mode the till is really in and not the one waiting
  // on the login screen.
  const mode = () => new TillModeChoice().current;
  await state.mode.choose('keyboard');
  await state.mode.choose('wholesale');
  // Keyboard mode takes hold at once, wholesale waits for `takeHold` after the login. The screen
  // therefore shows one mode while the till is still in the other.
  expect([state.mode.current, mode()]).toEqual(['wholesale', 'keyboard']);
  state.form.fillIn(cashier);
  await logIn(state, [['DataSyncDialog']]);
  expect([mode(), shared(Notices).current.at(-1)?.message]).toEqual(['keyboard', '您没有切换到批发模式的权限，本机仍为键盘模式']);
  const locked = await openScreen({ isLockScreen: true });
  await locked.mode.choose('wholesale');
  locked.form.fillIn(owner);
  await logIn(locked);
  expect(mode()).toBe('wholesale');
  // A till that stood there already comes back to it.
  const next = await openScreen({ isLockScreen: true });
  // Going to touch and back to wholesale before the login ends where the till already was, so the
  // cashier needs no permission for it.
  for (const chosen of ['touch', 'wholesale'] as const) await next.mode.choose(chosen);
  next.form.fillIn(cashier);
  await logIn(next);
  expect(mode()).toBe('wholesale');
});

test('a shift that was left open goes on, or a new one begins now', async () => {
  const { control } = await openShop();
  const state = await openScreen();
  state.form.fillIn(cashier);
  await logIn(state, [['DataSyncDialog']]);
  // Without the server no data dialog follows, which leaves just the dialogs about shifts to
  // answer.
  await control.goOffline();
  const began = dayjs().subtract(3, 'hour').format('YYYY-MM-DDTHH:mm:ss.SSS');
  // The account is stored as merchant and employee joined by a hyphen, as `accountOf` builds it.
  const shiftStart = async () => (await database().query<{ start: string }>('SELECT last_login_time AS start FROM local_employees WHERE login_account = ?', ['100001-101']))[0]!.start;
  await database().execute('UPDATE local_employees SET last_login_time = ?', [began]);
  // Answering yes returns before `beginShift` is reached, so the start from three hours ago stays
  // as it was.
  await logIn(state, [['ShiftDialog', true]]);
  expect(await shiftStart()).toBe(began);
  const takings = { merchant_id: 100001, payment_status: 'paid', payment_method: 'cash', final_amount: 12.5 };
  // An hour ago lies within the shift that began three hours ago, so these 12.5 belong to its
  // takings.
  await database().insert('orders', { ...takings, order_no: 'A1', created_at: dayjs().subtract(1, 'hour').unix() });
  await logIn(state, [['ShiftDialog', false], ['NoticeDialog']]);
  expect(dayjs().diff(await shiftStart(), 'minute')).toBe(0);
  // What was forgotten for longer is not offered: it is in the books all the same.
  await database().execute('UPDATE local_employees SET last_login_time = ?', [dayjs().subtract(3, 'day').format('YYYY-MM-DDTHH:mm:ss.SSS')]);
  await database().insert('orders', { ...takings, order_no: 'A2', created_at: dayjs().unix() });
  await logIn(state, [['NoticeDialog']]);
  // Two shifts were closed, with 12.5 each. The second was dated back three days and so spans the
  // first order as well, which must not be counted twice.
  expect(await database().query('SELECT cashier_id, actual_cash FROM shift_records')).toEqual([{ cashier_id: 101, actual_cash: 12.5 }, { cashier_id: 101, actual_cash: 12.5 }]);
});

test('what is typed wrongly is told at the field, what the server refuses above', async () => {
  const { control } = await openShop();
  const state = await openScreen();
  const { texts } = state.form;
  const complaints = async (): Promise<unknown[]> => {
    await state.logIn();
    return state.form.fields.map((field) => texts.complaint(field));
  };
  expect(await complaints()).toEqual(['请填写此项', '请输入密码']);
  texts.set({ phone: '12800138000', password: '12345' });
  // Typing alone does not check anything: the old complaints stand until the next attempt to log
  // in.
  expect(state.form.fields.map((field) => texts.complaint(field))).toEqual(['请填写此项', '请输入密码']);
  expect(await complaints()).toEqual(['手机号格式不正确', '密码至少6位']);
  state.form.show('employee');
  texts.set({ merchantId: '', employeePassword: '12345' });
  // The three fields fail for different reasons: the merchant is empty, the employee number was
  // never typed, and the password has five characters where six are needed.
  expect(await complaints()).toEqual(['请填写此项', '请输入员工号', '密码至少6位']);
  expect(control.requests.filter(({ method }) => method === 'POST')).toEqual([]);

  // `wrong!` has exactly six characters, so it passes the check at the field and is left for the
  // server to refuse.
  state.form.fillIn({ ...owner, password: 'wrong!' });
  await state.logIn();
  expect(state.problem).toBe('登录失败: 手机号或密码错误');
  expect(state.form).toMatchObject({ active: 'password', refusals: 1 });
  expect(navigator().top?.name).toBe('/login');
});

test('a damaged data file is kept for support, and the shop comes back from the server', async () => {
  const { control } = await openShop();
  // Started a second time for the path of its data folder, which `openShop` does not hand out.
  const { data } = await startTill({ server: platform.serverBase });
  const folder = join(data, 'databases');
  const state = await openScreen();
  state.form.fillIn(owner);
  await logIn(state, [['DataSyncDialog']]);
  // The file is closed before it is overwritten, so that the next login has to open it and meets
  // the damage.
  await database().close();
  writeFileSync(join(folder, 'merchant_100001.db'), 'not a database'.repeat(500));
  const kept = (): string[] => readdirSync(folder).filter((name) => name.endsWith('.damaged'));

  // The helper cannot be used here, since it expects an open till. Answering no must leave the
  // login refused and the file under its own name.
  const refused = state.logIn();
  await inFront('ConfirmDialog');
  navigator().top!.close(false);
  await refused;
  expect([state.problem, kept()]).toEqual([expect.stringMatching(/^登录失败: 数据文件 .+ 已损坏/), []]);
  await logIn(state, [['ConfirmDialog', true], ['DataSyncDialog']]);
  expect(readFileSync(join(folder, kept()[0]!), 'utf8')).toContain('not a database');
  // The new file knows only the owner, who has just logged in.
  expect(await database().query('SELECT login_account FROM local_employees')).toEqual([{ login_account: owner.phone }]);
  await control.goOffline();
});

test('a till whose file was damaged while it was open sends what it can, and goes on with a new file once it is unlocked', async () => {
  const { control } = await openShop();
  const { data } = await startTill({ server: platform.serverBase });
  const path = join(data, 'databases', 'merchant_100001.db');
  const state = await openScreen();
  state.form.fillIn(owner);
  await logIn(state, [['DataSyncDialog']]);
  await database().insert('open_sales', { id: 'S1', till: 'touch', state: 'held', sale: '{"lines":[]}', created_at: '1', updated_at: '1' });
  // Asks SQLite for the page at which this table begins, so that the damage can be aimed at it and
  // the other tables stay readable.
  const [{ root }] = (await database().query<{ root: number }>("SELECT rootpage AS root FROM sqlite_schema WHERE name = 'member_moves'")) as [{ root: number }];
  await control.goOffline();
  // Added offline, the category has to wait in `sync_queue`: it is what the till must still send
  // from the damaged file.
  await addChoice('category', { name: '急件' });
  await database().close();
  const file = openSync(path, 'r+');
  // SQLite counts pages from 1, hence the minus one: with pages of 4096 bytes, root page 5 begins
  // at byte 16384. The mode `r+` writes in place, where `w` would empty the file first.
  writeSync(file, Buffer.alloc(4096, 7), 0, 4096, (root - 1) * 4096);
  await expect(database().query('SELECT * FROM member_moves')).rejects.toMatchObject({ trouble: 'damaged' });

  await control.comeBack();
  const unlock = async (dialogs: [string, boolean?][]): Promise<void> => {
    const locked = await openScreen({ isLockScreen: true });
    locked.form.fillIn(owner);
    await logIn(locked, dialogs);
  };
  // Declining a new file does not keep anybody out, as the login itself succeeded. The empty queue
  // shows that the waiting change was sent from the damaged file.
  await unlock([['ConfirmDialog', false]]);
  expect(await database().query('SELECT * FROM sync_queue')).toEqual([]);
  // With a new file the data is fetched although the merchant is the same. The held sale S1 has to
  // come across from the old file, and the broken table can be read again.
  await unlock([['ConfirmDialog', true], ['DataSyncDialog']]);
  expect(await database().query('SELECT * FROM member_moves')).toEqual([]);
  expect(await database().query('SELECT id FROM open_sales')).toEqual([{ id: 'S1' }]);
  await unlock([]);
});

test('who works with a login that the server has ended is asked for a new one, between two sales', async () => {
  const { control } = await openShop();
  const state = await openScreen();
  state.form.fillIn(owner);
  await logIn(state, [['DataSyncDialog']]);
  onTestFinished(watchLogin());
  const asked = (): string[] => shared(Notices).current.map(({ message }) => message);
  // `register` returns the function that ends the occupation. Until it is called the till counts
  // as being in the middle of a sale, and `watchLogin` holds back.
  const endSale = shared(Interruption).register(() => 'selling');
  control.expireTokens();
  expect(await callServer({ path: '/backend/merchant-backend/api/products.php' })).toMatchObject({ verdict: 'turned away' });
  expect(asked()).toEqual([]);
  // The question is there as soon as the sale ends, with no waiting: the reaction runs within this
  // call.
  endSale();
  expect(asked()).toEqual(['登录已失效，数据暂时无法同步。请重新登录']);
  // Answering the notice runs its action, which leads to the lock screen.
  shared(Notices).answer(shared(Notices).current[0]!);
  expect([navigator().top, asked()]).toMatchObject([{ name: '/login', args: { isLockScreen: true } }, []]);
  const locked = await openScreen({ isLockScreen: true });
  locked.form.fillIn(owner);
  await logIn(locked);
  expect(asked()).toEqual([]);
});

test('a server that says nothing for long is not waited for; if it refuses after all, the till is locked when the sale has ended', async () => {
  const { control } = await openShop();
  const state = await openScreen();
  state.form.fillIn(cashier);
  await logIn(state, [['DataSyncDialog']]);
  onTestFinished(watchLogin());
  const staff = control.shop().records('employees');
  // The cashier logs in with the old password below, so the server will refuse, but only after
  // seven seconds. By then the till has let them in on what it knows itself.
  staff.change(staff.find({ employee_code: demoCashier.employeeNo })!, { password: sealPassword('brand-new') });
  control.fail({ delay: 7000 }, { path: '/employee-login' });
  const endSale = shared(Interruption).register(() => 'selling');
  const locked = await openScreen({ isLockScreen: true });
  locked.form.fillIn(cashier);
  await logIn(locked);
  await expect.poll(() => shared(AuthService).isRefused).toBe(true);
  // The refusal has arrived, yet the sale still runs, so the page must not change under it.
  expect(navigator().top?.name).toBe('/pos');
  endSale();
  expect(navigator().top).toMatchObject({ name: '/login', args: { isLockScreen: true } });

  // Nor does the till let them in now, by itself or after a restart; their shift is still to be handed over.
  await control.goOffline();
  expect(await shared(AuthService).loginWithEmployee(cashier.merchantId, cashier.employeeNo, cashier.password)).toMatchObject({ success: false });
  expect(await shared(StorageService).isLoginExpired()).toBe(true);
  // The refusal ends the login but not the shift, whose owner is still on record.
  expect(await shared(StorageService).getShiftOwner()).toMatchObject({ user_id: demoCashier.employeeNo });
});
