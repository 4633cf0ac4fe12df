import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { demoMerchant } from '../demo/server';
import { PreferencesHost } from '../host/preferences';
import { type OpenedTill, openTill, scanCode } from './browser';
import { temporaryFolder } from './till';

export interface KeyboardCashier {
  /** As fast as a hand; it waits for what the last key has brought on screen. */
  press: (...keys: string[]) => Promise<void>;
  scan: (code: unknown) => Promise<void>;
  sees: (text: string) => Promise<void>;
}

/** What has just come to the front takes no tap and no second Enter for a moment. */
const isFrontReady = (): boolean => !document.getAnimations().some((animation) => (animation as CSSAnimation).animationName?.includes('catch-taps'));

/** Somebody who never touches the screen. */
export function cashierAt(page: Page): KeyboardCashier {
  const { keyboard } = page;
  const pause = async (): Promise<void> => {
    await page.waitForTimeout(100);
    await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => setTimeout(done))));
  };
  return {
    async press(...keys) {
      for (const key of keys) {
        await pause();
        if (key === 'Enter') await page.waitForFunction(isFrontReady);
        await keyboard.press(key);
      }
    },
    async scan(code) {
      await pause();
      await scanCode(page, code);
    },
    sees: (text) => page.getByText(text, { exact: true }).first().waitFor(),
  };
}

/** What stands in the cart, with the whole amount. */
export async function payInCash(page: Page): Promise<void> {
  const { press } = cashierAt(page);
  await press('Enter');
  await page.getByRole('dialog').waitFor();
  await press('F2', 'Enter');
}

export const textPreference = (value: string) => ({ type: 'string' as const, value });

/** A shop that sells by keyboard, logged in, with an empty cart and these texts among its preferences. */
export async function openKeyboardTill(texts: Readonly<Record<string, string>> = {}): Promise<OpenedTill & KeyboardCashier> {
  const data = temporaryFolder();
  const preferences = Object.entries({ ...texts, operation_mode: 'keyboard' }).map(([key, text]) => [key, textPreference(text)]);
  await new PreferencesHost(join(data, 'preferences.json')).write(Object.fromEntries(preferences));
  const till = await openTill({ data });
  const { page } = till;
  await page.locator('[name=phone]').fill(demoMerchant.phone);
  await page.locator('[name=password]').fill(demoMerchant.password);
  await page.keyboard.press('Enter');
  const cashier = cashierAt(page);
  await cashier.sees('购物车为空');
  return { ...till, ...cashier };
}

/** Goods that are sold by the piece, with a barcode. */
export const piecesOf = ({ demo }: Pick<OpenedTill, 'demo'>) =>
  demo.control.shop().records('products').all().filter(({ barcode, unit_type, current_stock }) => String(barcode).length === 13 && unit_type !== 'weight' && Number(current_stock) > 5);
