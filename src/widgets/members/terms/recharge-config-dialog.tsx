/*
 * Creates or edits a recharge package in a dialog, with its name, its amounts and the products
 * given along with it. A null offer means a new package; this decides the starting values, the
 * titles and which service call stores it. Gifts are chosen and edited in further dialogs, but
 * their results go into this form and are stored together with the rest on saving. The dialog
 * answers true after a successful save and nothing when it is closed.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { RechargeGiftProduct, RechargePackage } from '../../../models/recharge-package';
import { RechargeConfigService } from '../../../services/members/money/recharge-config-service';
import { shared } from '../../../utils/registry';
import { Badge } from '../../kit/badge';
import { Card } from '../../kit/fields';
import { FormDialog, FormRow } from '../../kit/form-dialog';
import { Notice } from '../../kit/notice';
import { TouchButton } from '../../kit/touch-button';
import { TypedField } from '../../kit/typed-field';
import { TypedForm, type TypedNumber } from '../../kit/typed-form';
import { EditIcon, PlusIcon, StarIcon, TrashIcon } from '../../shell/icons';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { attemptChange } from './attempt-change';
import { chooseGifts, editGift, limitTexts } from './gift-product-dialog';
import styles from './recharge-config-dialog.module.css';

/**
 * The recharge amount has no otherwise but a fault text of its own, so it must be typed and be at
 * least 0.01. An empty bonus counts as 0.
 */
const numbers = {
  rechargeAmount: { label: 'member_management.recharge_amount_input', decimals: 2, least: 0.01, fault: 'member_management.recharge_amount_required' },
  bonusAmount: { label: 'member_management.gift_amount_input', decimals: 2, otherwise: 0 },
} as const satisfies Record<string, TypedNumber>;

/** Edits a recharge package, or makes a new one. Answers true when it was saved. */
export const editRechargePackage = (offer: RechargePackage | null): Promise<true | undefined> => ask(RechargeConfigDialog, { offer }, { dismissible: false, name: 'RechargeConfigDialog' });

/**
 * A new package starts with an empty recharge amount, not 0, so that the field asks for a number.
 * The bonus starts at 0, which is a valid value.
 */
const entryOf = (offer: RechargePackage | null) => ({
  name: offer?.name ?? '',
  rechargeAmount: offer ? String(offer.rechargeAmount) : '',
  bonusAmount: String(offer?.bonusAmount ?? 0),
  giftProducts: offer?.giftProducts ?? [],
});

const RechargeConfigDialog = observer(function RechargeConfigDialog({ offer, close }: { offer: RechargePackage | null } & DialogProps<true>) {
  // The form is made once from the offer the dialog opened with; the initial function doesn't run
  // again on later renders.
  const [form] = useState(() => new TypedForm(entryOf(offer), numbers, !offer));
  const { giftProducts: gifts } = form.entry;
  const setGifts = (giftProducts: readonly RechargeGiftProduct[]): void => form.set({ giftProducts });
  // The name is checked by hand, because numbers describes just the amounts. A name of spaces
  // trims to nothing, is refused at its field and ends the save before the service is called.
  const save = async (): Promise<void> => {
    const name = form.entry.name.trim();
    if (!name) return void form.refuse('name', S('member_management.package_name_required'));
    // The trimmed name must be in the form before form.save runs, since that hands the service the
    // form's changes; otherwise the outer spaces would be stored.
    form.set({ name });
    const service = shared(RechargeConfigService);
    const store = () => form.save((changes) => (offer ? service.updateRechargePackage(offer.id!, changes) : service.addRechargePackage(changes)));
    const texts = { done: S(offer ? 'member_management.recharge_config_updated' : 'member_management.recharge_config_added'), failed: S('member_management.recharge_config_failed') };
    // Closes just on success. After a failure the dialog stays open with what was typed.
    if (await attemptChange(store, texts)) close(true);
  };
  // Adds the newly chosen gifts behind those already there. chooseGifts has to resolve to a list
  // even when nothing was chosen, as spreading undefined into an array throws.
  const addGifts = async (): Promise<void> => setGifts([...gifts, ...(await chooseGifts(gifts))]);
  // The edited gift takes the place of the old one, found by object identity, so the order of the
  // list stays. Without a result the list is left alone.
  const edit = async (gift: RechargeGiftProduct): Promise<void> => {
    const edited = await editGift(gift);
    if (edited) setGifts(gifts.map((other) => (other === gift ? edited : other)));
  };
  // Gifts are keyed by productId, so a product may stand in the list once. The icon buttons in the
  // rows have tabIndex -1, which leaves them out when moving through the form with Tab. Closing
  // passes no value, which sets it apart from a save.
  return (
    <FormDialog title={S(offer ? 'member_management.recharge_config_edit_title' : 'member_management.recharge_config_add_title')} width={920} isSaving={form.isSaving} onSave={save} onClose={() => close()}>
      <Card title="member_management.basic_info">
        <TypedField form={form} name="name" label="member_management.package_name" placeholder={S('member_management.package_name_hint')} isRequired />
        <FormRow>
          <TypedField form={form} name="rechargeAmount" unit="¥" isRequired />
          <TypedField form={form} name="bonusAmount" unit="¥" />
        </FormRow>
      </Card>
      <Card
        title="member_management.gift_products_section"
        sum={
          <TouchButton kind="soft" size="small" icon={<PlusIcon size={20} />} onClick={() => void addGifts()}>
            {S('member_management.add_product')}
          </TouchButton>
        }
      >
        <div className={styles.gifts}>
          {!gifts.length && (
            <Notice icon={<StarIcon size={32} />} title={S('member_management.no_gift_products')}>
              {S('member_management.add_gift_hint')}
            </Notice>
          )}
          {gifts.map((gift) => (
            <div key={gift.productId}>
              <GiftWords gift={gift} />
              <TouchButton kind="soft" size="small" icon={<EditIcon size={20} />} tabIndex={-1} aria-label={S('common.edit')} onClick={() => void edit(gift)} />
              <TouchButton kind="softDanger" size="small" icon={<TrashIcon size={20} />} tabIndex={-1} aria-label={S('common.delete')} onClick={() => setGifts(gifts.filter((other) => other !== gift))} />
            </div>
          ))}
        </div>
      </Card>
    </FormDialog>
  );
});

/**
 * An unknown limitType is shown as the stored word. A quantity left over with the type 'none' gets
 * no badge: 'none' with 5 shows no limit. The comparisons with 0 matter for React too, as a bare
 * validDays of 0 before && would be printed as 0.
 */
function GiftWords({ gift: { productName, quantity, limitType, limitQuantity, validDays } }: { gift: RechargeGiftProduct }) {
  return (
    <span>
      <b>{productName}</b>
      <Badge color="info">{S('member_management.gift_quantity', { count: quantity })}</Badge>
      <Badge color="warning">{limitTexts[limitType] ? S(limitTexts[limitType]) : limitType}</Badge>
      {limitType !== 'none' && limitQuantity > 0 && <Badge color="danger">{S('member_management.gift_limit', { count: limitQuantity })}</Badge>}
      {validDays > 0 && <Badge color="success">{S('member_management.gift_valid_days', { days: validDays })}</Badge>}
    </span>
  );
}
