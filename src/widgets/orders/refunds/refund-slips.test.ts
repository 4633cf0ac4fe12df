import { expect, test } from 'vitest';
import { setUpPrinter } from '../../../../test/printer';
import { startTill } from '../../../../test/till';
import { AppLanguage, LocalizationService } from '../../../l10n/localization-service';
import type { Refund } from '../../../models/refund';
import { Notices } from '../../../services/shell/notices';
import { shared } from '../../../utils/registry';
import { printNewRefund } from './refund-slips';

test('the slip of a refund can be read, also where the till speaks a language that printers do not know; one that does not print is told', async () => {
  await startTill();
  await shared(LocalizationService).setLanguage(AppLanguage.ug);
  const { printer } = await setUpPrinter();
  const item = { orderItemId: 1, productId: 1, productName: '砧板', quantity: 1, amount: 35.8, toStock: true };
  const refund = { orderNo: '52', amount: 35.8, items: [item], method: 'original', type: 'full' } as unknown as Refund;
  await printNewRefund(refund);
  await expect.poll(() => printer.slips[0]?.text).toMatch(/退款类型: 全额退款\n退款方式: 原路退回/);
  await printer.unplug();
  await printNewRefund(refund);
  expect(shared(Notices).current).toMatchObject([{ kind: 'warning', topic: 'printer' }]);
});
