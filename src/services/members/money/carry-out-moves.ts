import type { DatabaseConnection } from '../../../database/connection';
import { S } from '../../../l10n/localization-service';
import type { PendingPayment } from '../../../models/payment-record';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { PendingPaymentService } from '../../payments/pending-payment-service';
import { tell } from '../../shell/notices';

/**
 * What a sale has brought to its member's account: stored with the order in `books`, and repeated until the server has
 * answered. Once another merchant works here, the same card is a stranger's.
 */
export async function carryOutMoves(moves: readonly PendingPayment[], books: DatabaseConnection): Promise<void> {
  for (const move of moves) {
    if (!books.isOpen) return;
    const { purpose, status } = await shared(PendingPaymentService).carryOut(move);
    if (purpose.kind === 'member' && purpose.move.kind === 'change' && status === 'confirmed') tell(S('members.change_credited', { amount: Money.format(purpose.move.amount) }), { kind: 'success', seconds: 2 });
  }
}
