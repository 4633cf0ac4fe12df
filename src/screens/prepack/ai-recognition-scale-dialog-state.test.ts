/*
 * Tests the state behind the scale dialog, from a tap on goods to the printed label and on to what
 * a till charges for its code. The camera, the scale, the printer and the permissions are simple
 * objects put into the shared registry before each test, while the catalogue, the settings and the
 * sale are the program's own. Most tests add goods, open the state, act on it and then wait for
 * `labels`, since a print may go on after the call that started it.
 */
import { makeAutoObservable, observableRef } from 'mobx';
import type { ReactElement } from 'react';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { codeSources } from '../../services/cart/code-sources';
import { sellLabel, sellPiece } from '../../services/cart/add-product';
import { SaleService } from '../../services/cart/sale-service';
import { readCode } from '../../services/cart/scanned-code';
import type { LabelFields } from '../../services/labels/label-data';
import { LabelPrintHelper, type LabelPrintResult } from '../../services/labels/label-print-helper';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { Placement } from '../../services/recognition/placement';
import type { AiRecognitionResult } from '../../services/recognition/recogniser';
import { TillScale } from '../../services/scales/till-scale';
import { PermissionService } from '../../services/session/permission-service';
import { saveSettings } from '../../services/shell/stored-settings';
import { Money } from '../../utils/money';
import { registerShared, shared } from '../../utils/registry';
import { navigator } from '../../widgets/shell/layers/navigator';
import { Overlay } from '../../widgets/shell/messages/overlay';
import { AiRecognitionScaleDialogState, type OperationMode } from './ai-recognition-scale-dialog-state';

/**
 * Plays the camera: `find` recognises the given codes in that order, and `choose` empties the
 * results, by which a test can tell whether a choice was reported. Being observable, it lets the
 * state react to `find`. One object serves all tests, and `beforeEach` does not empty it.
 */
const placement = makeAutoObservable(
  {
    results: [] as readonly AiRecognitionResult[],
    isOpening: false,
    isSeeing: true,
    // Like the real method it answers a clean-up, which has nothing to do here.
    use: () => () => undefined,
    find(...skus: string[]) { this.results = skus.map((sku) => ({ sku, name: sku, score: 0.8 })); },
    choose() { this.results = []; },
  },
  { results: observableRef },
);
/**
 * The pan is at rest at whatever weight was put on it last. The return type is written out because
 * the function refers to `scale` inside the expression that defines `scale`.
 */
const scale = makeAutoObservable({ weight: 0, hasReading: true, put(kilograms: number) { this.weight = kilograms; }, weightAtRest: async (): Promise<number | null> => scale.weight });
let labels: LabelFields[];
/** Holds the printer until it is called. */
let release: () => void;

beforeEach(async () => {
  await startTill();
  await database().switchToMerchant(12);
  // The scale outlives a test, so the weight from the last one is replaced here. The totals
  // expected below count on these 526 grams.
  scale.put(0.526);
  labels = [];
  // Each copy waits for `free`, which is settled at first, so labels pass straight through.
  // `release` starts out as `hold`: its first call puts a pending promise into `free` and that
  // promise's resolver into `release`, and the second call lets the waiting copies go. A test
  // therefore calls `release` twice, once to stop the printer and once to free it.
  let free: Promise<void> = Promise.resolve();
  const hold = (): void => void (free = new Promise((resolve) => (release = resolve)));
  release = hold;
  const printCopies = async (copies: number, fieldsOf: (copy: number) => Promise<LabelFields>): Promise<LabelPrintResult> => {
    for (let copy = 1; copy <= copies; copy++) {
      // The fields are fetched before the wait, as the slow printer test needs: a label keeps the
      // data from the time of its request, however late it is recorded.
      const fields = await fieldsOf(copy);
      await free;
      labels.push(fields);
    }
    return { success: true };
  };
  // The casts silence the type check, so each object has only the members that these tests need. A
  // state that calls another one fails at run time and not while compiling.
  registerShared(LabelPrintHelper, { printCopies, prepare: async () => undefined } as unknown as LabelPrintHelper);
  registerShared(Placement, placement as unknown as Placement);
  registerShared(TillScale, scale as unknown as TillScale);
  registerShared(PermissionService, { hasPosPermission: () => true } as unknown as PermissionService);
});

/**
 * `values` comes last and so overrides the defaults. The catalogue is loaded after the insert, or
 * `goods` would not find the row; a test that inserts a second product loads it again for the same
 * reason.
 */
const addGoods = async (values: object): Promise<void> => {
  await database().insert('products', { id: 1, merchant_id: 12, product_name: '苹果', retail_price: 12.34, barcode: '6901234567892', plu_code: '123', ...values });
  await shared(ProductCatalogue).load();
};
const goods = () => shared(ProductCatalogue).findById(1)!;
/**
 * The text of the latest message, or undefined when none has been shown.
 */
const told = () => (shared(Overlay).entries.at(-1)?.content as ReactElement<{ children: string }> | undefined)?.props.children;

function openStation(): AiRecognitionScaleDialogState {
  const state = new AiRecognitionScaleDialogState();
  // `attach` answers its clean-up, which runs at the end of the test whether it passes or fails,
  // so no state goes on reacting during the next one.
  onTestFinished(state.attach());
  return state;
}

/** Chooses what is changed, taps the goods and types an amount. */
async function reprice(state: AiRecognitionScaleDialogState, mode: Exclude<OperationMode, 'none'>, amount: number): Promise<void> {
  state.setOperationMode(mode);
  // Not awaited, because the tap ends only after the amount has been given, and the next line
  // gives it by closing the dialog on top. The mode falling back to 'none' is the sign that the
  // price was taken over.
  void state.handleProductTap(goods());
  navigator().top!.close(amount);
  await vi.waitUntil(() => state.operationMode === 'none');
}

/** What a till charges for a label. */
function chargedFor({ barcode }: LabelFields): string {
  const service = shared(SaleService);
  // The code is read as a till reads it: a label is sold with what the code carries, a product
  // code as one piece. Any other kind sells nothing, and the total then misses the expected one.
  const read = readCode(barcode!, codeSources('touch'));
  if (read.kind === 'label') sellLabel(service, read.label);
  else if (read.kind === 'product') sellPiece(service, read.product, { scanned: true });
  return Money.display(service.totals.due);
}

// The pan holds 0.526 kg. At 12.34 per kilogram that is 6.49084, so 6.49; per 斤, which is half a
// kilogram, it is 12.98. Fractions of a cent are dropped: 9.9 × 0.526 is 5.2074 and gives 5.20.
// Rounding to the yuan would turn 0.26 into nothing, so that amount stays. Portions and pieces
// ignore the weight.
test.each([
  ['goods by the kilogram', { unit_name: 'kg' }, {}, '6.49'],
  ['by the 斤', { unit_name: '斤' }, {}, '12.98'],
  ['by 500g', { unit_name: '500g', is_weighed: 1 }, {}, '12.98'],
  ['with rounded totals', { unit_name: 'kg' }, { rounding: 'jiao' }, '6.50'],
  ['too cheap to be rounded', { unit_name: 'kg', retail_price: 0.5 }, { rounding: 'yuan' }, '0.26'],
  ['at another price', { unit_name: 'kg' }, { tempPrice: 9.9 }, '5.20'],
  ['for another total', { unit_name: 'kg' }, { modifyTotal: 5 }, '5.00'],
  ['a portion', { unit_name: '份' }, {}, '12.34'],
  ['a portion for another total', { unit_name: '份' }, { modifyTotal: 9.99 }, '9.99'],
  ['a piece', { unit_name: '盒' }, {}, '12.34'],
  ['a piece that only its own code can sell', { unit_name: '盒', plu_code: '' }, { rounding: 'jiao' }, '12.34'],
  ['a piece that was marked down', { unit_name: '盒' }, { tempPrice: 8 }, '8.00'],
] as const)('tills charge what the label says: %s', async (_, values, { rounding = 'none', ...typed }: { rounding?: 'none' | 'jiao' | 'yuan'; tempPrice?: number; modifyTotal?: number }, total) => {
  await addGoods(values);
  await saveSettings({ ai_scale_rounding_mode: rounding });
  const state = openStation();
  // What is left of the row after `rounding` names the operation mode by its key, so the keys must
  // be spelled like the modes.
  for (const [mode, amount] of Object.entries(typed)) await reprice(state, mode as 'tempPrice', amount);
  void state.handleProductTap(goods());
  await vi.waitUntil(() => labels.length);
  // The printed subtotal and the till's charge are both compared, since either could be wrong
  // alone.
  expect([labels[0]!.subtotal, chargedFor(labels[0]!)]).toEqual([total, total]);
});

// At 0.526 kg the price of 1902 comes to 1000.45, and 0.001 does not reach a single cent. The
// piece without a PLU is refused only because it was marked down to 8: at its normal price its own
// barcode sells it, as the table above shows.
test.each([
  ['unfit_amount', { unit_name: 'kg', retail_price: 1902 }, undefined],
  ['unfit_plu', { unit_name: 'kg', plu_code: '123456' }, undefined],
  ['unfit_no_plu', { unit_name: '盒', plu_code: '' }, 8],
  ['unfit_free', { unit_name: 'kg', retail_price: 0.001 }, undefined],
])('what no till could charge gets no label, and a reason: %s', async (reason, values, price) => {
  await addGoods(values);
  const state = openStation();
  if (price) await reprice(state, 'tempPrice', price);
  // Awaited, unlike the taps that print, so that the message is there and a label would have been
  // recorded before both are checked.
  await state.handleProductTap(goods());
  expect(told()).toContain(reason);
  expect(labels).toEqual([]);
});

test('each print has the data of its own tap, though the printer is slow; an empty pan prints nothing', async () => {
  await addGoods({ unit_name: 'kg' });
  const state = openStation();
  release();
  // The printer is held, so this label waits with 0.526 kg at 12.34 while the weight and both
  // prices change. The second tap comes after them and gets 1 kg at 10.00, which also shows that
  // the permanent price replaces the temporary 9.
  void state.handleProductTap(goods());
  scale.put(1);
  await reprice(state, 'tempPrice', 9);
  await reprice(state, 'permanentPrice', 10);
  void state.handleProductTap(goods());
  release();
  await vi.waitUntil(() => labels.length === 2);
  expect(labels).toMatchObject([{ weight: '0.526', price: '12.34', subtotal: '6.49' }, { weight: '1.000', price: '10.00', subtotal: '10.00' }]);
  scale.put(0);
  await state.handleReprintLast();
  expect([navigator().top?.name, labels.length]).toEqual(['NoticeDialog', 2]);
});

test('a pack that is still being laid down is labelled with the weight at which it comes to rest', async () => {
  await addGoods({ unit_name: 'kg' });
  // The first tap is followed by another before that.
  registerShared(TillScale, { weight: 0.5, weightAtRest: vi.fn().mockResolvedValueOnce(undefined).mockResolvedValueOnce(0.8).mockResolvedValue(null) } as unknown as TillScale);
  const state = openStation();
  // The first answer, undefined, ends its tap without a label. The second prints 0.8, although the
  // scale's current weight reads 0.5. The third, null, brings the message that the weight moves,
  // and no dialog.
  for (let tap = 0; tap < 3; tap++) await state.handleProductTap(goods());
  await vi.waitUntil(() => labels.length);
  expect([labels.map(({ weight }) => weight), told(), navigator().top]).toEqual([['0.800'], 'cashier.weight_moves', undefined]);
});

test('locked goods are printed as often as was asked for, until they are unlocked', async () => {
  await addGoods({ unit_name: 'kg' });
  const state = openStation();
  placement.find('6901234567892');
  // Kept and awaited later, because it finishes only after the dialog has been closed with the
  // number of copies.
  const locking = state.handleCopyButton();
  navigator().top!.close(3);
  await locking;
  void state.handleProductTap(goods());
  state.handlePrintFirstProduct();
  // Two requests were made in a row, yet the wait is for exactly three labels, the number of
  // copies asked for.
  await vi.waitUntil(() => labels.length === 3);
  // The camera learns nothing of them.
  expect(placement.results).toHaveLength(1);
  placement.find();
  // A second press unlocks the goods and sets the copies back to 1. With nothing recognised any
  // more, printing then has no product and says so.
  await state.handleCopyButton();
  state.handlePrintFirstProduct();
  expect([state.copyCount, told()]).toEqual([1, 'dialogs.ai_scale.no_printable_product']);
});

test('what was recognised keeps its place while it stays the same, and is printed unless something was priced or searched for', async () => {
  await addGoods({ unit_name: 'kg' });
  await database().insert('products', { id: 2, merchant_id: 12, product_name: '梨', retail_price: 1, plu_code: '2' });
  await shared(ProductCatalogue).load();
  const state = openStation();
  const names = () => state.matchedProducts.map(({ name }) => name);
  // The catalogue has no goods for 7, so dropping it and swapping the other two leaves the same
  // matches, and the first order stays.
  placement.find('2', '6901234567892', '7');
  placement.find('6901234567892', '2');
  expect(names()).toEqual(['梨', '苹果']);
  // Goods that were just priced come before the recognised 梨. The search then finds the same 苹果,
  // and printing it empties both the search and the matches, so the next recognition decides
  // again.
  await reprice(state, 'tempPrice', 9);
  expect(state.shownProduct?.name).toBe('苹果');
  state.search.write('苹');
  state.handlePrintFirstProduct();
  await vi.waitUntil(() => !state.search.text);
  expect(names()).toEqual([]);
  placement.find('2');
  state.handlePrintFirstProduct();
  await vi.waitUntil(() => labels.length === 2);
  expect(labels.map(({ productName }) => productName)).toEqual(['苹果', '梨']);
});

test('a search that has served to set a price gives way to the next letter, and to what is recognised at another weight', async () => {
  await addGoods({ unit_name: 'kg' });
  await database().insert('products', { id: 2, merchant_id: 12, product_name: '香蕉', retail_price: 1, plu_code: '2', unit_name: 'kg' });
  await shared(ProductCatalogue).load();
  const state = openStation();
  state.type('苹');
  await reprice(state, 'permanentPrice', 10);
  placement.find('6901234567892');
  expect(state.shownProduct?.name).toBe('苹果');
  // The new weight tells that something else lies on the pan. Together with the new recognition it
  // clears the search that had served for the price.
  scale.put(1.2);
  placement.find('2');
  expect([state.search.text, state.shownProduct?.name]).toEqual(['', '香蕉']);
  state.type('苹');
  await reprice(state, 'tempPrice', 9);
  // After the price was set, the first letter replaces 苹 and does not follow it; the second is
  // added as usual, which gives 香蕉.
  state.type('香');
  state.type('蕉');
  expect(state.search.text).toBe('香蕉');
});
