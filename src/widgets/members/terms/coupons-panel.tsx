/*
 * Shows the coupon templates as cards and starts each action on them. The list comes from
 * `useStored` and goes to `PanelFrame` together with the buttons, the way to reload and what to
 * show when there is nothing. Adding, editing and giving out are left to dialogs that check, save
 * and report by themselves; deleting is done here, after a question. The cards hold no state and
 * draw only what their template says.
 */
import { S } from '../../../l10n/localization-service';
import type { CouponTemplate } from '../../../models/coupon-template';
import { CouponService } from '../../../services/members/terms/coupon-service';
import { shared } from '../../../utils/registry';
import { Notice } from '../../kit/notice';
import { TouchButton } from '../../kit/touch-button';
import { useStored } from '../../kit/use-stored';
import { PlusIcon, ReceiptIcon, RefreshIcon } from '../../shell/icons';
import { confirm } from '../../shell/layers/confirm';
import { attemptChange } from './attempt-change';
import { distributeCoupon } from './coupon-distribute-dialog';
import { couponTypes, editCoupon } from './coupon-edit-dialog';
import { couponValue } from './coupon-value';
import styles from './coupons-panel.module.css';
import { PanelFrame } from './panel-frame';

/**
 * Defined outside the component, so that `useStored` gets the same function on each render.
 */
const readCoupons = (): Promise<CouponTemplate[]> => shared(CouponService).getCouponTemplates();

/** The shop's kinds of coupons: made, given out and withdrawn here. It fills its place. */
export function CouponsPanel() {
  // None of the actions on this panel changes `latest` or calls `reload` when it is done, apart
  // from the refresh button. After a change, the new list can reach the cards only through
  // `useStored`.
  const { latest, reload } = useStored(['coupon_templates'], readCoupons);
  const actions = (
    <>
      <TouchButton size="small" icon={<RefreshIcon size={20} />} onClick={reload}>
        {S('member_management.refresh')}
      </TouchButton>
      <TouchButton kind="go" size="small" icon={<PlusIcon size={20} />} onClick={() => void editCoupon(null)}>
        {S('member_management.add_coupon')}
      </TouchButton>
    </>
  );
  const empty = (
    <Notice icon={<ReceiptIcon size={44} />} title={S('member_management.no_coupons')}>
      {S('member_management.add_coupon_hint')}
    </Notice>
  );
  return (
    <PanelFrame icon={<ReceiptIcon size={24} />} title={S('member_management.coupon_title')} actions={actions} list={latest} reload={reload} empty={empty}>
      {(templates) => (
        <div className={styles.cards}>
          {templates.map((template) => (
            <CouponCard key={template.id} template={template} />
          ))}
        </div>
      )}
    </PanelFrame>
  );
}

/**
 * Asks before it deletes. The question stands outside `attemptChange`, so saying no ends quietly,
 * with neither a success nor a failure message. An error from the deletion is caught and told in
 * there, and the answer is not needed here.
 */
async function remove({ id, templateName: name }: CouponTemplate): Promise<void> {
  const question = { title: S('member_management.confirm_delete'), content: S('member_management.confirm_delete_coupon', { name }), yes: S('member_management.delete'), danger: true };
  if (!(await confirm(question))) return;
  await attemptChange(() => shared(CouponService).deleteCouponTemplate(id!), { done: S('member_management.delete_success'), failed: S('member_management.delete_failed') });
}

/**
 * A type that `couponTypes` does not know gets no label, because there would be no text key to
 * pass to `S`; the card still appears, with the raw type in `data-type` for the styles. The counts
 * are shown as stored: 30 issued of 100 means that the dialog for giving out will speak of 70
 * remaining.
 */
function CouponCard({ template }: { template: CouponTemplate }) {
  const { templateName, couponType, minAmount, issuedQuantity, totalQuantity, usedQuantity } = template;
  return (
    <article className={styles.card} data-type={couponType}>
      <header>
        <h3>{templateName}</h3>
        {couponTypes[couponType] && <span>{S(couponTypes[couponType])}</span>}
      </header>
      <div>
        <strong>{couponValue(template)}</strong>
        {S('member_management.min_amount_text', { amount: minAmount })}
      </div>
      <p>
        <span>{S('member_management.issued_count', { issued: issuedQuantity, total: totalQuantity })}</span>
        <span>{S('member_management.used_count', { count: usedQuantity })}</span>
      </p>
      <footer>
        <TouchButton size="small" onClick={() => void distributeCoupon(template)}>
          {S('member_management.distribute')}
        </TouchButton>
        <TouchButton size="small" onClick={() => void editCoupon(template)}>
          {S('member_management.edit')}
        </TouchButton>
        <TouchButton size="small" onClick={() => remove(template)}>
          {S('member_management.delete')}
        </TouchButton>
      </footer>
    </article>
  );
}
