import { expect } from 'vitest';
import { browserTest, logIn, openTill } from './browser';
import { cashierAt } from './keyboard-cashier';

browserTest('the sale\'s member tops up in the own dialog, takes the gift home, and the sale follows', async () => {
  const { page, demo } = await openTill();
  await logIn(page);
  const members = demo.control.shop().records('members');
  const { id, phone, member_name, total_balance, available_points } = members.all().find((member) => Number(member.total_balance) > 0)!;
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await page.locator('[data-product]').first().waitFor();
  await button('会员登录').click();
  await page.getByPlaceholder('手机号 / 姓名 / 卡号').fill(String(phone));
  await page.getByRole('button', { name: String(member_name) }).click();
  await page.getByRole('button', { name: String(phone) }).click();

  // While a remark is typed, the green key takes no money.
  await button('充500送50').click();
  await button('现金').click();
  await page.getByPlaceholder('请输入备注').fill('周末');
  await button('5').click();
  await button('确认').click();
  await button('确认').click();
  expect(members.get(id)).toMatchObject({ total_balance });
  await button('充500送50').click();
  await button('确认').click();
  await page.getByText('充值成功：¥500.00，赠送 ¥50.00').waitFor();
  const balance = Number(total_balance) + 550;
  await page.getByText(balance.toFixed(2), { exact: true }).waitFor();

  await page.getByRole('tab', { name: '我的礼品' }).click();
  await button('领取').click();
  await button('确认领取').click();
  await page.getByText('暂无可领取的礼品').waitFor();
  await button('改积分').click();
  await page.getByText('调整积分').waitFor();
  // By hand: a scanner is faster.
  await page.keyboard.type('12.5', { delay: 150 });
  demo.control.fail({ status: 200, body: { success: false, message: '积分已冻结' } }, { action: 'adjust_points', times: 1 });
  await page.keyboard.press('Enter');
  await page.getByText('积分已冻结').waitFor();
  // What was refused is still there.
  await cashierAt(page).press('Enter');
  await page.getByText('积分调整成功').waitFor();
  await page.getByText((Number(available_points) + 12.5).toFixed(1), { exact: true }).waitFor();
  await button('保存修改').click();
  await expect.poll(() => members.get(id)).toMatchObject({ remarks: '周末5', total_balance: balance });
  await page.getByRole('dialog').getByRole('button', { name: '关闭' }).click();
  await page.getByRole('button', { name: `余额 ${balance.toFixed(2)}` }).waitFor();
});
