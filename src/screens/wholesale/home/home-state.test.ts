import { makeAutoObservable, observableRef } from 'mobx';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startTill } from '../../../../test/till';
import { database } from '../../../database/database-helper';
import { Product } from '../../../models/product';
import { sellPiece } from '../../../services/cart/add-product';
import { Placement, type RecognitionPlace } from '../../../services/recognition/placement';
import { registerShared } from '../../../utils/registry';
import { HomeState } from './home-state';
import { sellTapped } from './sell-tapped';

test('letters typed as goods are laid down go on in the search for these; those that were sold by stay where they are', async () => {
  await startTill();
  await database().switchToMerchant(100001);
  const takeNothing = vi.fn();
  const pan = makeAutoObservable({ state: 'empty', place: null as RecognitionPlace | null, takeNothing, use: (place: RecognitionPlace) => ((pan.place = place), () => undefined), lay: (state: string) => void (pan.state = state) }, { place: observableRef, use: false, takeNothing: false });
  registerShared(Placement, pan as unknown as Placement);
  const state = new HomeState();
  onTestFinished(state.attach());
  await vi.waitUntil(() => state.isReady);
  state.pan.showPage();
  const searches = (): string[] => [state.goods.search, state.named.search];

  state.goods.searchFor('PG');
  pan.lay('found');
  expect([searches(), takeNothing.mock.calls.length]).toEqual([['', 'PG'], 1]);
  pan.lay('empty');
  state.goods.searchFor('KL');
  sellPiece(state.service, Product.create({ id: 1, name: '可乐', price: 3 }));
  pan.lay('found');
  expect([searches(), takeNothing.mock.calls.length]).toEqual([['KL', ''], 1]);
});

test('goods by the piece that are tapped as they are laid down are not sold by the camera once more', async () => {
  await startTill();
  const noteSold = vi.fn();
  registerShared(Placement, { choose: () => undefined, noteSold } as unknown as Placement);
  const { service, pan } = new HomeState();
  const cola = Product.create({ id: 1, name: '可乐', price: 3 });
  await pan.take(cola);
  expect(noteSold).not.toHaveBeenCalled();
  await sellTapped(service, cola);
  expect(noteSold).toHaveBeenCalledWith(cola);
});
