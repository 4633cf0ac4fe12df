import type { Member } from '../../models/member';
import type { SaleService } from '../../services/cart/sale-service';
import { ask } from '../shell/layers/navigator';
import { QuickRechargeDialog } from './quick-recharge-dialog';

/** Tops up the card of the sale's member, who then pays with the new balance. Answers the member; null where nothing has come yet. */
export async function topUp(service: SaleService, member: Member): Promise<Member | null> {
  const { id } = service.sale;
  const credited = await ask(QuickRechargeDialog, { member }, { dismissible: false });
  if (!credited) return null;
  const isStillHere = service.sale.id === id && service.sale.member?.memberNo === credited.memberNo;
  if (isStillHere && !service.refusal('memberFollows')) service.change('memberFollows', (sale) => ({ ...sale, member: credited }));
  return credited;
}
