/*
 * Fills a running till with 200,000 orders of five lines each, then walks through the orders page
 * as a user would: open it, widen the dates, filter by refund, search for a product. `follow`
 * times each step inside the page. The walk happens once, and the five measurements share its
 * promise.
 */
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { Page } from 'playwright-core';
import { demoMerchant } from '../../demo/logins';
import { logIn, openTill } from '../browser';
import { measure } from '../measure';

const count = 200_000;

/** Over two months, of five lines each. */
function fillBooks(data: string): void {
  const file = new Database(join(data, 'databases', `merchant_${demoMerchant.merchantId}.db`));
  // Orders lie 25 seconds apart, so 200,000 reach back about 58 days. Each fiftieth has a refund
  // of 5, which makes 4,000.
  file.exec(`INSERT INTO orders (merchant_id, order_no, original_amount, final_amount, paid_amount, payment_method, payment_status, sync_status, refund_amount, created_at)
    WITH RECURSIVE numbers(n) AS (SELECT 0 UNION ALL SELECT n + 1 FROM numbers WHERE n < ${count - 1})
    SELECT ${demoMerchant.merchantId}, printf('52%016d', n), 30, 28, 28, 'cash', 'paid', 1, iif(n % 50, 0, 5), strftime('%s', 'now') - n * 25 FROM numbers`);
  // The five offsets give an order five different names. A given name recurs for one id in 5,000
  // at each offset, so 200,000 consecutive ids have it 40 times at each, 200 in all.
  file.exec(`INSERT INTO order_items (merchant_id, order_id, product_id, product_name, unit_price, quantity, subtotal)
    SELECT ${demoMerchant.merchantId}, o.id, 1 + (o.id * 7 + line) % 900, '有机红富士苹果 ' || ((o.id * 7 + line) % 5000), 5.6, 1, 5.6 FROM orders o, (SELECT 0 AS line UNION SELECT 13 UNION SELECT 26 UNION SELECT 39 UNION SELECT 52)`);
  file.close();
}

interface Figures {
  time: number;
  longestFrame: number;
}

/** From the tap until the rows that belong to it stand, and the longest that a frame had to wait up to the chosen order's details. */
function follow(page: Page, { tap, rows }: { tap: string; rows: string }): Promise<Figures> {
  return page.evaluate(
    async ({ tap, rows }) => {
      const find = (path: string) => document.evaluate(path, document, null, XPathResult.FIRST_ORDERED_NODE_TYPE).singleNodeValue as HTMLElement | null;
      const frame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve));
      let last = await frame();
      const start = performance.now();
      find(tap)!.click();
      const figures = { time: 0, longestFrame: 0 };
      // Goes on for half a second after the rows stand, so that the frames drawing the details
      // count towards the longest one.
      while (!figures.time || last - start < figures.time + 500) {
        if (last - start > 10_000) throw new Error(`nothing came of ${tap}`);
        const now = await frame();
        figures.longestFrame = Math.max(figures.longestFrame, now - last);
        last = now;
        // Set once, at the first frame that finds the rows.
        if (!figures.time && find(rows)) figures.time = performance.now() - start;
      }
      return figures;
    },
    { tap, rows },
  );
}

const button = (name: string) => `//*[@data-page='订单' or @role='dialog']//button[.='${name}']`;
/**
 * Takes a comparison for the XPath, such as `= 4000`. Asking for the exact count keeps rows left
 * from the step before from passing as the result.
 */
const list = (rows: string) => `//*[@data-page='订单']//*[@role='listbox'][@data-count ${rows}]/*/*[@aria-selected]`;

async function workWithOrders(): Promise<Record<'opened' | 'all' | 'refunded' | 'found', Figures>> {
  const { page, data } = await openTill();
  await logIn(page);
  await page.locator('[data-product]').first().waitFor();
  // Written after the till has opened its database, and before the orders page is first visited.
  fillBooks(data);
  await (await page.context().newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate: 6 });
  const opened = await follow(page, { tap: "//nav//button[.='订单']", rows: list('> 0') });
  await page.getByRole('button', { name: /^\d\d\/\d\d-/ }).click();
  await page.getByRole('dialog').getByRole('button', { name: /^\d\d\/\d\d$/ }).first().click();
  // Three months back to the 1st lies before the oldest order, whatever today's date.
  for (let month = 0; month < 3; month++) await page.locator('button[data-direction=previous]').click();
  // The calendar can also show the 1st of a neighbouring month, which `data-outside` rules out.
  await page.locator('td button:not([data-outside])', { hasText: /^1$/ }).click();
  const all = await follow(page, { tap: button('确认'), rows: list(`= ${count}`) });
  const refunded = await follow(page, { tap: button('已退款'), rows: list(`= ${count / 50}`) });
  await page.getByPlaceholder('订单号 / 商品名称').fill('苹果 47');
  // Goes back from the refunded orders to all; its figures are not kept.
  await follow(page, { tap: button('全部'), rows: list('> 0') });
  await page.getByPlaceholder('订单号 / 商品名称').fill('苹果 4711');
  // Names end at 4999, so this text matches number 4711 and no longer one: the 200 orders from
  // `fillBooks`.
  const found = await follow(page, { tap: button('搜索'), rows: list('= 200') });
  return { opened, all, refunded, found };
}

/**
 * The first measurement to run starts the walk; the others await the same promise and fail with it
 * if it fails.
 */
let figures: ReturnType<typeof workWithOrders> | undefined;
const figure = (take: (figures: Awaited<ReturnType<typeof workWithOrders>>) => number) => async () => take(await (figures ??= workWithOrders()));

measure('the orders page opened on the day, among 200,000 orders, the processor slowed six times', '300 ms', figure(({ opened }) => opened.time));
measure('all of them listed', '300 ms', figure(({ all }) => all.time));
measure('those that were refunded', '300 ms', figure(({ refunded }) => refunded.time));
measure('those with a certain product', '300 ms', figure(({ found }) => found.time));
// The worst frame of the four reported steps, rounded to whole milliseconds.
measure('the longest frame meanwhile', '50 ms', figure((steps) => Math.round(Math.max(...Object.values(steps).map(({ longestFrame }) => longestFrame)))));
