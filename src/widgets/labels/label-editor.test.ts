/*
 * Tries the label editor on a started till, from the reckoning of places and sizes to what reaches
 * the disk. The tests compare three layers: what the editor has in hand, what the store holds and
 * what the file says. Steps within a test build on one another, as selection, elements and
 * rotation carry over.
 */
import { expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { AppLanguage, LocalizationService } from '../../l10n/localization-service';
import { platform } from '../../platform';
import { LabelTemplateService } from '../../services/labels/label-template-service';
import { Notices } from '../../services/shell/notices';
import { shared } from '../../utils/registry';
import { type Corner, moved, pulled } from './edit-element';
import { LabelEditor } from './label-editor';
import { captionInOwnWords } from './print-fields';

async function openEditor() {
  await startTill();
  const editor = new LabelEditor();
  await editor.open();
  return { editor, store: shared(LabelTemplateService) };
}

/**
 * Reads the file and not the store, since the store has an edit before it is saved.
 */
const stored = async (): Promise<{ name: string; rotation: number; elements: { id: string }[] }[]> => JSON.parse(await platform.files.readText('documents/data/label_templates.json'));

test('what is moved stays on the label, and what is pulled keeps a size that a finger finds', () => {
  const box = { x: 10, y: 10, width: 10, height: 8 };
  const label = { width: 40, height: 30 };
  // First the left edge stops it, then the far corner at 40 - 10 and 30 - 8. One 50 wide on a
  // label of 40 lies at 40 - 50 = -10, so that its right edge meets the label's.
  expect([moved(box, { x: -20, y: 3 }, label), moved(box, { x: 99, y: 99 }, label), moved({ ...box, width: 50 }, { x: 1, y: 0 }, label)]).toEqual([{ x: 0, y: 13 }, { x: 30, y: 22 }, { x: -10, y: 10 }]);
  const corners: [Corner, object][] = [
    ['br', { x: 10, y: 10, width: 12, height: 11 }],
    ['bl', { x: 12, y: 10, width: 8, height: 11 }],
    ['tr', { x: 10, y: 13, width: 12, height: 5 }],
    ['tl', { x: 12, y: 13, width: 8, height: 5 }],
  ];
  // The opposite corner stays put: with 'bl' the right edge is still at 12 + 8 = 20.
  for (const [corner, after] of corners) expect(pulled(box, corner, { x: 2, y: 3 })).toEqual(after);
});

test('edits count at once, in their order, and outlast the program once they are saved', async () => {
  const { editor, store } = await openEditor();
  editor.add('text');
  editor.addField('price');
  expect(editor.selected).toMatchObject({ type: 'text', x: 5, y: 5, width: 20, height: 6, fieldName: 'price', fontSize: 12, showText: false, prefix: expect.stringMatching(/:¥$/) });
  const [text, price] = editor.template!.elements.slice(-2);
  // The price lies on top already, so the first step changes nothing and the second puts it below
  // the text.
  editor.moveLayer(1);
  editor.moveLayer(-1);
  expect(editor.template!.elements.slice(-2)).toEqual([price, text]);

  editor.rotate();
  // At 90 degrees the width runs down the screen, so 4 downwards turns 20 into 24 and leaves the
  // height at 6.
  editor.pull(editor.selected!, 'br', { x: 0, y: 4 });
  expect(editor.selected).toMatchObject({ rotation: 90, width: 24, height: 6 });
  editor.edit({ isLocked: true });
  editor.move(editor.selected!, { x: 3, y: 3 });
  expect(editor.selected).toMatchObject({ x: 5, y: 5 });
  editor.turnLabel();
  // The turn waits in the editor until save, while the store has both added elements.
  expect(store.getTemplateById(editor.template!.id)).toMatchObject({ rotation: 0, elements: { length: 8 } });

  await editor.save();
  expect((await stored())[0]).toMatchObject({ rotation: 90, elements: { length: 8 } });
  const barcode = editor.template!.elements.find(({ id }) => id === 'barcode')!;
  editor.select(barcode);
  editor.remove();
  expect([editor.selected, editor.template!.elements.includes(barcode)]).toEqual([null, false]);
});

test('a change that can’t be stored is told, and all stays as it was', async () => {
  const { editor, store } = await openEditor();
  const first = editor.template!;
  await editor.create({ name: '自己的', width: 62.5, height: 30, type: 'onlineOrder' });
  expect(store.getTemplatesByType('onlineOrder').at(-1)).toMatchObject({ name: '自己的', width: 62.5, elements: [] });
  const own = editor.template!;

  const write = vi.spyOn(platform.files, 'writeText').mockRejectedValue(new Error('disk full'));
  // Counts without the disk: this line is the one element still there after three failed attempts.
  editor.add('line');
  await editor.save();
  expect(shared(Notices).current.at(-1)).toMatchObject({ kind: 'error' });
  expect(await editor.create({ name: '', presetId: 'shelf_50x30' })).toBe(false);
  await editor.delete(own);
  expect([editor.template!.id, editor.template!.elements.length]).toEqual([own.id, 1]);

  write.mockRestore();
  await editor.delete(own);
  expect(editor.template!.id).toBe(first.id);
});

test('captions of another language are shown in that of the till, and others as they print', async () => {
  await startTill();
  await shared(LocalizationService).initialize();
  const captions = ['单价:¥', 'Price:¥', 'Qty:', '¥', ''];
  // '¥' and '' are in no list of captions and come back as they are.
  expect(captions.map(captionInOwnWords)).toEqual(['单价:¥', '单价:¥', '数量:', '¥', '']);
  await shared(LocalizationService).setLanguage(AppLanguage.en);
  expect(captions.map(captionInOwnWords)).toEqual(['Price:¥', 'Price:¥', 'Qty:', '¥', '']);
});
