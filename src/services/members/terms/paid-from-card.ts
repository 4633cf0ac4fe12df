import { database } from '../../../database/database-helper';
import { places } from '../../../database/executor';
import type { PaymentRecord } from '../../../models/payment-record';
import { Money } from '../../../utils/money';
import { sum } from '../../../utils/sum';
import { type CardParts, noParts } from './balance-rules';

/** What the payments of a purchase have taken from the member's card already, as the books tell it. */
export async function paidFromCard(payments: readonly PaymentRecord[]): Promise<CardParts> {
  const fromCard = payments.filter(({ method }) => method === 'balance');
  if (!fromCard.length) return noParts;
  // The server sends back what the till has written down: each payment counts once.
  const rows = await database().query<{ gift: number }>(
    `SELECT MAX(-amount_change) AS gift FROM balance_details
     WHERE member_no = ? AND source_no IN (${places(fromCard)}) AND change_type = 'consume' AND amount_type = 'gift' GROUP BY source_no`,
    [fromCard[0]!.memberCardNo, ...fromCard.map(({ payOrderNo }) => payOrderNo)],
  );
  const gift = sum(rows, (row) => Money.yuanToCents(row.gift));
  return { principal: sum(fromCard, ({ amount }) => Money.yuanToCents(amount)) - gift, gift };
}
