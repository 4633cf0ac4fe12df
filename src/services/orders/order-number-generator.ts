import { database } from '../../database/database-helper';
import { epochSeconds, localTimeText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { LossPreventionSyncService } from '../loss-prevention/loss-prevention-sync-service';

const remembered = 1000;
const attemptsAtMost = 99;
const perSecond = 100;
/** Seconds by which the numbers may run ahead of a clock; beyond that the clock was set back. */
const aheadAtMost = 60;

/**
 * Numbers the sales of a till: the time to the second, then the station's number and a count, so that no two tills of a
 * shop ever give the same one. A till that has no station number yet ends with four random digits. Tills that were set up
 * from one copy of a disk pass for one machine, and share its station: so each second is counted from anywhere.
 */
export class OrderNumberGenerator {
  private readonly given = new Set<string>();
  /** Numbers that the server was told before anything was paid under them, by their sales. */
  private readonly promised = new Map<string, string>();
  /** The second whose numbers are being given. That of the start may have been used up before it. */
  private second = epochSeconds();
  private count = perSecond;
  private first = 0;

  generate(): string {
    const station = shared(LossPreventionSyncService).givenStation ?? 0;
    const hasStation = station > 0 && station < 100;
    // A count passes each number that was given once.
    for (let attempt = 0; attempt < (hasStation ? remembered + 1 : attemptsAtMost); attempt++) {
      const number = hasStation ? this.counted(station) : timeDigits(new Date()) + digits(Math.floor(Math.random() * 10_000), 4);
      if (this.given.has(number)) continue;
      this.remember(number);
      return number;
    }
    throw new Error('生成订单号失败：尝试次数过多，可能系统时间异常');
  }

  /** The number under which a sale's next payment by code will go out. */
  promise(saleId: string): string {
    const number = this.promised.get(saleId) ?? this.generate();
    this.promised.set(saleId, number);
    return number;
  }

  /** That number, once; a new one where none was promised. */
  takePromised(saleId: string): string {
    const number = this.promised.get(saleId) ?? this.generate();
    this.promised.delete(saleId);
    return number;
  }

  /**
   * Numbers that were sold, charged or refunded under before this start are taken too: after a clock was set back, a channel
   * would tell of the old payment, or take the refund for done. To be called when a merchant's file has been opened.
   */
  async rememberStoredNumbers(): Promise<void> {
    const refundSteps = "(SELECT refunds.id, substr(step.value ->> 'no', 2) AS number FROM refunds, json_each(refund_steps) step)";
    const places = [['pending_payments', 'order_no'], ['payment_records', 'pay_order_no'], ['orders', 'order_no'], [refundSteps, 'number']];
    for (const [table, column] of places) {
      const rows = await database().query<{ number: string | null }>(`SELECT ${column} AS number FROM ${table} ORDER BY id DESC LIMIT ${Math.trunc(remembered / places.length)}`);
      for (const { number } of rows.toReversed()) if (number) this.remember(number);
    }
  }

  private counted(station: number): string {
    const now = epochSeconds();
    if (now > this.second || now < this.second - aheadAtMost) this.begin(now);
    else if (this.count === perSecond) this.begin(this.second + 1);
    return timeDigits(new Date(this.second * 1000)) + digits(station, 2) + digits((this.first + this.count++) % perSecond, 2);
  }

  private begin(second: number): void {
    [this.second, this.count, this.first] = [second, 0, Math.floor(Math.random() * perSecond)];
  }

  private remember(number: string): void {
    this.given.add(number);
    if (this.given.size > remembered) this.given.delete(this.given.values().next().value!);
  }
}

/** Whether a till of this program has given it, be it this one or another. */
export const isOrderNumber = (text: string): boolean => /^20\d{16}$/.test(text);

const timeDigits = (time: Date): string => localTimeText(time).slice(0, 19).replace(/\D/g, '');

const digits = (value: number, length: number): string => String(value).padStart(length, '0');
