/*
 * Plays a cashier with keyboard and scanner at the touch checkout, and compares what is told on
 * screen with the trades, orders and balances of the demo back-end. Much depends on time: payments
 * are left open, answers to member codes are held back, and keys are struck meanwhile. A test then
 * lets the answer or the payment through and checks that money was taken once and from the chosen
 * source. Pauses between keys and scans are part of what is tested.
 */
import { expect } from 'vitest';
import { browserTest, logIn, openTill, strike } from './browser';
import { cashierAt, piecesOf } from './keyboard-cashier';

/** Logged in, with goods to sell, and somebody at its keyboard. */
async function openTouchTill() {
  const till = await openTill();
  await logIn(till.page);
  await till.page.locator('[data-product]').first().waitFor();
  return { ...till, ...cashierAt(till.page), pieces: piecesOf(till) };
}

browserTest('the touch till takes money: a refused code is told, a double tap takes a part once, a payment outlives the page', async () => {
  const { page, demo, pieces, press, scan, sees } = await openTouchTill();
  // Above 3 yuan, so that something is still due after 1 yuan in cash.
  const piece = pieces.find(({ retail_price }) => Number(retail_price) > 3)!;
  const due = Number(piece.retail_price);
  await scan(piece.barcode);
  await press('Enter');
  await page.getByPlaceholder('扫描或输入付款码').waitFor();
  // The code is charged before its Enter, which comes late, and only then.
  const next = await strike(page, '134567890123456789');
  await sees('顾客余额不足');
  // This Enter belongs to the refused code and must not charge it again: the list of trades at the
  // end holds one declined and one paid.
  await strike(page, ['Enter'], next + 800);

  await press('F2', '1');
  await page.getByRole('dialog').getByRole('button', { name: '结算' }).dblclick({ delay: 30 });
  // A second tap that counted would leave less: of 5 yuan, 4.00 have to remain.
  await sees(`现金支付 ¥1.00 成功，还需支付 ¥${(due - 1).toFixed(2)}`);

  // Cash is chosen by now, and typed: the customer's code is charged all the same.
  demo.control.hesitation = 600_000;
  await press('1', '0', '0');
  await page.waitForTimeout(400);
  await scan('134567890123456788');
  await sees('取消支付');
  await page.reload();
  // The open payment is taken up again after the reload, without another scan.
  await sees('取消支付');
  // The first trade is the declined one, the second is still waiting. A time in the past makes it
  // count as paid when the till next asks.
  demo.control.trades()[1]!.pays_at = 0;
  // Both parts end in one order: of 5 yuan, 1 in cash and 4 by code.
  await expect.poll(() => demo.control.shop().records('orders').all()).toMatchObject([{ final_amount: due, cash_amount: 1, wechat_amount: due - 1 }]);
  await sees('上一单');
  expect(demo.control.trades().map(({ state }) => state)).toEqual(['declined', 'paid']);
});

browserTest('a member’s pay code is read whole where the scanner stalls in it, or digits were typed before', async () => {
  const { page, demo, pieces, press, scan } = await openTouchTill();
  await scan(pieces[0]!.barcode);
  await press('Enter');
  // Reads the codes that reached the back-end, so a code that was cut or run together shows.
  const asked = () => demo.control.requests.filter(({ action }) => action === 'verifyPayCode').map(({ body }) => body.pay_code);
  const codes = ['661234567890123451', '661234567890123452', '661234567890123453'] as const;
  // In the first round 30 is typed before a whole code; in the others the scanner stops after 5
  // and after 16 digits. The index tells how many codes must have been asked by then, each whole
  // and once.
  for (const [index, [before, rest]] of [['30', codes[0]], [codes[1].slice(0, 5), codes[1].slice(5)], [codes[2].slice(0, 16), codes[2].slice(16)]].entries()) {
    await page.getByPlaceholder('扫描或输入付款码').waitFor();
    await page.keyboard.type(before!, { delay: 5 });
    await page.waitForTimeout(500);
    await scan(rest);
    await expect.poll(asked).toEqual(codes.slice(0, index + 1));
    await page.getByRole('alert').waitFor();
  }
  // No piece of a member's code was taken for a payment code and charged.
  expect(demo.control.trades()).toEqual([]);
});

browserTest('after a refused code the customer’s next one pays at once, and Enter leads back to the cart', async () => {
  const { page, demo, pieces, press, scan, sees } = await openTouchTill();
  await scan(pieces[0]!.barcode);
  // Scanned straight from the cart, without opening the checkout first.
  await scan('134567890123456789');
  await sees('支付失败');
  await page.waitForTimeout(400);
  await press('Enter');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await scan('134567890123456779');
  await sees('支付失败');
  // This code follows while the refusal is still on screen, unlike the one before it, which came
  // from the cart.
  await scan('134567890123456781');
  await sees('上一单');
  expect(demo.control.trades().map(({ state }) => state)).toEqual(['declined', 'declined', 'paid']);
});

browserTest('while a member is still checked, keys that are meant for the checkout do nothing at the till; a code that pays first leaves no empty checkout', async () => {
  const { page, demo, pieces, press, scan, sees } = await openTouchTill();
  const [first, second, next] = pieces;
  const { phone, member_no } = demo.control.shop().records('members').all()[0]!;
  let answer = (): void => undefined;
  // The promise runs its function at once, so answer already holds the resolver here. The check of
  // the member's code hangs until the test calls it.
  demo.control.fail({ until: new Promise<void>((resolve) => (answer = resolve)) }, { action: 'verifyPayCode' });
  await scan(first!.barcode);
  await scan(`66${phone}12345`);
  // Had these keys been kept for the checkout, they would have chosen a way to pay and confirmed
  // 100 in cash.
  await press('Enter', 'F2', 'F4', '1', '0', '0', 'Enter');
  await scan(second!.barcode);
  await scan('134567890123456781');
  answer();
  await sees('上一单');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  // One order with both: the code that paid, and the member who became known only after it was
  // scanned.
  await expect.poll(() => demo.control.shop().records('orders').all()).toMatchObject([{ payment_method: 'wechat', member_no }]);
  await scan(next!.barcode);
  await sees(`1. ${String(next!.product_name)}`);
});

/** Goods in the cart, and the code of a member with 1 yuan on the card, which is too little to be offered: the server says whose it is once it is told to. */
async function openWhileMemberIsChecked() {
  const till = await openTouchTill();
  const { demo, pieces, scan } = till;
  const members = demo.control.shop().records('members');
  // Without a pay password the card can be charged by Enter alone. Its 1 yuan never covers the
  // goods, which cost more than 3.
  const { id, phone } = members.change(members.all()[0]!, { principal_balance: 1, gift_balance: 0, total_balance: 1, level_id: null, pay_password_enabled: 0 });
  let answer = (): void => undefined;
  demo.control.fail({ until: new Promise<void>((resolve) => (answer = resolve)) }, { action: 'verifyPayCode' });
  await scan(pieces.find(({ retail_price }) => Number(retail_price) > 3)!.barcode);
  await scan(`66${String(phone)}12345`);
  // Balance and orders are functions, so that each call reads the back-end anew and can be polled.
  return { ...till, answer, balance: () => members.get(id)!.total_balance, orders: () => demo.control.shop().records('orders').all() };
}

browserTest('the card that is chosen on the way to the checkout is charged, and no cash is booked', async () => {
  const { page, press, sees, answer, balance, orders } = await openWhileMemberIsChecked();
  // Cash is chosen first and the card after it, both before the member is known: the later choice
  // has to hold.
  await press('Enter', 'F2', 'F3');
  answer();
  await sees('支付金额');
  await page.waitForTimeout(600);
  await press('Enter');
  await expect.poll(balance).toBe(0);
  // The card gave its 1 yuan, but the rest is still due, so there is no order yet.
  expect(orders()).toEqual([]);
});

browserTest('cash that is chosen on the way to the checkout stays chosen where a code is declined meanwhile', async () => {
  const { page, press, scan, sees, answer, balance, orders } = await openWhileMemberIsChecked();
  await press('Enter', 'F2');
  await scan('134567890123456789');
  answer();
  await sees('支付失败');
  await page.waitForTimeout(400);
  // Escape leaves the refusal, and Enter confirms the cash chosen before it.
  await press('Escape', 'Enter');
  await expect.poll(orders).toMatchObject([{ payment_method: 'cash' }]);
  // The member is known by now, yet the card was not touched.
  expect(balance()).toBe(1);
});

browserTest('nobody can wave off a payment that its customer can still confirm: what comes goes back', async () => {
  const { page, demo, pieces, scan, sees } = await openTouchTill();
  // Taps a button by its name, unlike the press of the other tests, which strikes keys.
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  demo.control.hesitation = 600_000;
  await scan(pieces[0]!.barcode);
  await scan('134567890123456788');
  await sees('取消支付');
  await page.reload();
  await press('取消支付');
  await sees('顾客现在仍可能付款，付了的款项会自动退还');
  await press('订单');
  await page.getByRole('tab', { name: '异常' }).click();
  // The list of orders is a second way to declare the payment void, and it has to give the same
  // warning.
  await press('核实未付款');
  await page.getByRole('dialog').getByText('顾客现在仍可能付款，付了的款项会自动退还').waitFor();
  await press('知道了');
  const [trade] = demo.control.trades();
  // The customer pays after all, when the till has already given the payment up. The next query
  // must find that out and send the money back.
  trade!.pays_at = 0;
  await press('查询状态');
  await sees('款项已退还顾客');
  // The trade stays paid and is refunded in full, so the customer is charged nothing in the end.
  expect(demo.control.trades()).toMatchObject([{ state: 'paid', refunded: trade!.amount }]);
});
