import { Member } from '../../models/member';
import type { SaleService } from '../../services/cart/sale-service';
import { ask } from '../shell/layers/navigator';
import { leaveMember, takeMember } from './choose-member';
import { copyOf, showMemberDetail } from './member-detail/show-member-detail';
import { QuickRechargeDialog } from './quick-recharge-dialog';

const rechargeQuickly = (member: Member): Promise<Member | undefined> => ask(QuickRechargeDialog, { member });

/** Tops up the card of the sale's member, who then pays with the new balance. Answers the member; null where nothing has come yet. */
export async function topUp(service: SaleService, member: Member, recharge = rechargeQuickly): Promise<Member | null> {
  const { id } = service.sale;
  const credited = await recharge(member);
  if (!credited) return null;
  const isStillHere = service.sale.id === id && service.sale.member?.memberNo === credited.memberNo;
  if (isStillHere && !service.refusal('memberFollows')) service.change('memberFollows', (sale) => ({ ...sale, member: Member.judgedLike(credited, sale.member ?? member) }));
  return credited;
}

/** Opens the own dialog of the sale's member, whose terms and money the sale then follows. Answers the member as stored; null where there is none any more, or the sale knows better. */
export async function showMemberOfSale(service: SaleService, member: Member): Promise<Member | null> {
  const { id } = service.sale;
  const [before, now] = await Promise.all([copyOf(member), showMemberDetail(member)]);
  // Whom this till doesn't keep, or the office has just enabled or renumbered, the sale knows better than the till's copy.
  if (before?.memberNo !== member.memberNo) return null;
  const { member: former } = service.sale;
  const isStillHere = service.sale.id === id && former !== null && former.memberNo === member.memberNo;
  if (!isStillHere || service.refusal('memberFollows')) return now;
  // Whom the cashier has let pass stays so; whoever was barred may have joined the group since.
  if (now) await takeMember(service, former.groupPriceCanEnjoy ? Member.judgedLike(now, former) : now, 'memberFollows');
  // A cancelled card has no terms any longer.
  else await leaveMember(service);
  return now;
}
