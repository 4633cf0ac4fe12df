/*
 * Decides, per kind of move, how a member's balance, points or debt change, which request carries
 * the change and which texts the user gets. The caller picks an entry by the kind, works out the
 * new figures from the ones just read for the member, lets the entry refuse them, and only then
 * sends. Booking and the audit trail work from a record holding the figures before and after. The
 * small helpers build new figure objects and leave the old ones as they were, so both can be
 * compared. No state is kept here.
 */
import type { Executor } from '../../../database/executor';
import type { TextKey } from '../../../l10n/text-keys';
import type { MemberFigure, MemberMove, MoveKind } from '../../../models/member-move';
import { S } from '../../../l10n/localization-service';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { OperationLogService } from '../../logs/operation-log-service';
import type { ServerAnswer } from '../../sync/server-client';
import { type Booked, type MemberFigures, plus, type Sending, sourceOf } from './member-figures';
import { noteCorrection, noteDebt, noteOrderPoints, notePayment, notePointsCorrection, notePrincipal, noteRecharge, noteRefundedPoints } from './member-ledger';
import { recharge, sendAdjustment, sendDebt, sendPoints, sendToMiniProgram } from './member-requests';

/** What the user is told. */
interface Words {
  /**
   * Shown when the card number is blank after trimming, unless the move was already sent: then its
   * fate counts as unknown.
   */
  noCard: TextKey;
  offline: TextKey;
  /** Nothing was sent, since not even the member could be read. */
  noAnswer: TextKey;
  /** For a server that refuses without a reason. */
  refused: TextKey;
}

export interface MoveRule {
  /**
   * Moves of one card wait for each other by this value. Principal and gift share 'balance', so an
   * undecided payment can hold up a recharge, but not a points or debt move.
   */
  figure: MemberFigure;
  /**
   * Must depend on its arguments alone: it runs before sending, and again from the stored figures
   * when somebody decides later that the move has happened.
   */
  after: (before: MemberFigures, move: MemberMove) => MemberFigures;
  /**
   * Runs after the sending has been noted, so a break-off here leaves a trace to settle. A
   * rejected promise is treated as an unclear answer, not as a refusal.
   */
  send: (sending: Sending) => Promise<ServerAnswer>;
  words: Words;
  /** Why the member's figures do not allow it. */
  refusal?: (before: MemberFigures, after: MemberFigures, move: MemberMove) => string | null;
  /** Its history on the till. */
  book?: (txn: Executor, booked: Booked) => Promise<unknown>;
  /** For the audit trail, where staff decide about the amount. */
  log?: (booked: Booked) => Promise<void>;
}

/** Adds to the two parts of the balance. */
const credited = (before: MemberFigures, principal: number, gift = 0): MemberFigures => ({
  ...before,
  principal: plus(before.principal, principal),
  gift: plus(before.gift, gift),
  total: plus(before.total, plus(principal, gift)),
});

const pointed = (before: MemberFigures, points: number): MemberFigures => ({ ...before, points: plus(before.points, points) });

/**
 * The change is the signed amount that was asked for, not the difference between the two figures.
 */
const correctionOf = ({ name, move, before, after }: Booked, part: 'principal' | 'gift' | 'points') => ({
  memberName: name,
  phone: move.cardNo,
  before: before[part],
  after: after[part],
  change: move.amount,
  remark: move.remark ?? '',
});

/**
 * The groups leave out noCard or refused where the kinds differ, and each entry adds them. In a
 * spread the later key wins, which is how a correction replaces noAnswer.
 */
const usual = { offline: 'members.offline', noAnswer: 'members.offline' } as const;
const correction = { ...usual, noAnswer: 'members.try_again', refused: 'members.not_adjusted' } as const;
const debt = { ...usual, noCard: 'members.debt_no_card', refused: 'members.debt_refused' } as const;

/** Gifts pay first. */
function paid(before: MemberFigures, { amount }: MemberMove): MemberFigures {
  // Never more than the gift at hand. Paying 50 with principal 100 and gift 20 takes 20 from the
  // gift and 30 from the principal, leaving 70, 0 and a total of 70.
  const gift = Math.min(amount, before.gift);
  return credited(before, plus(gift, -amount), -gift);
}

/**
 * The Record type demands an entry for every MoveKind, so a new kind does not compile until its
 * rule is written. Callers take the functions out of the entry before calling them, so none may
 * rely on "this".
 */
export const moveRules: Readonly<Record<MoveKind, MoveRule>> = {
  pay: {
    figure: 'balance',
    after: paid,
    send: (sending) => sendToMiniProgram(sending, 'deductBalance', {}),
    book: notePayment,
    words: {
      noCard: 'members.pay_no_card',
      offline: 'members.pay_offline',
      noAnswer: 'members.pay_no_answer',
      refused: 'members.pay_refused',
    },
  },
  refund: {
    figure: 'balance',
    // The whole amount goes to the principal, even if gifts paid a part of the order.
    after: (before, { amount }) => credited(before, amount),
    // The same request as a staff correction of the principal, told apart by its remark and source
    // number.
    send: (sending) => sendAdjustment(sending, 'adjust_principal_balance', { remark: '退款回退余额', source_no: sourceOf(sending) }),
    book: notePrincipal('refund', 'refund', '退款回退余额'),
    words: { ...usual, noCard: 'members.refund_no_card', refused: 'members.refund_refused' },
  },
  recharge: {
    figure: 'balance',
    // With amount 100 and bonus 20, principal grows by 100, gift by 20 and total by 120. An
    // undefined bonus counts as 0.
    after: (before, { amount, bonus }) => credited(before, amount, bonus),
    send: (sending) => recharge(sending),
    book: noteRecharge,
    log: ({ name, move }) => shared(OperationLogService).logMemberRecharge({ memberName: name, amount: move.amount, gift: move.bonus }),
    words: { noCard: 'members.recharge_no_card', offline: 'members.recharge_offline', noAnswer: 'members.recharge_no_answer', refused: 'members.recharge_refused' },
  },
  change: {
    figure: 'balance',
    after: (before, { amount }) => credited(before, amount),
    // Raises the principal as a recharge does, but goes out as a balance addition with its own
    // type.
    send: (sending) => sendToMiniProgram(sending, 'addBalance', { type: 'change_deposit', remark: sending.move.remark ?? '' }),
    book: notePrincipal('recharge', 'order'),
    words: { noCard: 'members.change_no_card', offline: 'members.change_offline', noAnswer: 'members.change_no_answer', refused: 'members.change_not_taken' },
  },
  adjustPrincipal: {
    figure: 'balance',
    after: (before, { amount }) => credited(before, amount),
    // The amount is signed: -50 on a principal of 30 gives -20 and is refused, naming the 30 that
    // is there. Going down to exactly 0 is allowed.
    refusal: (before, after) => (after.principal < 0 ? S('members.principal_short', { amount: Money.format(before.principal) }) : null),
    send: (sending) => sendAdjustment(sending, 'adjust_principal_balance', {}),
    book: noteCorrection('principal'),
    log: (booked) => shared(OperationLogService).logMemberBalanceAdjust({ ...correctionOf(booked, 'principal'), kind: 'principal' }),
    words: { ...correction, noCard: 'members.principal_no_card' },
  },
  adjustGift: {
    figure: 'balance',
    after: (before, { amount }) => credited(before, 0, amount),
    // Looks at the gift part alone: a large principal does not make up for a gift that is too
    // small.
    refusal: (before, after) => (after.gift < 0 ? S('members.gift_short', { amount: Money.format(before.gift) }) : null),
    send: (sending) => sendAdjustment(sending, 'adjust_gift_balance', {}),
    book: noteCorrection('gift'),
    log: (booked) => shared(OperationLogService).logMemberBalanceAdjust({ ...correctionOf(booked, 'gift'), kind: 'gift' }),
    words: { ...correction, noCard: 'members.gift_no_card' },
  },
  points: {
    figure: 'points',
    // The move carries the points spent as a positive number, so the sign is turned here: 200
    // points less 50 leave 150.
    after: (before, { amount }) => pointed(before, -amount),
    send: (sending) => sendPoints(sending, 'subtract', '订单积分抵扣', 'order'),
    book: noteOrderPoints('consume', '订单积分抵扣'),
    words: { ...usual, noCard: 'members.points_no_card', refused: 'members.points_refused' },
  },
  pointsRefund: {
    figure: 'points',
    after: (before, { amount }) => pointed(before, amount),
    send: (sending) => sendPoints(sending, 'add', '退款回退积分', 'refund'),
    book: noteRefundedPoints,
    words: { ...usual, noCard: 'members.earned_no_card', refused: 'members.earned_refused' },
  },
  earned: {
    figure: 'points',
    after: (before, { amount }) => pointed(before, amount),
    send: (sending) => sendPoints(sending, 'add', '订单消费赚取积分', 'order'),
    book: noteOrderPoints('earn', '订单消费赚取积分'),
    words: { ...usual, noCard: 'members.earned_no_card', refused: 'members.earned_refused' },
  },
  adjustPoints: {
    figure: 'points',
    after: (before, { amount }) => pointed(before, amount),
    refusal: (before, after) => (after.points < 0 ? S('members.points_short', { points: before.points.toFixed(0) }) : null),
    // The sign picks the direction, as this kind serves both: -30 is sent as 'subtract', while 30
    // and also 0 go as 'add'.
    send: (sending) => sendPoints(sending, sending.move.amount < 0 ? 'subtract' : 'add', sending.move.remark ?? '', 'manual'),
    book: notePointsCorrection,
    log: (booked) => shared(OperationLogService).logMemberPointsAdjust(correctionOf(booked, 'points')),
    words: { ...correction, noCard: 'members.adjust_points_no_card' },
  },
  credit: {
    figure: 'debt',
    after: (before, { amount }) => ({ ...before, debt: plus(before.debt, amount) }),
    send: sendDebt,
    book: noteDebt,
    words: { ...debt, offline: 'members.credit_offline' },
  },
  creditRefund: {
    figure: 'debt',
    // Not cut off at 0, unlike a repayment: taking 30 from a debt of 20 must show as -10, or the
    // refusal below could never apply.
    after: (before, { amount }) => ({ ...before, debt: plus(before.debt, -amount) }),
    // What the member has paid back since is money received: it cannot be forgiven once more.
    refusal: (before, after) => (after.debt < 0 ? S('members.debt_repaid', { amount: Money.format(before.debt) }) : null),
    send: sendDebt,
    book: noteDebt,
    words: debt,
  },
  repayment: {
    figure: 'debt',
    // Another till, or one that stopped before it could write it down, may have taken the money already.
    refusal: ({ debt }, _after, { paidBy, amount, owed = amount }) => (paidBy && owed > debt ? S('members.repaid_too_much', { amount: Money.format(debt) }) : null),
    // It never leaves the member with money to come.
    after: (before, { amount }) => ({ ...before, debt: Math.max(0, plus(before.debt, -amount)) }),
    send: sendDebt,
    book: noteDebt,
    words: debt,
  },
};
