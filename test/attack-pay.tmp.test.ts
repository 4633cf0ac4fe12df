/*
 * Takes payments at the till while something goes wrong: a reload, a double tap, an Enter too
 * many, a timeout, an order that cannot be stored. `till` opens one that is logged in and ready to
 * sell, and each test scans goods and then pays. B1, B5 and B6 expect exactly one order in the
 * end; the others print what they find. Screenshots of the steps go to `/tmp/ap`.
 */
import { expect } from 'vitest';
import type { Page } from 'playwright-core';
import { browserTest, logIn, openTill } from './browser';

const code = { pays: '134567890123456781', hesitates: '134567890123456788', declines: '134567890123456789' };
/**
 * Three milliseconds between keys and an Enter right behind them: so types a scanner, and no hand.
 */
const scan = async (page: Page, text: string): Promise<void> => { await page.keyboard.type(text, { delay: 3 }); await page.keyboard.press('Enter'); };

async function till(options = {}) {
  const opened = await openTill(options);
  await logIn(opened.page);
  await opened.page.locator('[data-product]').first().waitFor();
  // Goods that can be sold by one scan: a code of 13 characters, not by weight, and enough in
  // stock. The price above 3 lets B2 pay a part with 1. B3 needs at least five of them.
  const pieces = opened.demo.control.shop().records('products').all().filter(({ barcode, unit_type, current_stock, retail_price }) => String(barcode).length === 13 && unit_type !== 'weight' && Number(current_stock) > 5 && Number(retail_price) > 3);
  // `pieces` is read once, but `orders` is a function that reads the records anew at each call, as
  // polling needs.
  return { ...opened, pieces, orders: () => opened.demo.control.shop().records('orders').all() };
}

browserTest('B1 reload in the middle', async () => {
  const { page, demo, pieces, orders } = await till();
  // Set before the code is scanned, so that the payment is still undecided when the page reloads
  // about 2.5 seconds after it.
  demo.control.hesitation = 6000;
  await page.waitForTimeout(2500);
  await scan(page, String(pieces[0]!.barcode));
  await page.getByText(String(pieces[0]!.product_name)).first().waitFor();
  await scan(page, code.hesitates);
  await page.getByRole('dialog').waitFor();
  await page.waitForTimeout(2500);
  await page.screenshot({ path: '/tmp/ap/b1-paying.png' });
  await page.reload();
  await page.waitForTimeout(2200);
  await page.screenshot({ path: '/tmp/ap/b1-reload.png' });
  // The page that began the payment is gone, and still the sale must end as one order: neither
  // lost nor stored twice.
  await expect.poll(orders, { timeout: 15000 }).toHaveLength(1);
  await page.waitForTimeout(700);
  await page.screenshot({ path: '/tmp/ap/b1-after.png' });
  console.log('B1', orders().map(({ order_no, final_amount, payment_method }) => [order_no, final_amount, payment_method]), demo.control.trades().map(({ state, amount }) => [state, amount]));
});

browserTest('B2 double tap on a part in cash', async () => {
  const { page, pieces, orders } = await till();
  await scan(page, String(pieces[0]!.barcode));
  await page.getByText(String(pieces[0]!.product_name)).first().waitFor();
  await page.waitForTimeout(1500);
  // With goods in the cart and no code being scanned, Enter opens the payment.
  await page.keyboard.press('Enter');
  await page.waitForTimeout(1500);
  await page.screenshot({ path: '/tmp/ap/b2-0.png' });
  await page.getByRole('dialog').waitFor({ timeout: 3000 });
  await page.keyboard.press('F2');
  // The goods cost more than 3, so 1 pays only a part of them.
  await page.keyboard.press('1');
  await page.screenshot({ path: '/tmp/ap/b2-a.png' });
  // `delay` is how long each press is held. The second tap follows at once, before the till can
  // have done much about the first.
  await page.getByRole('dialog').getByRole('button', { name: '结算' }).dblclick({ delay: 40 });
  await page.waitForTimeout(1500);
  await page.screenshot({ path: '/tmp/ap/b2-b.png' });
  console.log('B2', orders().length);
});

browserTest('B3 scan and Enter at once', async () => {
  const { page, pieces } = await till();
  for (let i = 0; i < 5; i++) {
    await page.keyboard.type(String(pieces[i]!.barcode), { delay: 2 });
    await page.keyboard.press('Enter');
    // The first Enter ends the scan. The second is a key of its own, which could open the payment
    // before the product is in the cart.
    await page.keyboard.press('Enter');
    await page.waitForTimeout(700);
    const open = await page.getByRole('dialog').count();
    console.log('B3', i, open);
    // Closes what has opened, so that the next round starts from the sale again.
    if (open) await page.keyboard.press('Escape');
    await page.waitForTimeout(300);
  }
});

browserTest('B4 in vain, then paid', async () => {
  const { page, demo, pieces, orders } = await till();
  // Longer than the till waits by itself: the notice of the timeout has to come before the payment
  // does.
  demo.control.hesitation = 37_000;
  await page.waitForTimeout(2500);
  await scan(page, String(pieces[0]!.barcode));
  await page.waitForTimeout(300);
  await scan(page, code.hesitates);
  await page.getByText('支付超时').waitFor({ timeout: 50_000 });
  await page.screenshot({ path: '/tmp/ap/b4-vain.png' });
  await page.getByRole('button', { name: '继续等待' }).click();
  const t = Date.now();
  // Looks every 50 ms, so that the next step begins almost at the moment the order is there. After
  // 15 seconds it goes on without one, and the count printed at the end is 0.
  while (!orders().length && Date.now() - t < 15000) await page.waitForTimeout(50);
  // Eight looks, 60 ms apart, cover about the first half second after the order. A message of
  // failure that only flashes up would be missed by a single look.
  for (let i = 0; i < 8; i++) { const text = await page.locator('body').innerText(); if (text.includes('结算异常')) console.log('B4 BAD', i); await page.waitForTimeout(60); }
  await page.screenshot({ path: '/tmp/ap/b4-after.png' });
  console.log('B4', orders().length, demo.control.trades().map(({ state }) => state));
}, 90_000);

browserTest('B5 in vain, set aside, and undone', async () => {
  const { page, demo, pieces, orders } = await till();
  demo.control.hesitation = 45_000;
  await page.waitForTimeout(2500);
  await scan(page, String(pieces[0]!.barcode));
  await page.waitForTimeout(300);
  // Unlike in B4, the payment is opened first and the code is typed into its dialog.
  await page.keyboard.press('Enter');
  await page.getByRole('dialog').waitFor();
  await page.waitForTimeout(300);
  await page.keyboard.type(code.hesitates, { delay: 3 });
  await page.keyboard.press('Enter');
  await page.waitForTimeout(1000);
  await page.screenshot({ path: '/tmp/ap/b5-panel.png' });
  await page.getByText('支付超时').waitFor({ timeout: 50_000 });
  await page.getByRole('button', { name: '加入异常' }).click();
  await page.waitForTimeout(700);
  await page.screenshot({ path: '/tmp/ap/b5-aside.png' });
  // The sale was set aside as unsettled, but the payment still comes through later and must lead
  // to one order.
  await expect.poll(orders, { timeout: 30_000 }).toHaveLength(1);
  await page.waitForTimeout(300);
  await page.screenshot({ path: '/tmp/ap/b5-after.png' });
}, 120_000);

browserTest('B6 the order cannot be stored', async () => {
  const { page, data, pieces, orders } = await till();
  const { default: Database } = await import('better-sqlite3');
  // A second connection to the till's own database file, in the data directory that `openTill`
  // answers.
  const db = new Database(`${data}/databases/merchant_100001.db`);
  // A trigger belongs to the database and not to a connection, so it also stops the till's
  // inserts. Only new orders fail; reading, and all other tables, go on as before.
  db.exec("CREATE TRIGGER full BEFORE INSERT ON orders BEGIN SELECT RAISE(ABORT, 'disk full'); END");
  await page.waitForTimeout(2500);
  await scan(page, String(pieces[0]!.barcode));
  await page.waitForTimeout(300);
  await scan(page, code.pays);
  await page.waitForTimeout(2500);
  await page.screenshot({ path: '/tmp/ap/b6-a.png' });
  // Tried while the trigger is still there, so this must fail again without losing the payment.
  await page.getByRole('button', { name: '重新获取' }).click();
  await page.waitForTimeout(500);
  await page.screenshot({ path: '/tmp/ap/b6-b.png' });
  db.exec('DROP TRIGGER full');
  await page.getByRole('button', { name: '重新获取' }).click();
  // After the failed attempts the same button stores the order, and only one.
  await expect.poll(orders, { timeout: 10_000 }).toHaveLength(1);
  await page.screenshot({ path: '/tmp/ap/b6-c.png' });
  db.close();
}, 60_000);
