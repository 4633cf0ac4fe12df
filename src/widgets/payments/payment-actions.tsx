/*
 * Makes a button of each action that a payment allows and carries out the one pressed. The payment
 * is handed in as it stood when the button was drawn, so the actions look it up again by its
 * payOrderNo after every wait that can change it. Most of them end in tellNews, which turns the
 * standing into words, and result, which shows these as a dialog, as a passing notice, or not at
 * all after another login. Settling and cancelling may put questions to a person on the way.
 */
import { when } from 'mobx';
import { inOwnWords } from '../../l10n/known-phrases';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { PendingPayment } from '../../models/payment-record';
import { SaleStore } from '../../services/cart/sale-store';
import { decideMove, isUndecided } from '../../services/members/money/member-money';
import { noteTakenBack } from '../../services/payments/cash-returns';
import { cashOwed, isByHand, OpenPayments } from '../../services/payments/open-payments';
import { actionsFor, type PaymentAction } from '../../services/payments/payment-list';
import { newsOf, type PaymentNews } from '../../services/payments/payment-news';
import { PendingPaymentService } from '../../services/payments/pending-payment-service';
import { tell } from '../../services/shell/notices';
import { Money } from '../../utils/money';
import { pause } from '../../utils/pause';
import { shared } from '../../utils/registry';
import { TouchButton } from '../kit/touch-button';
import { CheckCircleIcon, ErrorIcon } from '../shell/icons';
import { confirm, notice } from '../shell/layers/confirm';

/** Milliseconds in which a channel usually says how a payment or a refund has ended. */
const closedWithin = 3000;

/**
 * Settle is left out because its label depends on the payment; labelOf builds it from
 * settlementOf.
 */
const actionLabels: Readonly<Record<Exclude<PaymentAction, 'settle'>, TextKey>> = {
  ask: 'dialogs.pending_payments.query_status',
  undo: 'dialogs.pending_payments.cancel_order',
  confirm: 'dialogs.pending_payments.confirm_payment',
  book: 'dialogs.pending_payments.create_order',
  remove: 'dialogs.pending_payments.delete_record',
};
const actionKinds = { ask: 'primary', undo: 'danger', confirm: 'go', book: 'go', settle: undefined, remove: undefined } as const;

/** Where somebody looks at the payments. */
interface Desk {
  /** Something was stored from there. */
  onOrderCreated: () => void;
  /** Channels can take their time: whoever sells by then is told in passing, and asked nothing. */
  isInSight: () => boolean;
  /** How a payment stands after the login, nobody here knows. */
  isSameLogin: () => boolean;
  /** Yuan. Who is told in passing must not take it for what the next customer pays. */
  amount: number;
}

/**
 * Function declarations are hoisted, so the table can name them ahead of their code. The Record
 * type asks for an entry for each action.
 */
const actions: Readonly<Record<PaymentAction, (payment: PendingPayment, desk: Desk) => Promise<void>>> = { ask: query, undo: cancel, confirm: confirmByHand, book: bookNow, settle, remove };

/** What somebody has done where the money cannot go back by itself. */
function settlementOf(payment: PendingPayment): 'handed_back' | 'looked_after' | 'not_paid' {
  // Cash goes first: a payment that was taken and has cash owed counts as handed back. The answer
  // is also part of text keys, so renaming one breaks its texts.
  if (cashOwed(payment) > 0) return 'handed_back';
  return payment.taken ? 'looked_after' : 'not_paid';
}

/**
 * Money for a member is credited and makes no order, hence a label of its own.
 */
function labelOf(action: PaymentAction, payment: PendingPayment): TextKey {
  if (action === 'settle') return `dialogs.pending_payments.${settlementOf(payment)}`;
  return action === 'book' && payment.purpose.kind === 'member' ? 'dialogs.pending_payments.book' : actionLabels[action];
}

/** What a person can do about a payment on the list. */
export const PaymentActions = ({ payment, desk }: { payment: PendingPayment; desk: Pick<Desk, 'onOrderCreated' | 'isInSight'> }) =>
  actionsFor(payment).map((action) => (
    <TouchButton key={action} kind={actionKinds[action]} onClick={() => actions[action](payment, { ...desk, isSameLogin: shared(PendingPaymentService).rememberLogin(), amount: payment.amount })}>
      {S(labelOf(action, payment))}
    </TouchButton>
  ));

async function result({ isInSight, isSameLogin, amount }: Desk, isGood: boolean, title: TextKey, content: string): Promise<void> {
  // Checked at the very end, since the login can change during any wait before it. A passing
  // notice names the amount only above 0.
  if (!isSameLogin()) return;
  if (isInSight()) await notice({ title: S(title), content, icon: isGood ? <CheckCircleIcon size={28} /> : <ErrorIcon size={28} /> });
  else tell(`${S('dialogs.pending_payments.title')}${amount > 0 ? ` ¥${Money.format(amount)}` : ''} · ${S(title)}: ${content}`, { kind: isGood ? 'success' : 'warning', seconds: 10 });
}

/** The money has come, and what it was for is not in the books yet. */
async function whyNotBooked({ purpose }: PendingPayment, message: string): Promise<string> {
  if (purpose.kind === 'member' || purpose.kind === 'timesCard') return inOwnWords(message);
  // A sale that was set aside has all its money; held, the rest is still to be paid.
  if (purpose.kind !== 'sale' || (await shared(SaleStore).aside()).includes(purpose.saleId)) return S('cashier.order_save_failed');
  // Only a sale that is not set aside gets here. If the store still has it, it waits for the rest
  // of its money; if not, the message has to explain.
  return (await shared(SaleStore).find(purpose.saleId)) ? S('payments.part_paid') : inOwnWords(message);
}

/** Whatever was asked or decided: the payment can have gone on meanwhile, and is told of as it stands. */
async function tellNews(payment: PendingPayment, news: PaymentNews, desk: Desk): Promise<void> {
  // What the payment was for comes from the payment, how it stands from the news.
  const { payOrderNo, purpose } = payment;
  const { status, orderNo, taken, message } = news;
  const payments = shared(PendingPaymentService);
  switch (status) {
    case 'confirmed': {
      // Before the notice, so the desk learns of it without waiting until somebody has closed
      // that. Without an order number the text just says paid.
      desk.onOrderCreated();
      const booked = purpose.kind === 'member' ? S('dialogs.pending_payments.credited') : orderNo && S('payments.order_made', { number: orderNo });
      return result(desk, true, 'dialogs.pending_payments.payment_success', booked || S('payments.paid'));
    }
    case 'paid': {
      const why = await whyNotBooked(payment, message);
      // A part paid is good news, the other reasons are not. The answer is plain text, so it is
      // told apart by comparing texts.
      return result(desk, why === S('payments.part_paid'), 'dialogs.pending_payments.payment_success', why);
    }
    case 'returning': {
      // Nothing taken means that the cancellation still runs and money may yet come. Once taken,
      // it is either on its way back or stuck, and then the message says why.
      if (!taken) return result(desk, true, 'payments.being_cancelled', S('payments.may_still_come'));
      const isUnderWay = payments.isGivingBack(payOrderNo);
      return result(desk, isUnderWay, 'payments.status.returning', isUnderWay ? S('payments.going_back') : inOwnWords(message));
    }
    case 'cancelled':
      return result(desk, true, 'dialogs.pending_payments.cancel_success', S(taken ? 'payments.given_back' : 'payments.nothing_taken'));
    case 'failed':
      return result(desk, true, 'dialogs.pending_payments.query_complete', inOwnWords(message) || S('payments.not_paid'));
    default: {
      // Still unconfirmed means that the channel has yet to decide, which is no failure. Otherwise
      // the question itself counts as failed.
      const isAwaited = payments.unconfirmed.has(payOrderNo);
      return result(desk, isAwaited, isAwaited ? 'dialogs.pending_payments.query_complete' : 'dialogs.pending_payments.query_failed', isAwaited ? S('payments.still_waiting') : inOwnWords(message));
    }
  }
}

async function query(payment: PendingPayment, desk: Desk): Promise<void> {
  return tellNews(payment, await shared(PendingPaymentService).query(payment.payOrderNo), desk);
}

/** Where the figures of a card do not tell whether money was credited, somebody has to look there. */
async function isFoundThere({ payOrderNo }: PendingPayment, wasMade: boolean, { isInSight }: Desk): Promise<boolean> {
  // True comes only after decideMove has stored the finding, so callers try again just then. Out
  // of sight nobody is asked, and a no leaves the matter undecided.
  if (!(await isUndecided(payOrderNo)) || !isInSight()) return false;
  const question = wasMade ? 'payments.is_there' : 'payments.is_not_there';
  if (!(await confirm({ title: S('payments.check_account'), content: S(question), yes: S(`${question}_yes`), danger: !wasMade }, { dismissible: false }))) return false;
  await decideMove(payOrderNo, wasMade);
  return true;
}

async function cancel(payment: PendingPayment, desk: Desk): Promise<void> {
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
  // The second try comes only after somebody has found that the account was not credited.
  const isFree = (await undo()) || ((await isFoundThere(payment, false, desk)) && (await undo()));
  const standing = (): PendingPayment | undefined => shared(OpenPayments).find(payOrderNo);
  // Looked up again, because undo can have changed it.
  const now = standing();
  // Whoever undoes it here has the customer's cash to give back.
  if (now?.status === 'returning' && isByHand(now) && cashOwed(now) > 0) return settle(now, desk);
  // An undone payment can stay in returning for a moment. Waiting up to 3000 ms lets the news tell
  // the end of it; a timeout rejects and is swallowed, and the news then tells what stands so far.
  // A record that is gone ends the wait too.
  if (isFree) await when(() => standing()?.status !== 'returning', { timeout: closedWithin }).catch(() => undefined);
  const news = await newsOf(payOrderNo);
  // A payment confirmed meanwhile is told as such, though the undo failed.
  if (isFree || news.status === 'confirmed') return tellNews(payment, news, desk);
  return result(desk, false, 'dialogs.pending_payments.cancel_failed', inOwnWords(news.message));
}

async function confirmByHand(payment: PendingPayment, desk: Desk): Promise<void> {
  const title = S('dialogs.pending_payments.confirm_received');
  const content = `${title} ¥${payment.amount.toFixed(2)} ${S('dialogs.pending_payments.payment_suffix')}`;
  if (!(await confirm({ title, content, yes: S('dialogs.pending_payments.confirm_payment') }, { dismissible: false }))) return;
  await shared(PendingPaymentService).confirmByHand(payment.payOrderNo);
  // The press is not taken for the outcome: the standing is read afterwards.
  await tellNews(payment, await newsOf(payment.payOrderNo), desk);
}

async function bookNow(payment: PendingPayment, desk: Desk): Promise<void> {
  const book = (): Promise<boolean> => shared(PendingPaymentService).bookAgain(payment.payOrderNo);
  // Booked again only if the first try failed and somebody has seen the money in the account. How
  // the second went shows in the news.
  if (!(await book()) && (await isFoundThere(payment, true, desk))) await book();
  await tellNews(payment, await newsOf(payment.payOrderNo), desk);
}

/**
 * Asks the channel, then the person, and only then stores what was done by hand. If the payment
 * turns out otherwise on the way, its standing is told instead.
 */
async function settle(payment: PendingPayment, desk: Desk): Promise<void> {
  const { payOrderNo, memberCardNo } = payment;
  const payments = shared(PendingPaymentService);
  // The channel may have given it back since it was last asked, or still wait for the customer.
  const news = (!payment.taken || payments.isGivingBack(payOrderNo)) && (await Promise.race([payments.query(payOrderNo), pause(closedWithin)]));
  // Money that was taken and is not on its way back skips the query, and a channel slower than
  // 3000 ms gives no news: both go on to the question. So does a payment that is still returning
  // and no longer awaited.
  if (news && (news.status !== 'returning' || payments.unconfirmed.has(payOrderNo))) return tellNews(payment, news, desk);
  const settlement = settlementOf(payment);
  const tellStanding = async (): Promise<void> => tellNews(payment, await newsOf(payOrderNo), desk);
  // Kept from the moment the button was drawn, and passed on to returnedByHand as well, since
  // money can also come while the dialog stands.
  const { taken: wasTaken } = payment;
  // The money has only come with that question: what nobody had paid is something else than what must go back.
  if (shared(OpenPayments).find(payOrderNo)?.taken !== wasTaken) return tellStanding();
  if (!desk.isInSight()) return;
  // Nothing owed in cash is 0 and falls through to the whole payment: 0 owed of 35.8 asks about
  // 35.80.
  const amount = Money.format(cashOwed(payment) || payment.amount);
  const inCash = settlement === 'handed_back';
  // Cash is due while the channel is also giving the money back, so the customer could get it
  // twice. The dialog therefore asks to look at the account or the phone first.
  const isUnsure = inCash && payments.isGivingBack(payOrderNo);
  const content = (
    <>
      {isUnsure && <p>{S(memberCardNo ? 'payments.look_at_account_first' : 'payments.look_at_phone_first')}</p>}
      {S(`dialogs.pending_payments.${settlement}_question`, { amount })}
    </>
  );
  const isSettled = await confirm({ title: S(`dialogs.pending_payments.${settlement}`), content, danger: isUnsure, ...(isUnsure && { yes: S('payments.not_received'), no: S('payments.received') }) });
  // When unsure, no means that the customer has received the money. Compared with false, because a
  // dialog that ends without an answer must not pass for that.
  if (isUnsure && isSettled === false) return payments.refundSeen(payOrderNo);
  if (!isSettled) return;
  const givenTwice = await payments.returnedByHand(payOrderNo, { inCash, wasTaken });
  // Null means that nothing was given twice. If the payment is still returning after that, it was
  // not settled, and its standing is told; otherwise settle ends without a word.
  if (givenTwice === null) return shared(OpenPayments).find(payOrderNo)?.status === 'returning' ? tellStanding() : undefined;
  const wasTakenBack = await confirm({ title: S('payments.given_twice'), content: S('payments.take_back', { amount }), yes: S('payments.taken_back'), no: S('payments.customer_gone') }, { dismissible: false });
  // Noted only if the customer has handed the cash back.
  if (wasTakenBack) await noteTakenBack(givenTwice);
}

/**
 * Goes straight to the store of open payments: neither the channel is asked nor any news told.
 */
async function remove({ payOrderNo }: PendingPayment): Promise<void> {
  if (await confirm({ title: S('dialogs.pending_payments.delete_record'), content: S('common.confirm_delete'), yes: S('common.delete'), danger: true }, { dismissible: false })) await shared(OpenPayments).remove(payOrderNo);
}
