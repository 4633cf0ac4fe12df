import type { Order } from '../../../models/order';
import { integer, text } from '../../../models/read-json';
import { debugLog } from '../../../utils/debug-logger';
import { errorText } from '../../../utils/error-text';
import { timesCardsOf } from '../../members/member-records';
import { cardOnServer } from '../../members/times-cards/card-on-server';

export interface SoldCard {
  used: number;
  total: number;
  /** Other tills use it too: without the server's word there can be more uses. */
  isCertain: boolean;
}

/** How often the times card that an order has sold was used; null where it has sold none. The card bears the order's number. */
export async function soldCard({ orderNo, memberId, memberNo, memberPhone: phone, memberName }: Order): Promise<SoldCard | null> {
  if (memberId === null) return null;
  const known = (await timesCardsOf({ id: memberId, memberNo, phone, name: memberName ?? '' })).find(({ cardCode }) => cardCode === orderNo);
  if (!known) return null;
  const asked = cardOnServer({ memberId, memberNo }, ({ card_no, card_code }) => text(card_no ?? card_code) === orderNo);
  const card = await asked.catch((error: unknown) => debugLog(`⚠️ 查询次卡失败: ${errorText(error)}`));
  const left = integer(card?.remaining_times);
  return { used: known.totalTimes - (left ?? known.remainingTimes), total: known.totalTimes, isCertain: left !== null };
}
