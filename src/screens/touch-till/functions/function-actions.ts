import { S } from '../../../l10n/localization-service';
import { SaleService } from '../../../services/cart/sale-service';
import { toggleReceipts } from '../../../services/printing/after-sale';
import { openCashDrawer } from '../../../services/printing/open-cash-drawer';
import { shared } from '../../../utils/registry';
import { tillMessages } from '../../../widgets/cart/till-messages';
import { ask } from '../../../widgets/shell/layers/navigator';
import { lockTill } from '../../shell/close-program';
import { chooseFlavor } from '../cart/edit-line';
import { sellTemporaryItem } from '../../../widgets/cart/sell-product';

/** Functions of devices and services that this till does not have yet say so. */
const notSetUp = (name: string) => (): void => tillMessages.center(`${name}尚未设置`, 'orange');

async function switchReceipts(): Promise<void> {
  const prints = await toggleReceipts();
  tillMessages.center(S(prints ? 'cashier.receipt_print_enabled' : 'cashier.receipt_print_disabled'), prints ? 'green' : 'orange');
}

async function openDrawer(): Promise<void> {
  const isOpened = (await openCashDrawer('touch')) === 'opened';
  tillMessages.center(S(isOpened ? 'cashier.cash_drawer_opened' : 'cashier.cash_drawer_failed'), isOpened ? 'green' : 'red');
}

/** By the ids of the function buttons. */
export const functionActions: Readonly<Record<string, () => unknown>> = {
  '1': notSetUp('拍照助手'),
  '11': notSetUp('语音报货'),
  '3': () => sellTemporaryItem(shared(SaleService)),
  '7': switchReceipts,
  '6': notSetUp('条码秤'),
  '5': openDrawer,
  '8': lockTill,
  '12': notSetUp('预包装'),
  '13': notSetUp('标签打印机'),
  '14': async () => ask((await import('../../../widgets/products/shelf/expiry-alert-screen')).ExpiryAlertScreen, {}, { dismissible: false }),
  '16': notSetUp('远程取单'),
  '15': async () => (await import('../../../widgets/payments/pending-payments-dialog')).showPendingPayments(),
  '17': async () => ask((await import('../../../widgets/products/shelf/stock-alert-screen')).StockAlertScreen, {}, { dismissible: false }),
  '18': chooseFlavor,
  '19': notSetUp('异常防损'),
};
