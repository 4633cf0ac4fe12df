/*
 * Plays a cashier on the customer page of a till opened in a browser, and compares what the page
 * shows with what the demo shop has in its records. Each test sets the debts first, then logs in,
 * switches the mode in the settings and opens the customer list, since the customers must owe
 * something before the page loads them. The first loses the answers of the server on the way; the
 * second works by keyboard and scanner.
 */
import { expect } from 'vitest';
import { browserTest, logIn, openTill, scanCode } from './browser';
import { cashierAt } from './keyboard-cashier';

browserTest('a repayment and a recharge whose answers are lost are booked once, and the account follows', async () => {
  const { page, demo } = await openTill();
  const members = demo.control.shop().records('members');
  const { id, member_name } = members.change(members.all()[0]!, { debt: 100, principal_balance: 0, gift_balance: 0, total_balance: 0 });
  await logIn(page);
  await page.locator('header nav button', { hasText: '设置' }).click();
  await page.getByRole('button', { name: '模式', exact: true }).click();
  await page.getByRole('button', { name: '进入' }).click();
  await page.locator('nav button', { hasText: '客户管理' }).click();
  await page.getByRole('radio', { name: '有欠款' }).click();
  // Nobody else owes anything; the first row is the head.
  await expect.poll(() => page.getByRole('row').count()).toBe(2);
  await page.getByRole('row', { name: String(member_name) }).click();

  // Set just before the dialog, and for a single answer. Of the debt of 100 the repayment of 60
  // must leave 40; booked twice, it could not.
  demo.control.fail('lose-answer', { action: 'update', times: 1 });
  await page.getByRole('button', { name: '登记还款' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('button', { name: '全部还清' }).click();
  // The two keys have to replace what the button before them entered, as the message names ¥60.00
  // exactly.
  for (const key of ['6', '0']) await dialog.getByRole('button', { name: key, exact: true }).click();
  await dialog.getByRole('button', { name: '确认还款' }).click();
  await page.getByText('还款成功: ¥60.00').waitFor();
  expect(members.get(Number(id))!.debt).toBe(40);
  await page.locator('section').getByText('¥40.00').waitFor();

  demo.control.fail('lose-answer', { action: 'recharge', times: 1 });
  await page.getByRole('button', { name: '客户充值' }).click();
  const offer = dialog.getByRole('button', { name: '¥100 送¥5' });
  await offer.click();
  // Only what is typed there takes the place of the package.
  await dialog.getByRole('button', { name: '赠送金额' }).click();
  expect(await offer.getAttribute('aria-pressed')).toBe('true');
  await dialog.getByRole('button', { name: '确认充值 ¥100' }).click();
  await page.locator('section').getByText('¥105.00').waitFor();
  // 100 paid and 5 given make 105, and none of it goes towards the debt of 40.
  expect(members.get(Number(id))).toMatchObject({ total_balance: 105, debt: 40 });
  // The balance alone would not tell a second request that the server turned down.
  expect(demo.control.requests.filter(({ action }) => action === 'recharge')).toHaveLength(1);
});

browserTest('a repayment typed right after a search is booked for the customer who was searched for', async () => {
  const { page, demo } = await openTill();
  const members = demo.control.shop().records('members');
  const [first, second] = members.all().slice(0, 2).map((member) => members.change(member, { debt: 100 }));
  // A part of everybody's phone.
  const cardNo = '139000';
  // `second` was read before this change; below it serves for the phone, the name and the id,
  // which stay the same.
  members.change(second!, { member_no: cardNo });
  const { press, sees } = cashierAt(page);
  const type = (text: unknown) => page.keyboard.type(String(text), { delay: 100 });
  await logIn(page);
  await page.locator('header nav button', { hasText: '设置' }).click();
  await page.getByRole('button', { name: '模式', exact: true }).click();
  await page.getByRole('button', { name: '进入' }).click();
  await page.locator('nav button', { hasText: '客户管理' }).click();
  await page.getByPlaceholder('搜索客户名称/电话...').click();
  await type(first!.phone);
  await page.keyboard.press('Enter');
  await page.locator('section', { hasText: '累计消费' }).getByText(String(first!.phone)).waitFor();
  await page.waitForTimeout(400);
  // The first customer's account is open at this moment, so a choice left over from it would book
  // the repayment for the wrong one.
  await scanCode(page, cardNo);
  await page.locator('section', { hasText: '累计消费' }).getByText(String(second!.phone)).waitFor();
  await page.getByRole('button', { name: '登记还款' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByText(String(second!.member_name)).waitFor();
  await type(500);
  await press('Enter');
  await page.getByText('还款金额不能超过欠款金额 ¥100.00').waitFor();
  // It takes the place of what was refused.
  await type(30);
  await press('Tab');
  await type('ok');
  await press('Enter');
  await sees('还款成功: ¥30.00');
  // The refused 500 has left no trace, and 100 - 30 = 70 is owed by the second customer alone.
  expect([first, second].map((member) => members.get(member!.id)!.debt)).toEqual([100, 70]);
});
