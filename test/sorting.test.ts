/*
 * Takes one mini-program order through picking by weight, the printed slip and the collection. A
 * demo printer and a demo scale are plugged in and written to the preferences before the till
 * starts on the same folder. From then on the test changes the load on the scale and watches what
 * the till shows, prints and reports to the back-end.
 */
import { join } from 'node:path';
import { expect, onTestFinished } from 'vitest';
import { connectPrinter, DemoPrinter } from '../demo/devices/printer';
import { connectScale, DemoScale } from '../demo/devices/scale';
import { PreferencesHost } from '../host/preferences';
import { browserTest, logIn, openTill, scanCode } from './browser';
import { temporaryFolder } from './till';

browserTest('goods ordered in the mini-program are picked by weight, once, and collected with their code', async () => {
  const data = temporaryFolder();
  const preferences = new PreferencesHost(join(data, 'preferences.json'));
  const printer = new DemoPrinter();
  const scale = new DemoScale();
  for (const device of [printer, scale]) {
    await device.plugIn();
    onTestFinished(() => device.unplug());
  }
  await connectPrinter(printer, preferences);
  await connectScale(scale, preferences);

  const { page, demo } = await openTill({ data });
  await logIn(page);
  // An order with a single article is complete after one weighing, so its slip follows at once.
  const pears = demo.control.shop().records('miniprogram_orders').all().find(({ status, items }) => status === 1 && (items as unknown[]).length === 1)!;
  const open = (view: string) => page.getByRole('button', { name: view, exact: true }).click();
  const order = page.getByRole('button', { name: String(pears.contact_name) });
  await page.locator('header nav button', { hasText: '设置' }).click();
  await open('模式');
  await open('进入');
  await open('智能分拣');
  await order.click();
  await page.getByText('需要: 1斤').first().waitFor();
  // Goods that are taken off before somebody has confirmed them are not skipped ones.
  scale.load = 0.3;
  // The 0.3 kg on the scale are 0.6 jin of the 1 jin ordered, so the till asks whether the
  // shortfall is meant.
  await open('确认');
  const confirm = page.getByRole('button', { name: '确认不足' });
  await confirm.waitFor();
  scale.load = 0;
  // With the goods gone the question stays open but cannot be confirmed, so an empty pan is not
  // booked as a short weight.
  await expect.poll(() => confirm.isDisabled()).toBe(true);
  await open('取消');
  scale.load = 0.51;
  // Nothing is tapped here: 0.51 kg are 1.02 jin, enough for the 1 jin ordered. The slip must
  // carry the pickup code and, further down, ordered weight, picked weight and OK; [^] also
  // matches line breaks.
  await expect.poll(() => printer.slips.at(-1)?.text).toMatch(new RegExp(`取货码: ${pears.pickup_code}[^]*1\\.00斤 +1\\.02斤 +OK`));
  await order.waitFor({ state: 'detached' });
  await page.getByRole('button', { name: '刷新' }).click();
  await open('已分拣');
  await order.waitFor();

  await open('核销取货');
  await page.getByText('待取货订单').waitFor();
  await scanCode(page, pears.pickup_code);
  await page.getByRole('button', { name: '确认取货' }).click();
  // The order was chosen with status 1. Status 2 at the back-end shows that the collection was
  // reported and not just drawn.
  await expect.poll(() => demo.control.shop().records('miniprogram_orders').get(pears.id)!.status).toBe(2);
});
