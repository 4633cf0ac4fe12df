/*
 * Measures the exchange between a till and its server in both directions. The download fills an
 * empty page with a large shop while three watchers run beside it: one for frames, one for a sale
 * that keeps writing, one for the heap; the stock request follows on the same page, slowed. Five
 * measurements share that run. The last one opens a small shop, queues a thousand changes and
 * times their upload without the server's part.
 */
import { onTestFinished } from 'vitest';
import type { ShopSize } from '../../demo/shop/sample-shop';
import { startDemoServer } from '../../demo/server';
import { openMachinePage } from '../machine-page';
import { measure } from '../measure';

/** A page that has logged in to a shop of that size. */
async function openShop(size: ShopSize) {
  const server = await startDemoServer({ size });
  onTestFinished(() => server.close());
  const page = await openMachinePage({ server: server.url });
  await page.evaluate(async () => {
    const { AuthService, demoMerchant, shared } = await (await window.machine).sync();
    const { success, message } = await shared(AuthService).loginWithPhone(demoMerchant.phone, demoMerchant.password);
    // A refused login is reported as a result, not thrown, so it is turned into an error here
    // before anything is timed.
    if (!success) throw new Error(message);
  });
  return page;
}

interface Download {
  time: number;
  longestFrame: number;
  /** A sale reads and writes all the while: how long one of its steps had to wait. */
  longestWait: number;
  memory: number;
  /** Until the stock of thirty of them has been asked for, the processor slowed six times. */
  stocks: number;
}

async function downloadShop(): Promise<Download> {
  const page = await openShop({ products: 50_000, members: 10_000 });
  const browser = await page.context().newCDPSession(page);
  await browser.send('Performance.enable');
  let memory = 0;
  const watching = setInterval(async () => {
    // A request that fails, for instance because the page is closing, counts as no metrics, so the
    // timer raises no unhandled rejection and the maximum stays as it was.
    const { metrics } = await browser.send('Performance.getMetrics').catch(() => ({ metrics: [] }));
    memory = Math.max(memory, metrics.find(({ name }) => name === 'JSHeapUsedSize')?.value ?? 0);
  }, 100);
  onTestFinished(() => clearInterval(watching));

  const figures = await page.evaluate(async () => {
    const { database, shared, SyncManager } = await (await window.machine).sync();
    // One signal ends both the frame loop and the sale.
    const end = new AbortController();
    let longestFrame = 0;
    let last = performance.now();
    requestAnimationFrame(function frame(now) {
      longestFrame = Math.max(longestFrame, now - last);
      last = now;
      if (!end.signal.aborted) requestAnimationFrame(frame);
    });
    let longestWait = 0;
    const selling = (async () => {
      while (!end.signal.aborted) {
        const start = performance.now();
        await database().execute("INSERT INTO order_items (order_id, product_name, quantity) VALUES (1, '苹果', 1)");
        // The clock runs over the whole insert, so it includes the time spent queuing behind the
        // download's own writes.
        longestWait = Math.max(longestWait, performance.now() - start);
        // The pause leaves the database to the download between two steps, as a sale does not
        // write without a break.
        await new Promise((resolve) => setTimeout(resolve, 20));
      }
    })();
    const start = performance.now();
    const isDone = await shared(SyncManager).syncAll();
    const time = performance.now() - start;
    end.abort();
    // Awaited after the abort so that the last insert is over before the rows are counted, and so
    // that an error in the sale fails the run.
    await selling;
    const [row] = await database().query<{ products: number; members: number }>('SELECT (SELECT COUNT(*) FROM products) AS products, (SELECT COUNT(*) FROM members) AS members');
    // Fast but incomplete downloads must not pass as good figures, so the rows are counted too.
    if (!isDone || row!.products < 50_000 || row!.members < 10_000) throw new Error(`only ${JSON.stringify(row)} came`);
    return { time, longestFrame, longestWait };
  });
  // The download ran at full speed; only the stock request is slowed.
  await browser.send('Emulation.setCPUThrottlingRate', { rate: 6 });
  const stocks = await page.evaluate(async () => {
    const { database, shared, ServerStock } = await (await window.machine).sync();
    const goods = await database().query<{ id: number }>('SELECT id FROM products ORDER BY id DESC LIMIT 30');
    const start = performance.now();
    if (!(await shared(ServerStock).learnStocks(goods.map(({ id }) => id)))) throw new Error('the server does not tell its stock');
    return performance.now() - start;
  });
  // The heap comes in bytes and is reported in thousands of them, as the limit below is.
  return { ...figures, memory: memory / 1000, stocks };
}

let download: Promise<Download> | undefined;
const figure = (name: keyof Download) => async () => (await (download ??= downloadShop()))[name];

measure('first download of 50,000 products and 10,000 members', '20000 ms', figure('time'));
measure('the longest frame meanwhile', '50 ms', figure('longestFrame'));
measure('the longest wait of a sale for the database meanwhile', '100 ms', figure('longestWait'));
measure('the heap of the page meanwhile', '500000 kB', figure('memory'));
measure('the stock of a delivery of 30 lines asked for before its approval, slowed six times', '1000 ms', figure('stocks'));

measure("a queued change sent, beside the server's own answer", '5 ms', async () => {
  const page = await openShop({});
  return page.evaluate(async () => {
    const { database, platform, shared, SyncManager } = await (await window.machine).sync();
    await database().transaction('changes', async (txn) => {
      // Odd numbers change products and even ones members, and the ids sent run from 1 to 80.
      // Number 81 becomes a change of product 2, for example. One transaction holds all thousand,
      // so they are queued together.
      for (let id = 1; id <= 1000; id++) await database().addToSyncQueue(id % 2 ? 'products' : 'members', id, 'UPDATE', { id: (id % 80) + 1, tags: String(id) }, { executor: txn });
    });
    const { request } = platform.http;
    let answering = 0;
    // The wrapper adds up the time spent in requests, failed ones included, and keeps the
    // platform's object as the receiver of the original method.
    platform.http.request = async (message) => {
      const start = performance.now();
      try {
        return await request.call(platform.http, message);
      } finally {
        answering += performance.now() - start;
      }
    };
    const start = performance.now();
    await shared(SyncManager).syncUpload();
    const time = performance.now() - start;
    const [row] = await database().query<{ left: number }>('SELECT COUNT(*) AS left FROM sync_queue');
    if (row!.left) throw new Error(`${row!.left} changes were not sent`);
    // With a thousand changes, 6000 ms in all and 2000 ms of them in requests give 4 ms a change.
    return (time - answering) / 1000;
  });
});
