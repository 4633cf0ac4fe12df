import dayjs from 'dayjs';
import { database } from '../../database/database-helper';
import type { Executor } from '../../database/executor';
import { localTimeText } from '../../utils/local-time';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { AuthService } from '../session/auth-service';
import { StorageService, type StoredUser } from '../session/storage-service';
import { actualIncome, incomeOf, readTakings, type Takings } from './takings';

/** The till has one shift, whoever works in it. */
export interface Shift {
  shiftNo: string;
  cashierName: string;
  start: Date;
  end: Date;
  takings: Takings;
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
  const now = new Date();
  const { start } = await beginningOfShift(database());
  // Whatever a clock that was set back has dated later is there all the same.
  const takings = await readTakings(database(), { from: start, until: dayjs(now).add(1, 'day').toDate() });
  return { shiftNo: String(now.getTime()), cashierName: nameOf(user), start, end: now, takings };
}

/**
 * Ends the open shift with figures of this very moment: its record, the way to the server and the end are stored together
 * or not at all. Null where a shift that nobody asked about has neither begun nor taken anything.
 */
export async function closeShift(status: ShiftStatus, shiftNo = `AUTO_${Date.now()}`, cashier?: StoredUser | null): Promise<ClosedShift | null> {
  const user = cashier ?? (await shared(StorageService).getUser());
  if (!user) throw new Error('未登录');
  await nextSecond();
  return database().transaction('close shift', async (txn) => {
    const end = dayjs().startOf('second').toDate();
    const { start, isOpen } = await beginningOfShift(txn);
    const takings = await readTakings(txn, { from: start, until: end });
    if (status === 'auto_upgrade' && !isOpen && isEmpty(takings)) return null;
    const shift: Shift = { shiftNo, cashierName: nameOf(user), start, end, takings };
    const record = recordOf(shift, user, status);
    const id = await txn.insert('shift_records', record);
    await database().addToSyncQueue('shift_records', id, 'INSERT', record, { merchantId: user.merchant_id, priority: 5, executor: txn });
    await txn.update('local_employees', { last_login_time: null }, 'merchant_id = ?', [user.merchant_id]);
    return { ...shift, id, record };
  });
}

/** A new shift begins: what the former one has taken, and nobody has handed over, is recorded for the cashier who had it. */
export async function closeForgottenShift(): Promise<void> {
  const { takings } = await openShift();
  if (!isEmpty(takings)) await closeShift('normal', String(Date.now()), await shared(StorageService).getShiftOwner());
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

/**
 * Times are stored to the second: one that two shifts had a part in would be counted twice, or not at all.
 * A timer can go off a moment before its time by the clock, which would still be the second before.
 */
const nextSecond = (): Promise<void> => new Promise((resolve) => setTimeout(resolve, 1010 - (Date.now() % 1000)));

const nameOf = (user: StoredUser | null): string => user?.user_name || user?.merchant_name || '未知';

/**
 * Since the earliest login that no handover has ended. Nobody logs in after a restart: then right after the last handover,
 * and before the first since midnight.
 */
async function beginningOfShift(executor: Executor): Promise<{ start: Date; isOpen: boolean }> {
  const now = Date.now();
  const midnight = dayjs().startOf('day').valueOf();
  const rows = await executor.query<{ time: string }>('SELECT last_login_time AS time FROM local_employees WHERE last_login_time IS NOT NULL');
  const logins = rows.map(({ time }) => (/^\d+$/.test(time) ? dayjs.unix(Number(time)) : dayjs(time))).filter((time) => time.isValid()).map(Number);
  const [last] = await executor.query<{ end: string }>('SELECT end_time AS "end" FROM shift_records WHERE end_time IS NOT NULL ORDER BY id DESC LIMIT 1');
  const handover = last ? dayjs(last.end).valueOf() : null;
  if (!logins.length) return { start: new Date(Math.min(handover ?? midnight, now)), isOpen: false };
  // A terminal's clock can be wrong until it has a network: no shift began before the last handover, nor later than now.
  const isPast = (time: number): boolean => time <= now;
  const known = [Math.min(...logins.filter(isPast)), handover ?? Infinity].filter(isPast);
  return { start: new Date(known.length ? Math.max(...known) : midnight), isOpen: true };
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
