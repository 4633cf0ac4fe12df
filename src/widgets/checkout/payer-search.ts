import { makeAutoObservable } from 'mobx';
import { S } from '../../l10n/localization-service';
import type { SaleService } from '../../services/cart/sale-service';
import { memberBehindCode } from '../../services/checkout/quick-pay';
import { setting } from '../../services/shell/stored-settings';
import { tillMessages } from '../cart/till-messages';
import { memberOnTheWay, takePayer } from '../members/choose-member';

/** Milliseconds until the cashier may go on without an answer. */
const patience = 4000;
const askFor = 3500;

/** "charge": the code is charged at once. "balance": the card is offered first. "wait": the cashier decides. */
export type PayerVerdict = 'charge' | 'balance' | 'wait';

/** Looks for the member behind a payment code while the checkout already shows, since members may pay other prices. */
export class PayerSearch {
  isRunning = false;
  /** What an earlier one still finds is nobody's any more. */
  private latest = 0;

  constructor(private readonly service: SaleService) {
    makeAutoObservable<this, 'service' | 'latest'>(this, { service: false, latest: false }, { autoBind: true });
  }

  async find(code: string): Promise<PayerVerdict> {
    const { service } = this;
    const { id } = service.sale;
    const search = ++this.latest;
    const isWanted = (): boolean => search === this.latest && service.sale.id === id;
    let isLate = false;
    this.isRunning = true;
    const timer = setTimeout(() => {
      isLate = true;
      this.end(search);
    }, patience);
    try {
      const member = await memberBehindCode(code, { timeout: askFor, fetches: true });
      // Whom the cashier has chosen meanwhile counts.
      if (!isWanted() || service.sale.member || memberOnTheWay(service)) return 'wait';
      if (member && !(await takePayer(service, member))) return 'wait';
      if (isLate || !isWanted()) return 'wait';
      return !member || setting('group_price_no_balance') || member.balance <= 0 ? 'charge' : 'balance';
    } catch {
      if (isWanted()) tillMessages.center(S('members.group_unchecked'), 'red');
      return 'wait';
    } finally {
      clearTimeout(timer);
      this.end(search);
    }
  }

  /** The checkout was closed. */
  giveUp(): void {
    this.latest += 1;
    this.isRunning = false;
  }

  private end(search: number): void {
    if (search === this.latest) this.isRunning = false;
  }
}
