import { makeAutoObservable, observableRef } from 'mobx';
import type { Order, OrderItem } from '../../../models/order';
import type { Refund } from '../../../models/refund';
import { isOnlyWhole, leftOfOrder, lineWorths, planRefund, refundedQuantities, type RefundPlan, type RefundWish } from '../../../services/orders/refunds/refund-plan';
import type { RefundBasis } from '../../../services/orders/refunds/refund-store';
import { roundStock } from '../../../services/sync/unsent-stock';
import { Money } from '../../../utils/money';
import { shortNumber, toThousandths } from '../../../utils/real-text';
import { sum } from '../../../utils/sum';
import { NumberEntry } from '../../kit/number-entry';

export interface RefundLine {
  item: OrderItem;
  /** Given back earlier. */
  refunded: number;
  /** What can still be given back. */
  left: number;
  /** What is given back now. */
  quantity: number;
  isSelected: boolean;
  toStock: boolean;
  /** Yuan that the cashier has typed; what the goods are worth when null. */
  amount: number | null;
}

/** What a cashier wants to refund of an order. Each figure of the dialog comes from the plan that will be carried out. */
export class RefundForm {
  type: Refund['type'];
  inCash = false;
  printsSlip = true;
  lines: readonly RefundLine[];
  /** The line of which something is being typed. */
  editedId: number | null = null;
  editedPart: 'amount' | 'quantity' = 'amount';
  readonly isOnlyWhole: boolean;
  /** Cents. */
  readonly most: number;
  private readonly entries = { amount: new NumberEntry(), quantity: new NumberEntry('', { decimals: 3 }) };
  private readonly worths: ReadonlyMap<number, number>;

  constructor(private readonly basis: RefundBasis) {
    const { order, payments, refunds } = basis;
    const refunded = refundedQuantities(order.items, refunds);
    const worths = lineWorths(order);
    this.lines = order.items.map((item) => {
      const before = refunded.get(item.id!) ?? 0;
      const left = Math.max(0, roundStock(item.quantity - before));
      return { item, refunded: before, left, quantity: left, isSelected: true, toStock: true, amount: null };
    });
    this.worths = new Map(order.items.map(({ id }, index) => [id!, worths[index]!]));
    this.isOnlyWhole = isOnlyWhole(order);
    this.most = leftOfOrder(order, payments, refunds);
    this.type = this.isPriceMended() ? 'partial' : 'full';
    makeAutoObservable<this, 'basis' | 'worths' | 'entries'>(this, { basis: false, worths: false, entries: false, most: false, isOnlyWhole: false, lines: observableRef }, { deep: false, autoBind: true });
  }

  get order(): Order {
    return this.basis.order;
  }

  get wish(): RefundWish {
    const { type, inCash } = this;
    const lines = this.lines.filter(({ isSelected, left }) => left > 0 && (isSelected || type === 'full'));
    return { type, inCash, lines: lines.map(({ item, quantity, amount, toStock }) => ({ orderItemId: item.id!, quantity, amount, toStock })) };
  }

  get plan(): RefundPlan {
    return this.planFor(this.wish);
  }

  get edited(): RefundLine | undefined {
    return this.lines.find(({ item }) => item.id === this.editedId);
  }

  /** What is being typed. */
  get entry(): NumberEntry {
    return this.entries[this.editedPart];
  }

  get isAllSelected(): boolean {
    return this.lines.every(({ isSelected, left }) => isSelected || left <= 0);
  }

  /** What would be paid for a line now, in yuan, were it chosen. */
  amountOf({ item, amount }: RefundLine): number {
    const planned = this.plan.items.find(({ orderItemId }) => orderItemId === item.id);
    if (planned) return planned.amount;
    const worth = this.worthNow.get(item.id!) ?? 0;
    return amount === null ? worth : Math.min(amount, worth);
  }

  /** What the customer paid for one unit, in cents. */
  unitWorth({ id, quantity }: OrderItem): number {
    return quantity > 0 ? Math.round(this.worths.get(id!)! / quantity) : 0;
  }

  /** The most that can be typed for a line. */
  worthOf({ item }: RefundLine): number {
    return this.worthNow.get(item.id!) ?? 0;
  }

  chooseType(type: Refund['type']): void {
    this.type = type;
    this.editedId = null;
    if (type === 'full') this.lines = this.lines.map((line) => ({ ...line, isSelected: true, amount: null, quantity: line.left }));
  }

  toggle(line: RefundLine): void {
    if (line.item.id === this.editedId) this.editedId = null;
    this.change(line, { isSelected: !line.isSelected });
  }

  toggleAll(): void {
    const isSelected = !this.isAllSelected;
    this.lines = this.lines.map((line) => (line.left > 0 ? { ...line, isSelected } : line));
  }

  toggleStock(line: RefundLine): void {
    this.change(line, { toStock: !line.toStock });
  }

  /** One more, or one less. Less than everything is a partial refund. */
  step(line: RefundLine, by: 1 | -1): void {
    const quantity = Math.min(line.left, roundStock(line.quantity + by));
    if (this.isOnlyWhole || quantity <= 0 || quantity === line.quantity) return;
    this.type = 'partial';
    this.change(line, { quantity });
    if (line.item.id === this.editedId) this.edit({ ...line, quantity }, this.editedPart);
  }

  edit(line: RefundLine, part: RefundForm['editedPart'] = 'amount'): void {
    this.editedId = line.item.id;
    this.editedPart = part;
    this.entry.propose(part === 'amount' ? Money.format(this.amountOf(line)) : shortNumber(line.quantity));
  }

  finishEditing(): void {
    this.editedId = null;
  }

  /** The keys of the keypad, which type the amount of the edited line, or how much of it comes back. */
  get keys() {
    const after = <Key extends unknown[]>(press: (...key: Key) => unknown) => (...key: Key): void => {
      press(...key);
      this.takeEntry();
    };
    const { onNumberPressed, onDotPressed, onClearPressed, remember } = this.entry.keys;
    const onBackspacePressed = () => (this.entry.isProposed ? this.entry.clear() : this.entry.backspace());
    return { allowDecimal: true, onNumberPressed: after(onNumberPressed), onDotPressed: after(onDotPressed), onBackspacePressed: after(onBackspacePressed), onClearPressed: after(onClearPressed), remember: () => after(remember()) };
  }

  private takeEntry(): void {
    const line = this.edited;
    if (!line) return;
    if (this.editedPart === 'quantity') return this.takeQuantity(line);
    const worth = this.worthOf(line);
    if (this.entry.value > worth) this.entry.text = Money.format(worth);
    this.change(line, { amount: Math.min(this.entry.value, worth) });
  }

  /** A weight can have more decimals than anybody types: whoever types all that is shown means all of it. */
  private takeQuantity(line: RefundLine): void {
    const { value } = this.entry;
    const most = toThousandths(line.left);
    if (value > most) this.entry.text = shortNumber(line.left);
    this.type = 'partial';
    this.change(line, { quantity: value >= most ? line.left : value });
  }

  /** Whether goods came back for less than they had cost: what was kept of that is no money for those that are left. */
  private isPriceMended(): boolean {
    const left = sum([...this.worthNow.values()], Money.yuanToCents);
    const returned = sum([...this.worths.values()]) - left;
    return !this.isOnlyWhole && returned > Money.yuanToCents(this.order.finalAmount) - this.most;
  }

  private get worthNow(): ReadonlyMap<number, number> {
    const lines = this.lines.map(({ item, quantity }) => ({ orderItemId: item.id!, quantity, toStock: true }));
    return new Map(this.planFor({ type: 'partial', inCash: false, lines }).items.map(({ orderItemId, amount }) => [orderItemId!, amount]));
  }

  private planFor(wish: RefundWish): RefundPlan {
    const { order, payments, refunds } = this.basis;
    return planRefund(order, payments, refunds, wish);
  }

  private change(line: RefundLine, values: Partial<RefundLine>): void {
    this.lines = this.lines.map((other) => (other.item.id === line.item.id ? { ...other, ...values } : other));
  }
}
