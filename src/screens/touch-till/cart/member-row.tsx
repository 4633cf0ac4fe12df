import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { SaleService } from '../../../services/cart/sale-service';
import { PermissionService } from '../../../services/session/permission-service';
import { setting } from '../../../services/shell/stored-settings';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { addMemberToSale, leaveMember, selectMemberAtTill } from '../../../widgets/members/choose-member';
import styles from './cart-panel.module.css';
import { AddPersonIcon, SmileIcon } from '../icons';

/** Whose sale it is. */
export const MemberRow = observer(function MemberRow() {
  const service = shared(SaleService);
  const { member } = service.sale;
  const hasGroupPrice = member?.groupPriceCanEnjoy && setting('group_price_enabled');
  const allowed = shared(PermissionService).hasPosPermission('cashier', 'member_sale');
  if (!member) {
    return (
      <div className={styles.actions}>
        <button type="button" data-allowed={allowed} onClick={() => void addMemberToSale(service)}>
          <AddPersonIcon size={20} />
          {S('cashier.add_member')}
        </button>
        <button type="button" data-allowed={allowed} onClick={() => void selectMemberAtTill(service)}>
          <SmileIcon size={20} />
          {S('cashier.member_login')}
        </button>
      </div>
    );
  }
  return (
    <div className={styles.member}>
      <button type="button" className={styles.card} onClick={() => void selectMemberAtTill(service)}>
        <b>{member.phone || member.name || `会员${member.memberNo ?? member.id}`}</b>
        <span>余额 {Money.format(member.balance)}</span>
        <span>积分:{member.points.toFixed(2)}</span>
        {hasGroupPrice && (
          <span className={styles.group}>
            <i>群友价</i> {member.groupPriceOfficialGroupAlias || member.groupPriceAlias}
          </span>
        )}
      </button>
      <button type="button" className={styles.leave} onClick={() => void leaveMember(service)}>
        清除
      </button>
    </div>
  );
});
