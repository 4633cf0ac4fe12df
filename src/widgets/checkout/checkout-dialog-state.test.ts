import { expect, test, vi } from 'vitest';
import type { Control } from '../../../demo/control';
import { download, openShop } from '../../../test/shop';
import { addPiece } from '../../services/cart/cart-lines';
import { chooseMember } from '../../services/cart/choose-member';
import { SaleService } from '../../services/cart/sale-service';
import { getMemberByCardNo } from '../../services/members/member-lookups';
import { PaymentConfigService } from '../../services/payments/payment-config-service';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { shared } from '../../utils/registry';
import { BalancePaymentDialog } from '../members/balance-payment-dialog';
import { navigator } from '../shell/layers/navigator';
import { CheckoutDialogState, type CheckoutStart } from './checkout-dialog-state';

vi.mock('../../services/payments/channel-times', async (load) => ({ ...(await load<object>()), paymentWaits: () => [0.05, 0.05], laterWaits: [] }));

/** The last digit says how the customer is. */
const code = { pays: '134567890123456781', declines: '134567890123456789' };

async function openCheckout(start?: CheckoutStart) {
  const control = await openShop();
  control.enablePaymentChannels(['leshua']);
  await shared(PaymentConfigService).refreshConfig();
  await download();
  await shared(ProductCatalogue).load();
  const till = shared(SaleService);
  const product = shared(ProductCatalogue).products.find(({ isWeighed, stock, price }) => isWeighed !== 1 && stock > 50 && price > 10)!;
  till.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, product) }));
  const left = vi.fn<() => void>();
  const state = new CheckoutDialogState(till, start, left);
  return { control, till, product, state, left };
}

const orders = (control: Control) => control.trades().map(({ state, amount }) => [state, Number(amount)]);
const press = (state: CheckoutDialogState, keys: string): void => [...keys].forEach((key) => state.press(key));
test('a part in cash, then the customer’s code, though cash is chosen', async () => {
  const { control, till, product, state, left } = await openCheckout({ method: 'cash' });
  const close = state.open();
  const { due } = till.totals;
  press(state, '5');
  await state.settle();
  expect([state.entered, till.totals.left, state.method]).toEqual([due - 500, due - 500, 'cash']);
  // A second tap on the same key takes nothing.
  await state.settle();
  await state.takeScan(product.barcode!);
  expect([till.totals.left, control.trades()]).toEqual([due - 500, []]);
  await state.takeScan(code.declines);
  expect(left).not.toHaveBeenCalled();
  await state.takeScan(code.pays);
  expect(orders(control)).toEqual([['declined', due - 500], ['paid', due - 500]]);
  expect([left.mock.calls.length, till.lastOrder]).toMatchObject([1, { cashAmount: 5, finalAmount: due / 100 }]);
  close();
});

test('the amount is proposed anew when the way to pay, or what is owed, has changed', async () => {
  const { till, product, state } = await openCheckout({ method: 'cash' });
  const close = state.open();
  const { due } = till.totals;
  press(state, '20');
  const putBack = state.remember();
  press(state, '1');
  putBack();
  expect(state.entered).toBe(2000);
  state.pick('scan');
  state.pick('cash');
  expect(state.entered).toBe(due);
  press(state, '1');
  till.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, product) }));
  expect(state.entered).toBe(2 * due);
  close();
});

test('a card is offered with what the server says that it holds', async () => {
  const { control, till, state, left } = await openCheckout();
  const members = control.shop().records('members');
  const { id, member_no } = members.all()[0]!;
  await chooseMember(till, (await getMemberByCardNo(String(member_no)))!);
  members.change(members.get(id)!, { principal_balance: 500, gift_balance: 0, total_balance: 500, pay_password_enabled: 0, level_id: null });
  const close = state.open();
  await expect.poll(() => till.sale.member?.balance).toBe(500);
  const { due } = till.totals;
  await expect.poll(() => navigator().top?.asked?.Dialog).toBe(BalancePaymentDialog);
  navigator().top!.close(due);
  await expect.poll(() => left.mock.calls.length).toBe(1);
  expect(members.get(id)).toMatchObject({ total_balance: (50_000 - due) / 100 });
  close();
});

test('a code whose owner was looked for is charged, unless the checkout was closed meanwhile', async () => {
  const { control, till, state, left } = await openCheckout({ method: 'scan', pendingCode: code.pays, findsPayer: true });
  state.open()();
  await expect.poll(() => state.payer.isRunning).toBe(false);
  expect([till.isPaying, control.trades()]).toEqual([false, []]);
  const close = state.open();
  await expect.poll(() => left.mock.calls.length).toBe(1);
  expect(control.trades()).toHaveLength(1);
  close();
});
