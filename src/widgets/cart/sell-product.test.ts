/*
 * Follows a tap on a product to the cart: through the scale and its coming to rest, the look-ups
 * that holding and recalling wait for, and the dialogs for weight, lines and options. One
 * observable object takes the place of the scale device and is reset before each test, while fake
 * timers step through its readings. Tests that do not depend on the scale go back to real timers.
 * Dialogs are answered by closing the navigator's top layer with a value.
 */
import { observable, runInAction } from 'mobx';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { Member } from '../../models/member';
import { Product } from '../../models/product';
import { sellPiece } from '../../services/cart/add-product';
import { saleAt, type SaleService } from '../../services/cart/sale-service';
import { SaleStore } from '../../services/cart/sale-store';
import { CommScaleService } from '../../services/scales/comm-scale-service';
import { TillScale } from '../../services/scales/till-scale';
import { SettingsService } from '../../services/shell/settings-service';
import { pause } from '../../utils/pause';
import { registerShared, shared } from '../../utils/registry';
import { navigator } from '../shell/layers/navigator';
import { EditLineDialog } from './dialogs/edit-line-dialog';
import type { LineEdit } from './dialogs/edit-line-state';
import { resultOf } from './dialogs/flavor-choice';
import { FlavorDialog } from './dialogs/flavor-dialog';
import { ManualWeightInputDialog } from './dialogs/weigh-dialogs';
import { chooseFlavor, editLine } from './edit-line';
import { holdSale, recallSale } from './hold-sale';
import { lookUpsOf } from './look-ups';
import { tapProduct } from './sell-product';
import { tillMessages } from './till-messages';

const apples = Product.create({ id: 1, name: '苹果', price: 8, unit: 'kg', isWeighed: 1 });
/**
 * Observable, so that whatever watches it through MobX hears of each new reading.
 */
const line = observable({ weight: 0, isConnected: true, hasWeight: true, errorMessage: null, open: async () => true, close: async () => undefined });
const put = (weight: number): void => runInAction(() => void (line.weight = weight));
/**
 * The async variant lets promises settle between timers; without that, the awaits inside a sale
 * would not move on.
 */
const wait = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds);
const sold = (): number[] => saleAt('touch').sale.lines.map(({ quantity }) => quantity);

beforeEach(async () => {
  await startTill();
  await database().switchToMerchant(100001);
  registerShared(CommScaleService, line as unknown as CommScaleService, 'ai');
  registerShared(SettingsService, { isScaleMode: true, quickWeighMode: true } as SettingsService);
  runInAction(() => Object.assign(line, { weight: 0, hasWeight: true }));
  await vi.waitUntil(() => shared(TillScale).isConnected);
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // The empty scale stands still for a second, so each test begins from a settled zero.
  await wait(1000);
});

test('a bag that is being set down is charged at the weight at which it comes to rest, once for a double tap', async () => {
  put(0.15);
  void tapProduct(saleAt('touch'), apples);
  await wait(200);
  put(0.5);
  void tapProduct(saleAt('touch'), apples);
  // The last change came at 200 ms, so the bag has lain still for 290 ms, which is too short. The
  // 20 ms that follow take it past the rest that is needed, and both taps together give one line.
  await wait(290);
  expect(sold()).toEqual([]);
  await wait(20);
  expect(sold()).toEqual([0.5]);
  // Long enough for the next tap to count as a new sale and not as part of the double tap.
  await wait(600);

  // The finger shakes the scale.
  await tapProduct(saleAt('touch'), apples);
  // One gram more, then 20 g: the three taps around these changes add a single line, the second
  // 0.5.
  put(0.501);
  await tapProduct(saleAt('touch'), apples);
  put(0.52);
  void tapProduct(saleAt('touch'), apples);
  await wait(100);
  put(0.5);
  await wait(600);
  expect(sold()).toEqual([0.5, 0.5]);
  // The same weight once more, but after a rest: this is a sale of its own.
  await tapProduct(saleAt('touch'), apples);
  expect(sold()).toEqual([0.5, 0.5, 0.5]);
});

test('of two products that are tapped while a bag is being set down, the last one is sold', async () => {
  put(0.15);
  void tapProduct(saleAt('touch'), apples);
  await wait(200);
  put(0.9);
  // Takes the place of the apples that are still waiting for the scale, so they are not sold at
  // either weight.
  void tapProduct(saleAt('touch'), Product.create({ ...apples, id: 2, name: '梨' }));
  await wait(400);
  expect(saleAt('touch').sale.lines.map(({ product, quantity }) => [product.name, quantity])).toEqual([['梨', 0.9]]);
});

test('a cart that is held, or taken back, waits for what was tapped or shown right before', async () => {
  const service = saleAt('touch');
  // `whenReady` waits only while a page is the top layer; without one, holding would be given up
  // before the bag has settled.
  void navigator().push('/pos');
  sellPiece(service, Product.create({ id: 2, name: '茶', price: 10 }));
  put(0.7);
  void tapProduct(service, apples);
  // Not awaited yet: it waits on the fake clock, which stands still until `wait` moves it.
  const holding = holdSale(service);
  await wait(1000);
  await holding;
  const [held] = await shared(SaleStore).held('touch');
  expect([held!.sale.lines.map(({ quantity }) => quantity), service.isEmpty]).toEqual([[1, 0.7], true]);

  // The server has yet to say on which terms.
  const member = Member.create({ id: 7, name: '王', memberNo: '66', levelId: null, phone: null });
  // The member arrives after 900 ms, well within the three seconds of patience, so the recalled
  // goods must find him on the sale.
  void lookUpsOf(service).during(pause(900).then(() => service.change('member', (sale) => ({ ...sale, member }))), 'member');
  const recalling = recallSale(service, held!.sale);
  await wait(2000);
  await recalling;
  expect([service.sale.lines.length, service.sale.member?.memberNo]).toEqual([2, '66']);

  // No held sale keeps its member: neither that nor the next customer waits for it.
  void lookUpsOf(service).during(pause(900), 'member');
  // Can be awaited directly, as holding waits for goods only. The look-up has not ended, yet
  // `isRunning` is false: it belongs to the sale that was held, and the empty cart is another one.
  expect([await holdSale(service), service.isEmpty, lookUpsOf(service).isRunning]).toEqual([true, true, false]);
});

// Swings of 5 g and of 50 g. The reading changes every 100 ms, so it never stands still as long as
// a bag at rest would.
test.each([
  [0.5, 0.505],
  [12, 12.05],
])('a scale that goes to and fro between %d and %d kg sells all the same, once for a double tap', async (one, other) => {
  const tap = () => void tapProduct(saleAt('touch'), apples);
  for (let time = 0; time < 1000; time += 100) {
    // One tap comes before a change of the reading and one after it, at different weights. Only
    // the number of lines is checked, since either weight may be charged.
    if (time === 500) tap();
    put(time % 200 ? one : other);
    if (time === 600) tap();
    await wait(100);
  }
  expect(sold()).toHaveLength(1);
});

test('a scale that does not come to rest charges nothing, and the cashier hears of it', async () => {
  const told = vi.spyOn(tillMessages, 'error').mockReturnValue();
  put(0.15);
  void tapProduct(saleAt('touch'), apples);
  // Seventeen steps of 200 ms, 3.4 seconds in all. The weight creeps one way, 10 g at a time,
  // instead of swinging between two values.
  for (let time = 0; time < 3300; time += 200) {
    await wait(200);
    put(line.weight + 0.01);
  }
  expect([sold(), told.mock.calls]).toEqual([[], [['cashier.weight_moves']]]);
});

/**
 * Edits the first line with `change` as the dialog's answer, so what `editLine` does with it is
 * tested without any typing.
 */
async function edit(service: SaleService, change: LineEdit): Promise<void> {
  const edited = editLine(service, service.sale.lines[0]!);
  await expect.poll(() => navigator().top?.asked?.Dialog).toBe(EditLineDialog);
  navigator().top!.close(change);
  await edited;
}

test.each([['touch', 1], ['wholesale', 5]] as const)('of goods that are gone and must not be oversold, the %s till sells %d', async (till, quantity) => {
  vi.useRealTimers();
  const service = saleAt(till);
  // The first piece goes into the cart although the stock is 0; only raising the quantity to 5
  // asks for the stock, and the touch till then stays at 1.
  sellPiece(service, Product.create({ id: 2, name: '茶', price: 10, stock: 0, allowOversell: 0 }));
  await edit(service, { kind: 'quantity', value: 5 });
  expect(service.sale.lines[0]!.quantity).toBe(quantity);
});

test('a trader who pays less than the discounted retail price keeps that, and the cashier hears why', async () => {
  vi.useRealTimers();
  const told = vi.spyOn(tillMessages, 'center').mockReturnValue();
  const service = saleAt('wholesale');
  sellPiece(service, Product.create({ id: 2, name: '茶', price: 5, wholesalePrice: 3.75 }));
  // 90 percent of the retail price of 5 is 4.50, more than the 3.75 agreed, so 375 cents stay due.
  // The 60 percent further down make 3.00, which is less and therefore counts.
  await edit(service, { kind: 'discount', value: 90 });
  expect([service.totals.due, told.mock.lastCall?.[0]]).toEqual([375, 'cashier.edit_dialog.no_lower']);
  // Otherwise the first message would still be the last call, and the silence after the second
  // edit could not be seen.
  told.mockClear();
  await edit(service, { kind: 'discount', value: 60 });
  expect([service.totals.due, told.mock.lastCall]).toEqual([300, undefined]);
});

test('while options are chosen, the dialog names the price that a member will pay', async () => {
  vi.useRealTimers();
  await database().insert('spec_groups', { id: 1, group_name: '杯型' });
  await database().insert('spec_group_items', { group_id: 1, spec_name: '小杯', price_adjust: -2 });
  const service = saleAt('touch');
  const member = Member.create({ id: 7, name: '王', memberNo: '66', levelId: null, phone: null, discountRate: 0.6 });
  service.change('member', (sale) => ({ ...sale, member }));
  sellPiece(service, Product.create({ id: 2, name: '茶', price: 12 }));
  const chosen = chooseFlavor(service);
  await expect.poll(() => navigator().top?.asked?.Dialog).toBe(FlavorDialog);
  const { groups, priceWith } = navigator().top!.asked!.props as Parameters<typeof FlavorDialog>[0];
  const small = resultOf(groups, new Map([[groups[0]!, groups[0]!.options[0]!]]));
  // Nothing chosen costs 12 × 0.6 = 7.2. The small size takes 2 off before the member's rate
  // applies: (12 − 2) × 0.6 = 6, the 600 cents due at the end.
  expect([priceWith(resultOf(groups, new Map())), priceWith(small)]).toEqual([7.2, 6]);
  navigator().top!.close(small);
  await chosen;
  expect(service.totals.due).toBe(600);
});

// At the touch till 0 gives the goods away; for a trader `editLine` returns before it applies
// anything, so the full 5 stays due.
test.each([['touch', 0], ['wholesale', 500]] as const)('a discount of 0 at the %s till leaves %d cents to pay', async (till, due) => {
  vi.useRealTimers();
  const service = saleAt(till);
  sellPiece(service, Product.create({ id: 2, name: '茶', price: 5 }));
  await edit(service, { kind: 'discount', value: 0 });
  expect(service.totals.due).toBe(due);
});

test('where the scale is switched off, the cashier types the weight', async () => {
  runInAction(() => (line.hasWeight = false));
  const tapped = tapProduct(saleAt('touch'), apples);
  await wait(10);
  expect(navigator().top?.asked?.Dialog).toBe(ManualWeightInputDialog);
  // The dialog answers kilograms, which is also the unit of the apples, so 0.3 arrives in the cart
  // unchanged.
  navigator().top!.close(0.3);
  await tapped;
  expect(sold()).toEqual([0.3]);
});
