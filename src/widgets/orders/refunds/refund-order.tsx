/*
 * Leads a refund from the first look at the order to its last message. refundOrder first goes on
 * with an interrupted refund, then turns away orders with nothing left, asks about what other
 * tills did, and lets the cashier decide in the dialog. Both a new and a resumed refund end in
 * conclude, which turns the service's outcome into a dialog or message and repeats as long as the
 * cashier chooses to carry on. Errors thrown on the way end in one failure notice.
 */
import { database } from '../../../database/database-helper';
import { inOwnWords } from '../../../l10n/known-phrases';
import { S } from '../../../l10n/localization-service';
import type { Order } from '../../../models/order';
import type { Refund } from '../../../models/refund';
import { leftOfOrder } from '../../../services/orders/refunds/refund-plan';
import { refundBasis } from '../../../services/orders/refunds/refund-store';
import { type RefundOutcome, RefundService } from '../../../services/orders/refunds/refunds';
import { soldCard } from '../../../services/orders/refunds/sold-card';
import { soldProducts } from '../../../services/orders/sold-products';
import { debugLog } from '../../../utils/debug-logger';
import { errorText } from '../../../utils/error-text';
import { shared } from '../../../utils/registry';
import { confirm, notice } from '../../shell/layers/confirm';
import { ErrorIcon } from '../../shell/icons';
import { MessageBar } from '../../shell/messages/message-bar';
import { ask, navigator } from '../../shell/layers/navigator';
import { RefundDialog } from './refund-dialog';
import { NotStoredDialog, RefundingDialog, RefundStoppedDialog, RefundSuccessDialog, type StopDecision, UnfinishedRefundDialog } from './refund-outcomes';
import { printNewRefund } from './refund-slips';

/** Refunds an order as the cashier decides, or goes on with the refund of it that is under way. */
export async function refundOrder(id: number): Promise<void> {
  try {
    const basis = await refundBasis(database(), id);
    const { order, payments, refunds } = basis;
    // Has to come before the check for what is left, so that a begun refund is picked up first. A
    // pending refund without steps has nothing to resume and is passed over.
    const unfinished = refunds.find(({ status, steps }) => status === 'pending' && steps);
    // The await matters: a bare return would let a failure in goOn slip past the catch below.
    if (unfinished) return await goOn(unfinished);
    if (order.status === 'refunded' || leftOfOrder(order, payments, refunds) <= 0) return tellNothingLeft(order);
    if (!(await isKnownToCashier(order))) return;
    const decision = await ask(RefundDialog, { ...basis, products: await soldProducts(order.items) }, { dismissible: false, name: 'RefundDialog' });
    if (decision) await conclude(() => shared(RefundService).refund(order, decision.wish), decision.printsSlip);
  } catch (error) {
    debugLog(`❌ 退款失败: ${errorText(error)}`);
    await tellFailure(errorText(error));
  }
}

/** What other tills have done with the order, or with what it sold, is for the cashier to know first. */
async function isKnownToCashier(order: Order): Promise<boolean> {
  const { orderType } = order;
  // An order without a type counts as one of this till's kind. Saying no here spares the card
  // lookup.
  if (orderType && orderType !== 'pos' && !(await agree(S('refund_dialog.elsewhere'), S('refund_dialog.elsewhere_checked')))) return false;
  const card = await withProgress(() => soldCard(order));
  // No card means there is nothing to ask. Zero uses settle it only when the figure is certain; an
  // uncertain zero is still put to the cashier.
  if (!card || (card.isCertain && card.used <= 0)) return true;
  const uses = S('refund_dialog.card_used', { used: card.used, total: card.total });
  return agree(card.isCertain ? uses : `${uses}\n${S('refund_dialog.card_uncertain')}`, S('order_management.refund_go_on'));
}

/**
 * Anything but a clear true, such as a closed dialog, counts as no.
 */
const agree = async (content: string, yes: string): Promise<boolean> => (await confirm({ title: S('refund_dialog.title'), content, yes, danger: true })) === true;

/**
 * Both an order given back and one that never had money to return end up here; the amount
 * refunded, with null as 0, picks the wording.
 */
const tellNothingLeft = ({ refundAmount }: Order): void => MessageBar.show(S((refundAmount ?? 0) > 0 ? 'order_management.order_fully_refunded' : 'order_management.nothing_to_refund'), { kind: 'warning' });

const tellFailure = (message: string): Promise<void> => notice({ title: S('order_management.refund_failed'), icon: <ErrorIcon size={28} />, content: S('refund_dialog.failed', { reason: inOwnWords(message) }) });

async function goOn(refund: Refund): Promise<void> {
  const decision = await ask(UnfinishedRefundDialog, { refund });
  // The choice about the slip belongs to RefundDialog, which is not shown here, so a resumed
  // refund prints one.
  if (decision === 'go on') await conclude(() => shared(RefundService).resume(refund), true);
  else if (decision === 'give up') await giveUp(refund);
}

async function giveUp(refund: Refund): Promise<void> {
  // The service can decline to drop the refund; the cashier is then told that it is kept.
  if (!(await shared(RefundService).giveUp(refund))) MessageBar.show(S('order_management.refund_kept'), { kind: 'warning' });
}

/** Carries a refund on until it is done, or the cashier leaves it for later. */
async function conclude(work: () => Promise<RefundOutcome>, printsSlip: boolean): Promise<void> {
  const outcome = await withProgress(work);
  switch (outcome.state) {
    case 'completed':
      await ask(RefundSuccessDialog, outcome, { dismissible: false });
      // Nobody waits for a printer.
      if (printsSlip) void printNewRefund(outcome.refund);
      return;
    case 'refused':
    case 'open': {
      // Closing the dialog without a button gives a default. A refused part did not go back, so
      // the refund is given up; an open one may have, so it is left for later.
      const decision = (await ask(RefundStoppedDialog, { outcome })) ?? (outcome.state === 'refused' ? 'give up' : 'later');
      if (decision === 'give up') return giveUp(outcome.refund);
      // Starts over with the new outcome, so several parts can stop one after another, and the
      // choice about the slip is carried along.
      return decision === 'later' ? undefined : conclude(() => decide(outcome, decision), printsSlip);
    }
    case 'not stored':
      return ask(NotStoredDialog, outcome, { dismissible: false });
    case 'impossible':
      return tellImpossible(outcome);
    case 'busy':
      return MessageBar.show(S('refund_dialog.under_way'));
    // Ends without a message.
    case 'waiting':
  }
}

type Stopped = Extract<RefundOutcome, { state: 'refused' | 'open' }>;

/**
 * Trying again resumes the whole refund; 'returned' and 'cash' are recorded for the very step that
 * stopped.
 */
const decide = ({ refund, step }: Stopped, decision: Exclude<StopDecision, 'give up' | 'later'>): Promise<RefundOutcome> =>
  decision === 'again' ? shared(RefundService).resume(refund) : shared(RefundService).decide(refund, step, decision);

/** Most refunds are done before anybody could read that they are under way. */
const shownAfter = 250;

async function withProgress<Result>(work: () => Promise<Result>): Promise<Result> {
  // Does nothing until the dialog is open, so work that ends early can call it all the same.
  let close = (): void => undefined;
  const timer = setTimeout(() => ({ close } = navigator().openDialog(RefundingDialog, {}, { dismissible: false })), shownAfter);
  try {
    return await work();
  } finally {
    // Work of 100 ms stops the timer and no dialog appears; work of 400 ms shows it from 250 on
    // and closes it here. Being in finally, this also runs when the work throws, so the progress
    // dialog, which cannot be dismissed, does not stay behind.
    clearTimeout(timer);
    close();
  }
}

type Impossible = Extract<RefundOutcome, { state: 'impossible' }>;

/**
 * Functions, so that the text is looked up when it is shown and not when the module loads. The
 * type demands an entry for every reason but 'failed', which brings its own message.
 */
const reasons: Readonly<Record<Exclude<Impossible['reason'], 'failed'>, () => string>> = {
  nothing: () => S('order_management.order_fully_refunded'),
  'too much': () => S('refund_dialog.amount_exceed_max'),
  'too many': () => S('refund_dialog.amount_exceed_max'),
  'only whole': () => S('refund_dialog.only_whole'),
  'being settled': () => S('order_management.being_settled'),
  'no right': () => S('rights.missing', { right: S('rights.refund') }),
};

async function tellImpossible({ reason, message }: Impossible): Promise<void> {
  if (reason === 'failed') return tellFailure(message);
  MessageBar.show(reasons[reason](), { kind: 'error' });
}
