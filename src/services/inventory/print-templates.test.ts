/*
 * Runs the print template service against a demo server that can be told to fail. `loadTemplate`
 * must reject when the server's state is not known, while `getTemplate` falls back to the usual
 * template. Both share the service's memory of templates, so the tests count requests or use a new
 * instance to tell memory from server.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Control, Fault } from '../../../demo/control';
import { openShop } from '../../../test/shop';
import { shared } from '../../utils/registry';
import { defaultTemplate, InventoryPrintService } from './print-templates';

let server: Control;
beforeEach(async () => void (server = await openShop()));

const type = 'purchase_inbound';
const store = (): InventoryPrintService => shared(InventoryPrintService);
const script = { path: 'print-template-api.php' };

// The new instance remembers nothing, so its answer comes from the server; the unchanged request
// count then shows `getTemplate` answering from memory. Margins may be fractions, hence 12.5.
test('a shop without a template of its own begins with the usual one, and prints by what it saved', async () => {
  const usual = await store().loadTemplate(type);
  expect(usual).toEqual(defaultTemplate(type));
  const own = { ...usual, title: { ...usual.title, text: '收货单' }, paper: { ...usual.paper, marginTop: 12.5 } };
  expect(await store().saveTemplate(own)).toBe(true);
  expect(await new InventoryPrintService().loadTemplate(type)).toEqual(own);
  const asked = server.requests.length;
  expect(await store().getTemplate(type)).toEqual(own);
  expect(server.requests).toHaveLength(asked);
});

// Code 500 inside a 200 answer must not pass for "no template". In the last row the text '80'
// stands where a whole number belongs.
test.each<[what: string, fault: Fault | null, content: unknown]>([
  ['is busy', { status: 503, body: { success: false, message: '繁忙' } }, {}],
  ['fails in its own way', { status: 200, body: { code: 500, message: '数据库错误' } }, {}],
  ['answers nothing', 'lose-answer', {}],
  ['sends something else', null, { table: { width: '80' } }],
])('where the server %s, paper takes the usual template, and whoever would change it hears why not', async (_, fault, template_content) => {
  server.shop().records('print_templates').add({ template_type: type, template_name: '收货单', template_content });
  if (fault) server.fail(fault, script);
  expect(await store().getTemplate(type)).toEqual(defaultTemplate(type));
  await expect(store().loadTemplate(type)).rejects.toThrow();
  if (!fault) return;
  server.heal();
  expect((await store().getTemplate(type)).templateName).toBe('收货单');
});

// The first save fills the memory. Unless the unanswered one cleared it, `getTemplate` would
// return the old template; `times: 1` lets that second reading through.
test('a template whose saving was not answered is read again before paper takes it', async () => {
  await store().saveTemplate(defaultTemplate(type));
  server.fail('lose-answer', { ...script, times: 1 });
  const own = { ...defaultTemplate(type), templateName: '收货单' };
  expect(await store().saveTemplate(own)).toBe(false);
  expect(await store().getTemplate(type)).toEqual(own);
});
