import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { localDateText } from '../../utils/local-time';

const dateKey = 'receipt_daily_serial_date';
const countKey = 'receipt_daily_serial_seq';

/** Counts the sales of this till's day; printed on the receipt. */
export class DailySerialService {
  /** It counts at once; no sale waits until that is stored. */
  next(): number {
    const { preferences } = platform;
    const today = localDateText().replaceAll('-', '');
    const next = preferences.getString(dateKey) === today ? (preferences.getInt(countKey) ?? 0) + 1 : 1;
    preferences.set({ [dateKey]: { type: 'string', value: today }, [countKey]: { type: 'int', value: next } }).catch((error: unknown) => debugLog(`⚠️ 当日流水号: ${String(error)}`));
    return next;
  }

  format = (serial: number | null): string => (serial && serial > 0 ? String(serial).padStart(4, '0') : '');
}
