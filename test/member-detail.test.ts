/*
 * Works through the dialog that opens from the member of a sale: topping up, adjusting points and
 * principal, collecting a gift and saving the details. The balances are compared with the demo
 * server's records and, in the first test, with the sale below the dialog. The second test taps
 * few fields and types much, to see which field the keys reach after a message, a Tab or an
 * Escape. Single refusals are arranged through `demo.control.fail`, so the same Enter can succeed
 * on the next try.
 */
import { expect } from 'vitest';
import { browserTest, logIn, openTill } from './browser';
import { cashierAt } from './keyboard-cashier';

browserTest('the sale\'s member tops up in the own dialog, takes the gift home, and the sale follows', async () => {
  const { page, demo } = await openTill();
  await logIn(page);
  const members = demo.control.shop().records('members');
  // Any member with money will do, because the later sums are reckoned from what the account holds
  // now.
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
  // The cursor is in the remark, so the key writes there: '周末' becomes '周末5', which the record
  // shows at the end.
  await button('5').click();
  await button('确认').click();
  await button('确认').click();
  // Confirming twice has not moved the balance. The money comes only after the amount has been
  // chosen again.
  expect(members.get(id)).toMatchObject({ total_balance });
  await button('充500送50').click();
  await button('确认').click();
  await page.getByText('充值成功：¥500.00，赠送 ¥50.00').waitFor();
  // 500 paid and 50 on top.
  const balance = Number(total_balance) + 550;
  await page.getByText(balance.toFixed(2), { exact: true }).waitFor();

  await page.getByRole('tab', { name: '我的次卡' }).click();
  // The element straight after the tabs is their panel, which keeps the search for the button
  // inside it. The purchase is cancelled again; it is opened only to see that it knows the new
  // balance.
  await page.locator('[role=tablist] + *').getByRole('button', { name: '购买次卡' }).click();
  await page.getByText(`余额: ¥${balance.toFixed(2)}`).waitFor();
  await button('取消').click();
  await page.getByRole('tab', { name: '我的礼品' }).click();
  await button('领取').click();
  await button('确认领取').click();
  await page.getByText('暂无可领取的礼品').waitFor();
  await button('改积分').click();
  await page.getByText('调整积分').waitFor();
  // By hand: a scanner is faster.
  await page.keyboard.type('12.5', { delay: 150 });
  // A refusal that comes with status 200 and is told by `success` alone. It holds for one request,
  // so the next Enter gets through.
  demo.control.fail({ status: 200, body: { success: false, message: '积分已冻结' } }, { action: 'adjust_points', times: 1 });
  await page.keyboard.press('Enter');
  await page.getByText('积分已冻结').waitFor();
  // What was refused is still there.
  await cashierAt(page).press('Enter');
  await page.getByText('积分调整成功').waitFor();
  // Added once, although it was sent twice, and shown with one decimal.
  await page.getByText((Number(available_points) + 12.5).toFixed(1), { exact: true }).waitFor();
  await button('保存修改').click();
  // Saving the details stores the remark and must leave the balance as the top-up made it.
  await expect.poll(() => members.get(id)).toMatchObject({ remarks: '周末5', total_balance: balance });
  await page.getByRole('dialog').getByRole('button', { name: '关闭' }).click();
  await page.getByRole('button', { name: `余额 ${balance.toFixed(2)}` }).waitFor();
});

browserTest('whatever is typed in a member’s dialog lands where the cashier looks', async () => {
  const { page, demo } = await openTill();
  await logIn(page);
  const members = demo.control.shop().records('members');
  const { id, phone, member_name } = members.change(members.all()[0]!, { principal_balance: 100, gift_balance: 0, total_balance: 100 });
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const { press } = cashierAt(page);
  const type = (text: string) => page.keyboard.type(text, { delay: 100 });
  await page.locator('[data-product]').first().waitFor();
  await button('会员登录').click();
  await page.getByPlaceholder('手机号 / 姓名 / 卡号').fill(String(phone));
  await page.getByRole('button', { name: String(member_name) }).click();
  await page.getByRole('button', { name: String(phone) }).click();

  // Into the amounts, once one of them was tapped.
  await button('现金').click();
  await page.getByPlaceholder('请输入备注').click();
  // The remark had the cursor. Tapping an amount brings the keys back, so the 5 becomes the gift
  // and the amount to pay is still missing.
  await page.getByRole('button', { name: '赠送金额' }).click();
  await type('5');
  await press('Enter');
  await page.getByText('请输入充值金额').waitFor();
  await type('40');
  // Two Tabs go from the amount over the gift and round again, where 50 replaces the 40. One more
  // leads to the gift.
  await press('Tab', 'Tab');
  await type('50');
  await press('Tab');
  await type('5');
  await press('Enter');
  await page.getByText('充值成功：¥50.00，赠送 ¥5.00').waitFor();
  // 100 + 50 is principal; the 5 is kept apart as a gift.
  expect(members.get(id)).toMatchObject({ principal_balance: 150, gift_balance: 5 });

  // The next customer's phone is no amount.
  await type('13900000054');
  await press('Enter');
  const question = page.getByRole('dialog').last();
  // Only ten of the eleven digits fit, so 13900000054 turns into 1390000005. The sum is put as a
  // question in a dialog above the member's own, hence `last`.
  await question.getByText('¥1390000005.00').waitFor();
  await page.waitForTimeout(400);
  await press('Enter');
  await question.getByText(String(member_name)).waitFor();
  await press('Escape');
  await button('扫码支付').click();
  await type('2');
  await press('Tab', 'Enter', 'Escape');
  await type('3');
  await press('Enter');
  await page.getByPlaceholder('请输入备注').click();
  await page.getByPlaceholder('扫描或输入付款码').click();
  await type('1');
  await press('Enter');
  await page.getByRole('alert').waitFor();
  await press('Escape');
  // The 1 went into the payment code and not behind the 3, so the amount is unchanged after the
  // alert is closed.
  await page.getByRole('button', { name: '充值金额 ¥ 3' }).waitFor();

  await button('改本金').click();
  // The minus sign is taken as typed, and Tab leads on to the remark.
  await type('-20');
  await press('Tab');
  await type('more');
  await press('Enter');
  await page.getByText('本金调整成功').waitFor();
  expect(demo.control.requests.findLast(({ action }) => action === 'adjust_principal_balance')?.body).toMatchObject({ amount: -20, remark: 'more' });
  // 150 − 20 leaves 130, and the gift is not touched.
  expect(members.get(id)).toMatchObject({ principal_balance: 130, gift_balance: 5 });

  // Eleven digits fill the field.
  await page.getByPlaceholder('请输入手机号').click();
  await type('13812345678');
  // The first Enter is refused. The number has to stay in the field, because the second Enter
  // sends it again without any typing.
  demo.control.fail({ status: 200, body: { success: false, message: '稍后再试' } }, { action: 'update', times: 1 });
  await press('Enter');
  await page.getByText('稍后再试').waitFor();
  await press('Enter');
  await expect.poll(() => members.get(id)).toMatchObject({ phone: '13812345678' });
  await page.getByText('保存成功').waitFor();
  // After saving, the keys belong to the amount again, without a tap.
  await type('7');
  await page.getByRole('button', { name: '充值金额 ¥ 7' }).waitFor();
});
