/*
 * Checks the wholesale report against figures that are worked out independently of its SQL. The
 * first test plays forty random steps through the real order, refund and repayment services, notes
 * each in plain variables and then compares the report with the sums of those notes. The notes are
 * kept in yuan and pieces, the report in cents, hence the factors of 100. The second test writes
 * orders straight into the database and looks only at the best sellers.
 */
import dayjs from 'dayjs';
import { expect, test } from 'vitest';
import { download, openShop, upload } from '../../../test/shop';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { Order, OrderItem } from '../../models/order';
import type { PaymentRecord } from '../../models/payment-record';
import { epochSeconds } from '../../utils/local-time';
import { registerShared, shared } from '../../utils/registry';
import { moveMemberMoney, withdrawMove } from '../members/money/member-money';
import { recordRepaymentByNo } from '../members/money/repayment';
import { OrderService } from '../orders/order-service';
import { RefundService } from '../orders/refunds/refunds';
import { UnifiedPaymentService } from '../payments/unified-payment-service';
import { PermissionService } from '../session/permission-service';
import { NetworkManager } from '../sync/network-manager';
import { readBestSellers } from './sold-goods';
import { readWholesaleReport, type TradePayment, type WholesaleReport } from './wholesale-report';
import { reportRows } from './wholesale-report-paper';

/**
 * Amounts are in yuan. The card number is given only for credit, where the charge has to find the
 * member.
 */
const payment = (payOrderNo: string, method: PaymentRecord['method'], amount: number, memberCardNo: string | null = null): PaymentRecord => ({
  payOrderNo, method, amount, channel: null, transactionId: null, sxfUuid: null, memberCardNo, pointsUsed: null,
});

/** What a trader's own notebook says of an order. */
interface Noted {
  orderNo: string;
  /**
   * An index into `people`, not a member id; `product` is likewise an index into `goods`.
   */
  customer: number;
  product: number;
  /**
   * Pieces that have not come back. It stays at 1 or more, so no order vanishes from the count.
   */
  left: number;
  /**
   * Where the money counts now: settling a credit order can turn it into cash.
   */
  way: TradePayment;
  isOpen: boolean;
  /** The share that came by code, of one that was paid in two ways. */
  byCode: number;
  /** Partly paid by a repayment of its own: its goods stay. */
  isKept?: boolean;
}

test('the figures are those of a notebook, after random sales, returns, repayments and settled debts', async () => {
  const control = await openShop();
  const shop = control.shop();
  // These customers start without debt, as the notebook does.
  const people = shop.records('members').all().slice(0, 3).map(({ id }) => shop.records('members').change(shop.records('members').get(id)!, { debt: 0 }));
  // Costs are 3, 4, 5 and 6 by index. With the price below, a piece of product 2 sells for 9,
  // costs 5 and earns 4.
  const goods = shop.records('products').all().filter(({ master_product_barcode, barcode }) => !master_product_barcode && barcode).slice(0, 4)
    .map((product, index) => shop.records('products').change(product, { cost_price: 3 + index, purchase_price: 3 + index }));
  const price = (product: number): number => 5 + product * 2;
  // The report adds up the debts of all active members, so the others must owe nothing either.
  for (const member of shop.records('members').all()) if (Number(member.debt) > 0) shop.records('members').change(member, { debt: 0 });
  // Has to follow the changes above, which are made in the shop's records and not in the till's
  // database.
  await download();
  await shared(NetworkManager).checkConnection();
  const today = dayjs().startOf('day');
  const period = { from: today.toDate(), until: today.add(1, 'day').toDate() };
  // Earlier debts and repayments may already lie in the period, so these two figures are compared
  // as an increase over this reading.
  const before = await readWholesaleReport(period);

  // Failed comparisons print the seed; put that number here to replay the same steps.
  const seed = Date.now() % 1_000_000;
  let state = seed;
  const draw = (below: number): number => {
    // The state stays below 2^31, so the quotient is less than 1 and the result runs from 0 to
    // `below` - 1. A bound of 0 gives 0.
    state = (state * 1_103_515_245 + 12_345) % 2_147_483_648;
    return Math.floor((state / 2_147_483_648) * below);
  };
  const service = new OrderService();
  const orders: Noted[] = [];
  const debts = people.map(() => 0);
  let [newDebt, repaid] = [0, 0];
  const stored = async ({ orderNo }: Noted): Promise<Order> => (await service.getOrderByNo(orderNo))!;

  const steps = {
    async sell(): Promise<void> {
      // Two to five pieces, so that at least one can be returned and one still stays.
      const [customer, product, quantity] = [draw(people.length), draw(goods.length), 2 + draw(4)];
      const way = (['cash', 'scan', 'credit', 'mixed'] as const)[draw(4)]!;
      const [orderNo, amount, card] = [`W${orders.length}`, quantity * price(product), String(people[customer]!.member_no)];
      // In a mixed sale one piece is paid by code and the others in cash.
      const byCode = way === 'mixed' ? price(product) : 0;
      // A card counts like a code.
      const code = (['unionpay', 'bank'] as const)[draw(2)]!;
      // The second payment of a mixed sale gets a number of its own, with a b at the end.
      const paid = { cash: [payment(orderNo, 'cash', amount)], scan: [payment(orderNo, code, amount)], credit: [payment(orderNo, 'credit', amount, card)], mixed: [payment(orderNo, code, byCode), payment(`${orderNo}b`, 'cash', amount - byCode)] }[way];
      const isOpen = way === 'credit';
      if (isOpen) {
        // The debt is charged before the order is stored, and the notebook follows only once the
        // charge is done.
        expect(await shared(UnifiedPaymentService).channelOf(paid[0]!).charge(paid[0]!)).toEqual({ state: 'done' });
        debts[customer]! += amount;
        newDebt += amount;
      }
      const { id, barcode } = goods[product]!;
      const items = [OrderItem.create({ productId: id, productName: `商品${product}`, price: price(product), quantity, subtotal: amount, barcode: String(barcode) })];
      // The part paid by code goes into a different field for a bank card; the report counts both
      // as scan.
      const how = way === 'mixed' ? { [code === 'bank' ? 'bankCodeAmount' : 'scanAmount']: byCode, cashAmount: amount - byCode } : {};
      const order = Order.create({ orderNo, totalAmount: amount, finalAmount: amount, paidAmount: isOpen ? 0 : amount, paymentMethod: way === 'mixed' ? 'mixed' : paid[0]!.method, status: isOpen ? 'pending' : 'paid', items, employeeId: 1, memberId: people[customer]!.id, memberNo: card, ...how });
      expect(await service.createOrder(order, paid)).toBe(true);
      // A mixed sale is noted as cash with a share by code: four pieces of product 1 cost 28, of
      // which 7 came by code, so the share is 1/4.
      orders.push({ orderNo, customer, product, left: quantity, way: way === 'mixed' ? 'cash' : way, isOpen, byCode: way === 'mixed' ? 1 / quantity : 0 });
    },
    async takeBack(): Promise<void> {
      const order = orders[draw(orders.length)];
      // What was paid back apart from its order can't be forgiven once more.
      if (!order || order.left < 2 || order.isKept || (order.isOpen && debts[order.customer]! < price(order.product))) return;
      const { id, items, ...rest } = await stored(order);
      const back = await shared(RefundService).refund({ id, items, ...rest }, { type: 'partial', lines: [{ orderItemId: items[0]!.id!, quantity: 1, toStock: true }], inCash: true });
      expect(back).toMatchObject({ state: 'completed' });
      order.left -= 1;
      // A return on an open order lowers the debt but is no repayment, so `repaid` stays as it is.
      if (order.isOpen) debts[order.customer]! -= price(order.product);
    },
    async repay(): Promise<void> {
      const customer = draw(people.length);
      // Never more than the customer owes; without a debt the step does nothing.
      const amount = Math.min(debts[customer]!, 1 + draw(20));
      if (!amount) return;
      expect(await recordRepaymentByNo(amount, String(people[customer]!.member_no), 'wechat', '')).toMatchObject({ success: true });
      debts[customer]! -= amount;
      repaid += amount;
    },
    async settle(): Promise<void> {
      const order = orders.find(({ isOpen }) => isOpen);
      if (!order) return;
      const due = order.left * price(order.product);
      // Earlier repayments may have lowered the debt below the price of this order. With 27 due
      // and 10 owed, only 10 are collected and counted as repaid.
      const owed = Math.min(debts[order.customer]!, due);
      expect(await service.settleCreditOrdersBatch([(await stored(order)).id!], 'cash', () => Promise.resolve(true))).toBe(true);
      debts[order.customer]! -= owed;
      repaid += owed;
      // The whole order becomes cash if anything was collected, and stays credit if nothing was.
      // One that was collected only in part, or not at all, takes no more returns.
      Object.assign(order, { isOpen: false, way: owed > 0 ? 'cash' : 'credit', isKept: owed < due });
    },
  };
  const all = [steps.sell, steps.sell, steps.takeBack, steps.repay, steps.settle];
  // One after the other, since each step relies on the notes of those before it.
  for (let step = 0; step < 40; step++) await all[draw(all.length)]!();

  const worth = ({ left, product }: Noted): number => left * price(product) * 100;
  const sum = (amounts: readonly number[]): number => amounts.reduce((sum, amount) => sum + amount, 0);
  const paid = { cash: 0, scan: 0, credit: 0, balance: 0 };
  for (const order of orders) {
    // Returns shrink both parts alike. Of three pieces of product 1 with one returned, 1400 cents
    // are left: 467 by code and 933 in cash.
    const byCode = Math.round(worth(order) * order.byCode);
    paid.scan += byCode;
    paid[order.way] += worth(order) - byCode;
  }
  // Customers who bought nothing are left out. Only amounts are compared, so the order among equal
  // ones doesn't matter.
  const ranking = people.map((_, customer) => sum(orders.filter((order) => order.customer === customer).map(worth))).filter(Boolean).toSorted((one, other) => other - one);
  const expected = {
    sales: sum(orders.map(worth)),
    orders: orders.length,
    profit: sum(orders.map((order) => worth(order) - order.left * (3 + order.product) * 100)),
    customers: ranking.length,
    paid,
    debt: sum(debts) * 100,
    newDebt: before.newDebt + newDebt * 100,
    repaid: before.repaid + repaid * 100,
  };
  const told = ({ sales, orders, profit, customers, paid, debt, newDebt, repaid }: WholesaleReport) => ({ sales, orders, profit, customers, paid, debt, newDebt, repaid });
  const report = await readWholesaleReport(period);
  expect(told(report), `seed ${seed}`).toEqual(expected);
  expect(report.bestCustomers.map(({ amount }) => amount), `seed ${seed}`).toEqual(ranking);
  expect(report.debtors.map(({ debt }) => debt / 100), `seed ${seed}`).toEqual(debts.filter(Boolean).toSorted((one, other) => other - one));

  // What the server sends back of it counts no second time, nor what it keeps of a debt that was given up half-way.
  const members = shop.records('members');
  // The debt is remembered here and put back before the last comparison, whose total includes it.
  const { id, member_no, debt } = members.get(people[0]!.id)!;
  members.change(members.get(id)!, { debt: 9 });
  for (const kind of ['credit', 'repayment'] as const) {
    const move = { kind, cardNo: String(member_no), amount: 0.5, bonus: 0, packageId: null, orderNo: null, paidBy: kind === 'credit' ? null : 'cash', remark: null };
    // Loses one PUT that carries a debt, so that the move ends as unknown and can be withdrawn.
    // Counted by mistake, its 0.5 yuan would show as 50 cents.
    control.fail('drop', { when: ({ method, body }) => method === 'PUT' && body.debt !== undefined, times: 1 });
    expect((await moveMemberMoney(move, `half ${kind}`)).state).toBe('unknown');
    await database().execute('UPDATE member_moves SET sent_at = 0');
    expect((await withdrawMove(move, `half ${kind}`)).state).toBe('done');
  }
  members.change(members.get(id)!, { debt });
  await upload();
  await download();
  expect(told(await readWholesaleReport(period)), `seed ${seed}`).toEqual(expected);

  const overview = async () => reportRows({ tab: 'overview', range: '今日', report: await readWholesaleReport(period) }).map(([label]) => label);
  expect(await overview()).toContain('毛利润');
  // Refuses nothing but the profit. The report then holds null for it, and its row is gone.
  registerShared(PermissionService, { hasPosPermission: (_module: string, action: string) => action !== 'profit' } as unknown as PermissionService);
  expect(await overview()).not.toContain('毛利润');
});

// Both periods end with today and so contain the order; the one of 60 days also reaches across
// months.
test.each([1, 60])('of %d days, goods that all came back are no best sellers', async (days) => {
  await startTill();
  await database().switchToMerchant(100001);
  const order_id = await database().insert('orders', { merchant_id: 100001, order_no: 'W1', payment_status: 'paid', created_at: epochSeconds() });
  const line = { merchant_id: 100001, order_id, unit_price: 5, quantity: 2, subtotal: 10, cost_price: 3 };
  await database().insert('order_items', { ...line, product_id: 1, product_name: '茶' });
  // Has the larger subtotal, so it would lead the list if returned goods still counted.
  await database().insert('order_items', { ...line, product_id: 2, product_name: '梨', subtotal: 50, refunded_quantity: 2 });
  const until = dayjs().add(1, 'day').startOf('day');
  // Only the tea remains: 2 pieces at a cost of 3 make 600 cents, and its subtotal of 10 makes
  // 1000.
  expect(await readBestSellers({ from: until.subtract(days, 'day').toDate(), until: until.toDate() }, 10)).toEqual({ cost: 600, products: 1, best: [{ name: '茶', unit: '', quantity: 2, sales: 1000 }] });
});
