import type { MemberMove, MoveKind } from '../../../models/member-move';
import { real, text } from '../../../models/read-json';
import { findOnServer } from '../server-member';
import { readStatement, statementTypes } from './debt-statement';
import { sourceOf } from './member-figures';

interface History {
  action: string;
  /** What a record calls its change. */
  change: string;
  direction: 1 | -1;
}

const balance = { action: 'get_balance_details', change: 'amount_change' };
const points = { action: 'get_points_records', change: 'points_change' };

/** Where the server notes each kind with its number. Corrections have none there, and debts a statement of their own. */
const histories: Readonly<Partial<Record<MoveKind, History>>> = {
  pay: { ...balance, direction: -1 },
  refund: { ...balance, direction: 1 },
  recharge: { ...balance, direction: 1 },
  change: { ...balance, direction: 1 },
  points: { ...points, direction: -1 },
  pointsRefund: { ...points, direction: 1 },
  earned: { ...points, direction: 1 },
};

/** Whether the server's own history of a card, which owes `debt` by now, holds a move; null where that tells no numbers. */
export async function isInHistory(move: MemberMove, no: string, debt: number): Promise<boolean | null> {
  if (statementTypes[move.kind]) return (await readStatement({ move, no }, { mustBeWhole: true, debt })).hasFollowed;
  const history = histories[move.kind];
  if (!history) return null;
  let tellsNumbers = false;
  // A list of all members can end before it comes to this one.
  let isOfCard = true;
  const found = await findOnServer(history.action, { member_no: move.cardNo, pageSize: '500' }, (record) => {
    isOfCard &&= text(record.member_no) === move.cardNo;
    const number = text(record.source_no);
    if (!number || Math.sign(real(record[history.change]) ?? 0) !== history.direction) return false;
    tellsNumbers = true;
    return number === sourceOf({ move, no });
  });
  if (found) return true;
  return tellsNumbers && isOfCard ? false : null;
}
