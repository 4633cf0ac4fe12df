/*
 * Checks kitchen tickets from the stored layout to the printed lines, and the draft in which a
 * kitchen printer is set up. Layouts reach the preferences through the store or as raw text
 * written past it, and a fresh load reads them back. Each test starts a till before it touches any
 * of this.
 */
import { expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { platform } from '../../platform';
import { PrintTemplateService } from './print-template-service';
import { PrinterConfigService } from './printer-config-service';
import { PrinterDraft } from './printer-draft';
import { sampleTicket } from './ticket-lines';

const store = new PrintTemplateService();
/**
 * Goes past save, so that a test can store what save would not write. The key must be the one that
 * the store makes of 'order'.
 */
const stored = (text: string) => platform.preferences.setString('print_tpl_order', text);

test('a layout comes back as it was saved; what is missing or damaged in it is made good', async () => {
  await startTill();
  const usual = store.load('order');
  expect(usual.fields.filter(({ enabled }) => enabled)).toHaveLength(14);
  const changed = { type: 'order', fields: [...usual.fields.slice(1), { ...usual.fields[0]!, enabled: true, font: 'xlarge' as const }] };
  await store.save(changed);
  expect([store.load('order'), store.load('urge').fields]).toEqual([changed, usual.fields]);

  // "huge" is no size and becomes 'normal', cut_mode is no field and is dropped, and the text
  // "true" does not count as true. Two fields remain; the 17 missing ones follow, switched off,
  // which makes 19.
  await stored('[{"key":"items","enabled":true,"font":"huge"},{"key":"cut_mode","enabled":true},{"key":"title","enabled":"true","font":"large"}]');
  const { fields } = store.load('order');
  expect(fields).toHaveLength(19);
  expect(fields.slice(0, 3)).toEqual([{ key: 'items', enabled: true, font: 'normal' }, { key: 'title', enabled: false, font: 'large' }, { key: 'shop_name', enabled: false, font: 'normal' }]);
  // No list, a list of things that are no fields, and broken JSON: each throws on another step of
  // load, and each ends in the whole usual layout.
  for (const damaged of ['{"key":"items"}', '[1, 2]', '[{']) {
    await stored(damaged);
    expect(store.load('order')).toEqual(usual);
  }
  await store.reset('order');
  expect(platform.preferences.has('print_tpl_order')).toBe(false);
});

test('wide paper has two short facts on a line, but never across a dish', async () => {
  await startTill();
  const { fields } = store.load('order');
  const time = fields.find(({ key }) => key === 'time')!;
  const later = [...fields.filter((field) => field !== time), { ...time, font: 'large' as const }];
  const texts = (paperWidth: number) => sampleTicket(later, 'refund', paperWidth).map(({ text }) => text);
  // 取餐号：001 takes 11 columns, and 13 blanks bring the next fact to column 24, half of the 48.
  // Guests and time stay apart, since the dishes lie between them.
  expect(texts(80)).toEqual(['退菜单', `取餐号：001${' '.repeat(13)}桌号：A05`, `区域：大厅${' '.repeat(14)}楼层：1楼`, '人数：3', '-'.repeat(48), '口水鸡  x1', '口味：微辣', '做法：多放辣', '【打包】', '备注：不要香菜', '-'.repeat(48), '时间：01-02 12:30']);
  expect(texts(58).slice(0, 4)).toEqual(['退菜单', '取餐号：001', '桌号：A05', '区域：大厅']);
});

test('a kitchen printer keeps what it is bound to, in the order of choice; another kind has none of it', async () => {
  await startTill();
  const draft = new PrinterDraft('kitchen');
  draft.set({ name: '热菜', connectionMode: 'bluetooth', floor: '1, 2' });
  // Choosing 热菜 again takes it back, which leaves 凉菜,面点.
  for (const name of ['凉菜', '热菜', '面点', '热菜']) draft.toggle('kitchenCategories', name);
  draft.toggle('floor', '1');
  expect(await draft.save()).toBe(true);
  const [printer] = new PrinterConfigService().getPrintersByType('kitchen');
  expect(printer).toMatchObject({ kitchenCategories: '凉菜,面点', floor: '2', diningArea: '', cutMode: 'per_order', fontSize: 'medium' });
  expect(draft.boundTo('kitchenCategories')).toEqual([]);
  draft.edit(printer!);
  draft.change('receipt');
  expect(draft.printer).toMatchObject({ kitchenCategories: null, cutMode: null });
});

test.each([['10.0.0.9', null], ['kitchen-1.lan', null], ['', 'settings.printer_select_ip'], ['1,5', 'settings.printer_select_ip'], ['192.168.1', 'settings.printer_select_ip'], ['999.1.1.1', 'settings.printer_select_ip']])('a printer at "%s"', async (ipAddress, fault) => {
  await startTill();
  const draft = new PrinterDraft('kitchen');
  draft.set({ name: '热菜', connectionMode: 'network', ipAddress });
  expect(draft.fault).toBe(fault);
});
