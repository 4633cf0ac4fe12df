import { database } from '../../database/database-helper';
import { localTimeText } from '../../utils/local-time';

const remembered = 1000;
const attemptsAtMost = 99;

/** Numbers the sales of a till: the time to the second, and four random digits. */
export class OrderNumberGenerator {
  private readonly given = new Set<string>();

  generate(): string {
    for (let attempt = 0; attempt < attemptsAtMost; attempt++) {
      const time = localTimeText().slice(0, 19).replace(/\D/g, '');
      const number = time + String(Math.floor(Math.random() * 10_000)).padStart(4, '0');
      if (this.given.has(number)) continue;
      this.remember(number);
      return number;
    }
    throw new Error('生成订单号失败：尝试次数过多，可能系统时间异常');
  }

  /** Numbers that were sold under before this start are taken too. To be called when a merchant's file has been opened. */
  async rememberStoredNumbers(): Promise<void> {
    const orders = await database().query<{ order_no: string }>(`SELECT order_no FROM orders ORDER BY id DESC LIMIT ${remembered}`);
    for (const { order_no: number } of orders.toReversed()) this.remember(number);
  }

  private remember(number: string): void {
    this.given.add(number);
    if (this.given.size > remembered) this.given.delete(this.given.values().next().value!);
  }
}
