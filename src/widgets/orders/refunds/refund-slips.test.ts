/*
 * Prints slips on a test printer and compares their text. A new refund without steps comes first,
 * then a stored one with two steps, and at last a print with the printer unplugged, which has to
 * leave a warning in Notices. The slips are polled for, so the text need not be there when the
 * print call returns.
 */
import { expect, test } from 'vitest';
import { setUpPrinter } from '../../../../test/printer';
import { startTill } from '../../../../test/till';
import { AppLanguage, LocalizationService } from '../../../l10n/localization-service';
import type { Refund } from '../../../models/refund';
import { Notices } from '../../../services/shell/notices';
import { shared } from '../../../utils/registry';
import { printNewRefund, printStoredRefund } from './refund-slips';

test('the slip of a refund names each way and the time of the refund, also where the till speaks a language that printers do not know; one that does not print is told', async () => {
  await startTill();
  // Set before anything is printed: the texts expected below are Chinese all the same.
  await shared(LocalizationService).setLanguage(AppLanguage.ug);
  const { printer } = await setUpPrinter();
  const item = { orderItemId: 1, productId: 1, productName: '砧板', quantity: 1, amount: 35.8, toStock: true };
  // Without steps the slip falls back on the method, and 'original' gives 原路退回.
  const refund = { orderNo: '52', amount: 35.8, items: [item], method: 'original', type: 'full' } as unknown as Refund;
  await printNewRefund(refund);
  await expect.poll(() => printer.slips[0]?.text).toMatch(/退款类型: 全额退款\n退款方式: 原路退回/);
  const part = { no: '1', payOrderNo: '1', points: 0, answer: null };
  // The steps add up to the refund: 20.50 + 15.30 = 35.80. The first was paid by wechat but goes
  // back in cash, so the slip has to say 现金.
  const steps = [{ ...part, method: 'wechat', amount: 20.5, inCash: true }, { ...part, method: 'points', amount: 15.3, points: 1530, inCash: false }];
  await printStoredRefund({ ...refund, method: 'original', createdAt: '2026-02-28T09:05:00.000', steps } as Refund);
  await expect.poll(() => printer.slips[1]?.text).toMatch(/退款时间: 2026-02-28 09:05:00[^]*退款方式: 现金 ￥20.50\n +积分 1530 ￥15.30\n/);
  await printer.unplug();
  await printNewRefund(refund);
  expect(shared(Notices).current).toMatchObject([{ kind: 'warning', topic: 'printer' }]);
});
