import { observer } from 'mobx-react-lite';
import type { SaleService } from '../../services/cart/sale-service';
import { completeSale } from '../../services/checkout/pay-sale';
import { releasePayments } from '../../services/checkout/release-payments';
import { PendingPaymentService } from '../../services/payments/pending-payment-service';
import { shared } from '../../utils/registry';
import { tillMessages } from '../cart/till-messages';
import { TouchButton } from '../kit/touch-button';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { WarningIcon } from '../shell/icons';
import type { DialogProps } from '../shell/layers/navigator';

/** "settled": stored after all. "again": the codes were given back, to be paid anew. "aside": stored later. */
export type SettleFailedChoice = 'settled' | 'again' | 'aside';

/** The customer has paid, and the order is not stored. */
export const SettleFailedDialog = observer(function SettleFailedDialog({ service, reason, close }: { service: SaleService; reason: string } & DialogProps<SettleFailedChoice>) {
  const again = async () => {
    const outcome = await completeSale(service);
    if (outcome.state === 'settled') close('settled');
    else if (outcome.state === 'notStored') tillMessages.error(outcome.message);
  };
  const payAnew = async () => {
    const { kept } = await releasePayments(service, service.payments.filter(({ channel }) => channel));
    if (kept.length) tillMessages.error(`退款失败: ${kept.map(({ payOrderNo }) => payOrderNo).join(', ')}`);
    close('again');
  };
  const setAside = async () => {
    const { payments } = service;
    await service.setAside();
    await Promise.all(payments.map(({ payOrderNo }) => shared(PendingPaymentService).setAside(payOrderNo, '订单保存失败')));
    tillMessages.center('已加入异常订单', 'orange');
    close('aside');
  };
  const actions = (
    <>
      <TouchButton onClick={setAside}>加入异常</TouchButton>
      <TouchButton onClick={payAnew}>重新支付</TouchButton>
      <TouchButton kind="primary" onClick={again}>
        重新获取
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title="结算异常" icon={<WarningIcon size={28} />} actions={actions} onConfirm={() => void again()}>
      <p>
        <b>请查看顾客手机是否已付款成功</b>
      </p>
      <p>原因: {reason}</p>
    </DialogFrame>
  );
});
