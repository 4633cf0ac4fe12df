import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { paymentName } from '../../models/payment-name';
import type { PaymentStatus, PendingPayment } from '../../models/payment-record';
import { saleInHand } from '../../services/cart/sale-service';
import { type ChannelKey, channelNames } from '../../services/payments/channel-configs';
import { decideMove, isUndecided } from '../../services/members/money/member-money';
import { isEnded, OpenPayments } from '../../services/payments/open-payments';
import { PendingPaymentService } from '../../services/payments/pending-payment-service';
import { shared } from '../../utils/registry';
import { TouchButton } from '../kit/touch-button';
import { confirm, notice } from '../shell/layers/confirm';
import { CheckCircleIcon, ErrorIcon, WarningIcon } from '../shell/icons';
import styles from './pending-payments-panel.module.css';
import { lookOf } from './payment-look';

const statusNames: Readonly<Record<PaymentStatus, string>> = { pending: '待处理', querying: '查询中', paid: '待入账', returning: '退款中', confirmed: '已确认', failed: '已失败', cancelled: '已撤销' };
const reasons: Readonly<Record<string, string>> = { timeout: '支付超时', network_error: '网络异常', unknown: '状态不明' };

interface PendingPaymentsPanelProps {
  /** A sale was stored from the list, or its stock changed otherwise. */
  onOrderCreated: () => void;
  onCountChanged?: (count: number) => void;
  /** Days, as "2026-12-23"; all days when absent. */
  startDate?: string;
  endDate?: string;
}

/** What nobody sees elsewhere: payments that were set aside, and those that ended badly. */
const isListed = ({ purpose, amount, reason, status }: PendingPayment): boolean =>
  amount > 0 && (reason !== '' || status === 'failed' || status === 'cancelled') && !(purpose.kind === 'sale' && !['failed', 'cancelled'].includes(status) && saleInHand(purpose.saleId));

/** Every payment that is not finished, except those of the sale at the till. It follows by itself. */
export const PendingPaymentsPanel = observer(function PendingPaymentsPanel({ onOrderCreated, onCountChanged, startDate, endDate }: PendingPaymentsPanelProps) {
  const [showAll, setShowAll] = useState(false);
  const listed = shared(OpenPayments).payments.filter(isListed);
  const open = listed.filter((payment) => !isEnded(payment));
  const day = ({ createdAt }: PendingPayment) => createdAt.slice(0, 10);
  const shown = (showAll ? listed : open).filter((payment) => (!startDate || day(payment) >= startDate) && (!endDate || day(payment) <= endDate)).toReversed();
  useEffect(() => onCountChanged?.(open.length), [onCountChanged, open.length]);
  return (
    <section className={styles.panel}>
      <header>
        <WarningIcon size={22} />
        {S('dialogs.pending_payments.title')} <b>{shown.length}</b>
        <label>
          <input type="checkbox" checked={showAll} onChange={({ target }) => setShowAll(target.checked)} />
          {S('dialogs.pending_payments.show_all')}
        </label>
      </header>
      {!shown.length && (
        <p className={styles.empty}>
          <CheckCircleIcon size={56} />
          {S(showAll ? 'dialogs.pending_payments.no_records' : 'dialogs.pending_payments.no_pending')}
        </p>
      )}
      {shown.map((payment) => (
        <PaymentCard key={payment.payOrderNo} payment={payment} onOrderCreated={onOrderCreated} />
      ))}
    </section>
  );
});

const PaymentCard = observer(function PaymentCard({ payment, onOrderCreated }: { payment: PendingPayment; onOrderCreated: () => void }) {
  const { payOrderNo, method, amount, status, reason, message, createdAt, channel } = payment;
  const { color, Icon } = lookOf(method);
  const channelName = channel && (channelNames[channel as ChannelKey] ?? channel);
  return (
    <article className={styles.card} data-open={!isEnded(payment)}>
      <span className={styles.sign} style={{ background: color }}>
        <Icon size={26} />
      </span>
      <span className={styles.facts}>
        <code>{payOrderNo}</code>
        <span>{[paymentName(method), channelName, reasons[reason] ?? reason].filter(Boolean).join(' · ')}</span>
        <small>
          {createdAt.slice(5, 16).replace('T', ' ')} {message}
        </small>
      </span>
      <span className={styles.amount}>
        <b>¥{amount.toFixed(2)}</b>
        <i data-status={status}>{statusNames[status]}</i>
      </span>
      <span className={styles.buttons}>
        <Actions payment={payment} onOrderCreated={onOrderCreated} />
      </span>
    </article>
  );
});

function Actions({ payment, onOrderCreated }: { payment: PendingPayment; onOrderCreated: () => void }) {
  const action = (label: TextKey, run: () => Promise<unknown>, kind?: 'primary' | 'danger' | 'go') => (
    <TouchButton kind={kind} onClick={run}>
      {S(label)}
    </TouchButton>
  );
  if (isEnded(payment)) return action('dialogs.pending_payments.delete_record', () => remove(payment));
  if (payment.status === 'returning') {
    return (
      <>
        {action('dialogs.pending_payments.query_status', () => query(payment, onOrderCreated), 'primary')}
        <TouchButton onClick={() => returnCash(payment)}>{payment.taken ? '已退现金' : '核实未付款'}</TouchButton>
      </>
    );
  }
  return (
    <>
      {action('dialogs.pending_payments.query_status', () => query(payment, onOrderCreated), 'primary')}
      {action('dialogs.pending_payments.cancel_order', () => cancel(payment), 'danger')}
      {action(payment.status === 'paid' ? 'dialogs.pending_payments.create_order' : 'dialogs.pending_payments.confirm_payment', () => (payment.status === 'paid' ? bookNow(payment, onOrderCreated) : confirmByHand(payment, onOrderCreated)), 'go')}
    </>
  );
}

const result = (isGood: boolean, title: TextKey, content: string): Promise<void> => notice({ title: S(title), content, icon: isGood ? <CheckCircleIcon size={28} /> : <ErrorIcon size={28} /> });

async function query({ payOrderNo }: PendingPayment, onOrderCreated: () => void): Promise<void> {
  const answer = await shared(PendingPaymentService).query(payOrderNo);
  if (answer.state === 'done') {
    onOrderCreated();
    return result(true, 'dialogs.pending_payments.payment_success', '支付成功');
  }
  const known = answer.state === 'open' || answer.state === 'refused';
  return result(known, known ? 'dialogs.pending_payments.query_complete' : 'dialogs.pending_payments.query_failed', answer.state === 'open' ? '仍在等待支付' : answer.message || '支付失败');
}

/** Where the figures of a card do not tell whether money was credited, somebody has to look there. */
async function isFoundThere({ payOrderNo }: PendingPayment, wasMade: boolean): Promise<boolean> {
  if (!(await isUndecided(payOrderNo))) return false;
  const [content, yes] = wasMade ? ['已核对会员账户，这笔款项已经入账？', '已经入账'] : ['已核对会员账户，这笔款项没有入账？确认后退款给顾客。', '没有入账，退款'];
  if (!(await confirm({ title: '请核对会员账户', content, yes, danger: !wasMade }, { dismissible: false }))) return false;
  await decideMove(payOrderNo, wasMade);
  return true;
}

async function cancel(payment: PendingPayment): Promise<void> {
  const { payOrderNo } = payment;
  const content = (
    <>
      {S('dialogs.pending_payments.confirm_cancel_order')} {payOrderNo}？<br />
      {S('dialogs.pending_payments.cancel_warning')}
    </>
  );
  const title = S('dialogs.pending_payments.confirm_cancel');
  if (!(await confirm({ title, content, yes: title, danger: true }, { dismissible: false }))) return;
  const undo = (): Promise<boolean> => shared(PendingPaymentService).undo(payOrderNo);
  const isFree = (await undo()) || ((await isFoundThere(payment, false)) && (await undo()));
  const { message = '' } = shared(OpenPayments).find(payOrderNo) ?? {};
  return result(isFree, isFree ? 'dialogs.pending_payments.cancel_success' : 'dialogs.pending_payments.cancel_failed', isFree ? '撤销成功' : message);
}

async function confirmByHand(payment: PendingPayment, onOrderCreated: () => void): Promise<void> {
  const title = S('dialogs.pending_payments.confirm_received');
  const content = `${title} ¥${payment.amount.toFixed(2)} ${S('dialogs.pending_payments.payment_suffix')}`;
  if (!(await confirm({ title, content, yes: S('dialogs.pending_payments.confirm_payment') }, { dismissible: false }))) return;
  await tellBooked(payment, await shared(PendingPaymentService).confirmByHand(payment.payOrderNo), onOrderCreated);
}

async function bookNow(payment: PendingPayment, onOrderCreated: () => void): Promise<void> {
  const book = (): Promise<boolean> => shared(PendingPaymentService).bookAgain(payment.payOrderNo);
  await tellBooked(payment, (await book()) || ((await isFoundThere(payment, true)) && (await book())), onOrderCreated);
}

async function tellBooked({ payOrderNo }: PendingPayment, isBooked: boolean, onOrderCreated: () => void): Promise<void> {
  if (isBooked) onOrderCreated();
  await notice(isBooked ? { title: `订单 ${payOrderNo} 已创建成功` } : { title: S('cashier.order_save_failed'), icon: <ErrorIcon size={28} /> });
}

async function returnCash({ payOrderNo, amount, taken }: PendingPayment): Promise<void> {
  const yuan = `¥${amount.toFixed(2)}`;
  const question = taken ? { title: '已退现金', content: `已将 ${yuan} 现金退还顾客？` } : { title: '核实未付款', content: `已在支付平台或顾客手机上核实，这笔 ${yuan} 没有支付？` };
  if (await confirm(question)) await shared(PendingPaymentService).returnedByHand(payOrderNo);
}

async function remove({ payOrderNo }: PendingPayment): Promise<void> {
  if (await confirm({ title: S('dialogs.pending_payments.delete_record'), content: S('common.confirm_delete'), yes: S('common.delete'), danger: true }, { dismissible: false })) await shared(PendingPaymentService).remove(payOrderNo);
}

