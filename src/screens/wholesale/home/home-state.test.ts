/*
 * Checks how a typed search and the goods on the scale get along: the offer waits while letters
 * stand in the search, and a sale lets it through without erasing them.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { standInPlacement } from '../../../../test/stand-in-placement';
import { startTill } from '../../../../test/till';
import { database } from '../../../database/database-helper';
import { Product } from '../../../models/product';
import { sellPiece } from '../../../services/cart/add-product';
import { HomeState } from './home-state';

test('letters stay where they were typed: what lies on the scale is offered once something is sold', async () => {
  await startTill();
  await database().switchToMerchant(100001);
  const pan = standInPlacement();
  const state = new HomeState();
  onTestFinished(state.attach());
  // attach does not wait for the start of selling, so the test has to.
  await vi.waitUntil(() => state.isReady);
  state.pan.showPage();
  const shown = (): unknown[] => [state.pan.isOffering, state.goods.search, state.named.search];

  state.goods.searchFor('KL');
  pan.lay('found');
  expect(shown()).toEqual([false, 'KL', '']);
  sellPiece(state.service, Product.create({ id: 1, name: '可乐', price: 3 }));
  expect(shown()).toEqual([true, 'KL', '']);
  // What is searched for instead is for this load alone.
  state.named.searchFor('PG');
  pan.lay('empty');
  // The end of the offer changes isOffering, and the reaction in HomeState clears the second
  // search.
  expect(shown()).toEqual([false, 'KL', '']);
});
