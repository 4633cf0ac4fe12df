import { compareStructural, makeAutoObservable, reaction } from 'mobx';
import { S } from '../../../l10n/localization-service';
import type { SaleService } from '../../../services/cart/sale-service';
import { followCard, refreshBalance } from '../../../services/checkout/card-figures';
import { isOpen } from '../../../services/payments/open-payments';
import { setting } from '../../../services/shell/stored-settings';
import { Money } from '../../../utils/money';
import { lookUpsOf } from '../../../widgets/cart/look-ups';
import { tillMessages } from '../../../widgets/cart/till-messages';
import { checkOut } from '../../../widgets/checkout/check-out';
import { CheckoutDialogState } from '../../../widgets/checkout/checkout-dialog-state';
import { conclude } from '../../../widgets/checkout/conclude';
import { changeOrderAmount, discountOrder } from '../../../widgets/checkout/order-amount';
import { memberOnTheWay, selectMember } from '../../../widgets/members/choose-member';
import { showPreparing } from '../../../widgets/payments/show-paying';
import { ask } from '../../../widgets/shell/layers/navigator';
import { speak } from '../../../widgets/wholesale/voice';
import { payOnCredit } from './pay-on-credit';
import { ScanDialog } from './scan-dialog';

export type WholesaleMethod = 'scan' | 'cash' | 'balance' | 'credit';

const spoken: Readonly<Record<WholesaleMethod, string>> = { scan: '扫码支付', cash: '现金', balance: '余额', credit: '挂账' };

const usualMethod = (): WholesaleMethod => (setting('default_scan_pay_enabled') ? 'scan' : 'cash');

const hasMoney = ({ sale }: SaleService): boolean => (sale.member?.balance ?? 0) > 0;

/** The checkout of the wholesale till, which is always on screen: how the customer pays, and the cash that is typed. */
export class PaymentState {
  method = usualMethod();
  readonly cash: CheckoutDialogState;

  constructor(private readonly service: SaleService) {
    this.cash = new CheckoutDialogState(service, { method: 'cash' });
    makeAutoObservable<this, 'service'>(this, { service: false, cash: false }, { autoBind: true });
  }

  /**
   * What was chosen and typed ends with its sale: the next customer pays otherwise. What a payment leaves over is mostly
   * handed over in notes. Answers what ends it.
   */
  follow(): () => void {
    const { service, cash } = this;
    const taken = () => ({ sale: service.sale.id, parts: service.payments.filter((payment) => !isOpen(payment)).length });
    const ends = [cash.follow(), followCard(service), reaction(taken, ({ parts }) => (this.method = parts > 0 ? 'cash' : usualMethod()), { equals: compareStructural })];
    return () => ends.forEach((end) => end());
  }

  /** Cash waits for what is typed; every other way begins at once. */
  async choose(method: WholesaleMethod): Promise<void> {
    this.method = method;
    speak(`选择${spoken[method]}`);
    if (method !== 'cash') await this.settle();
  }

  /** What the keypad writes is cash: credit or the balance was offered before, and not agreed to. */
  type(press: () => void): void {
    if (this.method === 'credit' || this.method === 'balance') this.method = 'cash';
    press();
  }

  /** Takes what is owed in the chosen way; cash below it is a part. */
  async settle(): Promise<void> {
    const { cash, method } = this;
    await this.take(() => (cash.isCovered ? cash.settle() : this.ways[method]()), { inCash: method === 'cash' });
  }

  /** For a code that was scanned before anybody has chosen. */
  payByCode(pendingCode?: string): Promise<void> {
    return this.take(() => ask(ScanDialog, { service: this.service, pendingCode }, { dismissible: false }));
  }

  changeAmount(): Promise<void> {
    return this.agree(changeOrderAmount, '改价为');
  }

  discount(): Promise<void> {
    return this.agree(discountOrder, '折后金额');
  }

  private get ways(): Readonly<Record<WholesaleMethod, () => Promise<unknown>>> {
    const { service, cash } = this;
    return {
      cash: cash.settle,
      balance: async () => {
        if (!(await this.hasBalance())) return;
        await cash.payByCard('member');
        // What is typed next is cash, and has change.
        cash.pick('cash');
      },
      scan: () => ask(ScanDialog, { service }, { dismissible: false }),
      credit: async () => {
        const outcome = await payOnCredit(service);
        if (outcome) await conclude(service, outcome);
      },
    };
  }

  private async hasBalance(): Promise<boolean> {
    const { service } = this;
    const { id } = service.sale;
    await memberOnTheWay(service);
    if (!service.sale.member && !(await selectMember(service))) return false;
    // What the card was topped up with elsewhere can be news to this till.
    if (!hasMoney(service)) await showPreparing({ method: 'balance', place: 'till', cents: service.totals.left }, () => refreshBalance(service));
    if (service.sale.id !== id || !service.sale.member) return false;
    if (hasMoney(service)) return true;
    speak('客户余额为零，请选择其他支付方式');
    tillMessages.center(S('wholesale.no_balance'), 'orange');
    return false;
  }

  private async take(take: () => Promise<unknown>, { inCash = false } = {}): Promise<void> {
    const { service } = this;
    if (service.isEmpty && !lookUpsOf(service).isRunning) {
      speak('购物车为空，请先添加商品');
      return tillMessages.center(S('cashier.cart_empty_add_first'), 'orange');
    }
    await checkOut(service, { inCash, take });
  }

  private async agree(change: (service: SaleService) => Promise<void>, words: string): Promise<void> {
    const { service } = this;
    if (service.isEmpty) return tillMessages.center(S('cashier.cart_empty_add_first'), 'orange');
    const { amount } = service.sale;
    await change(service);
    if (service.sale.amount !== null && service.sale.amount !== amount) speak(`${words}${Money.display(service.totals.due)}元`);
  }
}
