import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import { paymentName } from '../../models/payment-methods';
import type { PendingPayment } from '../../models/payment-record';
import type { SaleService } from '../../services/cart/sale-service';
import { releasePayments } from '../../services/checkout/release-payments';
import { OpenPayments } from '../../services/payments/open-payments';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { Row } from '../kit/keypad-dialog';
import { tillMessages } from '../cart/till-messages';
import { lookOf } from '../payments/payment-look';
import { confirm } from '../shell/layers/confirm';
import { CloseIcon } from '../shell/icons';
import styles from './checkout-dialog.module.css';

/** What was paid so far, each to be given back. */
export const PaymentRecords = observer(function PaymentRecords({ service }: { service: SaleService }) {
  const { payments, totals } = service;
  return (
    <div className={styles.payments}>
      <h3>
        {S('checkout.payment_records')}
        <span>
          {S('checkout.total_paid')}: <bdi dir="ltr">￥{Money.display(totals.paid)}</bdi>
        </span>
      </h3>
      {!payments.length && <p>{S('checkout.no_payment_records')}</p>}
      {payments.map((payment) => {
        const { color, Icon } = lookOf(payment.method);
        return (
          <div key={payment.payOrderNo} className={styles.payment}>
            <span style={{ color }}>
              <Icon size={22} />
            </span>
            {paymentName(payment.method)}
            <b>￥{payment.amount.toFixed(2)}</b>
            <button type="button" aria-label={S('common.delete')} disabled={service.isPaying} onClick={() => void remove(service, payment)}>
              <CloseIcon size={22} />
            </button>
          </div>
        );
      })}
    </div>
  );
});

async function remove(service: SaleService, payment: PendingPayment): Promise<void> {
  const { method, amount, pointsUsed } = payment;
  const content = (
    <>
      <Row label="支付方式：">{paymentName(method)}</Row>
      <Row label="支付金额：">￥{amount.toFixed(2)}</Row>
      <p>删除后将原路退还该笔款项。</p>
    </>
  );
  if (!(await confirm({ title: '确认删除支付记录？', content, yes: '确认删除', danger: true }))) return;
  const { cash, kept } = await releasePayments(service, [payment]);
  if (kept.length) {
    const { message = S('checkout.payment_booked') } = shared(OpenPayments).find(payment.payOrderNo) ?? {};
    const what = method === 'balance' ? '余额退还失败' : method === 'points' ? '积分退还失败' : '退款失败';
    return tillMessages.error(`${what}: ${message}`);
  }
  if (method === 'balance') tillMessages.success(`已退还余额￥${amount.toFixed(2)}`);
  else if (method === 'points') tillMessages.success(`已退还积分${(pointsUsed ?? 0).toFixed(0)}`);
  else if (cash > 0) tillMessages.success(`请退还现金￥${Money.display(cash)}`);
}
