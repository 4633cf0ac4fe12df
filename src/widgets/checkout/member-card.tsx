/*
 * Shows the customer of the current sale in one of three forms: a search in progress, a guest, or
 * a member with balance, points and group price state. The forms are tested in that order, so a
 * running group price check hides the member until it ends. From the member's form the cashier can
 * top up the card, choose somebody else, or let a pending group price pass. That last step waits
 * for an answer and touches the sale only if it still belongs to the same member.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { Member } from '../../models/member';
import type { SaleService } from '../../services/cart/sale-service';
import { letPass } from '../../services/members/terms/group-price-login';
import { GroupPriceService } from '../../services/members/terms/group-price-service';
import { shared } from '../../utils/registry';
import { tillMessages } from '../cart/till-messages';
import { TouchButton } from '../kit/touch-button';
import { Wheel } from '../kit/wheel';
import { takeMember } from '../members/choose-member';
import { topUp } from '../members/top-up';
import { UserIcon } from '../shell/icons';
import styles from './checkout-parts.module.css';

interface MemberCardProps {
  service: SaleService;
  /** Whether the member behind a scanned code is being looked for. */
  isResolving: boolean;
  onSelect: () => Promise<void>;
}

/**
 * A state that is not listed here gives no badge, and with it the whole group price row is left
 * out.
 */
const badges: Readonly<Record<string, TextKey>> = { VALID: 'checkout.group_price', PENDING: 'checkout.group_pending', EXPIRED: 'checkout.group_expired' };

/** Whose sale it is, with what the card holds. */
export const MemberCard = observer(function MemberCard({ service, isResolving, onSelect }: MemberCardProps) {
  const { member } = service.sale;
  // The count of group price checks is shared, so it shows the wheel even when a member is on the
  // sale already. A code being resolved matters only while there is no member, since a chosen one
  // should stay visible.
  if (shared(GroupPriceService).asking > 0 || (!member && isResolving)) {
    return (
      <div className={styles.member} data-resolving>
        <Wheel size={24} />
        <span>
          <b>{S('checkout.finding_member')}</b>
          <small>{S('checkout.finding_group')}</small>
        </span>
      </div>
    );
  }
  if (!member) {
    return (
      <div className={styles.member}>
        <b>{S('checkout.guest')}</b>
        <TouchButton onClick={onSelect}>{S('checkout.select_member_btn')}</TouchButton>
      </div>
    );
  }
  const badge = badges[member.groupPriceState];
  return (
    <div className={styles.member} data-chosen>
      <UserIcon size={30} />
      <span>
        <b>
          {member.name}
          {badge && <i data-state={member.groupPriceState}>{S(badge)}</i>}
        </b>
        <small>
          <span>
            {S('checkout.balance')}: <bdi dir="ltr">¥{member.balance.toFixed(2)}</bdi>
          </span>
          <span>
            {S('checkout.points')}: {member.points.toFixed(1)}
          </span>
        </small>
      </span>
      <div className={styles.actions}>
        <TouchButton onClick={() => void topUp(service, member)}>{S('checkout.recharge')}</TouchButton>
        <TouchButton onClick={onSelect}>{S('checkout.change_member')}</TouchButton>
      </div>
      {badge && (
        <div className={styles.group}>
          <small data-enjoys={member.groupPriceCanEnjoy}>{member.groupPriceMessage}</small>
          {member.groupPriceCanEnjoy && !member.groupPriceInOfficialGroup && <i data-state="PENDING">{S('checkout.group_of_others')}</i>}
          {member.groupPriceState === 'PENDING' && (
            <TouchButton size="small" onClick={() => pass(service, member)}>
              {S('checkout.let_pass')}
            </TouchButton>
          )}
        </div>
      )}
    </div>
  );
});

/** The customer may have gone, or somebody else been chosen, until the server answers. */
async function pass(service: SaleService, member: Member): Promise<void> {
  // Taken before the wait, because service.sale may be another sale by the time the answer comes.
  const { id } = service.sale;
  const { passed, message, alreadyValid } = await letPass(member, id);
  // Both must still match: the id catches a new sale, the member number a different or removed
  // member on the same sale. The answer is dropped silently otherwise.
  if (service.sale.id !== id || service.sale.member?.memberNo !== member.memberNo) return;
  // Success is reported only once takeMember has put the updated member on the sale; if it
  // declines, nothing is said here.
  if (!passed) tillMessages.center(message, 'orange');
  else if (await takeMember(service, passed, 'memberFollows')) tillMessages.center(S(alreadyValid ? 'checkout.already_valid' : 'checkout.let_passed'), 'teal');
}
