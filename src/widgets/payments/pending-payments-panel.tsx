import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { inOwnWords } from '../../l10n/known-phrases';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { paymentName } from '../../models/payment-methods';
import type { PendingPayment } from '../../models/payment-record';
import { type ChannelKey, channelNames } from '../../services/payments/channel-configs';
import { decideMove, isUndecided } from '../../services/members/money/member-money';
import { moveRules } from '../../services/members/money/member-moves';
import { cashOwed, isByHand, isEnded, OpenPayments } from '../../services/payments/open-payments';
import { actionsFor, type PaymentAction, paymentsToSee } from '../../services/payments/payment-list';
import { PendingPaymentService } from '../../services/payments/pending-payment-service';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { TouchButton } from '../kit/touch-button';
import { confirm, notice } from '../shell/layers/confirm';
import { CheckCircleIcon, ErrorIcon, WarningIcon } from '../shell/icons';
import styles from './pending-payments-panel.module.css';
import { lookOf } from './payment-look';

/** Others are stored as they were said. */
const reasons: Readonly<Record<string, TextKey>> = { timeout: 'payments.reason.timeout', network_error: 'payments.reason.network_error', unknown: 'payments.reason.unknown' };

interface PendingPaymentsPanelProps {
  /** A sale was stored from the list, or its stock changed otherwise. */
  onOrderCreated: () => void;
  onCountChanged?: (count: number) => void;
  /** Days, as "2026-12-23"; all days when absent. */
  startDate?: string;
  endDate?: string;
}

/** What has come to nothing, for whoever asks later. Nobody asks what became of points. */
const isKept = ({ amount, status }: PendingPayment): boolean => amount > 0 && (status === 'confirmed' || status === 'failed' || status === 'cancelled');

/** All that a person must see. It follows by itself. */
export const PendingPaymentsPanel = observer(function PendingPaymentsPanel({ onOrderCreated, onCountChanged, startDate, endDate }: PendingPaymentsPanelProps) {
  const [showAll, setShowAll] = useState(false);
  const open = paymentsToSee();
  const listed = shared(OpenPayments).payments.filter((payment) => isKept(payment) || open.includes(payment));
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

/** What nobody pays for is worth what it brings to the account. */
function worthOf({ amount, purpose }: PendingPayment): string {
  if (amount > 0 || purpose.kind !== 'member') return `¥${amount.toFixed(2)}`;
  const { kind, amount: moved } = purpose.move;
  return moveRules[kind].figure === 'points' ? `${S('checkout.points')} ${moved}` : `¥${moved.toFixed(2)}`;
}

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
        <span>{[amount > 0 ? paymentName(method) : S('dialogs.pending_payments.for_account'), channelName, reasons[reason] ? S(reasons[reason]) : inOwnWords(reason)].filter(Boolean).join(' · ')}</span>
        <small>
          {createdAt.slice(5, 16).replace('T', ' ')} {inOwnWords(message)}
        </small>
      </span>
      <span className={styles.amount}>
        <b>{worthOf(payment)}</b>
        <i data-status={status}>{S(`payments.status.${status}`)}</i>
      </span>
      <span className={styles.buttons}>
        <Actions payment={payment} onOrderCreated={onOrderCreated} />
      </span>
    </article>
  );
});

const actionLabels: Readonly<Record<Exclude<PaymentAction, 'settle'>, TextKey>> = {
  ask: 'dialogs.pending_payments.query_status',
  undo: 'dialogs.pending_payments.cancel_order',
  confirm: 'dialogs.pending_payments.confirm_payment',
  book: 'dialogs.pending_payments.create_order',
  remove: 'dialogs.pending_payments.delete_record',
};
const actionKinds = { ask: 'primary', undo: 'danger', confirm: 'go', book: 'go', settle: undefined, remove: undefined } as const;

const actions: Readonly<Record<PaymentAction, (payment: PendingPayment, onOrderCreated: () => void) => Promise<void>>> = { ask: query, undo: cancel, confirm: confirmByHand, book: bookNow, settle, remove };

/** What somebody has done where the money cannot go back by itself. */
function settlementOf(payment: PendingPayment): 'handed_back' | 'looked_after' | 'not_paid' {
  if (cashOwed(payment) > 0) return 'handed_back';
  return payment.taken ? 'looked_after' : 'not_paid';
}

function labelOf(action: PaymentAction, payment: PendingPayment): TextKey {
  if (action === 'settle') return `dialogs.pending_payments.${settlementOf(payment)}`;
  return action === 'book' && payment.purpose.kind === 'member' ? 'dialogs.pending_payments.book' : actionLabels[action];
}

const Actions = ({ payment, onOrderCreated }: { payment: PendingPayment; onOrderCreated: () => void }) =>
  actionsFor(payment).map((action) => (
    <TouchButton key={action} kind={actionKinds[action]} onClick={() => actions[action](payment, onOrderCreated)}>
      {S(labelOf(action, payment))}
    </TouchButton>
  ));

const result = (isGood: boolean, title: TextKey, content: string): Promise<void> => notice({ title: S(title), content, icon: isGood ? <CheckCircleIcon size={28} /> : <ErrorIcon size={28} /> });

async function query({ payOrderNo }: PendingPayment, onOrderCreated: () => void): Promise<void> {
  const answer = await shared(PendingPaymentService).query(payOrderNo);
  if (answer.state === 'done') {
    onOrderCreated();
    return result(true, 'dialogs.pending_payments.payment_success', S('payments.paid'));
  }
  const known = answer.state === 'open' || answer.state === 'refused';
  return result(known, known ? 'dialogs.pending_payments.query_complete' : 'dialogs.pending_payments.query_failed', answer.state === 'open' ? S('payments.still_waiting') : inOwnWords(answer.message) || S('payments.not_paid'));
}

/** Where the figures of a card do not tell whether money was credited, somebody has to look there. */
async function isFoundThere({ payOrderNo }: PendingPayment, wasMade: boolean): Promise<boolean> {
  if (!(await isUndecided(payOrderNo))) return false;
  const question = wasMade ? 'payments.is_there' : 'payments.is_not_there';
  if (!(await confirm({ title: S('payments.check_account'), content: S(question), yes: S(`${question}_yes`), danger: !wasMade }, { dismissible: false }))) return false;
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
  const undo = (): Promise<boolean> => shared(PendingPaymentService).undo(payOrderNo, { isCustomerHere: false });
  const isFree = (await undo()) || ((await isFoundThere(payment, false)) && (await undo()));
  const now = shared(OpenPayments).find(payOrderNo);
  // Whoever undoes it here has the customer's cash to give back.
  if (now?.status === 'returning' && isByHand(now) && cashOwed(now) > 0) return settle(now);
  const { message = '' } = now ?? {};
  return result(isFree, isFree ? 'dialogs.pending_payments.cancel_success' : 'dialogs.pending_payments.cancel_failed', isFree ? S('payments.cancelled') : inOwnWords(message));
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

async function tellBooked({ payOrderNo, purpose }: PendingPayment, isBooked: boolean, onOrderCreated: () => void): Promise<void> {
  if (isBooked) onOrderCreated();
  const done = purpose.kind === 'member' ? S('dialogs.pending_payments.credited') : S('payments.order_made', { number: payOrderNo });
  await notice(isBooked ? { title: done } : { title: S(purpose.kind === 'member' ? 'members.move_unconfirmed' : 'cashier.order_save_failed'), icon: <ErrorIcon size={28} /> });
}

async function settle(payment: PendingPayment): Promise<void> {
  const settlement = settlementOf(payment);
  const content = S(`dialogs.pending_payments.${settlement}_question`, { amount: Money.format(cashOwed(payment) || payment.amount) });
  if (await confirm({ title: S(`dialogs.pending_payments.${settlement}`), content })) await shared(PendingPaymentService).returnedByHand(payment.payOrderNo);
}

async function remove({ payOrderNo }: PendingPayment): Promise<void> {
  if (await confirm({ title: S('dialogs.pending_payments.delete_record'), content: S('common.confirm_delete'), yes: S('common.delete'), danger: true }, { dismissible: false })) await shared(PendingPaymentService).remove(payOrderNo);
}

