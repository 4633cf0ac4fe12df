/*
 * Checks that rounding a weight for display does not disturb goods sold by an amount on their
 * label. Each test sells such a label, lets the action open its dialog, answers with the very
 * number shown there and then looks at the line.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { Product } from '../../models/product';
import { sellLabel } from '../../services/cart/add-product';
import { saleAt } from '../../services/cart/sale-service';
import { navigator } from '../../widgets/shell/layers/navigator';
import type { KeyboardTillState } from './keyboard-till-state';
import { askQuantity, giveLine } from './line-actions';

const mutton = Product.create({ id: 1, name: '羊腿肉', price: 78, unit: 'kg', isWeighed: 1 });

beforeEach(async () => {
  await startTill();
  await database().switchToMerchant(100001);
});

// 1234 cents at 78 a kilo are 0.15820… kg, shown as 0.158. Priced again from 0.158 the line would
// cost 12.32, so 12.34 survives only because askQuantity makes no edit when the answer equals the
// quantity it showed.
test('the weight behind an amount on a label is shown in grams, and confirming it leaves the amount', async () => {
  const service = saleAt('keyboard');
  sellLabel(service, { product: mutton, isWeight: false, value: 1234, traceNo: null });
  const asking = askQuantity({ service, selectedLine: service.sale.lines[0]! } as KeyboardTillState);
  await vi.waitFor(() => expect(navigator().top?.asked?.props).toMatchObject({ quantity: 0.158, proposed: 0.158 }));
  navigator().top!.close(0.158);
  await asking;
  expect(service.sale.lines[0]!.subtotal).toBe(12.34);
});

// The two amounts round in opposite ways: 200.00 / 78 is 2.56410…, shown as 2.564, and 200.12 / 78
// is 2.56564…, shown as 2.566. Either figure must pass the check and count as the whole line, with
// no sliver left to pay.
test.each([20_000, 20_012])('goods with an amount of %d cents on their label are given away whole by the weight that is shown', async (value) => {
  const service = saleAt('keyboard');
  sellLabel(service, { product: mutton, isWeight: false, value, traceNo: null });
  const giving = giveLine({ service, selectedLine: service.sale.lines[0]! } as KeyboardTillState);
  await vi.waitFor(() => expect(navigator().top?.asked).toBeTruthy());
  const { quantity, check } = navigator().top!.asked!.props as { quantity: number; check: (typed: number) => string | null };
  expect(check(quantity)).toBeNull();
  navigator().top!.close(quantity);
  await giving;
  expect(service.sale.lines).toMatchObject([{ isGift: true }]);
});
