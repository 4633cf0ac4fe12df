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
  /** When its first cashier came. */
  start: Date;
  end: Date;
  /** Where the last handover ended: nothing that was taken falls between two shifts. */
  countsFrom: Date;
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
  const { countsFrom, start } = await beginningOfShift(database());
  // Whatever a clock that was set back has dated later is there all the same.
  const takings = await readTakings(database(), { from: countsFrom, until: dayjs(now).add(1, 'day').toDate() });
  return { shiftNo: String(now.getTime()), cashierName: nameOf(user), start, end: now, countsFrom, takings };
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
    const { countsFrom, start, isOpen } = await beginningOfShift(txn);
    const takings = await readTakings(txn, { from: countsFrom, until: end });
    if (status === 'auto_upgrade' && !isOpen && isEmpty(takings)) return null;
    const shift: Shift = { shiftNo, cashierName: nameOf(user), start, end, countsFrom, takings };
    const record = recordOf(shift, user, status);
    const id = await txn.insert('shift_records', record);
    await database().addToSyncQueue('shift_records', id, 'INSERT', record, { merchantId: user.merchant_id, priority: 5, executor: txn });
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

/**
 * Times are stored to the second: one that two shifts had a part in would be counted twice, or not at all.
 * A timer can go off a moment before its time by the clock, which would still be the second before.
 */
const nextSecond = (): Promise<void> => new Promise((resolve) => setTimeout(resolve, 1010 - (Date.now() % 1000)));

const nameOf = (user: StoredUser | null): string => user?.user_name || user?.merchant_name || '未知';

/**
 * Takings count from the end of the last handover, whatever has happened to logins since; before the first of all, since
 * ever. A terminal's clock can be wrong until it has a network: what was handed over in a future that never came ends no
 * later than the first login after it.
 */
async function beginningOfShift(executor: Executor): Promise<{ countsFrom: Date; start: Date; isOpen: boolean }> {
  const now = Date.now();
  const rows = await executor.query<{ time: string }>('SELECT last_login_time AS time FROM local_employees WHERE last_login_time IS NOT NULL');
  const logins = rows.map(({ time }) => (/^\d+$/.test(time) ? dayjs.unix(Number(time)) : dayjs(time))).map(Number).filter((time) => time <= now);
  const login = logins.length ? Math.min(...logins) : null;
  const [handovers] = await executor.query<{ latest: string | null; last: string | null }>(
    'SELECT MAX(CASE WHEN end_time <= ? THEN end_time END) AS latest, (SELECT end_time FROM shift_records WHERE end_time IS NOT NULL ORDER BY id DESC LIMIT 1) AS last FROM shift_records',
    [dayjs(now).format('YYYY-MM-DD HH:mm:ss')],
  );
  const { latest, last } = handovers!;
  const handover = latest ? dayjs(latest).valueOf() : 0;
  const countsFrom = last && dayjs(last).valueOf() > now ? Math.max(handover, login ?? now) : handover;
  const start = Math.max(countsFrom, login ?? (countsFrom || dayjs().startOf('day').valueOf()));
  return { countsFrom: new Date(countsFrom), start: new Date(start), isOpen: rows.length > 0 };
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
