/*
 * Checks the checkout and the till's quick ways to pay against the demo shop, above all where a
 * payment, a look-up and a new wish of the cashier overlap. openCheckout prepares a shop with one
 * product in the cart; openWithCard and openForPayer add a member to that. The tests about
 * overlaps hold back a server answer with a promise, act meanwhile, release it, and then compare
 * the trades, the last order and how often the checkout asked to go. Tables of named actions feed
 * the repeated tests.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Control } from '../../../demo/control';
import { download, openShop } from '../../../test/shop';
import type { Product } from '../../models/product';
import { addPiece } from '../../services/cart/cart-lines';
import { chooseMember } from '../../services/cart/choose-member';
import { holdSale } from '../../services/cart/hold-sale';
import { SaleService } from '../../services/cart/sale-service';
import { SaleStore } from '../../services/cart/sale-store';
import { payInCash } from '../../services/checkout/pay-sale';
import { getMemberByCardNo } from '../../services/members/member-lookups';
import { DouyinVerifyService } from '../../services/cloud-orders/douyin-verify-service';
import { PayerOpenidService } from '../../services/payments/payer-openid-service';
import { PaymentConfigService } from '../../services/payments/payment-config-service';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { saveSettings } from '../../services/shell/stored-settings';
import { NetworkManager } from '../../services/sync/network-manager';
import { pause } from '../../utils/pause';
import { shared } from '../../utils/registry';
import { takeMemberCode } from '../cart/take-member-code';
import { takePaymentCode } from '../cart/take-payment-code';
import { BalancePaymentDialog } from '../members/balance-payment-dialog';
import { takeMember } from '../members/choose-member';
import { MemberSelectDialog } from '../members/member-select-dialog';
import { navigator } from '../shell/layers/navigator';
import { checkOut } from './check-out';
import { CheckoutDialog } from './checkout-dialog';
import { CheckoutDialogState, type CheckoutStart } from './checkout-dialog-state';

// Shortens the waits between looks at a payment so that the tests don't take real time; the rest
// of the module stays as it is.
vi.mock('../../services/payments/channel-times', async (load) => ({ ...(await load<object>()), paymentWaits: () => [0.05, 0.05], laterWaits: [] }));

/** The last digit says how the customer is. */
const code = { pays: '134567890123456781', declines: '134567890123456789' };

/**
 * The order matters: channels are enabled before the configuration is fetched, and data is
 * downloaded before the catalogue loads. The state comes back unopened; a test calls open() itself
 * and gets the function that closes it.
 */
async function openCheckout(start?: CheckoutStart) {
  const control = await openShop();
  control.enablePaymentChannels(['leshua']);
  await shared(PaymentConfigService).refreshConfig();
  await download();
  await shared(ProductCatalogue).load();
  const till = shared(SaleService);
  // A price above 10 yuan leaves something owed after the five yuan in cash that the first test
  // takes.
  const product = shared(ProductCatalogue).products.find(({ isWeighed, stock, price }) => isWeighed !== 1 && stock > 50 && price > 10)!;
  till.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, product) }));
  const left = vi.fn<() => void>();
  const state = new CheckoutDialogState(till, start, left);
  return { control, till, product, state, left };
}

/**
 * Amounts are made numbers so that they compare with the till's totals in cents.
 */
const orders = (control: Control) => control.trades().map(({ state, amount }) => [state, Number(amount)]);
/**
 * Sends one key per character, so '20' is two presses.
 */
const press = (state: CheckoutDialogState, keys: string): void => [...keys].forEach((key) => state.press(key));
test('a part in cash, then the customer’s code, though cash is chosen', async () => {
  const { control, till, product, state, left } = await openCheckout({ method: 'cash' });
  const close = state.open();
  const { due } = till.totals;
  // Five yuan, so 500 cents come off what is owed.
  press(state, '5');
  await state.settle();
  expect([state.entered, till.totals.left, state.method]).toEqual([due - 500, due - 500, 'cash']);
  // A second tap on the same key takes nothing.
  await state.settle();
  // A product's barcode is no payment code: scanned here, it changes neither the amount left nor
  // the trades.
  await state.takeScan(product.barcode!);
  expect([till.totals.left, control.trades()]).toEqual([due - 500, []]);
  await state.takeScan(code.declines);
  // After a declined code the checkout has to stay open, so that the next code can pay the same
  // rest.
  expect(left).not.toHaveBeenCalled();
  await state.takeScan(code.pays);
  expect(orders(control)).toEqual([['declined', due - 500], ['paid', due - 500]]);
  // Orders hold yuan where the totals hold cents, hence 5 and due / 100.
  expect([left.mock.calls.length, till.lastOrder]).toMatchObject([1, { cashAmount: 5, finalAmount: due / 100 }]);
  close();
});

test('an amount that would bring too much change is typed anew, and what stood there before can be taken', async () => {
  const { state } = await openCheckout({ method: 'cash' });
  const close = state.open();
  press(state, '900');
  // The last zero isn't taken, as 900 yuan would be too much: 90 yuan remain, which is 9000 cents.
  // The 3 below then starts a new amount of 300 cents.
  expect(state.entered).toBe(9000);
  press(state, '3');
  expect(state.entered).toBe(300);
  close();
});

test('a coupon’s link is no customer’s code', async () => {
  const { control, state } = await openCheckout({ method: 'scan' });
  const close = state.open();
  shared(DouyinVerifyService).isBound = true;
  // Null and no trades together show that the link was not sent off as a payment.
  expect([await state.charge('https://v.douyin.com/abc/'), control.trades()]).toEqual([null, []]);
  close();
});

test('the amount is proposed anew when the way to pay, or what is owed, has changed', async () => {
  const { till, product, state } = await openCheckout({ method: 'cash' });
  const close = state.open();
  const { due } = till.totals;
  press(state, '20');
  // remember() gives back a function that restores what was entered at this moment: 20 yuan,
  // although a 1 is typed before it is called.
  const putBack = state.remember();
  press(state, '1');
  putBack();
  expect(state.entered).toBe(2000);
  state.pick('scan');
  state.pick('cash');
  // Going to another way to pay and back drops the typed amount and proposes all that is owed.
  expect(state.entered).toBe(due);
  press(state, '1');
  till.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, product) }));
  // The same product is now in the cart twice, so twice the first sum is proposed and the typed 1
  // is gone.
  expect(state.entered).toBe(2 * due);
  close();
});

/** A checkout whose member has topped up the card elsewhere. */
async function openWithCard(start?: CheckoutStart) {
  const opened = await openCheckout({ method: 'cash', ...start });
  const { control, till, state } = opened;
  const members = control.shop().records('members');
  const { id, member_no } = members.all()[0]!;
  await chooseMember(till, (await getMemberByCardNo(String(member_no)))!);
  // Changed after the member was chosen, so the till still holds the old balance until the server
  // is asked. The card needs no password and has no level.
  members.change(members.get(id)!, { principal_balance: 500, gift_balance: 0, total_balance: 500, pay_password_enabled: 0, level_id: null });
  return { ...opened, members, id, close: state.open() };
}

test('no card is offered where the cashier has chosen cash, though that stood there already', async () => {
  const { till, state, close } = await openWithCard();
  // Cash was already the starting way; picking it makes it the cashier's own choice.
  state.pick('cash');
  await expect.poll(() => till.sale.member?.balance).toBe(500);
  // That no dialog opens can't be polled for, so one gets time to appear after the new balance has
  // arrived.
  await pause(400);
  expect([state.method, navigator().top]).toEqual(['cash', undefined]);
  close();
});

test('a card is offered with what the server says that it holds', async () => {
  const { till, left, members, id, close } = await openWithCard();
  await expect.poll(() => till.sale.member?.balance).toBe(500);
  const { due } = till.totals;
  await expect.poll(() => navigator().top?.asked?.Dialog).toBe(BalancePaymentDialog);
  // Answers the dialog with the cents to be paid, here the whole amount.
  navigator().top!.close(due);
  await expect.poll(() => left.mock.calls.length).toBe(1);
  // 500 yuan are 50,000 cents: if 1,200 were owed, 48,800 would remain, or 488 yuan.
  expect(members.get(id)).toMatchObject({ total_balance: (50_000 - due) / 100 });
  close();
});

/** A WeChat code of a member with group prices, for which the checkout has opened; the server answers who that is once it is told to. */
async function openForPayer(prepare?: (control: Control) => unknown) {
  const opened = await openCheckout();
  const { control, till, left } = opened;
  await saveSettings({ group_price_enabled: true });
  await shared(NetworkManager).checkConnection();
  const members = control.shop().records('members');
  // The balances are set to zero, so the card has nothing to pay with and the code must do it.
  const { id, phone } = members.change(members.all().find(({ level_id }) => level_id !== 1)!, { total_balance: 0, principal_balance: 0, gift_balance: 0, group_price: { state: 'VALID', can_enjoy: 1 } });
  // Runs after the member is set up, so a test can change that member or make other requests fail.
  await prepare?.(control);
  let answer = (): void => undefined;
  // Holds back the first answer about the payer until answer() is called. The promise's function
  // runs at once, so answer is already the real one by then.
  control.fail({ until: new Promise<void>((resolve) => (answer = resolve)) }, { action: 'get-openid', times: 1 });
  const asked = vi.spyOn(shared(PayerOpenidService), 'getOpenidByAuthCode');
  // Takes the place of the state from openCheckout, which isn't opened. The code holds the
  // member's phone number, and its last digit, 1, makes it one that pays.
  const state = new CheckoutDialogState(till, { method: 'scan', pendingCode: `13${phone}00001`, findsPayer: true }, left);
  const close = state.open();
  // Closes the state even if the test fails. Some actions below close it themselves, so closing
  // twice must do no harm.
  onTestFinished(close);
  // Releases the answer, waits for the look-up and the payer's work to end, then leaves a moment
  // in which a charge could still start.
  const answered = async (): Promise<void> => {
    answer();
    await asked.mock.results[0]!.value;
    await expect.poll(() => state.payer.isRunning).toBe(false);
    await pause(50);
  };
  return { ...opened, state, close, answered, id, due: till.totals.due };
}

test('the owner of a code is charged at the group’s price, though nobody can be asked about it any more', async () => {
  const { control, left, answered, due } = await openForPayer((control) => control.fail({ status: 500 }, { action: 'checkGroupQualification' }));
  await answered();
  await expect.poll(() => left.mock.calls.length).toBe(1);
  expect(control.trades()).toHaveLength(1);
  // due was noted before the owner was known, so a smaller trade shows that the group's price was
  // used.
  expect(Number(control.trades()[0]!.amount)).toBeLessThan(due);
});

/**
 * The keys end the test's title, and the test also searches them for 'closes': a new name can
 * change what is checked.
 */
const meanwhile: Readonly<Record<string, (opened: Awaited<ReturnType<typeof openForPayer>>) => unknown>> = {
  'closes the checkout, and serves the next customer': ({ close, till }) => (close(), till.begin()),
  'only closes the checkout': ({ close }) => close(),
  'types a discount': () => navigator().openDialog(() => null, {}),
  'has given a discount': ({ till }) => till.change('orderPrice', (sale) => ({ ...sale, amount: 1 })),
  'has chosen cash': ({ state }) => state.pick('cash'),
};

test.each(Object.entries(meanwhile))('a code whose owner is looked for is not charged by itself where the cashier %s', async (what, act) => {
  const opened = await openForPayer();
  const { control, till, answered } = opened;
  act(opened);
  await answered();
  expect([till.isPaying, control.trades()]).toEqual([false, []]);
  // A checkout that was closed must not put the late answer's member on whatever sale is there
  // now.
  if (what.includes('closes')) expect(till.sale.member).toBeNull();
});

test('a found member who can’t be checked is charged by nobody but the cashier', async () => {
  const { control, till, answered } = await openForPayer((control) => {
    const members = control.shop().records('members');
    // Finds a member by the balance that openForPayer has set to zero, and takes away the group
    // terms, so that nothing is known without the failing check.
    members.change(members.find({ total_balance: 0 })!, { group_price: undefined });
    control.fail({ status: 500 }, { action: 'checkGroupQualification' });
  });
  await answered();
  expect([till.sale.member, till.isPaying, control.trades()]).toEqual([null, false, []]);
});

test('where payers by code keep their balance, a member whom the cashier chooses is offered no payment from it', async () => {
  const { control, till, state } = await openForPayer(() => saveSettings({ group_price_no_balance: true }));
  const members = control.shop().records('members');
  const { member_no } = members.change(members.all().find(({ total_balance }) => total_balance !== 0)!, { principal_balance: 900, total_balance: 900 });
  const chosen = state.selectMember();
  await expect.poll(() => navigator().top?.asked?.Dialog).toBe(MemberSelectDialog);
  navigator().top!.close({ ...(await getMemberByCardNo(String(member_no)))!, balance: 900 });
  await chosen;
  // The chosen member has 900 yuan, yet no payment dialog follows the choice by itself.
  expect([till.sale.member?.memberNo, navigator().top?.asked?.Dialog]).toEqual([member_no, undefined]);
  // Not awaited, because it goes on while its dialog is open. Asked for by the cashier, the
  // payment from the balance is still there.
  void state.payByMember();
  await expect.poll(() => navigator().top?.asked?.Dialog).toBe(BalancePaymentDialog);
});

test.each([
  ['paid at the till', (till: SaleService) => payInCash(till, till.totals.due)],
  ['held', (till: SaleService) => holdSale(till, async () => undefined)],
])('a checkout goes with its sale, once, where that is %s meanwhile', async (_what, act) => {
  const { till, product, state, left } = await openCheckout();
  onTestFinished(state.open());
  await act(till);
  await serveNext(till, product);
  // The sale ends and another begins, but the checkout may ask to go just once.
  expect(left).toHaveBeenCalledTimes(1);
});

/** What is done while the server still looks for the owner of a member's pay code; then what is sold, and whether to a member. */
const whileVerified: readonly [what: string, isGood: boolean, act: (till: SaleService) => Promise<unknown>, isMembers: boolean | null][] = [
  ['cash, and the code is good', true, (till) => checkOut(till, { inCash: true }), true],
  ['cash, and the code is refused', false, (till) => checkOut(till, { inCash: true }), null],
  ['a payment code, and the member’s is refused', false, (till) => takePaymentCode(counterAt(till), '134567890123456771'), null],
];

test.each(whileVerified)('money waits for the owner of a member’s pay code: %s', async (_what, isGood, act, isMembers) => {
  const { control, till } = await openCheckout();
  await saveSettings({ quick_pay_enabled: true });
  void navigator().push('/pos');
  const { phone } = control.shop().records('members').all()[0]!;
  let answer = (): void => undefined;
  control.fail({ until: new Promise<void>((resolve) => (answer = resolve)) }, { action: 'verifyPayCode' });
  // Not awaited, so that the owner is still being looked for when act starts. The number of the
  // refused code belongs to no member.
  const shown = takeMemberCode(counterAt(till), `66${isGood ? phone : '10000000000'}12345`);
  const paid = act(till);
  // Gives money time to be taken too early before the answer is released.
  await pause(100);
  answer();
  await Promise.all([shown, paid]);
  // Null means that nothing was sold, false that it was sold without a member. No row leaves a
  // trade, as what is sold here is paid in cash.
  expect([till.lastOrder && till.lastOrder.memberId !== null, control.trades()]).toEqual([isMembers, []]);
});

function failCheck(control: Control): void {
  // Lifts the held answer that the test has set for the same request, so that the failure can take
  // its place.
  control.heal();
  control.fail({ status: 500 }, { action: 'checkGroupQualification' });
}

type Opened = Awaited<ReturnType<typeof openCheckout>>;

/**
 * Its checkout does nothing, so a code has to be paid at the till itself to leave an order.
 */
const counterAt = (service: SaleService) => ({ service, openCheckout: async () => undefined });

/**
 * The pauses let work that was already under way react, first to the old sale and then to the new
 * one.
 */
async function serveNext(till: SaleService, product: Product): Promise<void> {
  await pause();
  till.begin();
  till.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, product) }));
  await pause(50);
}

/** What is done while the server still says on which terms a member buys; then how the order is paid, for a member or not, with change or not. Null where nothing may be sold. */
const whileAsked: readonly [what: string, act: (opened: Opened) => unknown, order: readonly [method: string, isMember: boolean, hasChange: boolean] | null][] = [
  ['Enter, twice', ({ state }) => Promise.all([state.settle(), state.settle()]), ['cash', true, true]],
  ['Enter, then the customer’s code', ({ state }) => Promise.all([state.settle(), state.takeScan(code.pays)]), ['wechat', true, false]],
  ['Enter, then another way to pay', ({ state }) => Promise.all([state.settle(), state.pick('scan')]), null],
  ['Enter, and the check fails', ({ state, control }) => (failCheck(control), state.settle()), null],
  ['cash at the till, and the check fails', ({ till, control }) => (failCheck(control), checkOut(till, { inCash: true })), null],
  ['a code at the till, and the check fails', ({ till, control }) => (failCheck(control), takePaymentCode(counterAt(till), '281234567890123451')), null],
  ['cash at the till, then the customer’s code', ({ till }) => Promise.all([checkOut(till, { inCash: true }), takePaymentCode(counterAt(till), code.pays)]), ['wechat', true, false]],
  ['cash at the till, then the checkout, then cash once more', async ({ till }) => {
    // All three start without waiting. The checkout takes the place of the first cash payment, and
    // the last one is ignored while the checkout is coming.
    const taps = [{ inCash: true }, { method: 'scan' as const }, { inCash: true }].map((opening) => checkOut(till, opening));
    await expect.poll(() => navigator().top?.asked?.Dialog).toBe(CheckoutDialog);
    // Closed without an answer, so nothing is paid and the order stays null.
    navigator().top!.close();
    await Promise.all(taps);
  }, null],
  ['cash at the till, then the next customer’s', async ({ till, product }) => {
    const former = checkOut(till, { inCash: true });
    await serveNext(till, product);
    expect(till.lastOrder).toBeNull();
    // A second cash payment is ignored while one is still coming, so the order expected here also
    // shows that the former one has let go.
    await Promise.all([former, checkOut(till, { inCash: true })]);
  }, ['cash', false, false]],
  ['Enter, then the next customer’s', async ({ state, till, product }) => {
    const former = state.settle();
    await serveNext(till, product);
    await Promise.all([former, state.settle()]);
  }, ['cash', false, false]],
];

test.each(whileAsked)('money waits for the prices of a member who was chosen, and the latest wish counts: %s', async (_what, act, order) => {
  const opened = await openCheckout({ method: 'cash' });
  const { control, till, state, left } = opened;
  await saveSettings({ group_price_enabled: true, quick_pay_enabled: true });
  await shared(NetworkManager).checkConnection();
  void navigator().push('/pos');
  onTestFinished(state.open());
  const { member_no } = control.shop().records('members').all().find(({ level_id }) => level_id !== 1)!;
  const member = (await getMemberByCardNo(String(member_no)))!;
  let answer = (): void => undefined;
  control.fail({ until: new Promise<void>((resolve) => (answer = resolve)) }, { action: 'checkGroupQualification' });
  // A balance of 0 keeps a payment from the card out of the way.
  const taken = takeMember(till, { ...member, balance: 0 });
  const done = act(opened);
  await pause(100);
  answer();
  await Promise.all([taken, done]);
  // Some rows don't close the checkout at all, but none may do so twice.
  expect(left.mock.calls.length).toBeLessThan(2);
  const { lastOrder } = till;
  // A missing order stays null and matches the rows where nothing may be sold. Change means that
  // more cash was entered than the order cost in the end.
  expect(lastOrder && [lastOrder.paymentMethod, lastOrder.memberId !== null, lastOrder.changeAmount > 0]).toEqual(order);
});

test('a cart that is held just as it is paid is not sold again', async () => {
  const { till } = await openCheckout();
  const paid = payInCash(till, till.totals.due);
  // Starts before the payment has ended. A hold that throws counts as one that gives false, for
  // either way the cart was not held.
  const held = holdSale(till, async () => undefined).catch(() => false);
  expect([await paid, await held]).toEqual([{ state: 'settled' }, false]);
  // No held copy may remain, or the paid goods could be taken back and sold again.
  expect(await shared(SaleStore).held('touch')).toEqual([]);
});
