import { expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { Product } from '../../models/product';
import { sellLabel } from '../../services/cart/add-product';
import { saleAt } from '../../services/cart/sale-service';
import { navigator } from '../../widgets/shell/layers/navigator';
import type { KeyboardTillState } from './keyboard-till-state';
import { askQuantity } from './line-actions';

test('the weight behind an amount on a label is shown in grams, and confirming it leaves the amount', async () => {
  await startTill();
  await database().switchToMerchant(100001);
  const service = saleAt('keyboard');
  sellLabel(service, { product: Product.create({ id: 1, name: '羊腿肉', price: 78, unit: 'kg', isWeighed: 1 }), isWeight: false, value: 1234, traceNo: null });
  const asking = askQuantity({ service, selectedLine: service.sale.lines[0]! } as KeyboardTillState);
  await vi.waitFor(() => expect(navigator().top?.asked?.props).toMatchObject({ quantity: 0.158, proposed: 0.158 }));
  navigator().top!.close(0.158);
  await asking;
  expect(service.sale.lines[0]!.subtotal).toBe(12.34);
});
