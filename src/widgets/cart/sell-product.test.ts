import { expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { Product } from '../../models/product';
import { saleAt } from '../../services/cart/sale-service';
import { TillScale } from '../../services/scales/till-scale';
import { SettingsService } from '../../services/shell/settings-service';
import { registerShared } from '../../utils/registry';
import { navigator } from '../shell/layers/navigator';
import { ManualWeightInputDialog } from './dialogs/weigh-dialogs';
import { tapProduct } from './sell-product';

test('a load that lies on the scale is charged once, however often its goods are tapped in a hurry', async () => {
  await startTill();
  await database().switchToMerchant(100001);
  const scale = { weight: 0.5, isConnected: true, hasReading: true };
  registerShared(TillScale, scale as TillScale);
  registerShared(SettingsService, { isScaleMode: true, quickWeighMode: true } as SettingsService);
  const clock = vi.spyOn(performance, 'now');
  const service = saleAt('touch');
  const apples = Product.create({ id: 1, name: '苹果', price: 8, unit: 'kg', isWeighed: 1 });
  const tapAt = async (time: number, weight: number): Promise<number> => {
    clock.mockReturnValue(time);
    scale.weight = weight;
    await tapProduct(service, apples);
    return service.sale.lines.length;
  };
  expect([await tapAt(1000, 0.5), await tapAt(1200, 0.5), await tapAt(1400, 0.7), await tapAt(2000, 0.7)]).toEqual([1, 1, 2, 3]);

  // Switched off, while its line stands.
  scale.hasReading = false;
  const typing = tapAt(3000, 0);
  await vi.waitFor(() => expect(navigator().top?.asked?.Dialog).toBe(ManualWeightInputDialog));
  navigator().top!.close(0.3);
  expect(await typing).toBe(4);
});
