/*
 * Runs the wholesale checkout against a simulated shop: a sale is filled, PaymentState or a
 * scanned member code starts a payment, and the test answers the dialog on top through the
 * navigator. A payment promise stays pending while its dialog is open, so the tests keep the
 * promise, poll for the dialog, close it and only then await. Server records are changed directly
 * to stand for other tills, which makes the moment of each change relative to the download matter.
 * Amounts in records and products are in yuan, while totals, dialog answers and change are in
 * cents.
 */
import { expect, test, vi } from 'vitest';
import { download, openShop } from '../../../../test/shop';
import { Product } from '../../../models/product';
import { sellPiece } from '../../../services/cart/add-product';
import { addPiece } from '../../../services/cart/cart-lines';
import { chooseMember } from '../../../services/cart/choose-member';
import { saleAt } from '../../../services/cart/sale-service';
import { payInCash } from '../../../services/checkout/pay-sale';
import { getMemberByCardNo } from '../../../services/members/member-lookups';
import { moveMemberMoney } from '../../../services/members/money/member-money';
import { ProductCatalogue } from '../../../services/products/search/product-catalogue';
import { PromotionCalculatorService } from '../../../services/promotions/promotion-calculator-service';
import { NetworkManager } from '../../../services/sync/network-manager';
import { shared } from '../../../utils/registry';
import { takeMemberCode } from '../../../widgets/cart/take-member-code';
import { tillMessages } from '../../../widgets/cart/till-messages';
import { BalancePaymentDialog } from '../../../widgets/members/balance-payment-dialog';
import { MemberPayCodeDialog } from '../../../widgets/members/member-pay-code-dialog';
import { navigator } from '../../../widgets/shell/layers/navigator';
import { PaymentState, type WholesaleMethod } from './payment-state';
import { ScanDialog } from './scan-dialog';

test('after a sale that a card has paid, the next customer pays in the usual way, and gets the right change', async () => {
  const control = await openShop();
  const members = control.shop().records('members');
  const { id, member_no } = members.all()[0]!;
  // The balances are zero when the download runs, so the 5000 expected further down can only have
  // come from the server later.
  members.change(members.get(id)!, { principal_balance: 0, gift_balance: 0, total_balance: 0, pay_password_enabled: 0, level_id: null });
  await download();
  // At another till, since.
  members.change(members.get(id)!, { principal_balance: 5000, total_balance: 5000 });
  await Promise.all([shared(ProductCatalogue).load(), shared(PromotionCalculatorService).load()]);
  const till = saleAt('wholesale');
  const payment = new PaymentState(till);
  const stop = payment.follow();
  // The price range makes the steps below work: above 10 yuan, a payment of 100 cents is surely
  // only a part, and below 90 the card can pay all the rest.
  const product = shared(ProductCatalogue).products.find(({ isWeighed, stock, price }) => isWeighed !== 1 && stock > 50 && price > 10 && price < 90)!;
  const sell = () => till.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, product) }));
  sell();
  await chooseMember(till, (await getMemberByCardNo(String(member_no)))!);
  // The figure arrives some time after the member is chosen, so it is polled for instead of being
  // read once.
  await expect.poll(() => till.sale.member?.balance).toBe(5000);
  // Credited here, a while after it was paid.
  await shared(NetworkManager).checkConnection();
  // Here the amount is in yuan: 5000 and the recharge of 100 make the 5100 that the open sale has
  // to show.
  await moveMemberMoney({ kind: 'recharge', cardNo: String(member_no), amount: 100, bonus: 0, packageId: null, orderNo: null, paidBy: null, remark: null }, 'RC1');
  await expect.poll(() => till.sale.member?.balance).toBe(5100);
  const payFromBalance = async (cents: number): Promise<void> => {
    // Not awaited yet, because choosing the balance settles at once and ends only when the dialog
    // has been answered.
    const paying = payment.choose('balance');
    await expect.poll(() => navigator().top?.asked?.Dialog).toBe(BalancePaymentDialog);
    // The value given to close is the dialog's answer: the cents to take from the card.
    navigator().top!.close(cents);
    await paying;
  };
  await payFromBalance(100);
  // One yuan is paid and the sale stays open. A finished part turns the method to cash, since the
  // rest is mostly handed over in notes.
  expect([till.totals.left, payment.method]).toEqual([till.totals.due - 100, 'cash']);
  await payFromBalance(till.totals.left);
  // The rest empties the till and begins a new sale without parts, so the method goes back to the
  // usual one, which is scanning under the settings of this test.
  expect([till.isEmpty, payment.method]).toEqual([true, 'scan']);

  sell();
  // Choosing cash only sets the method; nothing is settled until more is typed or tapped.
  await payment.choose('cash');
  till.change('orderPrice', (sale) => ({ ...sale, amount: 8 }));
  payment.cash.pressMore(50);
  // The order now costs 8 yuan. Pressing 50 more writes 8 + 50 = 58.00, and the change is 5800 −
  // 800 = 5000 cents.
  expect([payment.cash.text, payment.cash.change]).toEqual(['58.00', 5000]);
  payment.cash.pressNote(500);
  // A note replaces what was typed and is not added to it: 50000 − 800 = 49200 cents, where adding
  // to 58.00 would give 55000.
  expect(payment.cash.change).toBe(49_200);
  // Ends the reactions that follow() began, which would otherwise go on watching this sale.
  stop();
});

test('where the customer has no balance, no dialog asks how much of it pays', async () => {
  const control = await openShop();
  const members = control.shop().records('members');
  const { id, member_no } = members.change(members.all()[0]!, { principal_balance: 0, gift_balance: 0, total_balance: 0, level_id: null });
  await download();
  await Promise.all([shared(NetworkManager).checkConnection(), shared(PromotionCalculatorService).load()]);
  const till = saleAt('wholesale');
  sellPiece(till, Product.create({ id: 1, name: '茶', price: 10 }));
  await chooseMember(till, (await getMemberByCardNo(String(member_no)))!);
  // Replaced by a stub, so that the message can be checked without being shown.
  const told = vi.spyOn(tillMessages, 'center').mockReturnValue();
  const payment = new PaymentState(till);
  await payment.choose('balance');
  // Exactly one message and no layer at all: this test pushes no page, so the top is undefined
  // once the balance has been asked for in vain.
  expect([told.mock.calls, navigator().top]).toEqual([[['wholesale.no_balance', 'orange']], undefined]);
  // Topped up at another till since.
  members.change(members.get(id)!, { principal_balance: 50, total_balance: 50 });
  // This till still holds a balance of 0. The dialog can open only because the balance is asked
  // for again before the customer is turned away.
  const paying = payment.choose('balance');
  await expect.poll(() => navigator().top?.asked?.Dialog).toBe(BalancePaymentDialog);
  // Closed without an amount, so nothing is paid and the pending choice can end.
  navigator().top!.close();
  await paying;
});

/** A cart on screen, and a member who can pay it from the balance. */
async function openForMember() {
  const control = await openShop();
  const members = control.shop().records('members');
  const { id, phone } = members.change(members.all()[0]!, { principal_balance: 500, gift_balance: 0, total_balance: 500 });
  await Promise.all([shared(NetworkManager).checkConnection(), shared(PromotionCalculatorService).load()]);
  // A page has to lie under the dialogs, so that the tests can tell by the kind of the top layer
  // that every dialog is gone.
  void navigator().push('/wholesale');
  const till = saleAt('wholesale');
  sellPiece(till, Product.create({ id: 1, name: '茶', price: 10 }));
  return { control, members, id, phone, till };
}

test('the balance is offered no longer once the sale is paid otherwise', async () => {
  const { members, id, phone, till } = await openForMember();
  // Left pending on purpose: it ends only when the offer has been answered or withdrawn.
  const shown = takeMemberCode({ service: till, openCheckout: async () => undefined }, `66${phone}12345`);
  await expect.poll(() => navigator().top?.asked?.Dialog).toBe(MemberPayCodeDialog);
  await payInCash(till, till.totals.due);
  // Nobody closes the dialog here. That this promise ends at all shows that the payment in cash
  // has withdrawn the offer.
  await shown;
  // The 500 on the card are untouched, so the sale was not paid a second time from the balance.
  expect([navigator().top?.kind, till.lastOrder?.paymentMethod, members.get(id)!.total_balance]).toEqual(['page', 'cash', 500]);
});

test('a member’s code that is read again right after its sale brings nobody before there are goods', async () => {
  const { id, phone, till } = await openForMember();
  // Kept before the payment, which takes the lines out of the sale.
  const { product } = till.sale.lines[0]!;
  const offered = () => expect.poll(() => navigator().top?.asked?.Dialog).toBe(MemberPayCodeDialog);
  const show = () => takeMemberCode({ service: till, openCheckout: async () => undefined }, `66${phone}12345`);
  const shown = show();
  await offered();
  await payInCash(till, till.totals.due);
  await shown;
  // Read while the cart is empty. The goods added next belong to somebody else, and the late
  // answer must not put this member on them.
  const again = show();
  // The next customer's, while the server is asked.
  sellPiece(till, product);
  await again;
  expect(till.sale.member).toBeNull();
  // The same code read with goods in the cart does bring the member, so the code itself was not
  // refused for good.
  void show();
  await offered();
  expect(till.sale.member?.id).toBe(id);
});

/** What is tapped while the customer's code is still being verified; then the dialog that opens, or none where cash is taken. */
const secondTaps: readonly [taps: readonly ('settle' | WholesaleMethod)[], Dialog: unknown][] = [
  [['cash', 'settle', 'cash', 'settle'], null],
  [['cash', 'settle', 'scan'], ScanDialog],
  [['cash', 'settle', 'balance', 'scan'], BalancePaymentDialog],
  [['cash', 'settle', 'scan', 'cash'], ScanDialog],
  [['scan', 'cash', 'settle'], ScanDialog],
];

// Cash that waits for the code gives way to the first method that begins after it, and that one
// keeps its place. With cash, settle, balance, scan, the balance dialog opens and the scan is
// dropped. With cash, settle, scan, cash, the last tap only sets the method, so scanning still
// opens.
test.each(secondTaps)('another way to pay takes the place of cash that still waits, and no other’s: %s', async (taps, Dialog) => {
  const { control, phone, till } = await openForMember();
  let answer = (): void => undefined;
  // Holds the server's answer back until answer() is called. The promise runs its function at
  // once, so answer is already the real resolver when the taps begin.
  control.fail({ until: new Promise<void>((resolve) => (answer = resolve)) }, { action: 'verifyPayCode' });
  const payment = new PaymentState(till);
  const shown = takeMemberCode({ service: till, openCheckout: () => payment.payByCode() }, `66${phone}12345`);
  // The taps are not awaited one by one: all of them must fall into the time in which the code is
  // still being verified.
  const done = taps.map((tap) => (tap === 'settle' ? payment.settle() : payment.choose(tap)));
  answer();
  // The balance is offered afterwards, unless the sale is paid.
  for (const opened of Dialog ? [Dialog, MemberPayCodeDialog] : []) {
    await expect.poll(() => navigator().top?.asked?.Dialog).toBe(opened);
    navigator().top!.close();
  }
  await Promise.all([shown, ...done]);
  // Each dialog was closed without paying, so only the row without a dialog leaves an order
  // behind, and that one is paid in cash.
  expect([navigator().top?.kind, till.lastOrder?.paymentMethod]).toEqual(['page', Dialog ? undefined : 'cash']);
});
