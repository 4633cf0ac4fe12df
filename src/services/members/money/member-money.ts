import type { DatabaseConnection } from '../../../database/connection';
import { database } from '../../../database/database-helper';
import type { ChannelAnswer } from '../../../models/channel-answer';
import type { MemberFigure, MemberMove, MoveKind } from '../../../models/member-move';
import type { JsonRecord } from '../../../models/read-json';
import { S } from '../../../l10n/localization-service';
import { debugLog } from '../../../utils/debug-logger';
import { errorText } from '../../../utils/error-text';
import { objectOf } from '../../../utils/json';
import { saysBusy } from '../../../utils/says-busy';
import { shared } from '../../../utils/registry';
import { NetworkManager } from '../../sync/network-manager';
import type { ServerAnswer } from '../../sync/server-client';
import { refreshMembersFromCloud } from '../server-member';
import { inTurn } from './card-lock';
import { figuresOf, settledFigures, toldFigures } from './member-figures';
import { moveRules } from './member-moves';
import { askMember, bookMove, correctStatement, findMove, markMove, noteSending, readMove, type SentMove, settleMove, takesBack } from './sent-moves';

/** For so long somebody can still find out what became of a move. */
const holdsFor = 86_400_000;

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
  const books = await database().database();
  const known = await findMove(books, move, no);
  if (known?.state === 'done') return done;
  // It may have reached a member who is gone by now.
  if (!cardNo) return known?.state === 'sent' ? undecided() : refused(S(words.noCard));
  const notNow = (message: string): ChannelAnswer => (known?.state === 'sent' ? undecided() : notAsked(message));
  if (!shared(NetworkManager).isOnline) return notNow(S(words.offline));
  return (await attempt(cardNo, () => carryOut(books, { ...move, cardNo }, no))) ?? notNow(S('members.card_busy'));
}

/**
 * Ends a move that nobody wants any more. "done": it has not happened; should a server that hangs carry it out after all, it
 * is taken back. "refused": it has happened, and has to be given back.
 */
export async function withdrawMove(move: MemberMove, no: string): Promise<ChannelAnswer> {
  const books = await database().database();
  const end = async (): Promise<ChannelAnswer> => {
    const known = await findMove(books, move, no);
    if (known?.state === 'done') return refused('');
    if (known?.state !== 'sent') return done;
    const member = await askMember(books, move.cardNo);
    if (!member) return undecided();
    const fate = await settleMove(books, known, member);
    if (fate === 'done') return refused('');
    if (fate !== 'lost') return undecided();
    await markMove(books, known, 'unwanted');
    // What does not succeed now is done while the move is looked for.
    await correctStatement(books, known, member).catch((error: unknown) => debugLog(`⚠️ [会员] ${errorText(error)}`));
    return done;
  };
  return (await attempt(move.cardNo.trim(), end)) ?? undecided();
}

/** Somebody has found out what became of a move that nobody had answered: its card waits for it no longer. */
export async function decideMove(no: string, hasHappened: boolean): Promise<void> {
  const books = await database().database();
  const [sent] = await books.query<SentMove>("SELECT * FROM member_moves WHERE move_no = ? AND state = 'sent'", [no]);
  if (!sent) return;
  const { move, before } = readMove(sent);
  // It belongs in the books like any other: what was received for it lies in the drawer.
  if (hasHappened) await bookMove(books, sent, (await askMember(books, move.cardNo)) ?? { member_no: move.cardNo }, moveRules[move.kind].after(before, move));
  else await markMove(books, sent, 'unwanted');
  void refreshMembersFromCloud(move.cardNo);
}

/** Whether nobody knows yet if a move was made: something else has changed the same figure meanwhile. */
export const isUndecided = async (no: string): Promise<boolean> => (await database().query("SELECT 1 FROM member_moves WHERE move_no = ? AND state = 'sent'", [no])).length > 0;

/** Null where the card is busy. What breaks off, such as the end of a login, leaves the move to whoever asks next. */
const attempt = (cardNo: string, work: () => Promise<ChannelAnswer>): Promise<ChannelAnswer | null> =>
  inTurn(cardNo, work).catch((error: unknown) => (debugLog(`⚠️ [会员] ${errorText(error)}`), undecided()));

async function carryOut(books: DatabaseConnection, move: MemberMove, no: string): Promise<ChannelAnswer> {
  const { figure, words, refusal, after: afterwards, send } = moveRules[move.kind];
  const known = await findMove(books, move, no);
  if (known?.state === 'done') return done;
  const member = await askMember(books, move.cardNo);
  if (!member && known?.state === 'sent') return undecided();
  if (!member) return member === null ? refused(S('members.unknown_member')) : notAsked(S(words.noAnswer));
  const fate = known?.state === 'sent' ? await settleMove(books, known, member) : 'lost';
  if (fate !== 'lost') return fate === 'done' ? done : undecided();
  if (await isHeld(books, move, no, figure, member)) return notAsked(S('members.card_busy'));

  const before = figuresOf(member);
  const after = afterwards(before, move);
  const reason = refusal?.(before, after, move);
  if (reason) {
    // An earlier request can still arrive: nobody asks for it any more.
    if (known?.state === 'sent') await markMove(books, known, 'unwanted');
    return { state: 'refused', message: reason, byFigures: true };
  }
  const isRepeated = !!known || (await takesBack(books, no));
  const sent = await noteSending(books, move, no, before);
  // The member was found in this merchant's shop: in another's the card is a stranger's.
  if (!books.isOpen) return undecided();
  const answer = await send({ move, no, member, before, after, isRepeated }).catch((error: unknown): ServerAnswer => ({ verdict: 'unclear', status: 0, body: {}, message: errorText(error) }));
  // An earlier request can still arrive, also one that was given up.
  const mayArrive = known?.state === 'sent' || known?.state === 'unwanted';
  switch (meaningOf(answer)) {
    case 'yes':
      return (await bookMove(books, sent, member, settledFigures(after, toldFigures(objectOf(answer.body.data) ?? {})))) ? done : undecided();
    case 'no':
      await markMove(books, sent, mayArrive ? 'unwanted' : 'undone');
      return refused(answer.message || S(words.refused));
    case 'not sent':
      if (mayArrive) return undecided();
      await markMove(books, sent, 'undone');
      return notAsked(answer.message || S(words.refused));
    case 'not now':
      if (!mayArrive) await markMove(books, sent, 'undone');
      return undecided();
    case 'unclear': {
      const now = await askMember(books, move.cardNo);
      return now && (await settleMove(books, sent, now)) === 'done' ? done : undecided();
    }
  }
}

/** "not now": nobody has looked at the request, for want of a valid login or because there were too many. It may be sent again at once. */
function meaningOf({ verdict, status, message }: ServerAnswer): 'yes' | 'no' | 'not sent' | 'not now' | 'unclear' {
  if (verdict === 'accepted') return 'yes';
  if (verdict === 'never sent') return 'not sent';
  if (verdict === 'turned away' && status < 500) return 'not now';
  return verdict === 'refused' && !saysBusy(message) ? 'no' : 'unclear';
}

/** What nobody pays for can wait until its fate is known, without keeping the card from paying. */
const isFree = (kind: MoveKind): boolean => kind === 'earned' || kind === 'change' || kind.startsWith('adjust');

/** Whether another move of this figure is undecided. What the member's record already tells is decided here. */
async function isHeld(books: DatabaseConnection, { cardNo }: MemberMove, no: string, figure: MemberFigure, member: JsonRecord): Promise<boolean> {
  const others = await books.query<SentMove>("SELECT * FROM member_moves WHERE card_no = ? AND figure = ? AND move_no <> ? AND state IN ('sent', 'unwanted') AND sent_at > ?", [cardNo, figure, no, Date.now() - holdsFor]);
  for (const other of others) {
    const fate = await settleMove(books, other, member);
    if (other.state === 'unwanted') continue;
    if (fate === 'on its way' || (fate === 'unclear' && !isFree(readMove(other).move.kind))) return true;
  }
  return false;
}
