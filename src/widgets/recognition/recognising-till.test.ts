import { expect, test, vi } from 'vitest';
import { Product } from '../../models/product';
import type { SaleService } from '../../services/cart/sale-service';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { Placement, type RecognitionPlace } from '../../services/recognition/placement';
import { registerShared } from '../../utils/registry';
import { RecognisingTill } from './recognising-till';

const potatoes = Product.create({ id: 7, name: '土豆', barcode: '01001', price: 2 });

/** A till whose sale of goods can come to nothing. */
function open({ isSold = true } = {}) {
  const found = (is: boolean) => (is ? potatoes : null);
  registerShared(ProductCatalogue, { findById: (id: number) => found(id === potatoes.id), findByBarcode: (code: string) => found(code === potatoes.barcode) } as unknown as ProductCatalogue);
  const places: RecognitionPlace[] = [];
  const placement = { use: (place: RecognitionPlace) => places.push(place), choose: vi.fn(), lookAgain: vi.fn(async () => undefined) };
  registerShared(Placement, placement as unknown as Placement);
  const service = { sale: { lines: [] as Product[] } };
  const till = new RecognisingTill(service as unknown as SaleService, async (_, product) => void (isSold && (service.sale = { lines: [product] })));
  till.showPage();
  return { till, placement, place: places[0]!, sold: () => service.sale.lines };
}

test.each([
  ['goods under their own name', '01001', '土豆', true],
  ['what a terminal’s library knows by its code alone', '01001', '01001', true],
  ['a code that was given to other goods', '01001', '李子', false],
  ['a number that other goods may have at another till', '7', '土豆', false],
])('only what is known for certain is taken by itself: %s', async (_, sku, name, isTaken) => {
  const { place, placement, sold } = open();
  place.take!({ sku, name, score: 0.9 });
  expect([sold(), placement.choose.mock.calls]).toEqual(isTaken ? [[potatoes], [[potatoes, true]]] : [[], []]);
});

test('goods that were tapped and not sold are offered again', async () => {
  for (const isSold of [true, false]) {
    const { till, placement } = open({ isSold });
    await till.take(potatoes);
    expect(placement.lookAgain).toHaveBeenCalledTimes(isSold ? 0 : 1);
  }
});
