/*
 * Checks that receipt templates survive a restart, a damaged file and a failed write. The tests
 * work on a real service and compare what it holds in memory with the JSON file that it writes. A
 * second service on the same file plays the part of a restarted till.
 */
import { expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { ReceiptTemplateFactory } from '../../models/receipt-template-factory';
import { ReceiptTemplateModel } from '../../models/receipt-template-model';
import { platform } from '../../platform';
import { ReceiptTemplateService } from './receipt-template-service';

const file = 'documents/data/receipt_templates.json';
const stored = async () => JSON.parse(await platform.files.readText(file)) as { templates: { id: string }[]; currentTemplateId: string };
const names = (service: ReceiptTemplateService) => service.getAllTemplates().map(({ name }) => name);

test('a shop begins with three templates, adds its own and goes back to the first when it deletes the one in use', async () => {
  await startTill();
  const service = new ReceiptTemplateService();
  await service.initialize();
  // Two additions and a reload at once: they take turns, so neither addition is lost, and ids from
  // the same millisecond still differ.
  await Promise.all([service.addCustomTemplate('早市'), service.addCustomTemplate('晚市'), service.initialize()]);
  expect(names(service)).toEqual(['Template A', 'Template B', 'Template C', '早市', '晚市']);
  const [, , , morning, evening] = service.getAllTemplates();
  expect(morning!.id).not.toBe(evening!.id);
  expect(morning).toEqual({ ...ReceiptTemplateFactory.createDefaultTemplateA(), id: morning!.id, name: '早市', isDefault: false });

  await service.setCurrentTemplate(morning!.id);
  // The empty customValue has to come back as empty text, not as null.
  await service.updateTemplate({ ...morning!, discount: { enabled: false, fontSize: 'large', customValue: '', imagePath: null } });
  const restarted = new ReceiptTemplateService();
  await restarted.initialize();
  expect(restarted.getCurrentTemplate()).toMatchObject({ name: '早市', discount: { enabled: false, fontSize: 'large', customValue: '' } });

  // Refused because the template is a built-in one; nothing is written.
  expect(await service.deleteTemplate('default_a')).toBe(false);
  expect(await service.deleteTemplate(morning!.id)).toBe(true);
  expect(service.getCurrentTemplate()?.id).toBe('default_a');
  expect((await stored()).currentTemplateId).toBe('default_a');
});

test('a template that cannot be read costs only itself, and nothing of the file is lost', async () => {
  await startTill();
  // Lacks two elements that a template may lack: they are filled in when it is read.
  const { productSpec: _spec, memberPointsEarned: _points, ...older } = ReceiptTemplateModel.toJson(ReceiptTemplateFactory.createCustomTemplate('custom_1', '老模板'));
  // Lacks an element that a template must have, so it can't be read.
  const { discount: _discount, ...broken } = ReceiptTemplateModel.toJson(ReceiptTemplateFactory.createCustomTemplate('custom_2', '坏模板'));
  // Of the three entries only the first is readable; the last one's storeName has no valid form.
  const damaged = JSON.stringify({ templates: [older, broken, { ...older, storeName: { fontSize: 3 } }], currentTemplateId: 'custom_1' });
  await platform.files.writeText(file, damaged);
  const service = new ReceiptTemplateService();
  await service.initialize();
  expect(service.getCurrentTemplate()).toMatchObject({ name: '老模板', productSpec: { enabled: true, fontSize: 'normal' } });
  expect(names(service)).toEqual(['老模板']);
  // Reading alone leaves the damaged file as it was. The first change copies it aside and then
  // writes the two templates that are left: the readable one and the new one.
  expect(await platform.files.readText(file)).toBe(damaged);
  await service.addCustomTemplate('新模板');
  expect((await stored()).templates).toHaveLength(2);
  expect(await platform.files.readText('documents/data/receipt_templates.damaged.json')).toBe(damaged);
});

// Three ways to fail as a whole: no JSON, a list in which nothing is readable, and a current id
// that is not text.
test.each(['no json', '{"templates":[{}]}', '{"templates":[],"currentTemplateId":7}'])('%s gives the usual templates', async (text) => {
  await startTill();
  await platform.files.writeText(file, text);
  const service = new ReceiptTemplateService();
  await service.initialize();
  expect(service.getCurrentTemplate()?.name).toBe('Template A');
});

test('a change that cannot be stored is none', async () => {
  await startTill();
  const service = new ReceiptTemplateService();
  await service.initialize();
  await platform.files.remove(file);
  // A folder in the place of the file makes the write fail. The service takes over a change only
  // after writing, so it still has its three templates.
  await platform.files.makeFolder(`${file}/in-the-way`);
  await expect(service.addCustomTemplate('新模板')).rejects.toThrow();
  expect(names(service)).toHaveLength(3);
});
