import { beforeEach, expect, test } from 'vitest';
import type { Control } from '../../../../demo/control';
import { download, openShop } from '../../../../test/shop';
import { lossRule } from '../losses/loss-form';
import { DocumentForm } from './document-form';

let server: Control;
beforeEach(async () => {
  server = await openShop();
  await download();
});

const losses = () => server.shop().records('inventory_losses');

test('scans in a hurry count one line up, and what is typed outlasts a refusal', async () => {
  let closed = 0;
  const form = new DocumentForm(lossRule, null, { onSaved: () => undefined, close: () => void closed++ });
  await form.save();
  const { barcode, id } = server.shop().records('products').get(1)!;
  await Promise.all([form.takeCode(String(barcode)), form.takeCode(String(barcode)), form.takeCode('no such code')]);
  expect(form.lines).toMatchObject([{ productId: id, quantity: '2' }]);

  form.set({ reason: '烂' });
  form.setLine(form.lines[0]!.key, { quantity: '2,5' });
  await form.save();
  expect(losses().size).toBe(0);

  form.setLine(form.lines[0]!.key, { quantity: '2.5' });
  server.fail({ status: 503, body: { success: false, message: '繁忙' } }, { action: 'addInventoryLoss', times: 1 });
  await form.save();
  expect([losses().size, closed, form.isBusy]).toEqual([0, 0, false]);
  await Promise.all([form.save(), form.save()]);
  expect([losses().size, closed]).toEqual([1, 1]);
  expect(losses().get(1)).toMatchObject({ loss_reason: '烂', details: [{ loss_quantity: 2.5 }] });
});

test('a stored document that does not come, or was approved meanwhile, is never saved over', async () => {
  const form = new DocumentForm(lossRule, null, { onSaved: () => undefined, close: () => undefined });
  await form.takeCode(String(server.shop().records('products').get(1)!.barcode));
  form.set({ reason: '烂' });
  await form.save();
  const row = losses().get(1)!;

  server.fail({ status: 503 }, { action: 'getInventoryLossDetail', times: 1 });
  let closed = 0;
  const edited = new DocumentForm(lossRule, row, { onSaved: () => undefined, close: () => void closed++ });
  await expect.poll(() => edited.error).toBeTruthy();
  await edited.save();
  expect(losses().get(1)).toMatchObject({ details: [{ loss_quantity: 1 }] });

  losses().change(row, { audit_status: 'approved' });
  await edited.load();
  expect([closed, edited.lines.length]).toEqual([1, 0]);
});
