import { expect, test } from 'vitest';
import { setUpPrinter } from '../../../../test/printer';
import { startTill } from '../../../../test/till';
import { AppLanguage, LocalizationService } from '../../../l10n/localization-service';
import type { Refund } from '../../../models/refund';
import { shared } from '../../../utils/registry';
import { printNewRefund } from './refund-slips';

test('the slip of a refund can be read, also where the till speaks a language that printers do not know', async () => {
  await startTill();
  await shared(LocalizationService).setLanguage(AppLanguage.ug);
  const { printer } = await setUpPrinter();
  const item = { orderItemId: 1, productId: 1, productName: '砧板', quantity: 1, amount: 35.8, toStock: true };
  await printNewRefund({ orderNo: '52', amount: 35.8, items: [item], method: 'original', type: 'full' } as unknown as Refund);
  await expect.poll(() => printer.slips[0]?.text).toMatch(/退款类型: 全额退款\n退款方式: 原路退回/);
});
