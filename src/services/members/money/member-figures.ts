import type { Values } from '../../../database/executor';
import type { MemberFigure, MemberMove } from '../../../models/member-move';
import { given, type JsonRecord, real } from '../../../models/read-json';
import { Money } from '../../../utils/money';

/** What a member has and owes, in yuan and points. */
export interface MemberFigures {
  total: number;
  principal: number;
  gift: number;
  points: number;
  debt: number;
}

/** A move on its way to the server. */
export interface Sending {
  move: MemberMove;
  no: string;
  /** The server's record of the member, read a moment ago. */
  member: JsonRecord;
  before: MemberFigures;
  after: MemberFigures;
  /** An earlier attempt may have done a part of it. */
  isRepeated: boolean;
}

/** What the books are told of a move that the server has agreed to. */
export interface Booked extends Pick<Sending, 'move' | 'no' | 'before' | 'after'> {
  memberId: number;
  name: string;
  phone: string;
}

/** Several tills can make one in the same millisecond. */
export const newMoveNo = (prefix: string): string => `${prefix}${Date.now()}${String(crypto.getRandomValues(new Uint16Array(1))[0]! % 10_000).padStart(4, '0')}`;

export const plus = (one: number, other: number): number => Money.centsToYuan(Money.yuanToCents(one) + Money.yuanToCents(other));

/** A number belongs to the order that the move is for, or is the move's own. */
export const sourceOf = ({ move, no }: Pick<Sending, 'move' | 'no'>): string => move.orderNo ?? no;

/** The figures that an answer or a member's record names. */
export function toldFigures(answer: JsonRecord): Partial<MemberFigures> {
  return given({
    total: real(answer.balance_after ?? answer.new_balance ?? answer.total_balance),
    principal: real(answer.new_principal ?? answer.principal_balance),
    gift: real(answer.new_gift ?? answer.gift_balance),
    points: real(answer.new_points ?? answer.points_after ?? answer.available_points),
    debt: real(answer.debt),
  });
}

export const figuresOf = (member: JsonRecord): MemberFigures => ({ total: 0, principal: 0, gift: 0, points: 0, debt: 0, ...toldFigures(member) });

/** What the server said counts. Of a total alone, the principal takes the difference. */
export function settledFigures(expected: MemberFigures, told: Partial<MemberFigures>): MemberFigures {
  const settled = { ...expected, ...told };
  if (told.total !== undefined && told.principal === undefined && told.gift === undefined) settled.principal = plus(settled.total, -settled.gift);
  return settled;
}

/** The number by which a change of each figure is told. */
export const figureKeys = { balance: 'total', points: 'points', debt: 'debt' } as const satisfies Record<MemberFigure, keyof MemberFigures>;

export const columnsOf: Readonly<Record<MemberFigure, (figures: MemberFigures) => Values>> = {
  balance: ({ total, principal, gift }) => ({ total_balance: total, principal_balance: principal, gift_balance: gift }),
  points: ({ points }) => ({ available_points: points, total_points: points }),
  debt: ({ debt }) => ({ debt }),
};
