import type { DatabaseConnection } from '../../../database/connection';
import type { Executor } from '../../../database/executor';
import type { MemberMove } from '../../../models/member-move';
import type { JsonRecord } from '../../../models/read-json';
import { debugLog } from '../../../utils/debug-logger';
import { errorText } from '../../../utils/error-text';
import { epochSeconds } from '../../../utils/local-time';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { MemberService } from '../member-service';
import { memberOnServer, refreshMembersFromCloud, storeServerMember } from '../server-member';
import { readStatement, takenBackNo } from './debt-statement';
import { type Booked, columnsOf, figureKeys, figuresOf, type MemberFigures } from './member-figures';
import { moveRules } from './member-moves';
import { takeFromStatement } from './member-requests';
import { isInHistory } from './server-history';

// What was sent to the server, row by row, and what became of it.

/** Milliseconds after which a request that nobody answered counts as lost. A server that hangs can carry it out even later. */
const lostAfter = 20_000;

/**
 * "sent" until its fate is certain; "undone" once it has not happened. "unwanted": it was given up before anybody knew, and
 * is looked for; "owed": it has turned up since, and has to be taken back.
 */
export type MoveState = 'sent' | 'undone' | 'done' | 'unwanted' | 'owed';

/** A row of `member_moves`. */
export interface SentMove {
  id: number;
  move_no: string;
  /** `MemberMove`, as JSON. */
  move: string;
  /** `MemberFigures`, as JSON. */
  figures_before: string;
  state: MoveState;
  sent_at: number;
}

/** What the server says of a move that was sent. "lost": it has not happened, and most likely never will. */
export type Fate = 'done' | 'lost' | 'on its way' | 'unclear';

export const readMove = ({ move, figures_before }: SentMove): { move: MemberMove; before: MemberFigures } => ({ move: JSON.parse(move), before: JSON.parse(figures_before) });

export async function findMove(books: DatabaseConnection, { kind }: MemberMove, no: string): Promise<SentMove | undefined> {
  const [known] = await books.query<SentMove>('SELECT * FROM member_moves WHERE move_no = ? AND kind = ?', [no, kind]);
  return known;
}

/** Whether a move takes another one back: of a debt, the statement may tell that already. */
export async function takesBack(books: DatabaseConnection, no: string): Promise<boolean> {
  const undone = await books.query<SentMove>("SELECT move_no FROM member_moves WHERE move_no = ? AND state = 'undone'", [no.slice(1)]);
  return undone.some(({ move_no }) => takenBackNo(move_no) === no);
}

/** On disk before the request leaves. */
export async function noteSending(books: DatabaseConnection, move: MemberMove, no: string, before: MemberFigures): Promise<SentMove> {
  const note = { move_no: no, move: JSON.stringify(move), figures_before: JSON.stringify(before), state: 'sent' as const, sent_at: Date.now() };
  const id = await books.insert('member_moves', { ...note, kind: move.kind, card_no: move.cardNo, figure: moveRules[move.kind].figure }, 'replace');
  return { ...note, id };
}

export const markMove = (books: Executor, { id }: SentMove, state: MoveState): Promise<number> => books.update('member_moves', { state }, 'id = ?', [id]);

/** Null where the server knows no such card, undefined where it did not answer, or answered another merchant. */
export async function askMember(books: DatabaseConnection, cardNo: string): Promise<JsonRecord | null | undefined> {
  const member = await memberOnServer(cardNo.trim()).catch((error: unknown) => (debugLog(`⚠️ [会员] 查询失败: ${errorText(error)}`), undefined));
  return books.isOpen ? member : undefined;
}

/**
 * Finds out whether a move has happened, and writes down what has: by the server's own history, or else by the figure, which
 * says nothing once something else has changed it.
 */
export async function settleMove(books: DatabaseConnection, sent: SentMove, member: JsonRecord): Promise<Fate> {
  const { move, before } = readMove(sent);
  const { figure, after } = moveRules[move.kind];
  const cents = (figures: MemberFigures): number => Money.yuanToCents(figures[figureKeys[figure]]);
  const now = figuresOf(member);
  const isChanged = cents(now) !== cents(before);
  const isNoted = await isInHistory(move, sent.move_no, now.debt).catch(() => undefined);
  // Nobody waits for what was given up. By its figure alone, the same done at another till would pass for it.
  if (isNoted === undefined && sent.state === 'unwanted') return 'on its way';
  // Nobody can see in a debt of nothing whether it was paid.
  if (isNoted ?? (isChanged && cents(now) === cents(after(before, move)))) {
    if (sent.state === 'unwanted') await markMove(books, sent, 'owed');
    // The member was read before the history was: the change can have come in between.
    else if (!(await bookMove(books, sent, member, isChanged ? now : after(before, move)))) return 'unclear';
    return 'done';
  }
  if (isNoted == null && isChanged) return 'unclear';
  // A clock that was set back must not keep it there.
  return Math.abs(Date.now() - sent.sent_at) < lostAfter ? 'on its way' : 'lost';
}

/**
 * What nobody wants any more, and has not changed the debt, can stand in the member's statement nevertheless: a debt takes two
 * requests. It is taken back there, and only there.
 */
export async function correctStatement(books: DatabaseConnection, sent: SentMove, member: JsonRecord): Promise<void> {
  const { move } = readMove(sent);
  const no = sent.move_no;
  if (moveRules[move.kind].figure !== 'debt') return;
  const { stands, takenBack } = await readStatement({ move, no });
  if (!stands || !books.isOpen) return;
  await takeFromStatement({ move, no, member }, takenBack);
}

/**
 * The server has agreed: the till's copy, the history and the end of the move are written together. Answers whether they
 * were; where not, as on a full disk, the move stays "sent", and is written down when it is asked about again.
 */
export async function bookMove(books: DatabaseConnection, sent: SentMove, member: JsonRecord, now: MemberFigures): Promise<boolean> {
  const { move, before } = readMove(sent);
  const { figure, after, book: note, log } = moveRules[move.kind];
  const key = figureKeys[figure];
  // Another till can have changed the card as well: that is not this move's.
  const expected = after(before, move);
  const own = Money.yuanToCents(now[key]) === Money.yuanToCents(expected[key]) ? now : expected;
  try {
    const booked = await books.transaction('member money', async (txn) => {
      await txn.update('member_moves', { state: 'done', done_at: Date.now() }, 'id = ?', [sent.id]);
      const figures = columnsOf[figure](now);
      if (!(await txn.update('members', { ...figures, updated_at: epochSeconds() }, 'member_no = ?', [move.cardNo]))) await storeServerMember(txn, { ...member, ...figures });
      await compareFromNowOn(txn, sent, now);
      const [known] = await txn.query('SELECT id, phone, member_name FROM members WHERE member_no = ? LIMIT 1', [move.cardNo]);
      const booked: Booked = { move, no: sent.move_no, before, after: own, memberId: Number(known?.id ?? 0), name: String(known?.member_name ?? ''), phone: String(known?.phone ?? '') };
      await note?.(txn, booked);
      return booked;
    });
    void log?.(booked);
    shared(MemberService).notifySingleMemberChanged(move.cardNo);
    return true;
  } catch (error) {
    debugLog(`❌ [会员] ${sent.move_no} 已入账，本地记录失败: ${errorText(error)}`);
    if (books.isOpen) void refreshMembersFromCloud(move.cardNo);
    return false;
  }
}

/** Others that this figure has not shown so far are looked for in what it is after this move. */
async function compareFromNowOn(txn: Executor, sent: SentMove, now: MemberFigures): Promise<void> {
  const { move, before } = readMove(sent);
  const { figure } = moveRules[move.kind];
  const key = figureKeys[figure];
  const others = `card_no = ? AND figure = ? AND id <> ? AND state IN ('sent', 'unwanted') AND figures_before ->> '${key}' = ?`;
  await txn.update('member_moves', { figures_before: JSON.stringify(now) }, others, [move.cardNo, figure, sent.id, before[key]]);
}
