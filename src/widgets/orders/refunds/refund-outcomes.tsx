/*
 * Holds the dialogs that refundOrder shows while a refund runs, when it has ended, and when it
 * needs a person. None of them touches the refund: they draw what they are given and hand the
 * cashier's choice to close, on which the caller acts. Stopped and unfinished refunds return a
 * decision, while success and failed storing just wait to be acknowledged.
 */
import type { ReactNode } from 'react';
import { inOwnWords } from '../../../l10n/known-phrases';
import { S } from '../../../l10n/localization-service';
import type { Refund } from '../../../models/refund';
import { canBeCash } from '../../../services/orders/refunds/refund-plan';
import type { RefundOutcome } from '../../../services/orders/refunds/refunds';
import { Money } from '../../../utils/money';
import { TouchButton } from '../../kit/touch-button';
import { Wheel } from '../../kit/wheel';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { CheckCircleIcon, ErrorIcon, WarningIcon } from '../../shell/icons';
import type { DialogProps } from '../../shell/layers/navigator';
import { refundWays } from './refund-look';
import styles from './refund-outcomes.module.css';
import { RefundSteps, stepName } from './refund-steps';

/**
 * Picks one outcome out of the union by its state. The success and not-stored dialogs get that
 * outcome spread out as their props; the stopped dialog gets it whole.
 */
type Outcome<State extends RefundOutcome['state']> = Extract<RefundOutcome, { state: State }>;

const warningSign = <span className={styles.warning}><WarningIcon size={28} /></span>;
const errorSign = <span className={styles.error}><ErrorIcon size={28} /></span>;

/**
 * Has no button: withProgress opens it as not dismissible and closes it when the work ends.
 */
export const RefundingDialog = () => (
  <div className={styles.progress}>
    <Wheel size={32} />
    {S('refund_dialog.under_way')}
  </div>
);

/** What the cashier must not miss: how much to hand out. */
export function RefundSuccessDialog({ refund, cash, close }: Outcome<'completed'> & DialogProps<void>) {
  // The large figure is the whole refund, the cash just the part to hand out: of ¥50.00 with
  // ¥20.00 in cash, the last paragraph names 20.00. Without cash it is left out.
  return (
    <div className={styles.success}>
      <CheckCircleIcon size={84} />
      <h2>{S('order_management.refund_success')}</h2>
      <strong>¥{Money.format(refund.amount)}</strong>
      {refundWays(refund).map((way) => (
        <small key={way}>{way}</small>
      ))}
      {cash > 0 && (
        <p>
          {S('order_management.hand_out_cash')} <b>¥{Money.format(cash)}</b>
        </p>
      )}
      <TouchButton kind="go" size="large" wide onClick={() => close()}>
        {S('order_management.confirm')}
      </TouchButton>
    </div>
  );
}

/**
 * 'give up' and 'later' end the work on the refund for now; the other three carry it on and may
 * lead back to this dialog.
 */
export type StopDecision = 'again' | 'returned' | 'cash' | 'give up' | 'later';

/** A part that does not go back, or of which nobody knows whether it did: a person decides. */
export function RefundStoppedDialog({ outcome: { state, step, message, refund }, close }: { outcome: Outcome<'refused' | 'open'> } & DialogProps<StopDecision>) {
  // Decides in both branches below whether cash is offered in place of the way that stopped.
  const isCashPossible = canBeCash(step);
  const button = (decision: StopDecision, text: ReactNode, kind?: 'primary' | 'danger') => (
    <TouchButton kind={kind} onClick={() => close(decision)}>
      {text}
    </TouchButton>
  );
  // A single step is already told by Part, so the list appears from two steps on.
  const steps = refund.steps && refund.steps.length > 1 && <RefundSteps steps={refund.steps} isUnderWay />;
  // Nobody knows yet whether this part went back, so there is no giving up here, only looking
  // again, waiting, or stating what was found.
  if (state === 'open') {
    const actions = (
      <>
        {isCashPossible && button('cash', S('order_management.refund_checked_cash'))}
        {button('returned', S('order_management.refund_checked_returned'))}
        {button('later', S('order_management.refund_later'))}
        {button('again', S('order_management.refund_ask_again'), 'primary')}
      </>
    );
    return (
      <DialogFrame title={S('order_management.refund_unknown')} icon={warningSign} width={720} actions={actions}>
        <Part step={step} />
        {message && <p>{inOwnWords(message)}</p>}
        <p>{S('order_management.refund_unknown_hint')}</p>
        {steps}
      </DialogFrame>
    );
  }
  // From here on the part was refused.
  const title = step.method === 'balance' ? S('refund_dialog.balance_failed') : S('order_management.original_refund_failed');
  // Whoever is gone has no card: no network will mend that.
  const balanceReason = message === S('members.refund_no_card') ? S('refund_dialog.no_card') : S('refund_dialog.balance_failed_hint', { reason: inOwnWords(message) });
  // Where cash is possible it is the way out; where it is not, the cashier can state that the part
  // was settled otherwise. So there is a way on besides retrying and cancelling.
  const actions = (
    <>
      {button('give up', S('order_management.cancel'))}
      {button('again', S('common.retry'))}
      {isCashPossible ? button('cash', S('order_management.cash_refund_btn'), 'danger') : button('returned', S('order_management.refund_settled_otherwise'))}
    </>
  );
  return (
    <DialogFrame title={title} icon={warningSign} width={560} actions={actions}>
      <Part step={step} />
      <p>{step.method === 'balance' ? balanceReason : `${S('order_management.original_refund_failed')}: ${inOwnWords(message)}`}</p>
      {isCashPossible && <p>{S('order_management.change_to_cash')}</p>}
      {steps}
    </DialogFrame>
  );
}

const Part = ({ step }: Pick<Outcome<'open'>, 'step'>) => (
  <p className={styles.part}>
    {stepName(step)} <b>¥{Money.format(step.amount)}</b>
  </p>
);

/** An order is refunded once at a time: what was begun is ended first. */
export function UnfinishedRefundDialog({ refund, close }: { refund: Refund } & DialogProps<'go on' | 'give up'>) {
  // Giving up is offered as long as no step has an answer other than a refusal: refused and
  // unanswered steps allow it, a single done one rules it out. The steps exist because refundOrder
  // sends only refunds with steps here.
  const canBeGivenUp = refund.steps!.every(({ answer }) => !answer || answer.state === 'refused');
  // Going on is offered in any case. If the dialog is closed without a choice, the refund stays as
  // it is and is found again the next time.
  const actions = (
    <>
      {canBeGivenUp && <TouchButton onClick={() => close('give up')}>{S('order_management.refund_give_up')}</TouchButton>}
      <TouchButton kind="primary" onClick={() => close('go on')}>
        {S('order_management.refund_go_on')}
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={S('order_management.refund_interrupted')} icon={warningSign} width={560} actions={actions}>
      <p className={styles.part}>
        {S('refund_dialog.refund_amount_label')} <b>¥{Money.format(refund.amount)}</b>
      </p>
      <RefundSteps steps={refund.steps!} isUnderWay />
    </DialogFrame>
  );
}

/** The money is back, or about to be, and the books could not be written. The till tries again by itself. */
export function NotStoredDialog({ refund, close }: Outcome<'not stored'> & DialogProps<void>) {
  // Counts the steps that were answered as done, in cents so that the sum stays exact: ¥18.35 done
  // and ¥5.00 refused give 1835. A refund without steps gives 0.
  const sent = (refund.steps ?? []).reduce((cents, { answer, amount }) => cents + (answer?.state === 'done' ? Money.yuanToCents(amount) : 0), 0);
  const actions = (
    <TouchButton kind="primary" onClick={() => close()}>
      {S(sent ? 'refund_dialog.understood' : 'common.ok')}
    </TouchButton>
  );
  // Zero means that no step is known to have paid out, so the dialog speaks of the failed storing
  // alone.
  if (!sent) {
    return (
      <DialogFrame title={S('refund_dialog.not_stored')} icon={errorSign} actions={actions}>
        {S('refund_dialog.not_stored_causes')}
        <p className={styles.note}>{S('refund_dialog.not_stored_hint')}</p>
      </DialogFrame>
    );
  }
  // Money did go back, so the amount comes first, then that the books follow later. The sum is in
  // cents, which is why it goes through display and not format.
  return (
    <DialogFrame title={S('refund_dialog.sent_not_stored')} icon={warningSign} width={560} actions={actions}>
      <p className={styles.good}>{S('refund_dialog.sent', { amount: Money.display(sent) })}</p>
      <p className={styles.bad}>{S('refund_dialog.stored_later')}</p>
      <p className={styles.note}>{S('refund_dialog.sent_hint', { number: refund.orderNo })}</p>
    </DialogFrame>
  );
}
