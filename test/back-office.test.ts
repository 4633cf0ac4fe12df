/*
 * Fills in documents of the back office by scans, typing and taps, and compares what the demo
 * server has stored with what was meant. The first test makes a stocktake, a loss and a delivery,
 * the second pays bills, and the third counts nine lines while the list scrolls and shrinks. Much
 * depends on where the cursor is: locators with `:focus` wait until it has arrived, since keys
 * sent earlier would land in another field.
 */
import { expect } from 'vitest';
import { browserTest, logIn, openTill, scanCode } from './browser';

browserTest('what is typed after a scan is how much of it there is: a stocktake and a delivery are stored as they were meant', async () => {
  const { page, demo } = await openTill();
  const shop = demo.control.shop();
  const [apple, pear, banana, leek] = shop.records('products').all();
  // Gives the leek a name of which a part can be typed to find it when a loss is entered.
  shop.records('products').change(leek!, { product_name: 'Leek' });
  // Slow enough to pass for a hand. It takes numbers and values of records as well as text.
  const type = (text: unknown): Promise<void> => page.keyboard.type(String(text), { delay: 100 });
  const rows = page.locator('[data-line]');
  // Found only while the cursor is in the count of that line, so waiting for it also checks that
  // the scan has led there.
  const quantity = (line: number) => rows.nth(line).locator('[name=quantity]:focus');
  const codes = page.locator('[name=next-code]:focus');
  const dialog = page.getByRole('dialog');
  await logIn(page);
  await page.locator('header nav button', { hasText: '库存' }).click();

  await page.getByRole('button', { name: '库存盘点' }).click();
  await page.getByRole('button', { name: '新增盘点' }).click();
  await codes.waitFor();
  await scanCode(page, apple!.barcode);
  await quantity(0).waitFor();
  await type(88);
  // No Enter ends the 88: the scan itself must do so, and its digits must not be added to the
  // count.
  await scanCode(page, pear!.barcode);
  await quantity(1).waitFor();
  await type(60);
  await page.keyboard.press('Enter');
  await codes.waitFor();
  // Typed by hand into the field for codes. No count follows for the banana, so it keeps the one
  // proposed.
  await type(banana!.barcode);
  await page.keyboard.press('Enter');
  await rows.nth(2).waitFor();
  await page.waitForTimeout(400);
  // A code that is typed where the count of another line was marked.
  await scanCode(page, pear!.barcode);
  await quantity(1).waitFor();
  // The cursor is in the count of the pears. So long a number must be taken for a code and open a
  // fourth line, while the pears keep their 60.
  await type(leek!.barcode);
  await page.keyboard.press('Enter');
  await rows.nth(3).waitFor();
  // More apples lie on another shelf; the pears were miscounted.
  for (const [line, found] of [9, 59].entries()) {
    // Both lines have a count already, 88 and 60, so a second one may be meant to add to it or to
    // replace it. Saving asks which.
    await scanCode(page, [apple, pear][line]!.barcode);
    await quantity(line).waitFor();
    await type(found);
  }
  await dialog.getByRole('button', { name: '保存' }).click();
  // Each has its answer, and another tap is needed to go on.
  for (const answer of ['97', '59']) await dialog.getByRole('button', { name: answer, exact: true }).click();
  await dialog.getByRole('button', { name: '确认' }).click();
  // The apples add up, 88 + 9 = 97, and for the pears 59 replaces 60. The other two have no entry
  // in `[97, 59]`, so `??` expects their current stock.
  const counted = [apple, pear, banana, leek].map((product, line) => ({ product_id: product!.id, actual_quantity: [97, 59][line] ?? product!.current_stock }));
  // Arrays must match in length too: one stocktake, with four lines in the order in which they
  // were first entered.
  await expect.poll(() => shop.records('inventory_checks').all()).toMatchObject([{ details: counted }]);

  await page.getByRole('button', { name: '库存报损' }).click();
  await page.getByRole('button', { name: '新增报损' }).click();
  await codes.waitFor();
  // Loose goods often have no code.
  await type('eek');
  // No product has this as its code, so a table to choose from comes up instead.
  await page.keyboard.press('Enter');
  await page.getByRole('table').getByText('Leek').click();
  await page.getByRole('button', { name: '确定添加' }).click();
  await quantity(0).waitFor();
  await type(2);
  await dialog.getByRole('button', { name: '保存' }).click();
  // Saving without a reason leads the cursor to the reason. The 8 typed next must go there and
  // leave the quantity at 2.
  await page.locator('[name=reason]:focus').waitFor();
  await type(8);
  await dialog.getByRole('button', { name: '保存' }).click();
  await expect.poll(() => shop.records('inventory_losses').all()).toMatchObject([{ loss_reason: '8', details: [{ product_id: leek!.id, loss_quantity: 2 }] }]);

  const [branch, grower, ...others] = shop.records('suppliers').all();
  // Now the grower's full name is also the beginning of the branch's, so a search for it fits
  // both.
  shop.records('suppliers').change(branch!, { supplier_name: `${String(grower!.supplier_name)}分店` });
  await page.getByRole('button', { name: '采购入库' }).click();
  await page.getByRole('button', { name: '新增入库' }).click();
  await codes.waitFor();
  await scanCode(page, apple!.barcode);
  await quantity(0).waitFor();
  await type(12);
  // Tab leads from the quantity to the price, and Enter from there back to the field for codes.
  await page.keyboard.press('Tab');
  await type('3.9');
  await page.keyboard.press('Enter');
  await type(pear!.barcode);
  await page.keyboard.press('Enter');
  // Takes the first day that can be chosen as the production date and fills in only the given
  // fields. The others keep what the dialog proposes.
  const enterBatch = async (line: number, fields: Record<string, string>): Promise<void> => {
    await rows.nth(line).getByRole('button', { name: /录入批次/ }).click();
    await page.getByLabel('生产日期').click();
    await page.locator('td button:enabled').first().click();
    for (const [label, text] of Object.entries(fields)) await page.getByLabel(label).fill(text);
    await page.getByRole('button', { name: '保存批次' }).click();
  };
  // The pears were added without a count, so their quantity and price come from this batch: 6 at
  // 2.5.
  await enterBatch(1, { 入库数量: '6', 进货价: '2.5' });
  // Part of the 12 that were counted.
  await enterBatch(0, { 入库数量: '5' });
  // As much of the other again: all of it has come, however much of it each date is for.
  await scanCode(page, pear!.barcode);
  await quantity(1).waitFor();
  // 6 more pears make 12. The batches entered next, of 11, of the proposed quantity and of 6, must
  // not change that.
  await type(6);
  await enterBatch(1, { 入库数量: '11' });
  await enterBatch(1, {});
  await enterBatch(1, { 入库数量: '6' });
  // Nobody has said yet who brought it.
  await dialog.getByRole('button', { name: '保存' }).click();
  // The branch, the grower and the others: the last option has the index `others.length + 1`, so
  // this waits for the full list.
  await page.getByRole('option').nth(others.length + 1).waitFor();
  // An emptied search finds nobody.
  for (const key of ['1', 'Backspace', 'Enter']) await page.keyboard.press(key, { delay: 100 });
  // Goes into the same search, which must still be open after the Enter that found nobody. A phone
  // number finds its supplier too.
  await type(grower!.phone);
  await page.keyboard.press('Enter');
  await codes.waitFor();
  // A name that was typed in full is nobody else's, also if it is chosen already.
  await page.locator('[name=trader]:visible').click();
  await type(grower!.supplier_name);
  await page.keyboard.press('Enter');
  await page.getByRole('option').first().waitFor({ state: 'hidden' });
  await dialog.getByRole('button', { name: '保存' }).click();
  await dialog.getByRole('button', { name: '合计' }).click();
  await page.getByRole('button', { name: '暂存草稿' }).click();
  // The id tells the grower from the branch. Both lines have 12, whatever their batches say: the
  // apples as counted, the pears as 6 and 6.
  await expect.poll(() => shop.records('purchase_inbounds').all()).toMatchObject([{ supplier_id: grower!.id, details: [{ product_id: apple!.id, quantity: 12, unit_price: 3.9 }, { product_id: pear!.id, quantity: 12, unit_price: 2.5 }] }]);
});

browserTest('bills are paid with what was typed over a proposed amount, in the way that was chosen by keys', async () => {
  const { page, demo } = await openTill();
  const shop = demo.control.shop();
  const bills = shop.records('purchase_inbounds');
  // Put straight into the server's records before the login, as a bill that is approved and wholly
  // unpaid.
  const bill = bills.add({ inbound_no: 'RK1', supplier_id: 1, supplier_name: '绿源', total_amount: 100, paid_amount: 0, audit_status: 'approved', details: [] });
  const order = shop.records('wholesale_orders').add({ order_no: 'PF1', customer_id: 1, customer_name: '小饭馆', total_amount: 80, paid_amount: 0, audit_status: 'approved', details: [] });
  await logIn(page);
  await page.locator('header nav button', { hasText: '库存' }).click();

  await page.getByRole('button', { name: '供应商账单' }).click();
  await page.getByRole('button', { name: '付款' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByText('RK1').click();
  // The dialog proposes an amount already. The first key must replace it, as 50 would not come out
  // if the digits were added behind.
  for (const key of ['5', '0']) await dialog.getByRole('button', { name: key, exact: true }).click();
  await dialog.getByRole('button', { name: '确认付款' }).click();
  await expect.poll(() => bills.get(bill.id)!.paid_amount).toBe(50);

  // Its field has the cursor at once: the keypad types there.
  await page.getByRole('button', { name: '采购入库' }).click();
  await page.getByRole('button', { name: '付款' }).click();
  for (const key of ['2', '0']) await dialog.getByRole('button', { name: key, exact: true }).click();
  await dialog.getByRole('button', { name: '确认付款' }).click();
  // Payments add up: 50 from before and 20 now.
  await expect.poll(() => bills.get(bill.id)!.paid_amount).toBe(70);

  await page.getByRole('button', { name: '批发订单' }).click();
  await page.getByRole('button', { name: '收款' }).click();
  await dialog.getByLabel('收款金额').waitFor();
  await page.keyboard.type('30', { delay: 100 });
  // From here on only keys are used: Tab goes to the way of paying, Enter opens its list, and the
  // arrow moves on to 微信.
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await page.getByRole('option', { name: '微信' }).waitFor();
  await page.waitForTimeout(400);
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  // The list must be gone before the last Enter, which is meant for the dialog and would otherwise
  // go to the list.
  await page.getByRole('option').first().waitFor({ state: 'hidden' });
  await page.waitForTimeout(400);
  await page.keyboard.press('Enter');
  await expect.poll(() => shop.records('wholesale_orders').get(order.id)!.paid_amount).toBe(30);
  // The order's amount does not show how it was paid, so the request itself is looked at.
  expect(demo.control.requests.find(({ action }) => action === 'updatePayment')).toMatchObject({ body: { payment_method: 'wechat' } });
});

browserTest('in a document of many lines each count stays in its own, also once a tablet’s keyboard covers it', async () => {
  const { page, demo } = await openTill();
  const shop = demo.control.shop();
  const goods = shop.records('products').all().slice(0, 9);
  await logIn(page);
  await page.locator('header nav button', { hasText: '库存' }).click();
  await page.getByRole('button', { name: '库存盘点' }).click();
  await page.getByRole('button', { name: '新增盘点' }).click();
  await page.locator('[name=next-code]:focus').waitFor();
  await scanCode(page, ...goods.map(({ barcode }) => barcode));
  const lines = page.locator('[data-line]');
  // The number 9 on the last line shows that all nine scans have been taken.
  await lines.last().getByText('9', { exact: true }).waitFor();
  await lines.last().hover();
  await page.mouse.wheel(0, -1000);
  // Waits until the first line found is really number 1. After the scans the list stood at its
  // end.
  await lines.first().getByText('1', { exact: true }).waitFor();
  await lines.first().locator('[name=quantity]').click();
  for (const index of goods.keys()) {
    // From the fourth line on there is far less height, as if a keyboard on the screen took the
    // rest.
    if (index === 3) await page.setViewportSize({ width: 1280, height: 420 });
    // As slow as a hand.
    await page.waitForTimeout(150);
    // Each line gets its own number as its count, so one that lands in the wrong line shows in the
    // result.
    await page.keyboard.press(String(index + 1));
    // Somebody looks at the others meanwhile.
    if (index === 1) {
      // Scrolls away while the cursor is in the second line. The Tab that follows must still lead
      // to the third.
      await page.mouse.wheel(0, 1000);
      await page.waitForTimeout(150);
    }
    await page.keyboard.press('Tab');
  }
  await page.getByRole('dialog').getByRole('button', { name: '保存' }).click();
  // One document whose nine lines hold 1 to 9 in the order of the scans: no count lost, doubled or
  // moved.
  await expect.poll(() => shop.records('inventory_checks').all()).toMatchObject([{ details: goods.map(({ id }, index) => ({ product_id: id, actual_quantity: index + 1 })) }]);
});
