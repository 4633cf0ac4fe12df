/*
 * Offers selling a times card to a member and taking a use off one, as a pair of buttons and as
 * functions that can be called alone. Each function opens its dialog, waits for the answer and
 * shows a toast only when that answer is true.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import type { Member } from '../../../models/member';
import { MemberTimesCard } from '../../../models/member-times-card';
import { timesCardsOf } from '../../../services/members/member-records';
import { TouchButton } from '../../kit/touch-button';
import { useStored } from '../../kit/use-stored';
import { CenteredToast } from '../../shell/messages/centered-toast';
import { showTimesCardConsumptionDialog } from './times-card-consumption-dialog';
import { showTimesCardPurchaseDialog } from './times-card-purchase-dialog';

export async function sellTimesCardTo(member: Member): Promise<void> {
  if (await showTimesCardPurchaseDialog(member)) CenteredToast.success(S('times_cards.bought'));
}

/** Any card of the member's, or this one. */
export async function takeUseFrom(member: Member, card?: MemberTimesCard): Promise<void> {
  // A dismissed dialog and a use whose outcome is unknown both answer undefined, so neither is
  // announced as a success here.
  if (await showTimesCardConsumptionDialog(member, card)) CenteredToast.success(S('times_cards.used'));
}

/** What can be done for a member with times cards, beside the other buttons of a dialog. */
export const TimesCardButtons = observer(function TimesCardButtons({ member }: { member: Member }) {
  const { latest } = useStored(['member_times_cards'], () => timesCardsOf(member));
  // Shows 0 while the cards are still being read. The button can be pressed even then, as the
  // dialog reads the cards for itself.
  const usable = latest.answer?.filter(MemberTimesCard.isUsable).length ?? 0;
  return (
    <>
      <TouchButton onClick={() => void sellTimesCardTo(member)}>{S('member_management.purchase_times_card')}</TouchButton>
      <TouchButton onClick={() => void takeUseFrom(member)}>
        {S('member_management.use_times_card')} ({usable})
      </TouchButton>
    </>
  );
});
