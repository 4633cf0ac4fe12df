/*
 * Takes the template service through starting, editing and restarting on the till's file storage.
 * A restart is a second instance that reads what the first one wrote, so whatever it shows has
 * been stored. The later tests damage or block the file to see what is kept.
 */
import { expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { SavedLabelTemplate } from '../../models/saved-label-template';
import { platform } from '../../platform';
import { LabelTemplateService } from './label-template-service';

const file = 'documents/data/label_templates.json';

async function started(): Promise<LabelTemplateService> {
  const service = new LabelTemplateService();
  // Both calls must share one load; a second one could overwrite what was changed since the first.
  await Promise.all([service.initialize(), service.initialize()]);
  return service;
}

const presets = ({ templates }: LabelTemplateService): string[] => templates.map(({ presetId, isDefault }) => presetId + (isDefault ? ' *' : ''));

const builtIn = ['product_40x30 *', 'product_60x40', 'shelf_50x30', 'shelf_75x38 *', 'shelf_95x38', 'online_order_40x30 *', 'online_order_60x40'];

test('a shop begins with seven templates, and its own outlast a restart', async () => {
  await startTill();
  const service = await started();
  expect(presets(service)).toEqual(builtIn);

  const own = await service.createCustomTemplate({ name: '熟食', width: 50, height: 80, type: 'productLabel' });
  await service.saveTemplate({ ...own, rotation: 90, elements: service.templates[0]!.elements });
  // The first copy is in the list before its writing is awaited, so the second finds that number
  // taken and counts up.
  const [copy, another] = await Promise.all([service.duplicateTemplate(own.id), service.duplicateTemplate(own.id)]);
  expect(copy.id).not.toBe(another.id);
  await service.setDefaultTemplate(copy.id);
  await service.deleteTemplate(another.id);
  await service.deleteTemplate(service.templates.find(({ presetId }) => presetId === 'shelf_95x38')!.id);

  const later = await started();
  // The deleted built-in one is added again at the end, behind the shop's own. `product_40x30` has
  // lost its mark to the copy, as a kind has one default.
  expect(presets(later)).toEqual(['product_40x30', ...builtIn.slice(1, 4), ...builtIn.slice(5), 'custom_product', 'custom_product *', 'shelf_95x38']);
  expect(later.getDefaultTemplate('productLabel')).toEqual({ ...service.getTemplateById(copy.id), name: '熟食 (副本)', rotation: 90 });

  // No preset has the id `custom_product`, so the size stays and only the elements go.
  await later.resetTemplate(copy.id);
  expect(later.getTemplateById(copy.id)).toMatchObject({ width: 50, height: 80, elements: [], isDefault: true });
});

test('a template that cannot be read costs only itself, and nothing of the file is lost', async () => {
  await startTill();
  const [first, second] = (await started()).templates.map(SavedLabelTemplate.toJson);
  // The font size of 12.5 makes this template unreadable. One of two is then left, six built-in
  // ones are added to make seven, and storing them first copies the damaged file aside.
  const broken = { ...second, elements: [{ ...(second!.elements as object[])[0], fontSize: 12.5 }] };
  const damaged = JSON.stringify([{ ...first, name: '改过的' }, broken]);
  await platform.files.writeText(file, damaged);
  const service = await started();
  expect(service.templates[0]!.name).toBe('改过的');
  expect(service.templates).toHaveLength(7);
  expect(await platform.files.readText('documents/data/label_templates.damaged.json')).toBe(damaged);
});

test('a file that says nothing stays until there is something to store', async () => {
  await startTill();
  await platform.files.writeText(file, '[{');
  const service = await started();
  expect(presets(service)).toEqual(builtIn);
  expect(await platform.files.readText(file)).toBe('[{');
  await service.duplicateTemplate(service.templates[0]!.id);
  expect(await platform.files.readText('documents/data/label_templates.damaged.json')).toBe('[{');
});

test('a change that cannot be stored is none, and says so', async () => {
  await startTill();
  const service = await started();
  await platform.files.remove('documents/data');
  // A plain file where the folder was makes every write below it fail.
  await platform.files.writeText('documents/data', 'in the way');
  const before = service.templates;
  await expect(service.deleteTemplate(before[0]!.id)).rejects.toThrow();
  // The very same array is back, not an equal one.
  expect(service.templates).toBe(before);
});
