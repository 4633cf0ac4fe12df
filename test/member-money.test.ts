/*
 * Follows one sale from the scanned product to the finished order, with a member whose empty card
 * is topped up on the way. The top-up is paid by a scanned code, and the sale then from the card.
 * Both the account and the order are read back from the demo server.
 */
import { expect } from 'vitest';
import { browserTest, logIn, openTill, scanCode, strike } from './browser';
import { cashierAt } from './keyboard-cashier';

browserTest('a member tops up the card by code in the middle of a sale, and pays from it', async () => {
  const { page, demo } = await openTill();
  await logIn(page);
  const shop = demo.control.shop();
  const members = shop.records('members');
  // Everything starts at 0, so the 105 further down can come from this top-up alone, 100 paid and
  // 5 given.
  const { id, phone, member_name } = members.change(members.all()[0]!, { principal_balance: 0, gift_balance: 0, total_balance: 0, available_points: 0, level_id: 1 });
  const product = shop.records('products').find({ product_name: '砧板' })!;
  await page.locator('[data-product]').first().waitFor();
  await scanCode(page, product.barcode);
  await page.locator('ol li', { hasText: '砧板' }).waitFor();
  await cashierAt(page).press('Enter');
  await page.getByRole('dialog').getByRole('button', { name: '选择会员' }).click();
  await page.getByPlaceholder('手机号 / 姓名 / 卡号').fill(String(phone));
  await page.getByRole('button', { name: String(member_name) }).click();

  await page.getByRole('button', { name: '充值', exact: true }).click();
  await page.getByRole('button', { name: '充100送5', exact: true }).click();
  await page.getByRole('button', { name: '确认', exact: true }).click();
  // Two fields on the page share this hint; the second one is meant. The strokes go wherever the
  // focus is, so it is waited for.
  const code = page.getByPlaceholder('扫描或输入付款码').nth(1);
  await expect.poll(() => code.evaluate((field) => field === document.activeElement)).toBe(true);
  // A scanner that sends no Enter.
  await strike(page, '134567890123456780');
  await page.getByText('余额: ¥105.00').waitFor();
  expect(members.get(id)).toMatchObject({ principal_balance: 100, gift_balance: 5 });

  // The key M would take the member off.
  await scanCode(page, 'MEMBER_1');
  await page.getByRole('alert').waitFor();
  await page.getByText('余额: ¥105.00').waitFor();
  await page.keyboard.press('F3');
  await page.getByText('余额支付').first().waitFor();
  // An Enter that was meant for the page below does not pay.
  await page.waitForTimeout(600);
  // A cashier who would rather have cash while the server is slow begins no second payment.
  demo.control.fail({ delay: 800 }, { action: 'list', times: 1 });
  await page.keyboard.press('Enter');
  // After 200 of the 800 ms the card payment is still under way, and F2 with Enter falls into that
  // time.
  await page.waitForTimeout(200);
  await page.keyboard.press('F2');
  await page.keyboard.press('Enter');
  await page.getByText('上一单').waitFor();
  // 105 − 34.01 leaves 70.99, with the gift used up. A second payment would show in the one order,
  // which is paid by card in full.
  await expect.poll(() => members.get(id)).toMatchObject({ total_balance: 70.99, gift_balance: 0, available_points: 34 });
  await expect.poll(() => shop.records('orders').all()).toMatchObject([{ payment_method: 'balance', final_amount: 34.01, member_card_amount: 34.01 }]);
});
