/*
 * Works in the members' page of the till: changing several members at once, deleting one and
 * adding one. In the first test the server's records are altered after the till has loaded them,
 * so what the till remembers and what the server holds differ. The messages then have to follow
 * the server. The second test goes almost without fields being tapped and relies on the focus
 * moving by itself.
 */
import { expect } from 'vitest';
import { browserTest, logIn, openTill } from './browser';

browserTest('members ticked on several pages change together, and what an account holds by now is named before it is deleted', async () => {
  const { page, demo } = await openTill();
  const stored = demo.control.shop().records('members');
  await logIn(page);
  await page.getByRole('button', { name: '会员', exact: true }).click();
  const members = page.locator('[data-page=会员]');
  // Rows without a cell, such as one of column headings, are left out, and so is what stands in
  // the page unseen.
  const rows = members.locator('[role=row]:has([role=cell]):visible');
  const bar = (name: string) => members.getByRole('button', { name, exact: true });

  // One of each of two pages gets another level; the one whom the server has lost stays ticked.
  await bar('批量修改').click();
  // Holds the phone numbers of the ticked rows, which is how they are looked up at the server
  // later.
  const names: string[] = [];
  // The rows may lag behind the page number, so each round waits for a first row other than the
  // one ticked before. In the first round there is none before, and any row will do.
  for (const place of ['1 / 4', '2 / 4', '3 / 4']) {
    await members.getByText(place).locator('visible=true').waitFor();
    // The number is there before the rows.
    await rows.first().filter({ hasNotText: names.at(-1) }).waitFor();
    names.push((await rows.first().locator('bdi').first().textContent())!);
    await rows.first().click();
    await bar('下一页').locator('visible=true').click();
  }
  const lost = stored.find({ phone: names[1] })!;
  // Removed at the server alone. The till still has the member ticked, so of three changes two
  // succeed and one fails, and that one remains as the 1 still chosen.
  stored.remove(lost);
  await members.getByRole('checkbox', { name: '等级' }).check();
  await members.getByPlaceholder('目标等级').click();
  await page.getByRole('option', { name: '金卡会员' }).locator('visible=true').click();
  await bar('应用修改').click();
  await page.getByRole('button', { name: '确认修改' }).click();
  await page.getByText('批量修改完成：成功 2，失败 1').waitFor();
  await members.getByText('已选 1 人').waitFor();
  const gold = demo.control.shop().records('member_levels').find({ level_code: 'gold' })!;
  expect([names[0], names[2]].map((phone) => stored.find({ phone })?.level_id)).toEqual([gold.id, gold.id]);

  // The till still remembers the account as empty.
  await bar('会员列表').click();
  const owing = stored.find({ phone: names[0] })!;
  // The question has to add up 10 + 5.5 to ¥15.50 and name the debt of 3. Points at 0 are not
  // mentioned.
  stored.change(owing, { principal_balance: 10, gift_balance: 5.5, available_points: 0, debt: 3 });
  await members.getByPlaceholder('姓名 / 手机号 / 卡号').fill(names[0]!);
  await page.keyboard.press('Enter');
  await members.getByText('共 1 条').waitFor();
  await rows.filter({ hasText: names[0] }).getByRole('button', { name: '删除' }).click();
  const question = page.getByRole('dialog');
  await question.getByText('余额：¥15.50').waitFor();
  expect(await question.textContent()).toContain('欠款：¥3.00');
  expect(await question.textContent()).toContain(names[0]!);
  expect(await question.textContent()).not.toContain('积分');
  // Refused once: the reason of the server is shown and the member stays in the list, so the
  // deletion can be started again from the row.
  demo.control.fail({ status: 200, body: { success: false, message: '次卡未用完' } }, { action: 'delete', times: 1 });
  await question.getByRole('button', { name: '删除' }).click();
  await page.getByText('删除失败: 次卡未用完').waitFor();
  await rows.filter({ hasText: names[0] }).getByRole('button', { name: '删除' }).click();
  await question.getByRole('button', { name: '删除' }).click();
  await page.getByText('删除成功').waitFor();
  expect(stored.find({ phone: names[0] })).toBeUndefined();
});

browserTest('a new member is added by keys alone, and a password that was proposed gives way', async () => {
  const { page, demo } = await openTill();
  const members = demo.control.shop().records('members');
  const type = (text: unknown) => page.keyboard.type(String(text), { delay: 100 });
  await logIn(page);
  await page.getByRole('button', { name: '会员', exact: true }).click();
  await page.getByRole('button', { name: '新增会员' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.waitFor();
  // The phone of a member who exists already, so that the number is refused.
  await type(members.all()[0]!.phone);
  await page.keyboard.press('Enter');
  // The message leads to what it asks for.
  await page.getByText('该手机号已注册会员').waitFor();
  await type('13812345678');
  await dialog.getByRole('switch').check();
  // The six keys have to replace the password that the dialog proposes. If they were added to it,
  // the hash below would differ.
  for (const key of ['1', '1', '2', '2', '3', '3']) await dialog.getByRole('button', { name: key, exact: true }).click();
  await page.keyboard.press('Enter');
  await page.getByText('会员添加成功').waitFor();
  // The record holds the SHA-256 of the password in hex, so the same is reckoned here from the
  // digits that were tapped.
  const password = await crypto.subtle.digest('SHA-256', new TextEncoder().encode('112233'));
  expect(members.find({ phone: '13812345678' })).toMatchObject({ pay_password: Buffer.from(password).toString('hex') });
});
