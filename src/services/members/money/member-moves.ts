import type { Executor } from '../../../database/executor';
import type { MemberFigure, MemberMove, MoveKind } from '../../../models/member-move';
import { S } from '../../../l10n/localization-service';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { OperationLogService } from '../../logs/operation-log-service';
import type { ServerAnswer } from '../../sync/server-client';
import { type Booked, type MemberFigures, plus, type Sending, sourceOf } from './member-figures';
import { noteCorrection, noteDebt, notePayment, notePointsCorrection, notePrincipal, noteRecharge } from './member-ledger';
import { recharge, sendAdjustment, sendDebt, sendPoints, sendToMiniProgram } from './member-requests';

interface Words {
  noCard: string;
  offline: string;
  /** Nothing was sent, since not even the member could be read. */
  noAnswer: string;
  /** For a server that refuses without a reason. */
  refused: string;
}

export interface MoveRule {
  figure: MemberFigure;
  after: (before: MemberFigures, move: MemberMove) => MemberFigures;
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

const correctionOf = ({ name, move, before, after }: Booked, part: 'principal' | 'gift' | 'points') => ({
  memberName: name,
  phone: move.cardNo,
  before: before[part],
  after: after[part],
  change: move.amount,
  remark: move.remark ?? '',
});

const usual = { offline: '网络不可用，请检查网络连接', noAnswer: '网络不可用，请检查网络连接' };
const correction = { ...usual, noAnswer: '网络异常，请重试', refused: '调整失败' };
const debt = { ...usual, noCard: '该会员没有卡号，无法登记欠款', refused: '欠款登记失败' };

/** Gifts pay first. */
function paid(before: MemberFigures, { amount }: MemberMove): MemberFigures {
  const gift = Math.min(amount, before.gift);
  return credited(before, plus(gift, -amount), -gift);
}

export const moveRules: Readonly<Record<MoveKind, MoveRule>> = {
  pay: {
    figure: 'balance',
    after: paid,
    send: (sending) => sendToMiniProgram(sending, 'deductBalance', {}),
    book: notePayment,
    words: {
      noCard: '该会员没有卡号，无法使用余额支付。请在会员资料中补全卡号',
      offline: '网络不可用，余额支付暂不可用，请使用其他支付方式',
      noAnswer: '网络异常，余额支付不可用，请使用其他支付方式',
      refused: '扣款失败',
    },
  },
  refund: {
    figure: 'balance',
    after: (before, { amount }) => credited(before, amount),
    send: (sending) => sendAdjustment(sending, 'adjust_principal_balance', { remark: '退款回退余额', source_no: sourceOf(sending) }),
    book: notePrincipal('refund', 'refund', '退款回退余额'),
    words: { ...usual, noCard: '该会员没有卡号，无法退还余额', refused: '退款失败' },
  },
  recharge: {
    figure: 'balance',
    after: (before, { amount, bonus }) => credited(before, amount, bonus),
    send: (sending) => recharge(sending),
    book: noteRecharge,
    log: ({ name, move }) => shared(OperationLogService).logMemberRecharge({ memberName: name, amount: move.amount, gift: move.bonus }),
    words: { noCard: '该会员没有卡号，无法充值。请先补全会员卡号后再操作', offline: '网络不可用，充值功能暂不可用', noAnswer: '网络异常，充值失败，请重试', refused: '充值失败' },
  },
  change: {
    figure: 'balance',
    after: (before, { amount }) => credited(before, amount),
    send: (sending) => sendToMiniProgram(sending, 'addBalance', { type: 'change_deposit', remark: sending.move.remark ?? '' }),
    book: notePrincipal('recharge', 'order'),
    words: { noCard: '该会员没有卡号，无法零钱转存', offline: '网络不可用，零钱转存跳过', noAnswer: '网络异常，零钱转存跳过', refused: '转存失败' },
  },
  adjustPrincipal: {
    figure: 'balance',
    after: (before, { amount }) => credited(before, amount),
    refusal: (before, after) => (after.principal < 0 ? `本金余额不足，当前本金: ¥${Money.format(before.principal)}` : null),
    send: (sending) => sendAdjustment(sending, 'adjust_principal_balance', {}),
    book: noteCorrection('principal'),
    log: (booked) => shared(OperationLogService).logMemberBalanceAdjust({ ...correctionOf(booked, 'principal'), kind: 'principal' }),
    words: { ...correction, noCard: '该会员没有卡号，无法调整本金' },
  },
  adjustGift: {
    figure: 'balance',
    after: (before, { amount }) => credited(before, 0, amount),
    refusal: (before, after) => (after.gift < 0 ? `赠送余额不足，当前赠送: ¥${Money.format(before.gift)}` : null),
    send: (sending) => sendAdjustment(sending, 'adjust_gift_balance', {}),
    book: noteCorrection('gift'),
    log: (booked) => shared(OperationLogService).logMemberBalanceAdjust({ ...correctionOf(booked, 'gift'), kind: 'gift' }),
    words: { ...correction, noCard: '该会员没有卡号，无法调整赠送余额' },
  },
  points: {
    figure: 'points',
    after: (before, { amount }) => pointed(before, -amount),
    send: (sending) => sendPoints(sending, 'subtract', '订单积分抵扣', 'order'),
    words: { ...usual, noCard: '该会员没有卡号，无法扣减积分', refused: '积分扣减失败' },
  },
  pointsRefund: {
    figure: 'points',
    after: (before, { amount }) => pointed(before, amount),
    send: (sending) => sendPoints(sending, 'add', '退款回退积分', 'refund'),
    words: { ...usual, noCard: '该会员没有卡号，无法赠送积分', refused: '积分增加失败' },
  },
  earned: {
    figure: 'points',
    after: (before, { amount }) => pointed(before, amount),
    send: (sending) => sendPoints(sending, 'add', '订单消费赚取积分', 'order'),
    words: { ...usual, noCard: '该会员没有卡号，无法赠送积分', refused: '积分增加失败' },
  },
  adjustPoints: {
    figure: 'points',
    after: (before, { amount }) => pointed(before, amount),
    refusal: (before, after) => (after.points < 0 ? `积分不足，当前积分: ${before.points.toFixed(0)}` : null),
    send: (sending) => sendPoints(sending, sending.move.amount < 0 ? 'subtract' : 'add', sending.move.remark ?? '', 'manual'),
    book: notePointsCorrection,
    log: (booked) => shared(OperationLogService).logMemberPointsAdjust(correctionOf(booked, 'points')),
    words: { ...correction, noCard: '该会员没有卡号，无法调整积分' },
  },
  credit: {
    figure: 'debt',
    after: (before, { amount }) => ({ ...before, debt: plus(before.debt, amount) }),
    send: (sending) => sendDebt(sending, 'credit'),
    book: noteDebt,
    words: { ...debt, offline: '网络不可用，挂账需要联网，请检查网络或改用其他支付方式' },
  },
  creditRefund: {
    figure: 'debt',
    after: (before, { amount }) => ({ ...before, debt: plus(before.debt, -amount) }),
    // What the member has paid back since is money received: it cannot be forgiven once more.
    refusal: (before, after) => (after.debt < 0 ? S('members.debt_repaid', { amount: Money.format(before.debt) }) : null),
    send: (sending) => sendDebt(sending, 'repayment'),
    book: noteDebt,
    words: debt,
  },
  repayment: {
    figure: 'debt',
    // Another till, or one that stopped before it could write it down, may have taken the money already.
    refusal: ({ debt }, _after, { paidBy, orderNo, amount }) => (paidBy && !orderNo && amount > debt ? `还款金额超过欠款，当前欠款: ¥${Money.format(debt)}` : null),
    // It never leaves the member with money to come.
    after: (before, { amount }) => ({ ...before, debt: Math.max(0, plus(before.debt, -amount)) }),
    send: (sending) => sendDebt(sending, 'repayment'),
    book: noteDebt,
    words: debt,
  },
};
