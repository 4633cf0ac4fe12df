import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import { S } from '../../../l10n/localization-service';
import { type Bill, type BillSide, owed, payBills } from '../../../services/inventory/pay-bills';
import { Money } from '../../../utils/money';
import { ToastUtils } from '../../shell/messages/toast-utils';
import { figure } from '../documents/form-line';
import { yuan } from './bill-words';

interface PaymentFor {
  side: BillSide;
  /** The supplier or the customer; null where an order names nobody. */
  party: number | null;
  bills: readonly Bill[];
}

/** One amount for the bills that are ticked, as it is typed. */
export class BillPayment {
  bills: readonly Bill[];
  ticked: ReadonlySet<number>;
  amount = '';
  /** How often an amount was proposed: whoever types then replaces it. */
  proposals = 0;
  remark = '';
  method = 'cash';
  isSaving = false;
  readonly side: BillSide;
  private readonly party: number | null;

  constructor(
    { side, party, bills }: PaymentFor,
    /** Whatever was paid, here or elsewhere, the list behind it is read again. */
    private readonly reload: () => unknown,
    ticked: readonly number[] = [],
  ) {
    this.side = side;
    this.party = party;
    this.bills = bills;
    this.ticked = new Set(ticked);
    makeAutoObservable<this, 'party' | 'reload'>(this, { bills: observableRef, ticked: observableRef, side: false, party: false, reload: false }, { deep: false, autoBind: true });
  }

  /** In the order of the list, in whichever they were ticked. */
  get chosen(): readonly Bill[] {
    return this.bills.filter(({ id }) => this.ticked.has(id));
  }

  /** In cents. */
  get owed(): number {
    return this.chosen.reduce((sum, bill) => sum + owed(bill), 0);
  }

  get isAllTicked(): boolean {
    return this.bills.every(({ id }) => this.ticked.has(id));
  }

  toggle({ id }: Bill): void {
    this.ticked = new Set(this.ticked.has(id) ? [...this.ticked].filter((other) => other !== id) : [...this.ticked, id]);
    this.takeAll();
  }

  toggleAll(): void {
    this.ticked = new Set(this.isAllTicked ? [] : this.bills.map(({ id }) => id));
    this.takeAll();
  }

  /** The whole debt of what is ticked. */
  takeAll(): void {
    this.amount = this.ticked.size ? Money.display(this.owed) : '';
    this.proposals++;
  }

  set(changes: Partial<Pick<this, 'amount' | 'remark' | 'method'>>): void {
    Object.assign(this, changes);
  }

  /** Answers whether the dialog has done its work: nobody has to look at the bills again. */
  async pay(): Promise<boolean> {
    const amount = /\.\d{3}/.test(this.amount) ? NaN : figure(this.amount);
    if (this.isSaving) return false;
    if (!(Money.yuanToCents(amount || 0) > 0)) {
      ToastUtils.error(S('bills.amount_unreadable'));
      return false;
    }
    this.isSaving = true;
    try {
      return await this.send(amount);
    } finally {
      runInAction(() => (this.isSaving = false));
    }
  }

  private async send(amount: number): Promise<boolean> {
    const { side, party, chosen, method, remark } = this;
    const outcome = await payBills({ side, party, bills: chosen, amount, method, remark });
    void this.reload();
    if (outcome.state === 'changed') {
      this.show(outcome.bills);
      ToastUtils.warning(S(`bills.${side}.changed`));
      return false;
    }
    if (outcome.state === 'done') {
      ToastUtils.success(S(`bills.${side}.done`));
      return true;
    }
    const why = outcome.message || S(`bills.${side}.failed`);
    // What nobody is sure of is followed, and told when it is known.
    ToastUtils[outcome.state === 'unknown' ? 'warning' : 'error'](outcome.paid ? S(`bills.${side}.partly`, { paid: yuan(Money.yuanToCents(outcome.paid)), why }) : why);
    return outcome.state === 'unknown';
  }

  /** As they are now; one that was settled meanwhile stands there with nothing owed. */
  private show(bills: readonly Bill[]): void {
    const now = new Map(bills.map((bill) => [bill.id, bill]));
    this.bills = this.bills.map((bill) => now.get(bill.id) ?? bill);
    this.takeAll();
  }
}
