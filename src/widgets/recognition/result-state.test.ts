import { makeAutoObservable } from 'mobx';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { Product } from '../../models/product';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { Placement } from '../../services/recognition/placement';
import type { AiRecognitionResult } from '../../services/recognition/recogniser';
import { saveSettings } from '../../services/shell/stored-settings';
import { registerShared, shared } from '../../utils/registry';
import { KeyPace } from '../shell/keys/key-pace';
import { ResultState } from './result-state';

/**
 * Chosen to collide: 57 is the id of goods without a barcode and the barcode of others, and 1001
 * is the id of one product and the barcode of another.
 */
const products = [
  { id: 57, name: '散装瓜子', barcode: '' },
  { id: 7, name: '苹果', barcode: '01001' },
  { id: 8, name: '香蕉', barcode: '57' },
  { id: 1001, name: '牙膏', barcode: '6990000000017' },
  { id: 9, name: '橙子', barcode: '1001' },
].map((product) => Product.create({ ...product, price: 5, categoryId: 0 }));

async function open() {
  await startTill();
  const findById = (id: number) => products.find((product) => product.id === id) ?? null;
  const findByBarcode = (code: string) => products.find(({ barcode }) => barcode === code) ?? null;
  registerShared(ProductCatalogue, { products, findById, findByBarcode } as unknown as ProductCatalogue);
  const takeNothing = vi.fn();
  const results: AiRecognitionResult[] = [];
  // `takeNothing` is kept out of MobX, which would wrap it in an action, and `expect` would no
  // longer find a mock there.
  const placement = makeAutoObservable({ results, takeNothing, see(...skus: string[]) { this.results = skus.map((sku) => ({ sku, name: sku, score: 0.9 })); } }, { takeNothing: false });
  registerShared(Placement, placement as unknown as Placement);
  const state = new ResultState();
  // Ends the reaction with the test, so that it does not listen on into the next one.
  onTestFinished(state.attach());
  return { state, placement, names: () => state.candidates.map(({ product }) => product.name) };
}

test('candidates go by their barcode, or by the number they have or had in its place; each product once, as many as the shop wants', async () => {
  const { placement, names } = await open();
  // 57 finds the goods without a barcode, not those whose barcode it is. 7 finds an id, 404 finds
  // nothing, and 01001 is the product of 7 again and is dropped. 1001 goes by barcode before id.
  placement.see('57', '7', '404', '01001', '1001', '6990000000017');
  expect(names()).toEqual(['散装瓜子', '苹果', '橙子', '牙膏']);
  // Zero is raised to the fewest allowed, so one candidate remains.
  await saveSettings({ ai_max_results: 0 });
  expect(names()).toEqual(['散装瓜子']);
});

test('a code that is scanned into a search is sold, and leaves there what was typed before', async () => {
  const { state } = await open();
  const codes: string[] = [];
  let now = 1000;
  const press = (keys: readonly string[], gap: number): void => {
    for (const key of keys) {
      now += gap;
      const event = { key, code: '', shiftKey: false, ctrlKey: false, altKey: false, metaKey: false };
      // The pace has to hear of the key first, because the state asks it whether a pause came
      // before.
      shared(KeyPace).press({ ...event, repeat: false, timeStamp: now });
      state.press(event, (code) => codes.push(code));
    }
  };
  state.typeHere();
  press([...'pg'], 400);
  now += 400;
  press([...'690123'], 5);
  // The scan halts for 155 milliseconds between 3 and 4, and must still come out as one code.
  now += 150;
  press([...'4567892', 'Enter'], 5);
  expect([codes, state.search.text]).toEqual([['6901234567892'], 'pg']);
  // Typed slowly, the same Enter sells nothing and the letter stays in the text.
  press([...'u', 'Enter'], 400);
  expect([codes.length, state.search.text]).toEqual([1, 'pgu']);
  state.write('');
  press(['Escape'], 400);
  now += 400;
  // The first letter follows a pause and so begins a search. Once the code is known, the text is
  // empty again and typing ends.
  press([...'ab-1234567', 'Enter'], 5);
  expect([codes.at(-1), state.search.text, state.isTyping]).toEqual(['ab-1234567', '', false]);
});

test('other goods end a search, whose text stays', async () => {
  const { state, placement, names } = await open();
  placement.see('57', '01001');
  state.write('PG');
  expect(placement.takeNothing).toHaveBeenCalled();
  expect([names(), state.isSearching]).toEqual([['散装瓜子', '苹果'], true]);
  // New results set off the reaction, which ends the search but leaves its text alone.
  placement.see('01001');
  expect([names(), state.isSearching, state.search.text]).toEqual([['苹果'], false, 'PG']);
});
