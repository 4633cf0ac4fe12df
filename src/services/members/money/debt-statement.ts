import type { MoveKind } from '../../../models/member-move';
import { integer, type JsonRecord, real, text } from '../../../models/read-json';
import { findOnServer } from '../server-member';
import { type Sending, sourceOf } from './member-figures';

// The server keeps a statement of each member's debt, and the debt itself. It changes neither by the other.

/** What the statement calls a change. */
export const statementTypes: Readonly<Partial<Record<MoveKind, 'credit' | 'repayment'>>> = { credit: 'credit', creditRefund: 'repayment', repayment: 'repayment' };

/** The number under which the statement tells that a change was taken back. */
export const takenBackNo = (no: string): string => `R${no}`;

interface Told {
  /** Whether the statement tells of the change, and not of its end. */
  stands: boolean;
  /** How many entries of this number were taken back. */
  takenBack: number;
  /** Whether something else has changed the debt since it was told. */
  isOvertaken: boolean;
  /** Whether the debt has changed too; null where only its figure can say. */
  hasFollowed: boolean | null;
}

const idOf = ({ id }: JsonRecord): number => integer(id) ?? 0;
const inOrder = (entries: readonly JsonRecord[]): JsonRecord[] => entries.toSorted((one, other) => idOf(one) - idOf(other));

/**
 * The statement is written first: what it does not tell has not happened. Of all else the member's next entry knows, which
 * began with the debt as it then was; where there is none, `debt`: as it is now.
 */
export async function readStatement({ move, no }: Pick<Sending, 'move' | 'no'>, { debt = null, ...options }: { debt?: number | null; mustBeWhole?: boolean } = {}): Promise<Told> {
  const entries: JsonRecord[] = [];
  await findOnServer('get_member_transactions', { member_no: move.cardNo, pageSize: '500' }, (entry) => !entries.push(entry), options);
  const numbered = (number: string): JsonRecord[] => entries.filter(({ order_no }) => text(order_no) === number);
  const own = inOrder(numbered(sourceOf({ move, no }))).filter(({ type }) => type === statementTypes[move.kind]);
  const ends = inOrder(numbered(takenBackNo(no)));
  const [last] = own.slice(ends.length);
  const entry = last ?? ends.at(-1);
  const counted = { stands: !!last, takenBack: ends.length };
  if (!own.length || !entry) return { ...counted, isOvertaken: false, hasFollowed: entries.some(({ order_no }) => text(order_no)) ? false : null };
  const ofMember = inOrder(entries.filter(({ member_id }) => text(member_id) === text(entry.member_id)));
  const next = ofMember.find((later) => idOf(later) > idOf(entry));
  const begun = real(next?.balance_before) ?? debt;
  // One that only ends another in the statement tells of no debt.
  const tellsDebt = real(entry.balance_before) !== real(entry.balance_after);
  const told = { ...counted, isOvertaken: tellsDebt && (!!next || begun !== real(entry.balance_before)) };
  if (begun === null) return { ...told, hasFollowed: null };
  if (begun === real(last ? last.balance_before : entry.balance_after)) return { ...told, hasFollowed: false };
  if (begun === real((last ?? own.at(-1))!.balance_after)) return { ...told, hasFollowed: true };
  // Another till may have changed the debt just before: its entry tells how that left it.
  const isAsLeft = begun === real(ofMember.findLast((earlier) => idOf(earlier) < idOf(entry))?.balance_after);
  return { ...told, hasFollowed: isAsLeft ? false : null };
}
