/*
 * Drives RemotePrintService as the server would, with messages, and looks at what comes out.
 * Receipts go to a test printer that can be unplugged, while labels are caught by a spy before
 * they reach a device. Messages are handled in the background, so the results are polled for.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { setUpPrinter } from '../../../../test/printer';
import { startTill } from '../../../../test/till';
import { database } from '../../../database/database-helper';
import { shared } from '../../../utils/registry';
import { PrinterConfigService } from '../../printing/printer-config-service';
import { Notices } from '../../shell/notices';
import type { LabelFields } from '../label-data';
import { type LabelChoice, LabelPrintHelper } from '../label-print-helper';
import { RemotePrintService } from './remote-print-service';

beforeEach(async () => void (await startTill()));

/**
 * Numbers and texts are mixed on purpose, and the last item is no object: it must be passed over
 * without harming the others.
 */
const order = {
  order_no: 'MP7',
  order_id: '71',
  total_amount: '12.50',
  pay_method: 'WXPAY',
  remark: '少辣',
  pickup_code: 'A12',
  contact_name: '王',
  contact_phone: 138,
  contact_address: '东街 1 号',
  delivery_type: 'delivery',
  delivery_address: '东街 1 号',
  items: [{ product_id: '3', product_name: '苹果', price: 5, quantity: '2' }, { product_name: '香菜', price: 5, quantity: 0.5 }, '?'],
};
const print = (payload: object, event = 'print:task') => shared(RemotePrintService).handlePrintEvent({ ...payload }, event);
const notices = () => shared(Notices).current;

test('the slip of an online order says for whom it is; one that fails is told, and printed when somebody of that merchant asks', async () => {
  const { printer, config } = await setUpPrinter();
  print({ id: 7, type: 'receipt', source: 'miniprogram', data: order });
  await expect.poll(() => printer.slips.length).toBe(1);
  const { text } = printer.slips[0]!;
  // 2.50 is the line of 香菜, 0.5 × 5.
  for (const part of ['MP7', '微信支付', '12.50', '苹果', '香菜', '2.50', '【小程序订单】少辣', '取货码: A12', '电话: 138', '取货方式: 配送']) expect(text).toContain(part);
  // It equals the contact address, which is on the slip already.
  expect(text).not.toContain('配送地址');

  await printer.unplug();
  print({ id: 8, type: 'receipt', data: { ...order, order_no: 'MP8' } });
  await expect.poll(notices).toHaveLength(1);
  await printer.plugIn();
  // The printer may listen at another port once it is plugged in again, so the settings have to
  // follow before the retry.
  await shared(PrinterConfigService).savePrinter({ ...config, port: printer.port });
  shared(Notices).answer(notices()[0]!);
  await expect.poll(() => printer.slips.at(-1)!.text).toContain('MP8');
  expect(notices()).toEqual([]);

  await printer.unplug();
  // The service does not notice a change of merchant by itself; keepToMerchant has to come after
  // the switch, because it compares with the current one.
  const work = async (merchant: number): Promise<void> => {
    await database().switchToMerchant(merchant);
    shared(RemotePrintService).keepToMerchant();
  };
  await work(12);
  print({ id: 9, type: 'receipt', data: { ...order, order_no: 'MP9' } });
  await expect.poll(notices).toHaveLength(1);
  await work(13);
  // The failed slip belongs to merchant 12, so 13 is told nothing; the notice returns with 12.
  expect(notices()).toEqual([]);
  await work(12);
  await printer.plugIn();
  await shared(PrinterConfigService).savePrinter({ ...config, port: printer.port });
  shared(Notices).answer(notices()[0]!);
  await expect.poll(() => printer.slips.at(-1)!.text).toContain('MP9');
});

test('each piece of an order gets its label, and only those that failed are left to print', async () => {
  const labels: [LabelFields, LabelChoice | undefined][] = [];
  let broken = '2/2';
  vi.spyOn(LabelPrintHelper.prototype, 'printProductLabel').mockImplementation((fields, choice) => {
    labels.push([fields, choice]);
    return Promise.resolve(fields.printIndex === broken ? { success: false, message: '缺纸' } : { success: true });
  });
  // No label printer is set up yet, so this job ends without labels or a notice and adds nothing
  // to the counts below.
  print({ id: 1, type: 'label', data: order });
  await setUpPrinter({ id: '2', type: 'label' });
  print({ id: 'label_71', type: 'label', source: 'group_buy_order', data: { ...order, source: 'miniprogram' } }, 'print:label');
  await expect.poll(notices).toHaveLength(1);
  // Taking the labels out of the list lets the next round count from zero.
  const printed = () => labels.splice(0).map(([{ productName, printIndex, pickupCode, receiverInfo }, choice]) => [productName, printIndex, pickupCode, receiverInfo, choice?.templateId?.split('_')[0]]);
  // Two pieces of 苹果 make two labels and half a unit of 香菜 makes one. The failure of 2/2 does not
  // stop the label after it.
  expect(printed()).toEqual([['苹果', '1/2', 'A12', '王 138', 'online'], ['苹果', '2/2', 'A12', '王 138', 'online'], ['香菜', '1/1', 'A12', '王 138', 'online']]);
  broken = '';
  shared(Notices).answer(notices()[0]!);
  await expect.poll(() => labels).toHaveLength(1);
  expect(printed()[0]!.slice(0, 2)).toEqual(['苹果', '2/2']);

  // An empty message is ignored. The next has no data object, so its own fields describe the
  // product, and its two copies and the shelf tag make three labels.
  print({});
  print({ type: 'label', copies: '2', product_name: '梨', price: 4 });
  print({ data: { productName: '茶', price: 9.9 } }, 'print:shelf_label');
  await expect.poll(() => labels).toHaveLength(3);
  expect(labels.map(([{ productName, price, storeName }]) => [productName, price, storeName])).toEqual([['梨', '4', undefined], ['梨', '4', undefined], ['茶', '9.9', 'tamsu收银系统']]);
});
