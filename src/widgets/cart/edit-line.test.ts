/*
 * Checks which cart line the dialogs of `edit-line` are about, on a started till, and how
 * `EditLineState` reads a typed discount. Dialogs are reached through the navigator and closed
 * without an answer.
 */
import { expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { CartItem } from '../../models/cart-item';
import { Product } from '../../models/product';
import { sellPiece } from '../../services/cart/add-product';
import { saleAt } from '../../services/cart/sale-service';
import { navigator } from '../shell/layers/navigator';
import { EditLineState } from './dialogs/edit-line-state';
import { chooseFlavor, editLine } from './edit-line';

// One group is enough, even without options; with none, `chooseFlavor` would end in a message and
// open no dialog.
vi.mock('../../services/products/flavor-options', () => ({ flavorGroupsOf: async () => [{ kind: 'spec', name: '杯型', options: [] }] }));

test('size and preparation are those of the line that was tapped, not of the goods that came last', async () => {
  await startTill();
  await database().switchToMerchant(100001);
  const service = saleAt('touch');
  for (const [index, name] of ['奶茶', '咖啡'].entries()) sellPiece(service, Product.create({ id: index + 1, name, price: 10 }));
  const [tapped] = service.sale.lines;
  const editing = editLine(service, tapped!);
  // Nothing is changed, but `editLine` selected the line before it asked, and `chooseFlavor` goes
  // by that.
  navigator().top!.close();
  await editing;
  const choosing = chooseFlavor(service);
  await vi.waitFor(() => expect(navigator().top?.asked?.props).toMatchObject({ line: { id: tapped!.id } }));
  navigator().top!.close();
  await choosing;
});

test('a discount is typed in percent, in tenths or as a part of the whole', () => {
  const state = new EditLineState(CartItem.create({ product: Product.create({ id: 1, name: '奶茶', price: 10 }), quantity: 1, price: 10, subtotal: 10 }), 'discount');
  // 85, 8.5 and 0.85 all mean 85 percent. 0.57 guards the rounding: times 100 it is
  // 56.99999999999999 in floating point.
  const edits = ['85', '8.5', '0.85', '8', '0.57', '10', '0'].map((typed) => (state.entry.propose(typed), state.edit));
  expect(edits).toEqual([85, 85, 85, 80, 57, 10, 0].map((value) => ({ kind: 'discount', value })));
});
