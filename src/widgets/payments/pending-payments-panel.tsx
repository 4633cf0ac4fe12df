/*
 * Lists the payments a person has to look at: the open ones from the live list, and on request the
 * ended ones, which are read asynchronously. Both are merged by order number and drawn as cards,
 * whose buttons come from another component. The open ones follow through the observer; the ended
 * ones are read again by a reaction on the same live payments, where only the newest reading may
 * set the state.
 */
import { reaction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type ComponentProps, useEffect, useState } from 'react';
import { inOwnWords } from '../../l10n/known-phrases';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { paymentName } from '../../models/payment-methods';
import type { PendingPayment } from '../../models/payment-record';
import { type ChannelKey, channelNames } from '../../services/payments/channel-configs';
import { moveRules } from '../../services/members/money/member-moves';
import { endedPayments, isEnded, OpenPayments } from '../../services/payments/open-payments';
import { paymentsToSee } from '../../services/payments/payment-list';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { CheckCircleIcon, WarningIcon } from '../shell/icons';
import { useInSight } from '../shell/layers/page-shown';
import { PaymentActions } from './payment-actions';
import { lookOf } from './payment-look';
import styles from './pending-payments-panel.module.css';

/** Others are stored as they were said. */
const reasons: Readonly<Record<string, TextKey>> = { timeout: 'payments.reason.timeout', network_error: 'payments.reason.network_error', unknown: 'payments.reason.unknown' };

interface PendingPaymentsPanelProps {
  /** A sale was stored from the list, or its stock changed otherwise. */
  onOrderCreated: () => void;
  /**
   * Gets the number of open payments, not the larger one in the header when ended ones are shown.
   * Called on mounting, when the number changes and when another function is passed, so pass a
   * stable one.
   */
  onCountChanged?: (count: number) => void;
  /** For whoever looks for one that has ended. */
  showsAll?: boolean;
  /** The days of those that have ended, as "2026-12-23"; all days when absent. What is open is there whatever its day. */
  startDate?: string;
  endDate?: string;
}

/** As "12/23", or "12/21 - 12/23". */
function daysText(first: string, last = first): string {
  // The year is cut off first, so a single hyphen is left to replace: "2026-12-23" becomes
  // "12-23", then "12/23".
  const day = (date: string): string => date.slice(5).replace('-', '/');
  return first === last ? day(first) : `${day(first)} - ${day(last)}`;
}

/** Those that have ended, read anew whenever a payment changes. */
function useEnded(isWanted: boolean, from?: string, until?: string): readonly PendingPayment[] {
  const [ended, setEnded] = useState<readonly PendingPayment[]>([]);
  useEffect(() => {
    if (!isWanted) return;
    // Number of the newest reading; an answer counts only while its own number still equals this.
    let reading = 0;
    const read = async (): Promise<void> => {
      const number = ++reading;
      const found = await endedPayments({ from, until });
      // If readings 1 and 2 overlap and 1 answers last, 1 is no longer equal to 2 and its older
      // list is dropped.
      if (number === reading) setEnded(found);
    };
    // Fires at once for the first reading, then whenever `payments` yields another value. A failed
    // reading is only logged, and the list read before stays.
    const stop = reaction(
      () => shared(OpenPayments).payments,
      () => void read().catch((error: unknown) => debugLog(`❌ 加载异常订单失败: ${errorText(error)}`)),
      { fireImmediately: true },
    );
    return () => {
      stop();
      // Makes a reading still under way outdated, so it cannot set the list after unmounting or
      // for days no longer chosen.
      reading++;
    };
  }, [isWanted, from, until]);
  // The state keeps the last list while it is not wanted, so it is hidden here. Asked for again,
  // that list shows until the new reading arrives.
  return isWanted ? ended : [];
}

/** All that a person must see. It follows by itself. */
export const PendingPaymentsPanel = observer(function PendingPaymentsPanel({ onOrderCreated, onCountChanged, showsAll = false, startDate, endDate }: PendingPaymentsPanelProps) {
  // The property only gives the starting value; after that the checkbox decides.
  const [showAll, setShowAll] = useState(showsAll);
  const isInSight = useInSight();
  // Not narrowed by the chosen days. Shown in reverse order through a copy, which leaves the
  // service's own list as it is. Where a payment is in both lists, the open entry is the one
  // shown, so no key occurs twice.
  const open = paymentsToSee();
  const ended = useEnded(showAll, startDate, endDate);
  // One that ends in this moment is read before the till has noticed.
  const shown = [...open.toReversed(), ...ended.filter(({ payOrderNo }) => !open.some((other) => other.payOrderNo === payOrderNo))];
  // Runs after rendering, so the parent may set its own state from the callback.
  useEffect(() => onCountChanged?.(open.length), [onCountChanged, open.length]);
  return (
    <section className={styles.panel}>
      <header>
        <WarningIcon size={22} />
        {S('dialogs.pending_payments.title')} <b>{shown.length}</b>
        {startDate && <bdi className={styles.days}>{daysText(startDate, endDate)}</bdi>}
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
        <PaymentCard key={payment.payOrderNo} payment={payment} desk={{ onOrderCreated, isInSight }} />
      ))}
    </section>
  );
});

/** What nobody pays for is worth what it brings to the account. */
function worthOf({ amount, purpose }: PendingPayment): string {
  // These amounts are in yuan, unlike the cents that other payment widgets take, so 12.5 is shown
  // as ¥12.50.
  if (amount > 0 || purpose.kind !== 'member') return `¥${amount.toFixed(2)}`;
  // Reached only by a member's move with nothing to pay. A move of 50 is shown as the word for
  // points and 50 where its rule counts points, otherwise as ¥50.00.
  const { kind, amount: moved } = purpose.move;
  return moveRules[kind].figure === 'points' ? `${S('checkout.points')} ${moved}` : `¥${moved.toFixed(2)}`;
}

/**
 * A reason without an entry in `reasons` is shown through `inOwnWords`, and empty parts drop out
 * before the rest is joined. A payment being returned that was not `taken` reads as being
 * cancelled. Of "2026-12-23T14:05:09" the card shows "12-23 14:05".
 */
const PaymentCard = observer(function PaymentCard({ payment, desk }: ComponentProps<typeof PaymentActions>) {
  const { payOrderNo, method, amount, status, reason, message, createdAt, channel, taken } = payment;
  const { color, Icon } = lookOf(method);
  // A channel without a known name appears under its stored key; a payment without a channel
  // leaves this part out.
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
        <i data-status={status}>{S(status === 'returning' && !taken ? 'payments.being_cancelled' : `payments.status.${status}`)}</i>
      </span>
      <span className={styles.buttons}>
        <PaymentActions payment={payment} desk={desk} />
      </span>
    </article>
  );
});
