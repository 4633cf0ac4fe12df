/*
 * Prepares a till with fifty thousand extra products for other benchmarks. A first till is opened
 * and logged in so that its data folder holds a filled database, then closed; the products and
 * preferences are written into that folder, and a second till opens on it. The page also receives
 * helpers for pressing keys, scanning and waiting for frames.
 */
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { CDPSession, Page } from 'playwright-core';
import { demoMerchant } from '../../demo/logins';
import { PreferencesHost } from '../../host/preferences';
import type { StoredPreference } from '../../src/platform/preferences';
import { logIn, openTill } from '../browser';

/**
 * Must agree with the insert in `fillShelves`, where product n has the code 6900000000000 + n, for
 * n from 1 to 50,000.
 */
export const barcode = (n: number): string => String(6_900_000_000_000 + n);

/** Fifty thousand products beside those of the sample shop. */
function fillShelves(data: string): void {
  const file = new Database(join(data, 'databases', `merchant_${demoMerchant.merchantId}.db`));
  // Categories, prices and codes follow from n. Product 14 gets barcode 6900000000014, category 1
  // + 14 % 12 = 3, price 3 + 14 = 17 and member price 16.5.
  file.exec(`INSERT INTO products (merchant_id, product_name, barcode, mnemonic_code, category_id, retail_price, member_price, current_stock, unit, sync_status)
    WITH RECURSIVE numbers(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < 50000)
    SELECT ${demoMerchant.merchantId}, '纯牛奶 ' || n, 6900000000000 + n, 'CNN' || n, 1 + n % 12, 3 + n % 40, 2.5 + n % 40, 1000, '盒', 1 FROM numbers`);
  file.close();
}

interface Till {
  page: Page;
  inspector: CDPSession;
}

/** Answers the folder of a till that is closed. */
export async function makeLargeShop(preferences: Record<string, StoredPreference> = {}): Promise<string> {
  const first = await openTill();
  await logIn(first.page);
  // Products on screen show that the merchant's database exists and has its sample goods.
  await first.page.locator('[data-product]').first().waitFor();
  await first.page.context().close();
  // Page and host are both closed before the folder's files are written from here.
  await first.host.close();
  fillShelves(first.data);
  await new PreferencesHost(join(first.data, 'preferences.json')).write(preferences);
  return first.data;
}

/** A till among fifty thousand products, its processor slowed. */
export async function openLargeShop({ rate = 6, preferences }: { rate?: number; preferences?: Record<string, StoredPreference> } = {}): Promise<Till> {
  const { page } = await openTill({ data: await makeLargeShop(preferences) });
  // No login here: the second till finds the first one's in the folder.
  await page.locator('[data-product]').first().waitFor();
  await page.evaluate(tools);
  const inspector = await page.context().newCDPSession(page);
  // Slowed last, so that opening the till and loading the shop run at full speed. Callers get the
  // session too and can change the rate later.
  await inspector.send('Emulation.setCPUThrottlingRate', { rate });
  return { page, inspector };
}

/** As text: the compiler of these files would call helpers that the page does not have. */
const tools = `
  window.press = (key) => window.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
  window.frame = () => new Promise(requestAnimationFrame);
  window.until = async (stands) => {
    const start = performance.now();
    while (!stands()) {
      if (performance.now() - start > 10000) throw new Error('nothing came of ' + stands);
      await frame();
    }
    // What stands is drawn with this frame.
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    return performance.now() - start;
  };
  /** The longest that a frame had to wait, until it is asked. */
  window.watchFrames = () => {
    let longest = 0, last = performance.now(), stopped = false;
    requestAnimationFrame(function next(now) {
      longest = Math.max(longest, now - last);
      last = now;
      if (!stopped) requestAnimationFrame(next);
    });
    return () => ((stopped = true), Math.round(longest));
  };
  window.type = async (code) => {
    for (const key of code) press(key);
    await until(() => true);
  };
  window.scan = async (code) => {
    await type(code);
    press('Enter');
    await until(() => true);
  };
  window.dialog = () => document.querySelector('[role=dialog]');
`;
