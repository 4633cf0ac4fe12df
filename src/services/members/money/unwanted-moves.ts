import type { DatabaseConnection } from '../../../database/connection';
import { database } from '../../../database/database-helper';
import type { MemberMove, MoveKind } from '../../../models/member-move';
import type { PendingPayment } from '../../../models/payment-record';
import { S } from '../../../l10n/localization-service';
import { debugLog } from '../../../utils/debug-logger';
import { errorText } from '../../../utils/error-text';
import { pause } from '../../../utils/pause';
import { shared } from '../../../utils/registry';
import { unwantedEvery } from '../../payments/channel-times';
import { OpenPayments } from '../../payments/open-payments';
import { PendingPaymentService } from '../../payments/pending-payment-service';
import { inTurn } from './card-lock';
import { takenBackNo } from './debt-statement';
import { freeMove } from './free-move';
import { askMember, correctStatement, findMove, readMove, type SentMove, settleMove } from './sent-moves';

/** For so long a server that hangs may carry out a request. */
const lookedForDuring = 86_400_000;

type Part = [kind: MoveKind, amount: number];

/** What takes a move back that has happened to nobody's wish. */
const takenBackBy: Readonly<Record<MoveKind, (move: MemberMove) => Part[]>> = {
  pay: ({ amount }) => [['refund', amount]],
  points: ({ amount }) => [['pointsRefund', amount]],
  credit: ({ amount }) => [['creditRefund', amount]],
  refund: ({ amount }) => [['adjustPrincipal', -amount]],
  pointsRefund: ({ amount }) => [['adjustPoints', -amount]],
  creditRefund: ({ amount }) => [['credit', amount]],
  recharge: ({ amount, bonus }) => [['adjustPrincipal', -amount], ['adjustGift', -bonus]],
  repayment: ({ amount }) => [['credit', amount]],
  change: ({ amount }) => [['adjustPrincipal', -amount]],
  earned: ({ amount }) => [['adjustPoints', -amount]],
  adjustPrincipal: ({ amount }) => [['adjustPrincipal', -amount]],
  adjustGift: ({ amount }) => [['adjustGift', -amount]],
  adjustPoints: ({ amount }) => [['adjustPoints', -amount]],
};

/**
 * Looks for a day whether a move that was given up has been carried out after all, by a server that hung, and has it taken
 * back: the customer has paid otherwise, or has got the money back.
 */
export class UnwantedMoves {
  private session = new AbortController();

  /** After a login. */
  async follow(): Promise<void> {
    this.dispose();
    const { signal } = (this.session = new AbortController());
    const books = await database().database();
    while (!signal.aborted && books.isOpen) {
      await look(books).catch((error: unknown) => debugLog(`⚠️ [会员] 核对已撤销的操作失败: ${errorText(error)}`));
      await pause(unwantedEvery * 1000, signal);
    }
  }

  dispose(): void {
    this.session.abort();
  }
}

async function look(books: DatabaseConnection): Promise<void> {
  const rows = await books.query<SentMove>("SELECT * FROM member_moves WHERE state = 'owed' OR (state = 'unwanted' AND sent_at > ?)", [Date.now() - lookedForDuring]);
  for (const sent of rows) {
    const { move } = readMove(sent);
    if (sent.state === 'unwanted') {
      await inTurn(move.cardNo, async () => {
        // Somebody may have wanted it again since.
        if ((await findMove(books, move, sent.move_no))?.id !== sent.id) return;
        const member = await askMember(books, move.cardNo);
        if (!member) return;
        const fate = await settleMove(books, sent, member);
        if (fate === 'lost' || fate === 'unclear') await correctStatement(books, sent, member);
      });
    }
    await takeBack(books, sent, move);
  }
}

/** What has turned up. Stored before it is carried out, and repeated like all else that the server has to do. */
async function takeBack(books: DatabaseConnection, sent: SentMove, move: MemberMove): Promise<void> {
  const moves: PendingPayment[] = [];
  await books.transaction('take back member move', async (txn) => {
    if (!(await txn.update('member_moves', { state: 'undone' }, "id = ? AND state = 'owed'", [sent.id]))) return;
    debugLog(`⚠️ [会员] ${sent.move_no} 撤销后仍已入账，自动退回`);
    const parts = takenBackBy[move.kind](move).filter(([, amount]) => amount !== 0);
    for (const [index, [kind, amount]] of parts.entries()) {
      const number = `${takenBackNo(sent.move_no)}${index || ''}`;
      moves.push(await shared(OpenPayments).addWithin(txn, freeMove(number, 'nobody', { kind, amount, cardNo: move.cardNo, remark: S('members.taken_back') })));
    }
  });
  for (const taken of moves) await shared(PendingPaymentService).carryOut(taken);
}
