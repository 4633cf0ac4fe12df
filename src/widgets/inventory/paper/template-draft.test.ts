/*
 * Runs a draft against a test shop whose server fails once, to show what a failed load blocks and
 * what a later one allows.
 */
import { expect, test } from 'vitest';
import { openShop } from '../../../../test/shop';
import { TemplateDraft } from './template-draft';

// After the failed load, save answers false and the shop's single record is still alone. Of the
// three typed margins just "12.5" reaches the template, while the field keeps the last text, "1x".
test('nothing is saved before the shop’s own template has come, and a margin that is no number changes none', async () => {
  const server = await openShop();
  const templates = server.shop().records('print_templates');
  templates.add({ template_type: 'inventory_loss', template_name: '报损单', template_content: { title: { text: '本店报损单' } } });
  const draft = new TemplateDraft('inventory_loss');
  server.fail({ status: 503, body: { success: false, message: '繁忙' } }, { path: 'print-template-api.php', times: 1 });
  await draft.load();
  expect([draft.error, await draft.save(), templates.size]).toEqual([new Error('繁忙'), false, 1]);
  await draft.load();
  expect([draft.error, draft.template?.title.text]).toEqual([null, '本店报损单']);
  for (const typed of ['12.5', '', '1x']) draft.typeMargin('marginTop', typed);
  expect([draft.template?.paper.marginTop, draft.typed?.marginTop]).toEqual([12.5, '1x']);
  expect(await draft.save()).toBe(true);
  expect(String(templates.all()[0]!.template_content)).toContain('本店报损单');
});
