/*
 * Shows who the sale belongs to, or two ways to add a member while there is none. The member is
 * read from the current sale, so the row changes over by itself when one joins or leaves. With a
 * member, the large button opens the details and a smaller one takes the member off the sale.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { SaleService } from '../../../services/cart/sale-service';
import { PermissionService } from '../../../services/session/permission-service';
import { setting } from '../../../services/shell/stored-settings';
import { Responsive } from '../../../theme/responsive';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { SmileIcon } from '../../../widgets/cart/cart-icons';
import { addMemberToSale, leaveMember, selectMemberAtTill } from '../../../widgets/members/choose-member';
import { showMemberOfSale } from '../../../widgets/members/top-up';
import { LastTapShield } from '../../../widgets/shell/layers/last-tap';
import styles from './cart-panel.module.css';
import { AddPersonIcon } from '../icons';

/** Whose sale it is. */
export const MemberRow = observer(function MemberRow() {
  const service = shared(SaleService);
  const { member } = service.sale;
  const isPhone = Responsive.arrangement === 'phone';
  // Both are needed: the member must be entitled and the shop must have the setting on. Without a
  // member this is undefined, and the branch that follows does not use it.
  const hasGroupPrice = member?.groupPriceCanEnjoy && setting('group_price_enabled');
  // Marks the two joining buttons but does not block their clicks. The row of a member already on
  // the sale does not depend on it.
  const allowed = shared(PermissionService).hasPosPermission('cashier', 'member_sale');
  if (!member) {
    // These buttons appear the moment a member leaves, so a quick second tap on the leave button
    // could fall on one of them. The shield is mounted along with them for that reason.
    return (
      <div className={styles.actions}>
        <button type="button" data-allowed={allowed} onClick={() => void addMemberToSale(service)}>
          <AddPersonIcon size={20} />
          {S(isPhone ? 'member.title' : 'cashier.add_member')}
        </button>
        <button type="button" data-allowed={allowed} onClick={() => void selectMemberAtTill(service)}>
          <SmileIcon size={20} />
          {S('cashier.member_login')}
        </button>
        <LastTapShield of within={1000} />
      </div>
    );
  }
  // The title is the first of phone and name that is not empty. If both are, the nameless text
  // takes the member number, or the id when that number is null: no phone, no name, no number and
  // id 12 give 12. On a phone the balance is rounded to whole yuan, so 35.60 reads as 36, and the
  // points are left out.
  return (
    <div className={styles.member}>
      <button type="button" className={styles.card} onClick={() => void showMemberOfSale(service, member)}>
        <b>{member.phone || member.name || S('members.nameless', { number: member.memberNo ?? member.id ?? '' })}</b>
        <span>{isPhone ? `¥${member.balance.toFixed(0)}` : S('cashier.member_balance', { amount: Money.format(member.balance) })}</span>
        {!isPhone && <span>{S('cashier.member_points', { points: member.points.toFixed(2) })}</span>}
        {hasGroupPrice && (
          <span className={styles.group}>
            <i>{S('checkout.group_price')}</i> {member.groupPriceOfficialGroupAlias || member.groupPriceAlias}
          </span>
        )}
      </button>
      <button type="button" className={styles.leave} onClick={() => void leaveMember(service)}>
        {S('cashier.remove_member')}
      </button>
    </div>
  );
});
