/*
 * Sells and then refunds on the screen of a demo till, and compares what the cashier reads with
 * the shop's records, the printed slip and the payment trades. Both tests fill the cart with
 * scan(), pay, and start the refund from the order page. The second loses the answer to the refund
 * and checks that a reload finishes it without paying again. Records are polled where they may
 * change later than the screen.
 */
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished } from 'vitest';
import type { Shop } from '../demo/backend';
import { connectPrinter, DemoPrinter } from '../demo/devices/printer';
import { PreferencesHost } from '../host/preferences';
import { browserTest, logIn, openTill, scanCode } from './browser';
import { cashierAt, payInCash } from './keyboard-cashier';
import { temporaryFolder } from './till';

/**
 * Waits for each line to show before the next code goes out. The awaited text counts from 1, as in
 * "2. 菜刀", so the cart has to be empty at the start.
 */
async function scan(page: Page, shop: Shop, names: readonly string[]): Promise<void> {
  await page.locator('[data-product]').first().waitFor();
  for (const [index, product_name] of names.entries()) {
    await scanCode(page, shop.records('products').find({ product_name })!.barcode);
    await page.getByText(`${index + 1}. ${product_name}`).waitFor();
  }
}

browserTest('an order is found by its goods, and one line of it refunded in cash, with its slip and back to stock', async () => {
  const data = temporaryFolder();
  const printer = new DemoPrinter();
  await printer.plugIn();
  onTestFinished(() => printer.unplug());
  // The till opens on this same data folder, so the printer has to be in its preferences before
  // openTill runs.
  await connectPrinter(printer, new PreferencesHost(join(data, 'preferences.json')));
  const { page, demo } = await openTill({ data });
  await logIn(page);
  const shop = demo.control.shop();
  // A function, not a value, so that each poll reads the record anew.
  const stock = () => Number(shop.records('products').find({ product_name: '菜刀' })!.current_stock);
  const before = stock();
  await scan(page, shop, ['砧板', '菜刀']);
  // With the one from scan() these make 20 of this product, and with the board 21 pieces.
  await scanCode(page, ...Array<unknown>(19).fill(shop.records('products').find({ product_name: '菜刀' })!.barcode));
  await page.getByText('共 21 件').waitFor();
  await payInCash(page);
  await page.getByText('上一单').waitFor();
  await expect.poll(stock).toBe(before - 20);

  await page.getByRole('button', { name: '订单', exact: true }).click();
  await page.getByPlaceholder('订单号 / 商品名称').fill('菜刀');
  await page.keyboard.press('Enter');
  await page.getByRole('option').click();
  await page.getByRole('button', { name: '退款', exact: true }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('radio', { name: '部分退款' }).click();
  await dialog.getByRole('button', { name: '砧板' }).click();
  await dialog.getByRole('button', { name: '修改商品退货数量 20' }).click();
  await dialog.getByRole('button', { name: '3', exact: true }).click();
  // Not three times a price in whole cents: 3 × 45.07 is 135.21 and 3 × 45.08 is 135.24. A refund
  // worked out from a rounded unit price would miss this amount.
  await dialog.getByRole('button', { name: '确认退款 ¥135.23' }).click();
  await dialog.getByText('退款成功').waitFor();
  await dialog.getByText('请退还顾客现金 ¥135.23').waitFor();
  await dialog.getByRole('button', { name: '确定' }).click();
  await page.getByRole('option').getByText('部分退款').waitFor();
  await expect.poll(() => printer.slips.at(-1)?.text).toMatch(/退款凭证[^]*菜刀\n {2}x3[^]*退款金额: ￥135\.23/);
  // 20 were sold and 3 came back, which leaves 17 fewer than before.
  await expect.poll(stock).toBe(before - 17);
  expect(shop.records('refunds').all()).toMatchObject([{ refund_amount: 135.23, refund_type: 'partial' }]);
});

browserTest('a refund whose answer is lost goes on after a restart, and pays once', async () => {
  const { page, demo } = await openTill();
  await logIn(page);
  await scan(page, demo.control.shop(), ['砧板']);
  // The payment code is scanned only once the till has sent its 'config' request.
  await expect.poll(() => demo.control.requests.some(({ action }) => action === 'config')).toBe(true);
  await cashierAt(page).scan('134567890123456780');
  await expect.poll(() => demo.control.trades()).toMatchObject([{ state: 'paid', amount: 3580 }]);
  await page.getByText('上一单').waitFor();

  await page.getByRole('button', { name: '订单', exact: true }).click();
  await page.getByRole('button', { name: '退款', exact: true }).click();
  // Set after the sale, so that the payment itself is answered and only the refund's calls to the
  // payment channels are hit.
  demo.control.fail('lose-answer', { when: ({ path }) => path.includes('payment-channels') });
  await page.getByRole('button', { name: '确认退款 ¥35.80' }).click();
  await page.getByText('退款结果尚未确认').waitFor();
  await page.getByRole('button', { name: '稍后处理' }).click();
  await page.getByText('未完成').waitFor();

  // Answers have to get through again before the reload, or the resumed refund would stay
  // unconfirmed.
  demo.control.heal();
  await page.reload();
  await page.getByText('的退款已完成').waitFor();
  await page.getByRole('button', { name: '订单', exact: true }).click();
  await page.getByRole('option').getByText('全额退款').waitFor();
  // Amounts are in cents here: 3580 is ¥35.80 refunded once, where a second refund would make
  // 7160.
  expect(demo.control.trades()).toMatchObject([{ refunded: 3580 }]);
});
