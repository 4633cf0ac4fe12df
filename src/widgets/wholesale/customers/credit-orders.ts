import { makeAutoObservable, runInAction } from 'mobx';
import type { Member } from '../../../models/member';
import { type AskRepaid, type OpenCreditOrder, openCreditOrders, settleCreditOrdersBatch } from '../../../services/orders/credit-orders';
import { Latest } from '../../kit/latest';
import type { RepaymentMethod } from './ways-to-repay';

/** The sales that a customer has still to pay for, and those among them that are paid now. */
export class CreditOrders {
  readonly open = new Latest<readonly OpenCreditOrder[]>(true);
  method: RepaymentMethod = 'cash';
  isSettling = false;
  private tickedIds: ReadonlySet<number> = new Set();

  constructor(private readonly member: Pick<Member, 'id'>) {
    makeAutoObservable<this, 'member'>(this, { open: false, member: false }, { deep: false, autoBind: true });
  }

  /** In the order of the list. What is no longer open is ticked no longer. */
  get ticked(): readonly OpenCreditOrder[] {
    return (this.open.answer ?? []).filter(({ order }) => this.tickedIds.has(order.id!));
  }

  /** In cents. */
  get sum(): number {
    return this.ticked.reduce((sum, { left }) => sum + left, 0);
  }

  load(): Promise<void> {
    return this.open.ask(() => openCreditOrders(this.member.id ?? 0));
  }

  payBy(method: RepaymentMethod): void {
    this.method = method;
  }

  tick(orders: readonly OpenCreditOrder[], isTicked: boolean): void {
    const ids = new Set(this.tickedIds);
    for (const { order } of orders) ids[isTicked ? 'add' : 'delete'](order.id!);
    this.tickedIds = ids;
  }

  /** Answers whether all that was ticked is paid. What is not stays in the list, as it is by then. */
  async settle(wasRepaid: AskRepaid): Promise<boolean> {
    if (this.isSettling) return false;
    this.isSettling = true;
    try {
      return await settleCreditOrdersBatch(this.ticked.map(({ order }) => order.id!), this.method, wasRepaid);
    } finally {
      await this.load();
      runInAction(() => (this.isSettling = false));
    }
  }
}
