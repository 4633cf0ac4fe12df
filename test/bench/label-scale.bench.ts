/*
 * Changes the price of 1,000 products in the database and times how long the sync manager takes to
 * bring them to a demo scale. The scale, its settings and the products must stand before the
 * manager starts, because its first download is the state that the change is measured against.
 */
import { onTestFinished } from 'vitest';
import { DemoLabelScale } from '../../demo/devices/label-scale';
import { database } from '../../src/database/database-helper';
import { BarcodeScaleConfig } from '../../src/models/label-scale';
import { BarcodeScaleSyncManager } from '../../src/services/label-scales/barcode-scale-sync-manager';
import { pluPackets } from '../../src/services/label-scales/plu-packets';
import { changeScales } from '../../src/services/label-scales/stored-scales';
import { shared } from '../../src/utils/registry';
import { measure } from '../measure';
import { startTill } from '../till';

const count = 1000;

measure('1,000 changed prices on a label scale, in one connection, without its own pauses', '5000 ms', async () => {
  // What is left is the till's own work.
  Object.assign(pluPackets.dahua!, { pause: 0, repeatsLast: 0 });
  await startTill();
  await database().switchToMerchant(12);
  const scale = new DemoLabelScale();
  await scale.plugIn();
  onTestFinished(() => scale.unplug());
  // The port is known once the scale is plugged in, so this comes after `plugIn`.
  await changeScales(() => [BarcodeScaleConfig.create({ ip1: '127', ip2: '0', ip3: '0', ip4: '1', port: String(scale.port) })]);
  const sql = "INSERT INTO products (merchant_id, product_name, plu_code, retail_price, unit, unit_name) VALUES (12, ?, ?, 1, 'kg', 'kg')";
  await database().batch(Array.from({ length: count }, (_, index) => ({ sql, args: [`散装商品${index}`, String(index + 1)] })));
  const manager = shared(BarcodeScaleSyncManager);
  await manager.setAutoSync(true);
  await manager.start();

  const begun = performance.now();
  await database().execute('UPDATE products SET retail_price = 2');
  // The product with the highest PLU code, 1000, stands for the whole batch. It must already be on
  // the scale from the first download, or `get` finds nothing.
  while (scale.goods.get(count)!.price !== 2) await new Promise((resolve) => setTimeout(resolve, 5));
  // One download from the start and one for the changes; more would mean that the changes were
  // split up.
  if (scale.downloads.length !== 2) throw new Error(`${scale.downloads.length - 1} connections`);
  return performance.now() - begun;
});
