import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { PaymentRecord } from '../../models/payment-record';
import type { SaleService } from '../../services/cart/sale-service';
import { payInCash } from '../../services/checkout/pay-sale';
import { Money } from '../../utils/money';
import { tillMessages } from '../cart/till-messages';
import { notice } from '../shell/confirm';
import { CloseIcon } from '../shell/icons';
import { useKeys } from '../shell/keyboard';
import type { DialogProps } from '../shell/navigator';
import { CashKeypad } from './cash-keypad';
import { type CheckoutMethod, CheckoutDialogState } from './checkout-dialog-state';
import styles from './checkout-dialog.module.css';

const methods: readonly { method: CheckoutMethod; label: string }[] = [
  { method: 'scan', label: 'checkout.f1_scan' },
  { method: 'cash', label: 'checkout.f2_cash' },
  { method: 'member', label: 'checkout.f3_balance' },
  { method: 'points', label: 'checkout.f4_points' },
];

/** Takes the money for a sale, in one payment or in several. Closing it changes nothing: what was paid stays with the sale. */
export const CheckoutDialog = observer(function CheckoutDialog({ service, close }: { service: SaleService } & DialogProps<void>) {
  const [state] = useState(() => new CheckoutDialogState(service));
  const { totals, storing } = service;
  const { method, entered } = state;

  const settle = async () => {
    if (storing) return;
    if (entered <= 0) return tillMessages.error('请输入付款金额');
    const outcome = await payInCash(service, entered);
    if (outcome === 'settled') close();
    else if (outcome === 'failed') tillMessages.error('订单保存失败，请检查数据库或联系管理员');
    else state.propose();
  };
  const press = (accepted: boolean) => {
    if (!accepted) void notice({ title: S('dialogs.checkout.change_too_large'), content: '找零金额不能超过100元，请重新输入付款金额。' });
  };

  useKeys((event) => {
    const { key, repeat } = event;
    if (key === 'Escape') close();
    else if (key === 'F1') state.choose('scan');
    else if (key === 'F2') state.choose('cash');
    else if (key === 'Enter') {
      if (!repeat && method === 'cash') void settle();
    } else if (key === 'Backspace') state.backspace();
    else if (method === 'cash' && /^[\d.]$/.test(key)) press(state.press(key));
    else return false;
    return true;
  });

  return (
    <section className={styles.dialog}>
      <header className={styles.header}>
        <h2>{S('checkout.settle')}</h2>
        {storing ? (
          <span className={styles.busy} />
        ) : (
          <button type="button" aria-label={S('common.close')} onClick={() => close()}>
            <CloseIcon size={28} />
          </button>
        )}
      </header>
      <div className={styles.left}>
        <Payments payments={service.payments} paid={totals.paid} />
      </div>
      <div className={styles.right}>
        <div className={styles.summary}>
          <Amount label="checkout.receivable_label" cents={totals.due} />
          <Amount label="checkout.unpaid_label" cents={totals.left} color="orange" />
          <Amount label="checkout.paid_label" cents={totals.paid} color="green" />
          <Amount label="checkout.change_label" cents={state.change} color="green" />
        </div>
        <div className={styles.entry}>
          {S('checkout.pay_amount')} <b>￥{Money.display(entered)}</b>
        </div>
        <div className={styles.discount}>
          {S('checkout.discount_amount')} <b>￥{Money.display(totals.saved)}</b>
        </div>
        <div className={styles.methods}>
          {methods.map(({ method, label }) => (
            <button type="button" key={method} aria-pressed={method === state.method} onClick={() => state.choose(method)}>
              <MethodLabel text={S(label)} />
            </button>
          ))}
        </div>
        {method === 'cash' && <CashKeypad onKey={(key) => press(state.press(key))} onNote={(yuan) => press(state.pressNote(yuan))} onBackspace={state.backspace} onClear={state.clear} onSettle={() => void settle()} />}
      </div>
    </section>
  );
});

/** "F2 Cash": the key stands small below the name. */
function MethodLabel({ text }: { text: string }) {
  const [hint, ...name] = text.split(' ');
  if (!name.length) return text;
  return (
    <>
      {name.join(' ')}
      <small>{hint}</small>
    </>
  );
}

function Amount({ label, cents, color }: { label: string; cents: number; color?: 'orange' | 'green' }) {
  return (
    <div data-color={color}>
      {S(label)}
      <b>￥{Money.display(cents)}</b>
    </div>
  );
}

const Payments = observer(function Payments({ payments, paid }: { payments: readonly PaymentRecord[]; paid: number }) {
  return (
    <div className={styles.payments}>
      <h3>
        {S('checkout.payment_records')}
        <span>
          {S('checkout.total_paid')}: ￥{Money.display(paid)}
        </span>
      </h3>
      {!payments.length && <p>{S('checkout.no_payment_records')}</p>}
      {payments.map((payment) => (
        <div key={payment.payOrderNo}>{payment.amount}</div>
      ))}
    </div>
  );
});
