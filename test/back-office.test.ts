import { expect } from 'vitest';
import { browserTest, logIn, openTill, scanCode } from './browser';

browserTest('what is typed after a scan, or over a proposed amount, changes no figure that stood there', async () => {
  const { page, demo } = await openTill();
  const shop = demo.control.shop();
  const bills = shop.records('purchase_inbounds');
  const bill = bills.add({ inbound_no: 'RK1', supplier_id: 1, supplier_name: '绿源', total_amount: 100, paid_amount: 0, audit_status: 'approved', details: [] });
  await logIn(page);
  await page.locator('header nav button', { hasText: '库存' }).click();

  await page.getByRole('button', { name: '库存盘点' }).click();
  await page.getByRole('button', { name: '新增盘点' }).click();
  const [apple, pear, banana] = shop.records('products').all();
  const counts = page.getByLabel('实盘数量');
  await scanCode(page, apple!.barcode);
  await counts.fill('88');
  await scanCode(page, pear!.barcode);
  await expect.poll(() => counts.count()).toBe(2);
  await page.keyboard.type('60', { delay: 100 });
  await page.waitForTimeout(400);
  await scanCode(page, banana!.barcode);
  await expect.poll(() => counts.count()).toBe(3);
  expect(await counts.first().inputValue()).toBe('88');
  await page.getByRole('dialog').getByRole('button', { name: '关闭' }).click();
  await page.getByRole('button', { name: '不保存，离开' }).click();

  await page.getByRole('button', { name: '供应商账单' }).click();
  await page.getByRole('button', { name: '付款' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByText('RK1').click();
  for (const key of ['5', '0']) await dialog.getByRole('button', { name: key, exact: true }).click();
  await dialog.getByRole('button', { name: '确认付款' }).click();
  await expect.poll(() => bills.get(bill.id)!.paid_amount).toBe(50);

  // Its field has the cursor at once: the keypad types there.
  await page.getByRole('button', { name: '采购入库' }).click();
  await page.getByRole('button', { name: '付款' }).click();
  for (const key of ['2', '0']) await dialog.getByRole('button', { name: key, exact: true }).click();
  await dialog.getByRole('button', { name: '确认付款' }).click();
  await expect.poll(() => bills.get(bill.id)!.paid_amount).toBe(70);
});
