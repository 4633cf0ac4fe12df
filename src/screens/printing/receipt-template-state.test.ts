/*
 * Tests the template state against a started test till, without drawing the screen. Each test
 * opens the state as the screen does, calls its methods, and judges by the draft, the template
 * service and the latest notice. The notices are compared in Chinese, so the language is set
 * before the state is made.
 */
import { expect, test } from 'vitest';
import { speakChinese } from '../../../test/chinese';
import { setUpPrinter } from '../../../test/printer';
import { startTill } from '../../../test/till';
import { platform } from '../../platform';
import { PrinterConfigService } from '../../services/printing/printer-config-service';
import { ReceiptTemplateService } from '../../services/printing/receipt-template-service';
import { Notices } from '../../services/shell/notices';
import { shared } from '../../utils/registry';
import { ReceiptTemplateState } from './receipt-template-state';

/**
 * Only the latest notice, so each check has to follow its own action directly.
 */
const told = () => shared(Notices).current.at(-1)?.message;

async function openScreen() {
  await startTill();
  speakChinese();
  const state = new ReceiptTemplateState();
  // The draft is not there at once, hence the polling; the tests can then count on Template A
  // being in hand.
  state.open();
  await expect.poll(() => state.draft?.name).toBe('Template A');
  return { state, store: shared(ReceiptTemplateService) };
}

test('changes count once they are saved, and the template in use once it is applied', async () => {
  const { state, store } = await openScreen();
  const [first, second] = store.getAllTemplates();
  state.change('discount', { enabled: false });
  state.select(second!);
  // `toBe` compares identity: the change to the draft must leave the stored object untouched, and
  // selecting another template must not save it.
  expect(store.getAllTemplates()[0]).toBe(first);

  // No save comes before `apply`, yet the change must be in the current template afterwards. The
  // emptied text has to stay an empty string.
  state.change('customText', { customValue: '' });
  await state.apply();
  expect(told()).toBe('已应用模板: Template B');
  expect(store.getCurrentTemplate()).toMatchObject({ name: 'Template B', customText: { customValue: '' } });

  // Template B is in use at this point, so its removal must bring Template A back both as draft
  // and as the one in use.
  await state.remove(state.draft!);
  expect([state.draft?.name, state.isInUse, told()]).toEqual(['Template A', true, '模板删除成功']);
});

test('a template that cannot be stored is not said to be, and stays in hand', async () => {
  const { state } = await openScreen();
  // A plain file now stands where the data directory belongs, which makes the save fail.
  await platform.files.remove('documents/data');
  await platform.files.writeText('documents/data', 'in the way');
  state.change('discount', { enabled: false });
  await state.save();
  expect(told()).toContain('模板没有保存');
  expect(state.draft?.discount.enabled).toBe(false);
});

test('a test print takes the printer that is in use, and says what became of it', async () => {
  const { state } = await openScreen();
  await state.testPrint();
  expect(told()).toBe('❌ 未配置小票打印机，请先在打印机设置中添加小票打印机');
  const { printer, config } = await setUpPrinter();
  await shared(PrinterConfigService).savePrinter({ ...config, isEnabled: false });
  await state.testPrint();
  expect(told()).toBe('⚠️ 小票打印机已禁用，请先启用打印机');
  // Saved under another id instead of enabling the first again, so the print has to pick the
  // printer that is enabled.
  await shared(PrinterConfigService).savePrinter({ ...config, id: '2' });
  await state.testPrint();
  expect(told()).toBe('✅ 测试打印成功');
  await expect.poll(() => printer.slips[0]?.text).toContain('Template A');
  await printer.unplug();
  await state.testPrint();
  expect(told()).toBe('❌ 测试打印失败，请检查打印机连接');
});
