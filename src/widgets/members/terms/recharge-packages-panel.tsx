/*
 * Shows the shop's recharge packages as cards and lets staff add, edit or delete them. The panel
 * reads the packages through useStored and passes the result to PanelFrame, which is also given
 * the notice for an empty list. Adding and editing open the same dialog, with null for a new
 * package; deleting asks first and then goes through attemptChange. A card's colour comes from its
 * place in the list and not from the package, and the times card purchase dialog colours its tiles
 * with the same function.
 */
import { S } from '../../../l10n/localization-service';
import type { RechargePackage } from '../../../models/recharge-package';
import { readRechargePackages, RechargeConfigService } from '../../../services/members/money/recharge-config-service';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { Notice } from '../../kit/notice';
import { TouchButton } from '../../kit/touch-button';
import { useStored } from '../../kit/use-stored';
import { PlusIcon, WalletIcon } from '../../shell/icons';
import { confirm } from '../../shell/layers/confirm';
import { attemptChange } from './attempt-change';
import { PanelFrame } from './panel-frame';
import { editRechargePackage } from './recharge-config-dialog';
import styles from './recharge-packages-panel.module.css';

/** So many colours, one after another. */
const colors = ['#4caf50', '#2196f3', '#ff9800', '#e91e63', '#9c27b0', '#00bcd4'];
/**
 * Starts over after the last colour: index 5 gives the sixth, index 6 the first again. The index
 * must be a whole number from zero up, for a negative one finds no colour and the `!` keeps the
 * compiler from saying so.
 */
export const offerColor = (index: number): string => colors[index % colors.length]!;

/** What the shop offers whoever tops up a card. It fills its place. */
export function RechargePackagesPanel() {
  const { latest, reload } = useStored(['member_recharge_config', 'member_recharge_gift_products'], readRechargePackages);
  const actions = (
    <TouchButton kind="go" size="small" icon={<PlusIcon size={20} />} onClick={() => void editRechargePackage(null)}>
      {S('member_management.add_recharge_config')}
    </TouchButton>
  );
  const empty = (
    <Notice icon={<WalletIcon size={44} />} title={S('member_management.no_recharge_config')}>
      {S('member_management.add_recharge_hint')}
    </Notice>
  );
  return (
    <PanelFrame icon={<WalletIcon size={24} />} title={S('member_management.recharge_config_title')} actions={actions} list={latest} reload={reload} empty={empty}>
      {(packages) => (
        <div className={styles.cards}>
          {packages.map((offer, index) => (
            <PackageCard key={offer.id} offer={offer} color={offerColor(index)} />
          ))}
        </div>
      )}
    </PanelFrame>
  );
}

async function remove({ id, name }: RechargePackage): Promise<void> {
  const question = { title: S('member_management.confirm_delete'), content: S('member_management.confirm_delete_recharge', { name }), yes: S('member_management.delete'), danger: true };
  // A refused question ends here, before the service is called.
  if (!(await confirm(question))) return;
  // The deletion is passed as a function, so it starts only when attemptChange calls it. The
  // package must be a stored one, since its id is taken for granted.
  await attemptChange(() => shared(RechargeConfigService).deleteRechargePackage(id!), { done: S('member_management.recharge_config_deleted'), failed: S('member_management.delete_failed') });
}

/** "¥100", and "¥99.50" where there are cents. */
export const yuan = (amount: number): string => `¥${Money.short(amount)}`;

function PackageCard({ offer, color }: { offer: RechargePackage; color: string }) {
  const { name, rechargeAmount, bonusAmount, giftProducts } = offer;
  // Gifts without a name are dropped, which keeps empty places out of the joined text; if none
  // remain, the gift line is left out.
  const gifts = giftProducts.map(({ productName }) => productName).filter(Boolean);
  // The total is added up in cents because sums of decimal yuan can be slightly off in floating
  // point. A recharge of 100 with a bonus of 20 is 10000 + 2000 = 12000 cents, shown as ¥120.
  return (
    <article className={styles.card} style={{ borderColor: color }}>
      <h3>{name}</h3>
      <strong dir="ltr">{yuan(rechargeAmount)}</strong>
      <span>
        {S('member_management.gift_amount_label')} <bdi dir="ltr">{yuan(bonusAmount)}</bdi>
      </span>
      <p>
        {S('member_management.actual_amount')}
        <b dir="ltr">{yuan(Money.centsToYuan(Money.yuanToCents(rechargeAmount) + Money.yuanToCents(bonusAmount)))}</b>
      </p>
      {gifts.length > 0 && (
        <small>
          {S('member_management.gift_products')}: {gifts.join('、')}
        </small>
      )}
      <footer>
        <TouchButton kind="soft" size="small" onClick={() => void editRechargePackage(offer)}>
          {S('member_management.edit')}
        </TouchButton>
        <TouchButton kind="softDanger" size="small" onClick={() => remove(offer)}>
          {S('member_management.delete')}
        </TouchButton>
      </footer>
    </article>
  );
}
