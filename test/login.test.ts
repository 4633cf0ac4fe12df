/*
 * Drives the whole till in a browser against a demo shop, from the login through locking and
 * unlocking to clearing and resetting what the till has stored. Every test opens a till of its
 * own. Several then change something behind the page: the demo server through `demo.control`, the
 * files of the machine, or rows in its database through `writeToFile`. After a change to the files
 * or the database a reload makes the page start from what is stored. The results are read from the
 * screen, from the fields and from the machine's files.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { demoCashier, demoMerchant } from '../demo/server';
import { browserTest, logIn, openTill, writeToFile } from './browser';
import { cashierAt } from './keyboard-cashier';

/**
 * Presses the keys on the screen one by one. The name has to be exact, because otherwise '1' would
 * match any button whose label merely contains a 1.
 */
const tap = async (page: Page, digits: string): Promise<void> => {
  for (const digit of digits) await page.getByRole('button', { name: digit, exact: true }).click();
};

browserTest('owner and cashier log in, and open the locked till again without the server, after a restart too', async () => {
  const { page, machine, demo } = await openTill();
  // The till is locked by taking a file away and loading the page anew, so the lock has to come
  // from the disk and not from the memory of the page. It waits for the lock screen, so that what
  // is typed next cannot go to the page before it.
  const lockAndRestart = async (): Promise<void> => {
    await machine.files.remove('support/till_is_open');
    await page.reload();
    await page.getByText('收银台已锁定').waitFor();
  };
  const till = page.locator('header nav');
  await logIn(page);
  await lockAndRestart();
  await page.getByRole('button', { name: '员工解锁' }).click();
  // The number goes in without a tap on its field, but the password needs one: the keys write
  // where the cursor stands.
  await tap(page, demoCashier.employeeNo);
  await page.locator('[name=employeePassword]').click();
  await tap(page, demoCashier.password);
  await page.getByRole('button', { name: '确认登录' }).click();
  await till.waitFor();

  // The server stays away for the rest of this test, so both logins below are decided by what the
  // till holds itself.
  await demo.control.goOffline();
  await lockAndRestart();
  // `count` does not wait. It can be used here because `lockAndRestart` has already seen the lock
  // screen.
  expect(await page.getByRole('button', { name: '清除缓存' }).count()).toBe(0);
  await page.getByText(demoCashier.name).waitFor();
  // The lock screen names the cashier who was in last, so the password is enough, without a number
  // and without a tap on a field.
  await page.keyboard.type(demoCashier.password);
  await page.keyboard.press('Enter');
  // The refusal shows who is in: the cashier may not see this page, while the owner opens the same
  // one further down.
  await till.getByRole('button', { name: '统计' }).click();
  await page.getByText('您没有"统计"的访问权限').waitFor();

  await lockAndRestart();
  // The owner takes over a till that the cashier had open. The first Enter has to lead from the
  // phone to the password, since no field is tapped.
  await page.getByRole('button', { name: '店主解锁' }).click();
  await page.keyboard.type(demoMerchant.phone);
  await page.keyboard.press('Enter');
  await page.keyboard.type(demoMerchant.password);
  await page.keyboard.press('Enter');
  await till.getByRole('button', { name: '统计' }).click();
  await page.locator('[data-page=统计]').waitFor();
  // This time the file is left in place before the reload, so the till comes back open and asks
  // for no password.
  await page.reload();
  await till.waitFor();
});

browserTest('above a locked till a notice can only be read', async () => {
  const till = await openTill();
  const { page, demo } = till;
  await logIn(page);
  // Of a delivery that nobody answered for only a person can tell whether this one at the server is it.
  demo.control.shop().records('purchase_inbounds').add({ inbound_no: 'IN1', status: 'approved', products: [{ product_id: 1, quantity: 2 }] });
  // The same product as in the server's record, but 3 pieces against 2, so the two are alike
  // without being equal.
  const data = JSON.stringify({ type: 'purchase_inbound', stored: null, body: { products: [{ product_id: 1, quantity: 3 }] }, here: {} });
  await writeToFile(till, (file) => file.prepare("INSERT INTO server_changes (change_no, kind, data, seen, sent_at) VALUES ('C1', 'addDocument', ?, '{}', 0)").run(data));
  await page.reload();
  const check = page.getByRole('button', { name: '核对' });
  await check.waitFor();
  await page.getByRole('button', { name: '关闭', exact: true }).click();
  await page.getByRole('button', { name: '锁屏' }).click();
  await page.getByText('收银台已锁定').waitFor();
  // Over the lock screen the notice still has its text, but not its button. After the unlocking
  // `check` finds the button again, since a locator is looked up anew at each use.
  expect([await page.getByText('入库').count(), await check.count()]).toEqual([1, 0]);
  await page.keyboard.type(demoMerchant.password);
  await page.keyboard.press('Enter');
  await check.click();
  await page.getByRole('dialog').waitFor();
});

browserTest('a question that comes only once the till is locked is put to nobody', async () => {
  const { page, demo } = await openTill();
  await logIn(page);
  await page.locator('header nav').getByRole('button', { name: '会员' }).click();
  // The server's answer is held back until `answer` is called, so the test decides that the lock
  // comes first. A promise runs its function at once, which is why `answer` is set before it is
  // needed.
  let answer!: () => void;
  const locked = new Promise<void>((resolve) => (answer = resolve));
  // Only requests with a search text are held up; the others to the same address go through.
  demo.control.fail({ until: locked }, { path: 'members.php', when: ({ query }) => !!query.search });
  await page.getByRole('row').getByRole('button', { name: '删除' }).first().click();
  // Deleting asks the server before it asks the cashier. The till may be locked only once that
  // request is on its way, or nothing would be pending.
  await expect.poll(() => demo.control.requests.some(({ query }) => query.search)).toBe(true);
  await page.getByRole('button', { name: '关闭', exact: true }).click();
  await page.getByRole('button', { name: '锁屏' }).click();
  await page.getByText('收银台已锁定').waitFor();
  answer();
  // That something does not appear cannot be waited for, so the late answer gets a second in which
  // it could still open a dialog.
  await page.waitForTimeout(1000);
  expect(await page.getByRole('dialog').count()).toBe(0);
  await page.keyboard.type(demoMerchant.password);
  await page.keyboard.press('Enter');
  await page.locator('header nav').waitFor();
});

browserTest('the number pad types where the cursor stands, in the login that shows', async () => {
  const { page } = await openTill();
  const phone = page.locator('[name=phone]');
  const merchantId = page.locator('[name=merchantId]');
  // With one number the cursor is placed, with two the text between them is marked. They travel as
  // one array because `evaluate` hands a single argument to the page.
  const select = (start: number, end = start) => phone.evaluate((input: HTMLInputElement, [start, end]) => input.setSelectionRange(start!, end!), [start, end]);
  const backspace = page.getByRole('button', { name: '退格' });
  await page.getByText('欢迎登录').waitFor();
  // The pad is not there until a first key is typed; its backspace key stands for the whole of it.
  expect(await backspace.count()).toBe(0);
  // The first key finds its field, and what the second tap aims at stays where it was.
  const place = () => page.locator('[name=password]').boundingBox();
  const before = await place();
  await page.keyboard.type('12');
  await backspace.waitFor();
  expect(await place()).toEqual(before);
  await tap(page, '3');
  // The field holds '123'. With the cursor behind the 1, the keys 9 and 0 give '1' + '90' + '23'.
  // The cursor has to move on after the 9, or the 0 would land in front of it.
  await select(1);
  await tap(page, '90');
  expect(await phone.inputValue()).toBe('19023');
  await select(2, 4);
  await backspace.click();
  expect(await phone.inputValue()).toBe('13');
  // At the very start there is nothing to the left that backspace could remove, so the text stays
  // as it is and the 5 goes in front of it.
  await select(0);
  await backspace.click();
  await tap(page, '5');
  expect(await phone.inputValue()).toBe('513');

  // A refused password makes way for what is typed next.
  await phone.fill(demoMerchant.phone);
  await page.locator('[name=password]').fill('wrong!');
  await page.getByRole('button', { name: '确认登录' }).click();
  await page.getByText('手机号或密码错误').waitFor();
  // The message about the wrong password must not push the field away either, so it is compared
  // with the place from the beginning.
  expect(await place()).toEqual(before);
  await page.locator('[name=password]').click();
  await tap(page, '12');
  expect(await page.locator('[name=password]').inputValue()).toBe('12');
  const keyboard = () => page.locator('[name=password]').evaluate((input: HTMLInputElement) => [input.inputMode, input === document.activeElement]);
  // The button goes back and forth. The second press ends at `none`, with which the browser brings
  // up no keyboard of its own. Both times the focus has to stay in the password, or the next key
  // would have no field.
  for (const mode of ['', 'none']) {
    await page.getByRole('button', { name: '字母' }).click();
    expect(await keyboard()).toEqual([mode, true]);
  }
  // Left in the owner's login to show that the digits for the employee's login do not reach it.
  await phone.fill('513');

  await page.getByRole('tab', { name: '员工登录' }).click();
  // The keys follow the focus, so the first tap waits until the merchant number has it.
  await expect.poll(() => merchantId.evaluate((input) => input === document.activeElement)).toBe(true);
  await tap(page, '77');
  expect([await phone.inputValue(), await merchantId.inputValue()]).toEqual(['513', '77']);
  await page.getByRole('button', { name: '清空' }).click();
  await page.getByRole('button', { name: '确认登录' }).click();
  await page.getByText('请填写此项').waitFor();

  // Among texts that run from right to left, the other login lies on the other side.
  await page.getByRole('button', { name: '简体中文' }).click();
  await page.getByRole('button', { name: 'ئۇيغۇرچە' }).click();
  // The first tab belongs to the phone, the second to the merchant number. A field pushed out to
  // the left would have a negative `x`; it is polled because the change of tab may take a moment.
  for (const [tab, field] of [phone, merchantId].entries()) {
    await page.getByRole('tab').nth(tab).click();
    await expect.poll(async () => (await field.boundingBox())!.x).toBeGreaterThan(0);
  }
});

browserTest('whoever logs in by keys is led to what is wrong, and goes on with the shift that is open', async () => {
  const till = await openTill();
  const { page } = till;
  const { press } = cashierAt(page);
  const enter = async (text: string): Promise<void> => {
    // The pause of 100 ms makes this typing by hand, as distinct from the quick keys of a scanner.
    await page.keyboard.type(text, { delay: 100 });
    await press('Enter');
  };
  await page.getByRole('tab', { name: '员工登录' }).click();
  // Nothing is refused before the third entry: '99' passes as a number for now, and '123' is too
  // short with its three characters.
  for (const text of [demoCashier.merchantId, '99', '123']) await enter(text);
  await page.getByText('密码至少6位').waitFor();
  // Both are marked: what is typed takes their place.
  await page.locator('[name=employeeNo]').click();
  await enter(demoCashier.employeeNo);
  await enter(demoCashier.password);
  await page.locator('[data-product]').first().waitFor();

  // An hour ago, 3,600,000 ms. `slice` cuts off the Z at the end of the ISO text.
  const began = new Date(Date.now() - 3_600_000).toISOString().slice(0, -1);
  await writeToFile(till, (file) => file.exec(`UPDATE local_employees SET last_login_time = '${began}'; INSERT OR REPLACE INTO app_settings (key, value) VALUES ('login_expired', '1')`));
  await page.reload();
  // Not awaited yet, because the question about the open shift comes up in the middle of the login
  // and is answered below. Awaiting it here would hold the test up at that question.
  const opening = logIn(page);
  await page.getByText('检测到未交班次').waitFor();
  await press('Enter');
  await opening;
});

browserTest('what lies on this till alone is not cleared in passing', async () => {
  const till = await openTill();
  const { page, machine } = till;
  const files = async (): Promise<string[]> => (await machine.sqlite.list()).map(({ file }) => file);
  await logIn(page);
  // The rows come back as numbers in the messages: two orders as 2 records not uploaded, and one
  // payment that still counts as unfinished although its status is 'paid'. `login_expired` brings
  // up the login, where the cache can be cleared.
  await writeToFile(till, (file) =>
    file.exec(`
      INSERT INTO orders (order_no, merchant_id) VALUES ('A1', '100001'), ('A2', '100001');
      INSERT INTO pending_payments (order_no, amount, pay_type, status, created_at) VALUES ('P1', 11.04, 'WECHAT', 'paid', '');
      INSERT INTO app_settings (key, value) VALUES ('login_expired', '1');
    `),
  );
  await page.reload();
  const clear = page.getByRole('button', { name: '清除缓存' });
  await clear.click();
  // Even after the confirmation the plain clearing gives way to what is still open. It names both
  // reasons and leaves the merchant's file where it was.
  await page.getByRole('button', { name: '确认清除' }).click();
  await page.getByText('商户 100001：2 条数据还没有上传').waitFor();
  await page.getByText('商户 100001：1 笔支付尚未完成').waitFor();
  await page.getByRole('button', { name: '知道了' }).click();
  expect(await files()).toContain('merchant_100001.db');

  await clear.click();
  await page.getByRole('button', { name: '彻底重置…' }).click();
  await page.getByText('商户 100001：1 笔支付尚未完成').waitFor();
  // The full reset names the unfinished payment too, but goes ahead once that is confirmed, and
  // the file with the rows from above is gone.
  await page.getByRole('button', { name: '我确认，彻底重置' }).click();
  await page.getByText('已彻底重置，请重新登录并重新配置设备').waitFor();
  expect(await files()).not.toContain('merchant_100001.db');
});

browserTest('the owner resets a till from its settings, and nothing of the former shop is written back', async () => {
  const { page, machine } = await openTill();
  const openTemplates = async (): Promise<void> => {
    await page.locator('header nav').getByRole('button', { name: '设置' }).click();
    await page.getByRole('button', { name: '小票', exact: true }).click();
    await page.getByPlaceholder('请输入门店地址').waitFor();
  };
  const templates = 'documents/data/receipt_templates.json';
  await logIn(page);
  await openTemplates();
  await page.getByPlaceholder('请输入门店地址').fill('人民路 1 号');
  await page.getByRole('button', { name: '保存', exact: true }).click();
  // The reset may begin only when the address is on the disk, or the missing file afterwards would
  // prove nothing.
  await expect.poll(() => machine.files.readText(templates)).toContain('人民路 1 号');
  await page.getByRole('button', { name: '系统', exact: true }).click();
  await page.getByRole('button', { name: '清除缓存' }).click();
  await page.getByRole('button', { name: '彻底重置…' }).click();
  await page.getByRole('button', { name: '我确认，彻底重置' }).click();
  await page.getByText('已彻底重置，请重新登录并重新配置设备').waitFor();
  expect(await machine.files.status(templates)).toBeNull();
  await logIn(page);
  await openTemplates();
  // Logging in and opening the templates again gives the page its chance to write back an address
  // that it still had in memory.
  expect(await machine.files.readText(templates)).not.toContain('人民路 1 号');
});
