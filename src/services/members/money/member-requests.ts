import { database } from '../../../database/database-helper';
import { S } from '../../../l10n/localization-service';
import type { MemberMove } from '../../../models/member-move';
import { text } from '../../../models/read-json';
import { realText } from '../../../utils/real-text';
import type { ServerAnswer, ServerRequest } from '../../sync/server-client';
import { askMembers, memberScript } from '../server-member';
import { readStatement, statementTypes, takenBackNo } from './debt-statement';
import { figuresOf, type Sending, sourceOf } from './member-figures';

// How the server is asked for each kind of move.

/** One number, one movement, also where the server looks only at the request. */
const send = ({ move, no }: Sending, request: ServerRequest, seconds = 10): Promise<ServerAnswer> => {
  const milliseconds = seconds * 1000;
  return askMembers({ method: 'POST', idempotencyKey: `${move.kind}-${no}`, timeouts: { connect: 5000, send: milliseconds, receive: milliseconds }, ...request });
};

const merchantQuery = (action: string): ServerRequest['query'] => ({ merchant_id: database().currentMerchantIdStr ?? undefined, action });

const sendForm = (sending: Sending, path: string, action: string, fields: Readonly<Record<string, string | number>>, seconds?: number): Promise<ServerAnswer> =>
  send(sending, { path, query: merchantQuery(action), multipart: Object.entries(fields).map(([name, value]) => ({ name, text: typeof value === 'number' ? realText(value) : value })) }, seconds);

export const sendToMiniProgram = (sending: Sending, action: string, fields: Readonly<Record<string, string>>): Promise<ServerAnswer> =>
  sendForm(sending, '/backend/miniprogram/api/member_join.php', action, { member_no: sending.move.cardNo, amount: sending.move.amount, order_no: sourceOf(sending), ...fields }, 5);

export const sendAdjustment = (sending: Sending, action: string, fields: Readonly<Record<string, unknown>>): Promise<ServerAnswer> => {
  const { move, member } = sending;
  const type = move.amount < 0 ? 'subtract' : 'add';
  return send(sending, { path: memberScript, query: { action }, body: { member_no: move.cardNo, member_phone: text(member.phone) ?? '', amount: move.amount, type, remark: move.remark ?? '', ...fields } });
};

export const sendPoints = (sending: Sending, type: 'add' | 'subtract', remark: string, source: string): Promise<ServerAnswer> => {
  const { move, member } = sending;
  const body = { member_no: move.cardNo, member_phone: text(member.phone) ?? '', points: Math.abs(move.amount), type, remark, source, ...(source !== 'manual' && { source_no: sourceOf(sending) }) };
  return send(sending, { path: memberScript, query: { action: 'adjust_points' }, body });
};

export const recharge = (sending: Sending): Promise<ServerAnswer> => {
  const { move, no, member } = sending;
  const person = { member_no: move.cardNo, member_phone: text(member.phone) ?? '' };
  const money = { amount: move.amount, bonus_amount: move.bonus, recharge_no: no, payment_method: move.paidBy ?? 'cash' };
  return send(sending, { path: memberScript, query: merchantQuery('recharge'), body: { ...person, ...money, operator_id: move.operatorId ?? 0, operator_name: '', remark: move.remark ?? '会员充值', source: 'pos' } });
};

/** Writes into the member's statement on the server how the debt changes. After `takenBack` entries of this number the next is another one. */
export const writeStatement = (sending: Sending, takenBack: number): Promise<ServerAnswer> => {
  const { move, no, member, before, after } = sending;
  const entry = takenBack ? { ...sending, no: `${no}-${takenBack}` } : sending;
  const details = { member_id: text(member.id) ?? '', member_no: move.cardNo, type: statementTypes[move.kind] ?? '', amount: move.amount, balance_before: before.debt, balance_after: after.debt };
  return sendForm(entry, memberScript, 'add_member_transaction', { ...details, order_no: sourceOf(sending), remark: move.remark ?? '', ...(move.paidBy && { payment_method: move.paidBy }) });
};

/** Ends there, and only there, what the statement tells of a change. */
export function takeFromStatement({ move, no, member }: Pick<Sending, 'move' | 'no' | 'member'>, takenBack: number): Promise<ServerAnswer> {
  const figures = figuresOf(member);
  const back: MemberMove = { ...move, kind: move.kind === 'credit' ? 'creditRefund' : 'credit', orderNo: null, paidBy: null, remark: S('members.taken_back') };
  return writeStatement({ move: back, no: takenBackNo(no), member, before: figures, after: figures, isRepeated: false }, takenBack);
}

/** In two steps, of which an earlier attempt may have done the first. */
export async function sendDebt(sending: Sending): Promise<ServerAnswer> {
  const { move, member, before, after } = sending;
  const merchant_id = database().currentMerchantIdInt;
  /** In another merchant's shop that number is somebody else: the rest is done with the next login here. */
  const mustBeHere = (): void => {
    if (database().currentMerchantIdInt !== merchant_id) throw new Error('登录已变更');
  };
  const { stands, takenBack, isOvertaken } = sending.isRepeated ? await readStatement(sending, { debt: before.debt }) : { stands: false, takenBack: 0, isOvertaken: false };
  // An entry from before another change would not tell whether the debt has followed: it would be changed twice.
  const isAnew = stands && isOvertaken;
  if (isAnew) {
    mustBeHere();
    const ended = await takeFromStatement(sending, takenBack);
    if (ended.verdict !== 'accepted') return { ...ended, verdict: 'unclear' };
  }
  if (!stands || isAnew) {
    mustBeHere();
    const noted = await writeStatement(sending, isAnew ? takenBack + 1 : takenBack);
    if (noted.verdict !== 'accepted') return noted;
  }
  mustBeHere();
  const body = { id: member.id, member_no: move.cardNo, debt: after.debt, merchant_id };
  const changed = await askMembers({ method: 'PUT', path: memberScript, query: { action: 'update' }, body });
  // The first step stands, whatever became of this one.
  return changed.verdict === 'accepted' ? changed : { ...changed, verdict: 'unclear' };
}
