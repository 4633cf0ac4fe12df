/*
 * Edits what a shop grants its members: a level with its discount, a times card and a coupon. Each
 * test fills a dialog in the way a cashier might, partly with keys on the screen and partly by
 * typing, and ends with what was accepted. For the level and the times card that is read from the
 * demo server, for the coupon from the message on the screen.
 */
import { expect } from 'vitest';
import { browserTest, logIn, openTill } from './browser';
import { cashierAt } from './keyboard-cashier';

browserTest('a level is edited on the till’s own keypad, and what cannot be read stays to be put right', async () => {
  const { page, demo } = await openTill();
  await logIn(page);
  await page.getByRole('button', { name: '设置', exact: true }).click();
  await page.getByRole('button', { name: '会员等级', exact: true }).click();
  await page.getByRole('button', { name: /金卡会员/ }).click();
  await page.getByRole('button', { name: '编辑', exact: true }).click();
  const dialog = page.getByRole('dialog');
  const discount = dialog.locator('[name=discountRate]');
  // Emptied first, because the keys add to what the field holds; afterwards it reads '8.5'.
  await discount.fill('');
  for (const key of ['8', '.', '5']) await dialog.getByRole('button', { name: key, exact: true }).click();
  await dialog.locator('[name=levelName]').fill('金牌会员');
  await dialog.getByRole('button', { name: '保存' }).click();
  await dialog.getByRole('alert').waitFor();
  // 8.5 is refused, whereas 85 is accepted below. The dialog stays open with both entries, so only
  // the discount has to be typed again.
  expect([await discount.inputValue(), await dialog.locator('[name=levelName]').inputValue()]).toEqual(['8.5', '金牌会员']);

  await discount.fill('85');
  // The second click may come while the first is still saving. The level has to come out as if it
  // had been saved once.
  await dialog.getByRole('button', { name: '保存' }).dblclick();
  await page.getByRole('heading', { name: '金牌会员' }).waitFor();
  const level = () => demo.control.shop().records('member_levels').find({ level_code: 'gold' });
  // The points ratio was not edited and has to survive the saving.
  await expect.poll(level).toMatchObject({ level_name: '金牌会员', discount_rate: 85, points_ratio: 1.5 });
});

browserTest('a new times card without an expiry is not made one of 0 days', async () => {
  const { page, demo } = await openTill();
  await logIn(page);
  await page.getByRole('button', { name: '会员', exact: true }).click();
  await page.getByRole('button', { name: '次卡配置', exact: true }).click();
  await page.getByRole('button', { name: '新增次卡' }).first().click();
  const dialog = page.getByRole('dialog');
  await dialog.locator('[name=cardName]').fill('洗车卡');
  await dialog.locator('[name=totalTimes]').fill('10');
  await dialog.getByRole('button', { name: '选择商品' }).click();
  // The choice of products opens as a second dialog above the first, hence `last`.
  await dialog.last().getByRole('checkbox').first().click();
  await dialog.last().getByRole('button', { name: /确定|确认/ }).click();
  // While both dialogs are open, `dialog` stands for two elements and a click through it would
  // fail. Saving waits until one is left.
  await expect.poll(() => dialog.count()).toBe(1);
  await dialog.getByRole('button', { name: '保存' }).click();
  await page.getByText('次卡已添加').waitFor();
  const sent = () => demo.control.requests.find(({ action }) => action === 'add_times_card')?.body;
  await expect.poll(sent).toMatchObject({ card_name: '洗车卡', total_times: 10 });
  // The expiry was left blank, so the request must not contain it at all; a 0 would be a statement
  // of its own.
  expect(sent()).not.toHaveProperty('validity_days');
});

browserTest('whoever searches for one more member has given no coupon out yet', async () => {
  const { page, demo } = await openTill();
  await logIn(page);
  const [first, second] = demo.control.shop().records('members').all();
  const dialog = page.getByRole('dialog');
  // The exact name keeps 确认, which closes a search, apart from 确认发放, which gives the coupons out.
  const button = (name: string) => dialog.getByRole('button', { name, exact: true });
  await page.getByRole('button', { name: '会员', exact: true }).click();
  await page.getByRole('button', { name: '优惠券', exact: true }).click();
  await page.getByRole('button', { name: '发放', exact: true }).first().click();
  // The number is typed before anybody was chosen.
  await cashierAt(page).press('2', 'Enter');
  await dialog.getByText('指定会员').click();
  const search = dialog.getByRole('textbox').first();
  // For each member the Enter and the 确认 may only carry out the search. If either gave the coupon
  // out, the second round would come too late.
  for (const { phone } of [first!, second!]) {
    await search.fill(String(phone));
    await page.keyboard.press('Enter');
    await button('确认').click();
    await dialog.getByText(String(phone)).click();
  }
  await button('确认发放').click();
  // The 2 typed at the beginning has outlasted both searches and counts for each member, not for
  // the two together.
  await page.getByText('成功发放给 2 位会员，每人 2 张').waitFor();
});
