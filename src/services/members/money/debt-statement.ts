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
  /** Whether the debt has changed too; null where only its figure can say. */
  hasFollowed: boolean | null;
}

/**
 * The statement is written first: what it does not tell has not happened. Of all else the member's next entry knows, which
 * began with the debt as it then was.
 */
export async function readStatement({ move, no }: Pick<Sending, 'move' | 'no'>, options?: { mustBeWhole: boolean }): Promise<Told> {
  const entries: JsonRecord[] = [];
  await findOnServer('get_member_transactions', { member_no: move.cardNo, pageSize: '500' }, (entry) => !entries.push(entry), options);
  const numbered = (number: string): JsonRecord[] => entries.filter(({ order_no }) => text(order_no) === number);
  const own = numbered(sourceOf({ move, no })).filter(({ type }) => type === statementTypes[move.kind]);
  const [last] = own.slice(numbered(takenBackNo(no)).length);
  if (!last) return { stands: false, hasFollowed: entries.some(({ order_no }) => text(order_no)) ? false : null };
  const idOf = ({ id }: JsonRecord): number => integer(id) ?? 0;
  const later = entries.filter((entry) => text(entry.member_id) === text(last.member_id) && idOf(entry) > idOf(last));
  const [next] = later.toSorted((one, other) => idOf(one) - idOf(other));
  const begun = real(next?.balance_before);
  if (begun === null) return { stands: true, hasFollowed: null };
  return { stands: true, hasFollowed: begun === real(last.balance_after) || (begun === real(last.balance_before) ? false : null) };
}
