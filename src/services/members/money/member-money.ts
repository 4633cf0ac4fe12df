import type { DatabaseConnection } from '../../../database/connection';
import { database } from '../../../database/database-helper';
import type { Executor } from '../../../database/executor';
import type { ChannelAnswer } from '../../../models/channel-answer';
import type { MemberFigure, MemberMove } from '../../../models/member-move';
import type { JsonRecord } from '../../../models/read-json';
import { S } from '../../../l10n/localization-service';
import { debugLog } from '../../../utils/debug-logger';
import { errorText } from '../../../utils/error-text';
import { objectOf } from '../../../utils/json';
import { epochSeconds } from '../../../utils/local-time';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { isEnded, OpenPayments } from '../../payments/open-payments';
import { NetworkManager } from '../../sync/network-manager';
import type { ServerAnswer } from '../../sync/server-client';
import { inTurn } from './card-lock';
import { type Booked, columnsOf, figureKeys, figuresOf, type MemberFigures, settledFigures, toldFigures } from './member-figures';
import { moveRules } from './member-moves';
import { MemberService } from '../member-service';
import { memberOnServer, refreshMembersFromCloud, storeServerMember } from '../server-member';

/** Milliseconds after which a request that nobody answered has either been carried out or never will be. */
const lostAfter = 20_000;
/** For so long somebody can still find out what became of a move. */
const holdsFor = 86_400_000;

/** A row of `member_moves`. */
interface SentMove {
  id: number;
  move_no: string;
  /** `MemberMove`, as JSON. */
  move: string;
  /** `MemberFigures`, as JSON. */
  figures_before: string;
  /** "sent" until its fate is certain; "undone" once it can no longer happen, unless it is sent again. */
  state: 'sent' | 'undone' | 'done';
  sent_at: number;
}

/** What the member's figure says of a move that was sent. */
type Fate = 'done' | 'lost' | 'on its way' | 'unclear';

const done: ChannelAnswer = { state: 'done' };
const refused = (message: string): ChannelAnswer => ({ state: 'refused', message });
const notAsked = (message: string): ChannelAnswer => ({ state: 'refused', message, notAsked: true });
const undecided = (): ChannelAnswer => ({ state: 'unknown', message: S('members.move_unconfirmed') });

/**
 * Moves a member's money, points or debt: on the server first, and once for each number, however often it is called.
 * "refused" means that nothing has moved; "unknown" that nobody can say yet, and until then no other move of that figure
 * begins: to be called again.
 */
export async function moveMemberMoney(move: MemberMove, no: string): Promise<ChannelAnswer> {
  const { words } = moveRules[move.kind];
  const cardNo = move.cardNo.trim();
  if (!cardNo) return refused(words.noCard);
  const books = await database().database();
  const known = await find(books, move, no);
  if (known?.state === 'done') return done;
  const notNow = (message: string): ChannelAnswer => (known?.state === 'sent' ? undecided() : notAsked(message));
  if (!shared(NetworkManager).isOnline) return notNow(words.offline);
  return (await attempt(cardNo, () => carryOut(books, { ...move, cardNo }, no))) ?? notNow(S('members.card_busy'));
}

/**
 * Ends a payment from a card that nobody wants any more. "done": nothing was taken, nor will be. "refused": it was taken,
 * and has to be given back.
 */
export async function withdrawMove(move: MemberMove, no: string): Promise<ChannelAnswer> {
  const books = await database().database();
  const end = async (): Promise<ChannelAnswer> => {
    const known = await find(books, move, no);
    if (!known || known.state === 'undone') return done;
    const member = known.state === 'sent' ? await ask(books, move.cardNo) : null;
    const fate = known.state === 'done' ? 'done' : member && (await settle(books, known, member));
    if (fate === 'lost') return done;
    return fate === 'done' ? refused('') : undecided();
  };
  return (await attempt(move.cardNo.trim(), end)) ?? undecided();
}

/** Somebody has found out what became of a move that nobody had answered: its card waits for it no longer. */
export async function decideMove(no: string, hasHappened: boolean): Promise<void> {
  const books = await database().database();
  const [sent] = await books.query<SentMove>("SELECT * FROM member_moves WHERE move_no = ? AND state = 'sent'", [no]);
  if (!sent) return;
  const { move, before } = read(sent);
  // It belongs in the books like any other: what was received for it lies in the drawer.
  if (hasHappened) await book(books, sent, (await ask(books, move.cardNo)) ?? { member_no: move.cardNo }, moveRules[move.kind].after(before, move));
  else await noteUndone(books, sent);
  void refreshMembersFromCloud(move.cardNo);
}

/** Whether nobody knows yet if a move was made: something else has changed the same figure meanwhile. */
export const isUndecided = async (no: string): Promise<boolean> => (await database().query("SELECT 1 FROM member_moves WHERE move_no = ? AND state = 'sent'", [no])).length > 0;

/** Null where the card is busy. What breaks off, such as the end of a login, leaves the move to whoever asks next. */
const attempt = (cardNo: string, work: () => Promise<ChannelAnswer>): Promise<ChannelAnswer | null> =>
  inTurn(cardNo, work).catch((error: unknown) => (debugLog(`⚠️ [会员] ${errorText(error)}`), undecided()));

async function carryOut(books: DatabaseConnection, move: MemberMove, no: string): Promise<ChannelAnswer> {
  const { figure, words, refusal, after: afterwards, send } = moveRules[move.kind];
  const known = await find(books, move, no);
  if (known?.state === 'done') return done;
  const member = await ask(books, move.cardNo);
  if (!member && known?.state === 'sent') return undecided();
  if (!member) return member === null ? refused('会员不存在') : notAsked(words.noAnswer);
  const fate = known?.state === 'sent' ? await settle(books, known, member) : 'lost';
  if (fate !== 'lost') return fate === 'done' ? done : undecided();
  if (await isHeld(books, move.cardNo, figure, member)) return notAsked(S('members.card_busy'));

  const before = figuresOf(member);
  const after = afterwards(before, move);
  const reason = refusal?.(before, after, move);
  if (reason) return { state: 'refused', message: reason, byFigures: true };
  const sent = await noteSending(books, move, no, before);
  const answer = await send({ move, no, member, before, after, isRepeated: !!known }).catch((error: unknown): ServerAnswer => ({ verdict: 'unclear', status: 0, body: {}, message: errorText(error) }));
  if (answer.verdict === 'accepted') {
    await book(books, sent, member, settledFigures(after, toldFigures(objectOf(answer.body.data) ?? {})));
    return done;
  }
  if (answer.verdict === 'unclear') {
    const now = await ask(books, move.cardNo);
    return now && (await settle(books, sent, now)) === 'done' ? done : undecided();
  }
  await noteUndone(books, sent);
  return (answer.verdict === 'refused' ? refused : notAsked)(answer.message || words.refused);
}

/** Null where the server knows no such card, undefined where it did not answer, or answered another merchant. */
async function ask(books: DatabaseConnection, cardNo: string): Promise<JsonRecord | null | undefined> {
  const member = await memberOnServer(cardNo.trim()).catch((error: unknown) => (debugLog(`⚠️ [会员] 查询失败: ${errorText(error)}`), undefined));
  return books.isOpen ? member : undefined;
}

/** Decides by the member's figures whether a move has happened, and writes down what follows. */
async function settle(books: DatabaseConnection, sent: SentMove, member: JsonRecord): Promise<Fate> {
  const { move, before } = read(sent);
  const { figure, after } = moveRules[move.kind];
  const cents = (figures: MemberFigures): number => Money.yuanToCents(figures[figureKeys[figure]]);
  const now = figuresOf(member);
  if (cents(now) === cents(after(before, move))) {
    await book(books, sent, member, now);
    return 'done';
  }
  if (cents(now) !== cents(before)) return 'unclear';
  // A clock that was set back must not keep it there.
  if (Math.abs(Date.now() - sent.sent_at) < lostAfter) return 'on its way';
  await noteUndone(books, sent);
  return 'lost';
}

/** Whether another move of this figure is undecided. What the member's record already tells is decided here. */
async function isHeld(books: DatabaseConnection, cardNo: string, figure: MemberFigure, member: JsonRecord): Promise<boolean> {
  const others = await books.query<SentMove>("SELECT * FROM member_moves WHERE card_no = ? AND figure = ? AND state = 'sent' AND sent_at > ?", [cardNo, figure, Date.now() - holdsFor]);
  for (const other of others) {
    if (isSettledByHand(other)) continue;
    const fate = await settle(books, other, member);
    if (fate === 'on its way' || (fate === 'unclear' && isForPerson(other))) return true;
  }
  return false;
}

/** Somebody has looked, and said on the list of payments what became of it. */
function isSettledByHand({ move_no }: SentMove): boolean {
  const payment = shared(OpenPayments).find(move_no);
  return !!payment && (isEnded(payment) || (payment.purpose.kind === 'sale' && payment.taken));
}

/** What nobody paid for is on no list: a card that waited for somebody to decide about it would wait for a day. */
const isForPerson = ({ move_no }: SentMove): boolean => shared(OpenPayments).find(move_no)?.amount !== 0;

const read = ({ move, figures_before }: SentMove): { move: MemberMove; before: MemberFigures } => ({ move: JSON.parse(move), before: JSON.parse(figures_before) });

async function find(books: DatabaseConnection, { kind }: MemberMove, no: string): Promise<SentMove | undefined> {
  const [known] = await books.query<SentMove>('SELECT * FROM member_moves WHERE move_no = ? AND kind = ?', [no, kind]);
  return known;
}

/** On disk before the request leaves. */
async function noteSending(books: DatabaseConnection, move: MemberMove, no: string, before: MemberFigures): Promise<SentMove> {
  const note = { move_no: no, move: JSON.stringify(move), figures_before: JSON.stringify(before), state: 'sent' as const, sent_at: Date.now() };
  const id = await books.insert('member_moves', { ...note, kind: move.kind, card_no: move.cardNo, figure: moveRules[move.kind].figure }, 'replace');
  return { ...note, id };
}

const noteUndone = (books: DatabaseConnection, { id }: SentMove): Promise<number> => books.update('member_moves', { state: 'undone' }, 'id = ?', [id]);

/** The server has agreed; whatever fails here changes nothing about that. */
async function book(books: DatabaseConnection, sent: SentMove, member: JsonRecord, now: MemberFigures): Promise<void> {
  const { move, before } = read(sent);
  const end = (executor: Executor): Promise<unknown> => executor.update('member_moves', { state: 'done', done_at: Date.now() }, 'id = ?', [sent.id]);
  try {
    const { figure, book: note, log } = moveRules[move.kind];
    const booked = await books.transaction('member money', async (txn) => {
      await end(txn);
      const figures = columnsOf[figure](now);
      if (!(await txn.update('members', { ...figures, updated_at: epochSeconds() }, 'member_no = ?', [move.cardNo]))) await storeServerMember(txn, { ...member, ...figures });
      const [known] = await txn.query('SELECT id, phone, member_name FROM members WHERE member_no = ? LIMIT 1', [move.cardNo]);
      const booked: Booked = { move, no: sent.move_no, before, after: now, memberId: Number(known?.id ?? 0), name: String(known?.member_name ?? ''), phone: String(known?.phone ?? '') };
      await note?.(txn, booked);
      return booked;
    });
    void log?.(booked);
    shared(MemberService).notifySingleMemberChanged(move.cardNo);
  } catch (error) {
    debugLog(`❌ [会员] ${sent.move_no} 已入账，本地记录失败: ${errorText(error)}`);
    await end(books).catch(() => undefined);
    if (books.isOpen) await refreshMembersFromCloud(move.cardNo);
  }
}
