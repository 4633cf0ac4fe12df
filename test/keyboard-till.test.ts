/*
 * Works the keyboard till in a real page by keys and scans, and holds what appears on screen
 * against the orders, products and trades of the demo shop. Each test opens a till on its own
 * temporary folder and takes its goods from that shop. The steps of a test build on one another: a
 * key means what the cart or dialog left by the step before makes of it, so the waits for a text
 * belong to the sequence. Two helpers send key events from inside the page, for timings that the
 * paced cashier cannot produce.
 */
import { expect, onTestFinished } from 'vitest';
import { DemoPrinter } from '../demo/devices/printer';
import { PrinterConfigModel } from '../src/models/printer-config-model';
import { browserTest, openTill, scanCode, strike } from './browser';
import { cashierAt, openKeyboardTill, piecesOf, textPreference } from './keyboard-cashier';

browserTest('a day at the keyboard till: scan, quantity, price, member, hold, pay, reprint, drawer', async () => {
  const printer = new DemoPrinter(48);
  await printer.plugIn();
  onTestFinished(() => printer.unplug());
  const config = PrinterConfigModel.create({ id: '1', name: '前台', type: 'receipt', connectionMode: 'network', paperWidth: 80, blankLines: 0, autoCut: true, openCashDrawer: true, copies: 1, ipAddress: '127.0.0.1', port: printer.port });
  const till = await openKeyboardTill({ printer_config_1: JSON.stringify(PrinterConfigModel.toJson(config)) });
  const { page, demo, press, scan, sees } = till;
  const shop = demo.control.shop();
  const orders = () => shop.records('orders').all();
  const [first, second] = piecesOf(till);

  // Two of the one and one of the other, the latter for 1.50.
  await scan(first!.barcode);
  await press('NumpadAdd');
  await sees('2.0');
  // As typed before the key, and behind it.
  await press('4', '*', 'Tab', 'Enter');
  // The 4 typed before the star is already the quantity, so Tab and Enter have only to confirm it:
  // 2.0 becomes 4.0, not 6.0.
  await sees('4.0');
  await press('*', '2', '.', '0', 'Enter');
  await sees('2.0');
  await scan(second!.barcode);
  await press('F6', 'Backspace', '1', '.', '5', 'Enter');
  await sees(`${String(second!.product_name)} 改价为 ¥1.50`);

  // The customer has forgotten something: the next one pays a typed price.
  await press('p');
  await sees('挂单(1)');
  await press('8', 'Enter');
  await sees('临时商品');
  await press('Enter', 'F2', '1', '0', 'Enter');
  await sees('结算成功');
  await sees('¥2.00');

  // Nothing that a browser does with its keys costs the cart.
  await press('o', 'Enter');
  await sees('订单已恢复');
  // F12 toggles the printing of receipts, hence two presses: the slips that are counted below need
  // it switched on at the end.
  await press('F5', 'F12', 'F12');
  await sees('小票打印已开启');
  const member = shop.records('members').all().find(({ total_balance, level_id }) => Number(total_balance) > 100 && level_id === 1)!;
  await press('m', ...String(member.phone));
  await sees('找到 1 个会员');
  await press('Enter');
  await sees(`会员 ${String(member.member_name)} 已登录`);
  await scan(`66${String(member.phone)}12345`);
  await sees('确认余额支付');
  // An Enter that was meant for the page below does not pay.
  await page.waitForTimeout(600);
  await press('Enter');
  // Polled, since an order may reach the shop after the screen has changed. The cash order comes
  // first, although its cart was begun second: 8.00 paid with 10 leaves the change of 2.
  await expect.poll(orders).toMatchObject([
    { payment_method: 'cash', final_amount: 8, change_amount: 2 },
    { payment_method: 'balance', member_no: member.member_no, order_no: expect.stringMatching(/^KB\d+$/) },
  ]);

  // Who has paid is still shown, and no longer on the sale.
  await press('m');
  await sees('会员登录');
  await press('Escape');

  await expect.poll(() => printer.slips.length).toBe(2);
  // Taken once both payments have printed, so that the two pulses expected below belong to y and c
  // together.
  const pulses = printer.drawerPulses;
  await press('y');
  await expect.poll(() => printer.slips.length).toBe(3);
  await press('c');
  await expect.poll(() => printer.drawerPulses).toBe(pulses + 2);
  await press('Escape');
  await page.getByRole('dialog').waitFor();
});

browserTest('what is in the cart, or held, outlives a change to the other till and a new start', async () => {
  const till = await openKeyboardTill();
  const { page, data, machine, host, press, scan, sees } = till;
  const [held, open] = piecesOf(till);
  await scan(held!.barcode);
  await press('p');
  await sees('挂单(1)');
  await scan(open!.barcode);
  await sees(String(open!.barcode));
  // Whoever presses one key too many is still selling.
  await press('Escape');
  await sees('还有商品未结算');
  await press('Enter');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await page.getByRole('button', { name: '触屏' }).click();
  await page.getByText('扫描或点击商品开始收银').waitFor();
  // A cart is on disk shortly after its last change.
  await page.waitForTimeout(500);

  // The till was left in touch mode. Unless keyboard is written back, the second start would not
  // show the keyboard till whose carts are looked for. Nobody logs in there, so the login has to
  // come from the folder too.
  await machine.preferences.write({ operation_mode: textPreference('keyboard') });
  await page.context().close();
  await host.close();
  const again = cashierAt((await openTill({ data })).page);
  await again.sees(String(open!.barcode));
  await again.sees('挂单(1)');
});

browserTest('who scans on while a question opens, or while cash is counted, loses no goods and pays no barcode', async () => {
  const till = await openKeyboardTill();
  const { page, demo, press, scan, sees } = till;
  const [known, late] = piecesOf(till);
  // Both codes go in one call, without the pause that `scan` makes before each, so the second
  // arrives while the unknown first one is still opening its dialog.
  await scanCode(page, '690123456789', known!.barcode);
  await page.getByText('快速录入商品').waitFor();
  await sees(String(known!.product_name));
  await press('Escape', 'Enter', 'F2');
  await scan(late!.barcode);
  await sees('扫码未录入：此处不接收条码');
  await press('Enter');
  await sees('结算成功');
  // The price of one product and a change of 0 show that the refused barcode was taken neither as
  // goods nor as an amount of cash.
  await expect.poll(() => demo.control.shop().records('orders').all()).toMatchObject([{ final_amount: known!.retail_price, change_amount: 0 }]);
});

browserTest('new goods are described by keys alone: each message leads to what it asks for', async () => {
  const { page, demo, press, scan, sees } = await openKeyboardTill();
  await scan('6901234567892');
  await page.getByText('快速录入商品').waitFor();
  // Backspace takes back the 8. The first Enter then leads to the name, where kk lands, and the
  // second to the price, so the 7 below needs no Tab before it.
  await press('8', 'Backspace', 'Enter', 'k', 'k', 'Enter');
  await sees('零售价必须大于 0，请填写实际售价后再加入购物车');
  await press('7', 'Tab', '5', 'Enter');
  await sees('商品已保存并加入购物车');
  const stored = () => demo.control.shop().records('products').all().filter(({ barcode }) => barcode === '6901234567892');
  await expect.poll(stored).toMatchObject([{ product_name: 'kk', retail_price: 7, cost_price: 5 }]);
});

browserTest('of goods that are scanned as the last customer’s payment ends, nothing is sold, and nothing stays in the field', async () => {
  const till = await openKeyboardTill();
  const { demo, press, scan, sees } = till;
  const [paid, late] = piecesOf(till);
  demo.control.hesitation = 600_000;
  await scan(paid!.barcode);
  await scan('134567890123456788');
  await sees('确认收款');
  await press('Enter');
  await expect.poll(() => demo.control.trades().length).toBe(1);
  const code = String(late!.barcode);
  // These barcodes have 13 digits: 11 are struck while the payment waits, the last two and Enter
  // after it has succeeded. A digit left in the field would stand before the 8 typed later and
  // spoil the 8.00.
  const next = await strike(till.page, code.slice(0, 11));
  demo.control.trades()[0]!.pays_at = 0;
  await sees('结算成功');
  await strike(till.page, [...code.slice(11), 'Enter'], next);
  await sees('扫码未录入：此处不接收条码');
  await press('8', 'Enter');
  await sees('临时商品');
  await sees('¥8.00');
});

/** Keys of a hand during the last second, of which a busy page learns all at once. */
function learnLate(keys: readonly string[]): void {
  for (const [index, key] of keys.entries()) {
    const event = new KeyboardEvent('keydown', { key, bubbles: true });
    // An event's constructor takes no time stamp, so one is laid over the object. Four keys seem
    // to be 800, 600, 400 and 200 ms old, although they arrive together.
    Object.defineProperty(event, 'timeStamp', { value: performance.now() - 200 * (keys.length - index) });
    document.body.dispatchEvent(event);
  }
}

browserTest('what a hand types on the way to the checkout is done and sold nowhere, and stays nowhere; scans count on', async () => {
  const { page, demo, press, scan, sees } = await openKeyboardTill();
  const [first, second] = piecesOf({ demo });
  // A promise runs its function at once, so `answer` is the real resolve before anything is
  // scanned. Calling it ends the wait of `verifyPayCode`.
  let answer = (): void => undefined;
  demo.control.fail({ until: new Promise<void>((resolve) => (answer = resolve)) }, { action: 'verifyPayCode' });
  await scan(first!.barcode);
  await scan('661000000000012345');
  await press('Enter', 'F2', '1', '0', '0', 'Enter');
  await scan(second!.barcode);
  await press('1', '0');
  answer();
  await page.getByRole('dialog').getByRole('button', { name: '现金', pressed: true }).waitFor();
  await press('Escape', '8', 'Enter');
  await sees('临时商品');
  // Two scans and the typed 8 make up the sum. The 100 or the 10 typed during the wait would
  // change it if either had been kept as goods or as digits.
  await sees(`¥${(Number(first!.retail_price) + Number(second!.retail_price) + 8).toFixed(2)}`);

  await press('p');
  await sees('挂单(1)');
  await press('8', 'Enter');
  await sees('临时商品');
  const late = [
    [['1', '7', '*', 'Enter'], '数量 - 临时商品'],
    [['+', 'Enter'], '现金'],
    [['o', 'Enter'], '取单'],
  ] as const;
  for (const [keys, title] of late) {
    // The late keys reach back 800 ms at most, so after a second none of them seems older than the
    // Escape before it.
    await page.waitForTimeout(1000);
    await page.evaluate(learnLate, keys);
    await page.getByRole('dialog').getByText(title).first().waitFor();
    expect(await page.getByRole('dialog').count()).toBe(1);
    await press('Escape');
  }
});

/** It was meant for the page below. In the page, since no hand of a test is so quick. */
function pressEnterAsDialogOpens(): void {
  const press = (key: string) => document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  const look = (_: unknown, observer: MutationObserver): void => {
    if (!document.querySelector('[role=dialog]')) return;
    // Otherwise later changes in the page would press the keys again while the dialog is open.
    observer.disconnect();
    // The key before it tells it from the one that has ended the code.
    setTimeout(() => ['ArrowUp', 'Enter'].forEach(press));
  };
  new MutationObserver(look).observe(document.body, { subtree: true, childList: true });
}

browserTest('a card is charged by nobody who types for cash just as it is offered, and no amount is sold', async () => {
  const till = await openKeyboardTill();
  const { page, demo, press, scan, sees } = till;
  const [sold, late] = piecesOf(till);
  const members = demo.control.shop().records('members');
  const { id, phone } = members.change(members.all()[0]!, { principal_balance: 900, gift_balance: 0, total_balance: 900, level_id: null, pay_password_enabled: 0 });
  await scan(sold!.barcode);
  await page.evaluate(pressEnterAsDialogOpens);
  await scan(`66${String(phone)}12345`);
  await sees('确认余额支付');
  await scan(late!.barcode);
  await sees('扫码未录入：此处不接收条码');
  await sees('确认余额支付');
  // After the typed amount, Enter chooses another way to pay instead of charging the card: the
  // dialog goes, and the balance is still 900 at the end.
  await press('1', '0', '0');
  await sees('选择其他方式');
  await press('Enter');
  await page.getByRole('dialog').waitFor({ state: 'detached' });

  await press('Enter', 'F1', 'F3');
  await page.getByText('支付金额').waitFor();
  await page.waitForTimeout(600);
  await press('F2', 'Enter');
  await sees('结算成功');
  await expect.poll(() => demo.control.shop().records('orders').all()).toMatchObject([{ payment_method: 'cash', items: [{ barcode: sold!.barcode }] }]);
  expect(members.get(id)).toMatchObject({ total_balance: 900 });
});

browserTest('a code that was scanned first is charged with Enter, and is on screen again when the till starts anew meanwhile', async () => {
  const till = await openKeyboardTill();
  const { page, data, host, demo, press, scan, sees } = till;
  demo.control.enablePaymentChannels(['shouqianba']);
  demo.control.hesitation = 600_000;
  await scan(piecesOf(till)[0]!.barcode);
  await scan('130000000000000018');
  await sees('确认收款');
  await press('Enter');
  const waits = /等待顾客输入密码/;
  await page.getByText(waits).waitFor();
  // Page and host go while the trade is still waiting. The new till gets the same folder and the
  // same demo server, so it can show that trade without another scan.
  await page.context().close();
  await host.close();
  await (await openTill({ data, server: demo.url })).page.getByText(waits).waitFor();
});
