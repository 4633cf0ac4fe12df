/*
 * Prints a wholesale order of 100 lines and checks how it comes out on sheets and on a roll.
 * printOrder prepares the shop, its template and the printer, clicks through to the print button,
 * and hands back the page with print styles switched on. The tests then measure that page as the
 * printer would get it, and the first one switches back to the screen to see the till return.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { browserTest, logIn, openTill } from './browser';

const made = '2026-12-01T10:00:00.000';
const printer = { id: '1', name: 'A4', type: 'PrinterType.document', connectionMode: 'ConnectionMode.usb', createdAt: made, updatedAt: made };

/** An order of 100 lines, printed on such paper. */
async function printOrder(size: string): Promise<Page> {
  const { page, demo, machine } = await openTill();
  const shop = demo.control.shop();
  const details = Array.from({ length: 100 }, (_, line) => ({ product_name: `苹果 ${line + 1}`, quantity: 12.5, unit_price: 200, total_price: 2500 }));
  shop.records('wholesale_orders').add({ wholesale_no: 'PF1', customer_name: '老王水果店', total_amount: 200, details });
  shop.records('print_templates').add({ template_type: 'wholesale_order', template_name: '批发订单', template_content: { paper: { size } } });
  await machine.preferences.write({ printer_config_1: { type: 'string', value: JSON.stringify(printer) } });
  // The browser's own dialog would wait for a person.
  await page.addInitScript(() => (window.print = () => void dispatchEvent(new Event('beforeprint'))));
  // Scripts added with addInitScript run only when a page loads, so the replaced print function
  // takes effect from this reload on.
  await page.reload();
  await logIn(page);
  await page.locator('header nav').getByRole('button', { name: '库存' }).click();
  await page.getByRole('button', { name: '打印', exact: true }).click();
  await page.getByText('苹果 100').waitFor();
  await page.getByRole('button', { name: '打印', exact: true }).last().click();
  // The styles for print are switched on only after the preview has closed, so that its text is
  // not read as part of the paper.
  await expect.poll(() => page.getByText('打印预览').count()).toBe(0);
  await page.emulateMedia({ media: 'print' });
  return page;
}

browserTest('a document of 100 lines is printed by itself, on paper of its template’s size', async () => {
  const page = await printOrder('A5');
  const printed = await page.locator('body').innerText();
  expect(printed).toMatch(/^\s*单据\s+单据号：\s*PF1/);
  expect(printed).toContain('苹果 100');
  expect(printed).not.toContain('批发订单管理');
  // Latin-1 turns each byte of the file into one character, so the page sizes can be searched for
  // as text.
  const pages = (await page.pdf({ preferCSSPageSize: true })).toString('latin1').match(/\/MediaBox \[[^\]]*/g)!;
  // The set folds equal sizes into one. A page of another size would add an entry and fail the
  // comparison. A5 is 148 by 210 mm, which is about 420 by 595 points.
  expect([pages.length > 4, ...new Set(pages)]).toEqual([true, '/MediaBox [0 0 420 594.95996']);

  // The paper is gone, and the till is there again.
  await page.emulateMedia({ media: 'screen' });
  await expect.poll(() => page.getByText('苹果 100').count()).toBe(0);
  await page.getByRole('button', { name: '打印设置' }).waitFor();
});

browserTest('on a roll no amount lies beside the paper', async () => {
  const page = await printOrder('80mm');
  // 60 mm between its margins.
  await page.setViewportSize({ width: 227, height: 800 });
  // At 96 pixels to the inch, 60 mm are 226.8 pixels, hence 227. Anything that stuck out to the
  // right would make the scroll width larger than that.
  expect(await page.locator('article').evaluate(({ scrollWidth }) => scrollWidth)).toBe(227);
});
