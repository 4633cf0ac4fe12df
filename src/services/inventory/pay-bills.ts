import { S } from '../../l10n/localization-service';
import { integer, type JsonRecord, real, text } from '../../models/read-json';
import { errorText } from '../../utils/error-text';
import { objectOf } from '../../utils/json';
import { localDateText } from '../../utils/local-time';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { type ChangeRule, changeRules } from '../sync/change-rules';
import { sendChange } from '../sync/send-change';
import { idOf } from './document-kinds';
import { InventoryService } from './inventory-service';

/** Whether the shop pays a supplier's inbounds, or a customer pays wholesale orders. */
export type BillSide = 'purchase' | 'wholesale';

export interface Bill {
  id: number;
  number: string;
  date: string;
  /** In cents, as everything here. */
  total: number;
  paid: number;
}

export interface BillPayment {
  side: BillSide;
  /** The supplier or the customer; null for an order that names nobody. */
  party: number | null;
  /** As they were shown, in the order of the list. */
  bills: readonly Bill[];
  /** In yuan. */
  amount: number;
  method: string;
  remark: string;
}

/** `changed`: somebody else has paid meanwhile; the same bills as they are now, for the person who pays to look at again. */
export type BillOutcome = { state: 'done' } | { state: 'changed'; bills: Bill[] } | { state: 'refused' | 'unknown'; message: string; /** What was paid before it stopped. */ paid: number };

export const owed = ({ total, paid }: Bill): number => total - paid;

/** A supplier's or a customer's bills, settled ones too. */
export async function readBills(side: BillSide, party: number): Promise<Bill[]> {
  const rows = await shared(InventoryService).rows(side === 'purchase' ? 'getSupplierBillDetails' : 'getCustomerReceivableDetails', party);
  return rows.flatMap((row) => {
    const id = idOf(row);
    return id === null ? [] : [billOf(id, row)];
  });
}

/** One document by itself: a party's list may leave out those that nobody has approved. */
const readBill = async (side: BillSide, id: number): Promise<Bill> => billOf(id, await shared(InventoryService).detail(side === 'purchase' ? 'getPurchaseInboundDetail' : 'getWholesaleOrder', id));

export const billOf = (id: number, row: JsonRecord): Bill => ({
  id,
  number: text(row.inbound_no ?? row.order_no ?? row.wholesale_no) ?? '-',
  date: text(row.inbound_date ?? row.order_date ?? row.created_at)?.split(/[ T]/)[0] ?? '-',
  total: Money.yuanToCents(real(row.total_amount) ?? 0),
  paid: Money.yuanToCents(real(row.paid_amount) ?? 0),
});

/** One amount over several bills, each by what is owed on it; the last takes the rest, also what is too much. */
export function sharesOf(bills: readonly Bill[], cents: number): number[] {
  const debts = bills.map(owed);
  const debt = debts.reduce((sum, each) => sum + each, 0);
  let [left, later] = [cents, debt];
  return debts.map((each, index) => {
    later -= each;
    // What is rounded off must not come to more than is owed on those that follow.
    const fair = Math.max(left - later, Math.round((each * cents) / (debt || 1)));
    const share = index === bills.length - 1 ? left : Math.max(0, Math.min(each, left, fair));
    left -= share;
    return share;
  });
}

async function readAnew(side: BillSide, party: number | null, bills: readonly Bill[]): Promise<Bill[]> {
  const listed = party === null ? [] : await readBills(side, party);
  return Promise.all(bills.map(({ id }) => listed.find((bill) => bill.id === id) ?? readBill(side, id)));
}

/** Pays bill by bill, and stops at the first that nobody is sure of. */
export async function payBills({ side, party, bills, amount, method, remark }: BillPayment): Promise<BillOutcome> {
  let paid = 0;
  try {
    const now = await readAnew(side, party, bills);
    if (now.some(({ paid: already, total }, index) => already !== bills[index]!.paid || total !== bills[index]!.total)) return { state: 'changed', bills: now };
    for (const [index, share] of sharesOf(bills, Money.yuanToCents(amount)).entries()) {
      if (share <= 0) continue;
      const outcome = await payBill(side, party, bills[index]!, share, method, remark);
      if (outcome.state !== 'done') return { ...outcome, paid: Money.centsToYuan(paid) };
      // An earlier payment was found, of which nobody had known: this one was not sent.
      if (outcome.isEarlier) return { state: 'changed', bills: await readAnew(side, party, bills) };
      paid += share;
    }
    return { state: 'done' };
  } catch (error) {
    return { state: 'refused', message: errorText(error), paid: Money.centsToYuan(paid) };
  }
}

function payBill(side: BillSide, party: number | null, { id, number }: Bill, share: number, method: string, remark: string): ReturnType<typeof sendChange> {
  const yuan = Money.centsToYuan(share);
  const body =
    side === 'purchase'
      ? { inbound_id: id, payment_amount: yuan, payment_method: method, payment_date: localDateText(), remark, supplier_id: party }
      : { order_id: id, payment_method: method, payment_amount: yuan, payment_remark: remark };
  return sendChange({ no: crypto.randomUUID(), kind: 'payBill', data: { isPurchase: side === 'purchase', party, bill: integer(id), number, amount: yuan, body } });
}

Object.assign(changeRules, {
  payBill: {
    name: ({ data }) => S(data.isPurchase ? 'inventory.paid_purchase' : 'inventory.paid_wholesale', { number: text(data.number) ?? '' }).trim(),
    target: ({ data }) => `${data.isPurchase ? 'inbound' : 'order'} ${String(data.bill)}`,
    look: async ({ data }) => {
      const inventory = shared(InventoryService);
      const listed = data.isPurchase ? (await inventory.rows('getSupplierBillDetails', data.party)).find((row) => idOf(row) === data.bill) : undefined;
      // One that nobody has approved may be missing there.
      const bill = listed ?? (await inventory.detail(data.isPurchase ? 'getPurchaseInboundDetail' : 'getWholesaleOrder', data.bill));
      return { paid_amount: real(bill.paid_amount) ?? 0 };
    },
    send: ({ no, data }) => shared(InventoryService).post(data.isPurchase ? 'addInboundPayment' : 'updatePayment', objectOf(data.body)!, no),
    hasHappened(before, now, { data }) {
      const [paid, due] = [Number(now.paid_amount) - Number(before.paid_amount), Number(data.amount)];
      if (Math.abs(paid - due) < 0.005) return true;
      // Somebody else may have paid another amount meanwhile.
      return Math.abs(paid) < 0.005 ? false : null;
    },
  },
} satisfies Record<string, ChangeRule>);
