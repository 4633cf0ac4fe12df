/*
 * Checks the layout by measuring it in the browser, on screens from a phone to a small desktop.
 * The helpers run inside the page and answer a list of offenders, so an empty list passes and a
 * failure names the buttons concerned. Around these measurements the tests sell, take lines out
 * and switch modes, since a layout can break in one state and hold in another. Shop data and
 * preferences are changed before the login or the start, so that the till begins with them.
 */
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { PreferencesHost } from '../host/preferences';
import { browserTest, logIn, openTill } from './browser';
import { textPreference } from './keyboard-cashier';
import { temporaryFolder } from './till';

/** Buttons in sight that are too low for a finger, or reach beyond the screen where nothing scrolls. */
const misfits = (page: Page): Promise<string[]> =>
  page.evaluate(() => {
    // Climbs from parent to parent until one scrolls, and answers false above the root element.
    // The computed overflow may name both axes, as in "hidden auto", and one that scrolls is
    // enough.
    const scrolls = (element: Element | null): boolean => !!element && (/auto|scroll/.test(getComputedStyle(element).overflow) || scrolls(element.parentElement));
    const isMisfit = (button: Element): boolean => {
      const { left, right, top, bottom, width, height } = button.getBoundingClientRect();
      const isOutside = left < 0 || right > innerWidth || top < 0 || bottom > innerHeight;
      // A button beyond the edge is no misfit if it can be scrolled into sight. Its height is not
      // judged then, because elementFromPoint finds nothing outside the viewport.
      if (isOutside) return !scrolls(button.parentElement);
      // A button whose centre is covered, by a dialog for instance, cannot be tapped and is passed
      // over. Heights are rounded first: 43.6 counts as 44 and passes, 43.4 as 43 and fails.
      return button.contains(document.elementFromPoint(left + width / 2, top + height / 2)) && Math.round(height) < 44;
    };
    // The start of the markup is enough to recognise the button in the failure message.
    return [...document.querySelectorAll('button')].filter((button) => button.checkVisibility({ visibilityProperty: true }) && isMisfit(button)).map(({ outerHTML }) => outerHTML.slice(0, 200));
  });

async function swipeAway(page: Page, name: string): Promise<void> {
  const { x, y, width } = (await page.locator('ol li', { hasText: name }).boundingBox())!;
  await page.mouse.move(x + width - 20, y + 8);
  await page.mouse.down();
  // The steps send moves in between, so that the page sees a drag and not a single jump.
  await page.mouse.move(x + 40, y + 8, { steps: 5 });
  await page.mouse.up();
}

browserTest.each([
  { width: 390, height: 844, takeOut: swipeAway },
  { width: 800, height: 1280, takeOut: (page: Page, name: string) => page.locator('ol li', { hasText: name }).getByTitle('删除').click() },
])('a sale at $width × $height: all fits, and a line can be taken out', async ({ takeOut, ...viewport }) => {
  const { page, demo } = await openTill({ viewport });
  await logIn(page);
  for (const name of ['胶棒', '橡皮']) await page.locator('[data-product]', { hasText: name }).first().click();
  await page.locator('ol li', { hasText: '橡皮' }).waitFor();
  expect(await misfits(page)).toEqual([]);

  await takeOut(page, '胶棒');
  await expect.poll(() => page.locator('ol li').count()).toBe(1);

  await page.getByText('共 1 件').click();
  await page.getByRole('button', { name: '现金 F2' }).click();
  const settle = page.getByRole('dialog').getByRole('button', { name: '结算', exact: true });
  await settle.waitFor();
  expect(await misfits(page)).toEqual([]);
  await settle.click();
  await page.getByText('上一单').waitFor();
  expect(await misfits(page)).toEqual([]);
  // The sum is that of 橡皮 alone, so the line taken out was not charged either.
  await expect.poll(() => demo.control.shop().records('orders').all()).toMatchObject([{ payment_method: 'cash', final_amount: 1.5 }]);
});

browserTest('a phone takes a set out of the cart, and reaches what larger tills have beside it', async () => {
  const { page, demo } = await openTill({ viewport: { width: 390, height: 844 } });
  const [goods, promotions] = [demo.control.shop().records('products'), demo.control.shop().records('promotions')];
  const names = ['胶棒', '橡皮'];
  const activity = promotions.find({ promotion_type: 'n_items_m_yuan' })!;
  // Two of these goods together cost 4 yuan. The other fields of the rule are kept, and the change
  // comes before the login, so that the till loads it with the shop.
  promotions.change(activity, { promotion_rule: { ...(activity.promotion_rule as object), itemCount: 2, totalPrice: 4, selectedProducts: names.map((product_name) => goods.find({ product_name })!.id) } });
  await logIn(page);
  for (const name of names) await page.locator('[data-product]', { hasText: name }).first().click();
  await page.getByTitle('删除组合').click();
  // Both lines belong to the set, so one tap has to empty the cart.
  await expect.poll(() => page.locator('ol li').count()).toBe(0);

  await page.getByRole('button', { name: '更多' }).click();
  await page.getByRole('button', { name: '锁屏' }).click();
  await page.getByText('收银台已锁定').waitFor();
});

/** Keys of the payment that lie on one another: a finger would hit the wrong one. */
const overlaps = (page: Page): Promise<string[]> =>
  page.evaluate(() => {
    const keys = [...document.querySelectorAll('main section:last-of-type button')].filter((key) => key.checkVisibility());
    // The fields of a DOMRect are getters on its prototype, which a spread does not copy; toJSON
    // makes them plain properties.
    const boxes = keys.map((key) => ({ name: key.textContent, ...(key.getBoundingClientRect().toJSON() as DOMRect) }));
    // One pixel of overlap is allowed for edges that share a fraction. A key that ends at 101 and
    // one that starts at 100 do not meet, as 100 < 100 is false; ending at 102 they would.
    const meet = (one: DOMRect, other: DOMRect): boolean => one.left < other.right - 1 && other.left < one.right - 1 && one.top < other.bottom - 1 && other.top < one.bottom - 1;
    // Each key is compared with those after it, so a pair is tested once and no key with itself.
    // The empty array makes flatMap drop the pairs that do not meet.
    return boxes.flatMap((one, place) => boxes.slice(place + 1).flatMap((other) => (meet(one, other) ? `${one.name} ${other.name}` : [])));
  });

browserTest('the wholesale till fits a scaled and an upright screen', async () => {
  const { page } = await openTill();
  await logIn(page);
  await page.locator('header nav button', { hasText: '设置' }).click();
  await page.getByRole('button', { name: '模式', exact: true }).click();
  await page.getByRole('button', { name: '进入' }).click();
  for (const viewport of [{ width: 1093, height: 543 }, { width: 800, height: 1280 }, { width: 768, height: 1024 }]) {
    await page.setViewportSize(viewport);
    const goods = page.locator('main').last().locator('[data-product]').first();
    // The layout follows the new size with a delay, so the overlaps are measured once the cards
    // have a usable width. While there is no card, the width is undefined and the poll goes on.
    await expect.poll(async () => (await goods.boundingBox())?.width).toBeGreaterThan(100);
    expect(await overlaps(page)).toEqual([]);
  }
});

browserTest('what the till tells stands over the goods, beside no total, however the screen is turned and whichever way is read', async () => {
  const data = temporaryFolder();
  const scale = JSON.stringify([{ id: '17', ip1: '127', ip2: '0', ip3: '0', ip4: '1', port: '9' }]);
  // The automatic transfer to a scale at a port where nobody answers gives the till something to
  // tell without a tap. It must be in the preferences before the till starts.
  await new PreferencesHost(join(data, 'preferences.json')).write({ barcode_scale_auto_sync: { type: 'bool', value: true }, barcode_scales: textPreference(scale) });
  const { page } = await openTill({ data });
  await logIn(page);
  const notice = page.getByRole('status').locator('div:has(> span)').first();
  const goods = page.locator('section:has([data-product])').last();
  const isInside = async (): Promise<boolean> => {
    const [told, room] = [await notice.boundingBox(), await goods.boundingBox()];
    // A box that is not drawn yet counts as outside, so the poll goes on. With goods from 300 to
    // 1000, a notice from 320 to 720 is inside. The lower edge is not checked.
    return !!told && !!room && told.x >= room.x && told.x + told.width <= room.x + room.width && told.y >= room.y;
  };
  for (const viewport of [{ width: 1280, height: 800 }, { width: 768, height: 1024 }, { width: 1024, height: 600 }]) {
    await page.setViewportSize(viewport);
    await expect.poll(isInside).toBe(true);
  }
  await page.getByRole('button', { name: '简体中文' }).click();
  await page.getByText('ئۇيغۇرچە').click();
  await expect.poll(() => page.locator('html').getAttribute('dir')).toBe('rtl');
  // Both boxes are measured as they lie on the screen, so the same test holds for the mirrored
  // layout.
  await expect.poll(isInside).toBe(true);
});

browserTest('goods whose names differ at their end can be told apart on the cards and in their list', async () => {
  const { page, demo } = await openTill();
  const products = demo.control.shop().records('products');
  const name = '十字沉头自攻螺丝不锈钢304 M3×16';
  products.change(products.all().at(-1)!, { product_name: name });
  await logIn(page);
  // Pages that were left stay in the document, so the name can be there more than once; hidden
  // ones must not be measured.
  const names = page.getByText(name).locator('visible=true');
  // Text that is cut off makes the scroll size larger than the client size. The single true
  // expected below also demands that the name is visible in exactly one place.
  const areWhole = () => names.evaluateAll((all) => all.map(({ scrollWidth, scrollHeight, clientWidth, clientHeight }) => scrollWidth <= clientWidth && scrollHeight <= clientHeight));
  await expect.poll(areWhole).toEqual([true]);
  await page.getByRole('button', { name: '商品', exact: true }).click();
  await expect.poll(areWhole).toEqual([true]);
});
