/*
 * Measures how a till copes with 10,000 price changes that the server pushes one by one. The page
 * logs in, syncs, loads its catalogue and connects before the clock starts. A watcher in the page
 * then counts frames until all products carry the new price, and both measurements read from that
 * single run.
 */
import { expect, onTestFinished } from 'vitest';
import { startDemoServer } from '../../demo/server';
import { openMachinePage } from '../machine-page';
import { measure } from '../measure';

const count = 10_000;

/** The server tells of new prices, an event each, while the till shows its products. */
async function pushPrices(): Promise<{ longestFrame: number; time: number }> {
  const server = await startDemoServer({ size: { products: count } });
  onTestFinished(() => server.close());
  const page = await openMachinePage({ server: server.url });
  await page.evaluate(async () => {
    const { AuthService, demoMerchant, ProductCatalogue, shared, SyncManager, WebSocketService } = await (await window.machine).sync();
    await shared(AuthService).loginWithPhone(demoMerchant.phone, demoMerchant.password);
    await shared(SyncManager).syncAll();
    await shared(ProductCatalogue).load();
    await shared(WebSocketService).initialize();
  });
  // Events told before the socket is registered would have no listener, and the watcher would wait
  // in vain for their prices.
  await expect.poll(() => server.control.push.listeners()).toBe(1);
  const stored = page.evaluate(async (count) => {
    const { ProductCatalogue, shared } = await (await window.machine).sync();
    let longestFrame = 0;
    let last = performance.now();
    const start = last;
    const isThere = (): boolean => shared(ProductCatalogue).products.filter(({ price }) => price === 77.7).length >= count;
    for (let checked = start; ; ) {
      const now = await new Promise<number>(requestAnimationFrame);
      longestFrame = Math.max(longestFrame, now - last);
      last = now;
      // The count of new prices is taken at most about twice a second, to keep the check itself
      // out of most frames; the time can therefore come out up to half a second or so late.
      if (now - checked > 500 && (checked = now) && isThere()) return { longestFrame, time: now - start };
      // A lost event would otherwise keep the loop going without end.
      if (now - start > 60_000) throw new Error('the prices did not come');
    }
  }, count);
  const { control } = server;
  for (const product of control.shop().records('products').all().slice(0, count)) control.push.tell('products:updated', { product_id: product.id, product: { ...product, retail_price: 77.7 } });
  return stored;
}

let pushed: ReturnType<typeof pushPrices> | undefined;

measure('the longest frame while 10,000 pushed products are stored', '50 ms', async () => (await (pushed ??= pushPrices())).longestFrame);
measure('10,000 pushed products, until the till sells them at their new prices', '10000 ms', async () => (await (pushed ??= pushPrices())).time);
