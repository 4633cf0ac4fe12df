import { makeAutoObservable } from 'mobx';
import type { SaleService } from '../../services/cart/sale-service';
import { memberBehindCode } from '../../services/checkout/quick-pay';
import { setting } from '../../services/shell/stored-settings';
import { takeMember } from '../members/choose-member';

/** Milliseconds until the cashier may go on without an answer. */
const patience = 4000;
const askFor = 3500;

/** "charge": the code is charged at once. "balance": the card is offered first. "wait": the cashier decides. */
export type PayerVerdict = 'charge' | 'balance' | 'wait';

/** Looks for the member behind a payment code while the checkout already shows, since members may pay other prices. */
export class PayerSearch {
  isRunning = false;
  private isLate = false;

  constructor(private readonly service: SaleService) {
    makeAutoObservable<this, 'service'>(this, { service: false }, { autoBind: true });
  }

  async find(code: string): Promise<PayerVerdict> {
    this.isRunning = true;
    const timer = setTimeout(() => this.end(true), patience);
    const member = await memberBehindCode(code, { timeout: askFor, fetches: true }).catch(() => null);
    clearTimeout(timer);
    const found = member !== null && (await takeMember(this.service, member, 'memberFollows'));
    this.end(this.isLate);
    if (this.isLate) return 'wait';
    if (!found) return 'charge';
    const takesNoBalance = setting('group_price_no_balance');
    return takesNoBalance || (this.service.sale.member?.balance ?? 0) <= 0 ? 'charge' : 'balance';
  }

  private end(isLate: boolean): void {
    this.isRunning = false;
    this.isLate = isLate;
  }
}
