import dayjs from 'dayjs';
import { database } from '../../database/database-helper';
import type { Executor } from '../../database/executor';
import { storeChange } from '../../database/store-change';
import { localTimeText } from '../../utils/local-time';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { AuthService } from '../session/auth-service';
import { StorageService, type StoredUser } from '../session/storage-service';
import { actualIncome, incomeOf, markTakings, readOpenCash, readTakings, type Takings } from './takings';

/** The till has one shift, whoever works in it. */
export interface Shift {
  shiftNo: string;
  cashierName: string;
  /** When its first cashier came. */
  start: Date;
  end: Date;
  takings: Takings;
  /** Cents that lie in the drawer beside its takings, for what is not in the books yet. */
  openCash: number;
}

export interface ClosedShift extends Shift {
  id: number;
  record: ReturnType<typeof recordOf>;
}

/** "auto_upgrade": closed without asking, before an update. */
type ShiftStatus = 'normal' | 'auto_upgrade';

/** The shift that is open, as it stands by now. */
export async function openShift(): Promise<Shift> {
  const user = await shared(StorageService).getUser();
  const end = new Date();
  const { start } = await beginningOfShift(database());
  return { shiftNo: String(end.getTime()), cashierName: nameOf(user), start, end, takings: await readTakings(database(), { shiftId: null }), openCash: await readOpenCash(database()) };
}

/**
 * Ends the open shift with figures of this very moment: its record, the way to the server and the end are stored together
 * or not at all. Null where a shift that nobody asked about has neither begun nor taken anything.
 */
export async function closeShift(status: ShiftStatus, shiftNo = `AUTO_${Date.now()}`, cashier?: StoredUser | null): Promise<ClosedShift | null> {
  const user = cashier ?? (await shared(StorageService).getUser());
  if (!user) throw new Error('未登录');
  return database().transaction('close shift', async (txn) => {
    const { start, isOpen } = await beginningOfShift(txn);
    const takings = await readTakings(txn, { shiftId: null });
    if (status === 'auto_upgrade' && !isOpen && isEmpty(takings)) return null;
    const shift: Shift = { shiftNo, cashierName: nameOf(user), start, end: dayjs().startOf('second').toDate(), takings, openCash: await readOpenCash(txn) };
    const record = recordOf(shift, user, status);
    const { id } = await storeChange(txn, 'shift_records', 'INSERT', record);
    await markTakings(txn, { shiftId: id });
    await txn.update('local_employees', { last_login_time: null }, 'merchant_id = ?', [user.merchant_id]);
    return { ...shift, id, record };
  });
}

/**
 * A new shift begins: what the former one has taken, and nobody has handed over, is recorded for the cashier who had it.
 * Null where nobody had one: what came in since the last handover then belongs to the new shift.
 */
export async function closeFormerShift(): Promise<ClosedShift | null> {
  const owner = await shared(StorageService).getShiftOwner();
  const hasBegunBefore = !!owner && dayjs().diff(owner.last_login_time, 'minute') >= 1;
  if (!hasBegunBefore || isEmpty((await openShift()).takings)) return null;
  return closeShift('normal', String(Date.now()), owner);
}

/**
 * After a restart nobody logs in, and the shift has no beginning: it is written down, so that a cashier who comes later
 * joins it and begins none that would leave out what was sold before.
 */
export async function continueShift(): Promise<void> {
  if (!shared(AuthService).isLoggedIn) return;
  await database().transaction('continue shift', async (txn) => {
    const { start, isOpen } = await beginningOfShift(txn);
    if (isOpen) return;
    await txn.execute(`UPDATE local_employees SET last_login_time = ? WHERE login_account = (SELECT value FROM app_settings WHERE "key" = 'login_username')`, [localTimeText(start)]);
  });
}

const nameOf = (user: StoredUser | null): string => user?.user_name || user?.merchant_name || '未知';

/**
 * The first login, though none before the last handover; without one, that handover or today. Only people read it: a
 * terminal's clock can be wrong until it has a network.
 */
async function beginningOfShift(executor: Executor): Promise<{ start: Date; isOpen: boolean }> {
  const now = Date.now();
  const rows = await executor.query<{ time: string }>('SELECT last_login_time AS time FROM local_employees WHERE last_login_time IS NOT NULL');
  const logins = rows.map(({ time }) => (/^\d+$/.test(time) ? dayjs.unix(Number(time)) : dayjs(time))).map(Number).filter((time) => time <= now);
  const [last] = await executor.query<{ handover: string | null }>('SELECT MAX(end_time) AS handover FROM shift_records WHERE end_time <= ?', [dayjs(now).format('YYYY-MM-DD HH:mm:ss')]);
  const handover = last?.handover ? dayjs(last.handover).valueOf() : 0;
  const start = logins.length ? Math.max(handover, Math.min(...logins)) : handover || dayjs().startOf('day').valueOf();
  return { start: new Date(start), isOpen: rows.length > 0 };
}

const isEmpty = ({ orders, recharged, refunded, changeKept, repayments, exchanged }: Takings): boolean =>
  ![orders, recharged, refunded, changeKept, ...Object.values(repayments), ...Object.values(exchanged)].some(Boolean);

function recordOf({ shiftNo, cashierName, start, end, takings }: Shift, { merchant_id, user_id }: StoredUser, status: ShiftStatus) {
  const yuan = Money.centsToYuan;
  const time = (moment: Date): string => dayjs(moment).format('YYYY-MM-DD HH:mm:ss');
  const cash = yuan(incomeOf(takings, 'cash'));
  return {
    merchant_id,
    shift_no: shiftNo,
    shift_date: dayjs(end).format('YYYY-MM-DD'),
    shift_time: time(end),
    start_time: time(start),
    end_time: time(end),
    cashier_id: user_id,
    cashier_name: cashierName,
    order_count: takings.kept,
    total_amount: yuan(actualIncome(takings)),
    wechat_amount: yuan(incomeOf(takings, 'wechat')),
    alipay_amount: yuan(incomeOf(takings, 'alipay')),
    scan_amount: yuan(incomeOf(takings, 'scan')),
    balance_amount: yuan(takings.balance),
    points_amount: yuan(takings.points),
    cash_amount: cash,
    personal_wechat_amount: 0,
    recharge_total: yuan(takings.recharged),
    recharge_gift: yuan(takings.gifts),
    refund_total: yuan(takings.refunded),
    cash_reserve: 0,
    actual_cash: cash,
    difference: 0,
    status,
    created_at: localTimeText(),
    updated_at: localTimeText(),
    is_synced: 0,
  };
}
