/*
 * Plays two sales in which a member's card offers to pay, and compares the screen with the records
 * of the demo server. Each test first gives the member fixed amounts, from which the later sums
 * follow. The first then delays the server and changes the balance behind the till's back; the
 * second sees to it that typed keys reach the price and not the payment.
 */
import { expect } from 'vitest';
import { browserTest, logIn, openTill, scanCode } from './browser';
import { cashierAt, piecesOf } from './keyboard-cashier';

browserTest('a member is chosen with the arrows, and pays again with what was given back to the card', async () => {
  const till = await openTill();
  const { page, demo } = till;
  const { press, sees } = cashierAt(page);
  await logIn(page);
  const members = demo.control.shop().records('members');
  // Both names begin alike and end in the id, so one search finds the two. `change` answers with
  // the altered record, whose name is used below.
  const [first, second] = members.all().slice(0, 2).map(({ id }) => members.change(members.get(id)!, { member_name: `甲乙丙丁${id}`, principal_balance: 100, gift_balance: 0, total_balance: 100, level_id: null, pay_password_enabled: 0 }));
  await page.locator('[data-product]').first().waitFor();
  // Dearer than 5, so that a part payment of 5 leaves a rest, and cheaper than 90, so that the 100
  // on the card would cover it.
  await scanCode(page, piecesOf(till).find(({ retail_price }) => Number(retail_price) > 5 && Number(retail_price) < 90)!.barcode);
  await press('Enter');
  const dialog = page.getByRole('dialog').first();
  await dialog.getByRole('button', { name: '选择会员' }).click();
  await page.getByPlaceholder('手机号 / 姓名 / 卡号').fill('甲乙丙丁');
  await sees(String(first!.member_name));
  // The first match is marked from the start, so a single arrow reaches the second.
  await press('ArrowDown', 'Enter');
  await dialog.getByText(String(second!.member_name)).waitFor();

  /** The card can pay everything, and is asked for a part. */
  const payAndRemove = async (): Promise<void> => {
    await page.getByText('支付金额').waitFor();
    // An Enter that was meant for the page below does not pay.
    await page.waitForTimeout(600);
    // The 5 takes the place of the amount on offer, and 100 − 5 leaves 95 on the card until the
    // payment is removed again.
    await press('5', 'Enter');
    await sees('余额: ¥95.00');
    await dialog.getByRole('button', { name: '删除' }).click();
    await page.getByRole('button', { name: '确认删除' }).click();
  };
  await payAndRemove();
  await sees('已退还余额¥5.00');
  await sees('余额: ¥100.00');
  // Nobody answers, though it is done in the end.
  demo.control.fail({ late: 3000 }, { action: 'adjust_principal_balance', times: 1 });
  await press('F3');
  await payAndRemove();
  await sees('款项正在退还顾客，请勿另退现金');
  await sees('余额: ¥100.00');

  // Another till sells to the same card: what is refused for that shows what is left.
  await expect.poll(() => members.get(second!.id)!.total_balance).toBe(100);
  // Only after the late refund has arrived, or its 5 would be mixed up with this 1.
  members.change(members.get(second!.id)!, { principal_balance: 1, total_balance: 1 });
  await press('F3');
  await page.getByText('支付金额').waitFor();
  await page.waitForTimeout(600);
  await press('Enter');
  await sees('余额: ¥1.00');
});

browserTest('a price that is typed while the card offers itself to pay is a price', async () => {
  const till = await openTill();
  const { page, demo } = till;
  const { press } = cashierAt(page);
  await logIn(page);
  const members = demo.control.shop().records('members');
  const { id, phone, member_name } = members.change(members.all()[0]!, { principal_balance: 100, gift_balance: 0, total_balance: 100, level_id: null });
  await page.locator('[data-product]').first().waitFor();
  await page.getByRole('button', { name: '会员登录', exact: true }).click();
  await page.getByPlaceholder('手机号 / 姓名 / 卡号').fill(String(phone));
  await page.getByRole('button', { name: String(member_name) }).click();
  await scanCode(page, piecesOf(till).find(({ retail_price }) => Number(retail_price) > 5 && Number(retail_price) < 90)!.barcode);
  await page.locator('ol li').first().waitFor();
  await press('Enter');
  await page.getByText('支付金额').waitFor();
  // The card is waiting for an amount at this moment. The 3 and its Enter have to go to the new
  // price of the whole sale instead.
  await press('F6');
  await page.getByText('整单改价').waitFor();
  await page.keyboard.type('3', { delay: 100 });
  await press('Enter');
  await page.getByRole('dialog').getByText('¥3.00').first().waitFor();
  // Still 100: neither the digit nor the Enter has taken money from the card.
  expect(members.get(id)).toMatchObject({ total_balance: 100 });
  await press('F3', 'F4');
  await page.getByText('使用积分').waitFor();
});
