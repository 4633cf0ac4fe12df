/*
 * Checks that saving a price writes what was typed even if the stored price has moved, that retail
 * and wholesale prices are saved apart, and that a product deleted meanwhile cannot be saved.
 */
import { expect, test } from 'vitest';
import { download, openShop } from '../../../../test/shop';
import { database } from '../../../database/database-helper';
import { ProductCatalogue } from '../../../services/products/search/product-catalogue';
import { shared } from '../../../utils/registry';
import { PricingState } from './pricing-state';

test('a price that others changed since can be set back, and each kind changes alone', async () => {
  await openShop();
  await download();
  await shared(ProductCatalogue).load();
  const state = new PricingState();
  const product = shared(ProductCatalogue).products.find(({ price }) => price === 5)!;
  const stored = async () => (await database().query('SELECT retail_price, wholesale_price FROM products WHERE id = ?', [product.id]))[0];
  const { wholesale_price } = (await stored())!;
  state.choose(product);
  // The product was chosen at 5 and is now stored at 6. Typing 5 equals the price seen at first,
  // yet it has to be written.
  await database().execute('UPDATE products SET retail_price = 6 WHERE id = ?', [product.id]);
  await shared(ProductCatalogue).load();
  state.price.press('5');
  expect(await state.save()).toBe(true);
  expect(await stored()).toEqual({ retail_price: 5, wholesale_price });
  state.priceAs('wholesale');
  state.price.press('4');
  expect(await state.save()).toBe(true);
  expect(await stored()).toEqual({ retail_price: 5, wholesale_price: 4 });

  // With its row gone there is nothing to update, and save has to answer false.
  await database().execute('DELETE FROM products WHERE id = ?', [product.id]);
  expect(await state.save()).toBe(false);
});
