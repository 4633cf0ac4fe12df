import { expect } from 'vitest';
import { browserTest, logIn, openTill } from './browser';

browserTest('a level is edited on the till’s own keypad, and what cannot be read stays to be put right', async () => {
  const { page, demo } = await openTill();
  await logIn(page);
  await page.getByRole('button', { name: '设置', exact: true }).click();
  await page.getByRole('button', { name: '会员等级', exact: true }).click();
  await page.getByRole('button', { name: /金卡会员/ }).click();
  await page.getByRole('button', { name: '编辑', exact: true }).click();
  const dialog = page.getByRole('dialog');
  const discount = dialog.locator('[name=discountRate]');
  await discount.fill('');
  for (const key of ['8', '.', '5']) await dialog.getByRole('button', { name: key, exact: true }).click();
  await dialog.locator('[name=levelName]').fill('金牌会员');
  await dialog.getByRole('button', { name: '保存' }).click();
  await dialog.getByRole('alert').waitFor();
  expect([await discount.inputValue(), await dialog.locator('[name=levelName]').inputValue()]).toEqual(['8.5', '金牌会员']);

  await discount.fill('85');
  await dialog.getByRole('button', { name: '保存' }).dblclick();
  await page.getByRole('heading', { name: '金牌会员' }).waitFor();
  const level = () => demo.control.shop().records('member_levels').find({ level_code: 'gold' });
  await expect.poll(level, { timeout: 10_000 }).toMatchObject({ level_name: '金牌会员', discount_rate: 85, points_ratio: 1.5 });
});
