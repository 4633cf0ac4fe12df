/*
 * Lists the gifts a member has from recharges, lets the cashier hand them out, and lists what was
 * handed out before. Both lists are RecordLists that read through the shared GiftClaimService. A
 * claim goes from the button through a confirmation to the service, and a slip is printed only
 * after the service reports success.
 */
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import type { Member } from '../../../models/member';
import { dateTime } from '../../../models/read-json';
import { GiftClaimService, MemberGiftProduct } from '../../../services/members/terms/gift-claim-service';
import { printHandoverSlip } from '../../../services/printing/after-sale';
import { AuthService } from '../../../services/session/auth-service';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { Badge } from '../../kit/badge';
import { Notice } from '../../kit/notice';
import { TouchButton } from '../../kit/touch-button';
import { GiftIcon } from '../../orders/order-icons';
import { HistoryIcon } from '../../shell/icons';
import { confirm } from '../../shell/layers/confirm';
import { CenteredToast } from '../../shell/messages/centered-toast';
import { Minute, RecordList } from './record-list';
import styles from './records.module.css';

/**
 * Text for each kind of limit. The kind arrives as a plain string, so one that is not listed here
 * finds nothing and no limit is shown.
 */
const limits: Readonly<Record<string, TextKey>> = {
  daily: 'member_management.limit_daily',
  weekly: 'member_management.limit_weekly',
  monthly: 'member_management.limit_monthly',
  yearly: 'member_management.limit_yearly',
  per_member: 'member_management.limit_per_member',
  per_recharge: 'member_management.limit_per_recharge',
};

/** What came with recharge packages and still lies here for the member. */
export function GiftsToFetch({ member }: { member: Member }) {
  const empty = (
    <Notice icon={<GiftIcon size={36} />} title={S('member_management.no_gifts')}>
      {S('member_management.no_gifts_hint')}
    </Notice>
  );
  // One gift product may come with several recharges, so its id alone could appear twice. The key
  // joins it with the id of the recharge record: product 3 of recharge 12 has the key "12 3". The
  // member must have an id already, as the read relies on it.
  return (
    <RecordList tables={['member_recharge_records', 'member_recharge_gift_products', 'member_gift_claim_records']} read={() => shared(GiftClaimService).getMemberGiftProducts(member.id!)} columns="minmax(0, 1fr) auto auto" empty={empty}>
      {(gift) => <Gift key={`${gift.rechargeRecordId} ${gift.giftProduct.id}`} gift={gift} member={member} />}
    </RecordList>
  );
}

function Gift({ gift, member }: { gift: MemberGiftProduct; member: Member }) {
  // remainingQuantity belongs to this member's gift, while quantity below is what the gift product
  // came with. The row shows both, such as 2 left of 5.
  const { giftProduct, remainingQuantity, rechargeAmount } = gift;
  const { productName, quantity, limitType, limitQuantity } = giftProduct;
  // Stays falsy when the quantity is 0 or the kind is unknown, and the row then leaves the limit
  // out. With monthly and 2, the monthly text followed by 2 is added to the small line.
  const limit = limitQuantity > 0 && limits[limitType];
  // canClaim decides between button and badge. Where it says no, the remaining quantity picks the
  // reason: with 2 left the badge says expired, with 0 that all has been fetched.
  return (
    <div className={styles.row} data-tall>
      <span className={styles.two}>
        <b>{productName}</b>
        <small>
          {S('member_management.gift_recharged', { amount: Money.short(rechargeAmount), date: MemberGiftProduct.rechargeTimeStr(gift) })} · <span data-color={MemberGiftProduct.isExpiringSoon(gift) ? 'low' : undefined}>{MemberGiftProduct.expireText(gift)}</span>
          {limit && ` · ${S(limit)} ${limitQuantity}`}
        </small>
      </span>
      <b className={styles.end}>{S('member_management.gift_quantity_left', { left: remainingQuantity, quantity })}</b>
      {MemberGiftProduct.canClaim(gift) ? (
        <TouchButton kind="primary" size="small" onClick={() => claim(gift, member)}>
          {S('member_management.claim_btn')}
        </TouchButton>
      ) : (
        <Badge>{S(remainingQuantity > 0 ? 'member_management.expired' : 'member_management.claimed_out')}</Badge>
      )}
    </div>
  );
}

/** All that is left of one recharge, at once. */
async function claim({ giftProduct, rechargeRecordId, remainingQuantity: quantity }: MemberGiftProduct, { id, name, phone }: Member): Promise<void> {
  // The remaining quantity was renamed to quantity in the parameters, so question, claim and slip
  // all speak of the whole rest. With 2 of 5 left, 2 are claimed.
  const { id: giftProductId, productId, productName } = giftProduct;
  const question = { title: S('member_management.confirm_claim_title'), content: S('member_management.confirm_claim_content', { name: productName, quantity }), yes: S('member_management.confirm_claim_btn') };
  // Nothing is booked before this answer; a no ends here without a message.
  if (!(await confirm(question))) return;
  // The claim carries the name of whoever is logged in, or the general word for a cashier when
  // there is none.
  const operatorName = shared(AuthService).currentEmployeeName ?? S('dialogs.checkout.default_cashier');
  const outcome = await shared(GiftClaimService).claimGift({ memberId: id!, rechargeRecordId, giftProductId: giftProductId!, productId, productName, quantity, operatorName });
  // A refusal shows the service's message, or a general one if that is empty, and no slip is
  // printed for goods that were not released.
  if (!outcome.success) return CenteredToast.error(outcome.message || S('member_management.claim_failed'));
  // The claim is booked from here on. The slip is sent off without waiting, so the success message
  // does not depend on the printer, and it bears the claim number as its reference.
  CenteredToast.success(S('member_management.gift_claim_success'));
  // Printers know Chinese only.
  void printHandoverSlip({ title: '赠品领取', items: [{ name: productName, quantity, unit: '个' }], payment: '充值赠品', member: `${name} (${phone ?? ''})`, referenceNo: outcome.claimNo });
}

export function ClaimedGifts({ member }: { member: Member }) {
  const empty = (
    <Notice icon={<HistoryIcon size={36} />} title={S('member_management.no_claim_records')}>
      {S('member_management.no_claim_records_hint')}
    </Notice>
  );
  // These rows are records of finished claims, so each gets the same badge and has no button. The
  // four columns match the four children of a row: name with time, quantity, claim number and
  // badge.
  return (
    <RecordList tables={['member_gift_claim_records']} read={() => shared(GiftClaimService).getMemberClaimRecords(member.id!)} columns="minmax(0, 1fr) 48px auto 72px" empty={empty}>
      {({ id, productName, quantity, claimNo, createdAt }) => (
        <div key={id} className={styles.row}>
          <span className={styles.two}>
            <b>{productName}</b>
            <small><Minute time={dateTime(createdAt)} /></small>
          </span>
          <b className={styles.end}>x{quantity}</b>
          <small>{claimNo}</small>
          <Badge color="success">{S('member_management.claimed_status')}</Badge>
        </div>
      )}
    </RecordList>
  );
}
