/*
 * Follows the customers' window through a sale and a reload, and through a screen that appears
 * late. Both tests store the preference that switches the window on, open the till on that folder
 * and log in. The window is then caught as a new page of the same browser context. The second test
 * replaces the browser's screen interface before the till loads, so that it can add a screen at
 * will.
 */
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { PreferencesHost } from '../host/preferences';
import { browserTest, logIn, openTill, scanCode } from './browser';
import { cashierAt } from './keyboard-cashier';
import { temporaryFolder } from './till';

browserTest('customers see their goods and change in a window of their own, which keeps no key and goes with the till', async () => {
  const data = temporaryFolder();
  await new PreferencesHost(join(data, 'preferences.json')).write({ secondary_screen_enabled: { type: 'bool', value: true } });
  const { page, demo } = await openTill({ data });
  const opened = (): Promise<Page> => page.context().waitForEvent('page');
  // The wait is set up before the login, because the window opens in the course of it and its
  // event would otherwise be missed.
  const [display] = await Promise.all([opened(), logIn(page)]);
  await page.locator('[data-product]').first().waitFor();
  const { barcode, retail_price: price } = demo.control.shop().records('products').find({ product_name: '砧板' })!;

  await display.getByText('欢迎光临').first().waitFor();
  // Neither window leads into the browser, and on to the till's files.
  const openWays = () => ['contextmenu', 'dragover', 'drop'].filter((type) => document.body.dispatchEvent(new Event(type, { bubbles: true, cancelable: true })));
  expect(await Promise.all([page, display].map((window) => window.evaluate(openWays)))).toEqual([[], []]);
  // The window that opened last has the keyboard: the till gets what is scanned all the same.
  await scanCode(display, barcode);
  await display.locator('li', { hasText: '砧板' }).getByText(`¥${Number(price).toFixed(2)}`).first().waitFor();

  const { press } = cashierAt(page);
  await press('Enter');
  await page.getByRole('dialog').waitFor();
  // The till gets 100 in cash: goods for 30.00 would have the display show ¥70.00.
  await press('F2', ...'100', 'Enter');
  await display.getByText(`¥${(100 - Number(price)).toFixed(2)}`).waitFor();
  await expect.poll(() => display.locator('li').count()).toBe(0);

  // All three are started together: the reload closes the old window and opens a new one, and both
  // events must find somebody waiting.
  const [next] = await Promise.all([opened(), display.waitForEvent('close'), page.reload()]);
  await next.getByText('欢迎光临').first().waitFor();
});

/** A browser that names a single screen, until another is switched on. */
function oneScreen(): void {
  // Runs inside the page as an init script, so it can use nothing from the test's own scope.
  const own = { availLeft: 0, availTop: 0, availWidth: 1280, availHeight: 800 };
  const details = Object.assign(new EventTarget(), { screens: [own], currentScreen: own });
  const watch = details.addEventListener.bind(details);
  details.addEventListener = (...listener: Parameters<typeof watch>) => {
    watch(...listener);
    // A mark for the test that the till listens by now; a screen switched on earlier would go
    // unnoticed.
    document.body.dataset.watched = 'yes';
  };
  const switchOn = (): void => {
    // The list is replaced before the event is sent, so whoever hears it finds both screens. The
    // new one begins at 1280, where the first ends.
    details.screens = [own, { ...own, availLeft: 1280 }];
    details.dispatchEvent(new Event('screenschange'));
  };
  Object.assign(window, { getScreenDetails: async () => details, switchOn });
  navigator.permissions.query = async () => ({ state: 'granted' }) as PermissionStatus;
}

browserTest('a second screen that is switched on after the login is the customer’s from then on', async () => {
  const data = temporaryFolder();
  await new PreferencesHost(join(data, 'preferences.json')).write({ secondary_screen_enabled: { type: 'bool', value: true } });
  const { page } = await openTill({ data, prepare: (till) => till.addInitScript(oneScreen) });
  await logIn(page);
  await page.locator('body[data-watched]').waitFor({ state: 'attached' });
  // The preference alone opens no window as long as there is a single screen.
  expect(page.context().pages()).toHaveLength(1);
  const [display] = await Promise.all([page.context().waitForEvent('page'), page.evaluate('switchOn()')]);
  await display.getByText('欢迎光临').first().waitFor();
});
