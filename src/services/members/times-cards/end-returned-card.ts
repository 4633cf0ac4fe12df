import type { Executor } from '../../../database/executor';
import { storeChange } from '../../../database/store-change';
import type { Refund } from '../../../models/refund';
import { integer } from '../../../models/read-json';

/** A times card whose price goes back can no longer be used. It bears the number of its order, whose line names no product. */
export async function endReturnedCard(txn: Executor, { orderNo, items }: Pick<Refund, 'orderNo' | 'items'>): Promise<void> {
  if (!items.some(({ productId, quantity }) => productId === 0 && quantity > 0)) return;
  const [card] = await txn.query('SELECT id, card_no FROM member_times_cards WHERE card_no = ? LIMIT 1', [orderNo]);
  if (card) await storeChange(txn, 'member_times_cards', 'UPDATE', { id: integer(card.id)!, status: 'inactive' }, { card_no: card.card_no });
}
