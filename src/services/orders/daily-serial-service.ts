import { platform } from '../../platform';
import { localDateText } from '../../utils/local-time';

const dateKey = 'receipt_daily_serial_date';
const countKey = 'receipt_daily_serial_seq';

/** Counts the sales of this till's day; printed on the receipt. */
export class DailySerialService {
  private last: Promise<unknown> = Promise.resolve();

  /** Two sales that settle at the same moment get two numbers, in the order of the calls. */
  next(): Promise<number> {
    const serial = this.last.then(async () => {
      const { preferences } = platform;
      const today = localDateText().replaceAll('-', '');
      const next = preferences.getString(dateKey) === today ? (preferences.getInt(countKey) ?? 0) + 1 : 1;
      await preferences.set({ [dateKey]: { type: 'string', value: today }, [countKey]: { type: 'int', value: next } });
      return next;
    });
    this.last = serial.catch(() => undefined);
    return serial;
  }

  format = (serial: number | null): string => (serial && serial > 0 ? String(serial).padStart(4, '0') : '');
}
