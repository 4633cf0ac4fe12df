/*
 * Sets the terms on which products come as gifts with a recharge package. New gifts are picked as
 * products first and then all get the terms of a single dialog, while an existing gift goes
 * straight to that dialog. The dialog never sees the package: it answers only the terms, and the
 * two exported functions lay them over copies of the gifts. Nothing is stored here, so the caller
 * has to keep what it gets back.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import { RechargeGiftProduct } from '../../../models/recharge-package';
import { Dropdown } from '../../kit/dropdown';
import { Field } from '../../kit/fields';
import { FormDialog } from '../../kit/form-dialog';
import { TypedField } from '../../kit/typed-field';
import { TypedForm, type TypedNumber } from '../../kit/typed-form';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { pickProducts } from '../../products/pick-products';

const numbers = {
  quantity: { label: 'member_management.gift_quantity_label', decimals: 0, least: 1, otherwise: 1 },
  limitQuantity: { label: 'member_management.limit_quantity_label', decimals: 0, otherwise: 0 },
  validDays: { label: 'member_management.valid_days_label', decimals: 0, otherwise: 0 },
} as const satisfies Record<string, TypedNumber>;

/**
 * The order counts: `offered` takes the first five keys, so a kind inserted among them would push
 * `yearly` out of the dropdown. Further kinds that are only to be displayed belong at the end.
 */
export const limitTexts: Readonly<Record<string, TextKey>> = {
  none: 'member_management.limit_none',
  daily: 'member_management.limit_daily',
  weekly: 'member_management.limit_weekly',
  monthly: 'member_management.limit_monthly',
  yearly: 'member_management.limit_yearly',
  per_member: 'member_management.limit_per_member',
  per_recharge: 'member_management.limit_per_recharge',
};

/** The last two come from the server alone. */
const offered = Object.keys(limitTexts).slice(0, 5);

/**
 * Just the fields that the dialog may change. The product's id, name and barcode are not among
 * them, so laying the terms over a gift cannot alter which product it is.
 */
type GiftTerms = Pick<RechargeGiftProduct, 'quantity' | 'limitType' | 'limitQuantity' | 'validDays'>;

/** Further products that come with a package, all on the same terms; none where it is dismissed. */
export async function chooseGifts(known: readonly RechargeGiftProduct[]): Promise<readonly RechargeGiftProduct[]> {
  // The products already in the package are handed over as ids to leave out.
  const products = await pickProducts({ title: S('member_management.add_gift_product_title'), without: new Set(known.map(({ productId }) => productId)) });
  if (!products?.length) return [];
  // Starts from the model's own defaults for an empty record and then fills in the product. A
  // missing barcode becomes an empty text.
  const gifts = products.map((product) => ({ ...RechargeGiftProduct.fromJson({}), productId: product.id!, productName: product.name, barcode: product.barcode ?? '' }));
  const terms = await ask(GiftProductDialog, { title: S('member_management.add_gift_product_title'), gifts });
  // The terms are spread last, so they win over the defaults: three products and a quantity of 2
  // give three gifts of 2 each.
  return terms ? gifts.map((gift) => ({ ...gift, ...terms })) : [];
}

/** The same gift on other terms, or nothing. */
export async function editGift(gift: RechargeGiftProduct): Promise<RechargeGiftProduct | undefined> {
  const terms = await ask(GiftProductDialog, { title: S('member_management.edit_gift_product_title'), gifts: [gift] });
  // When the dialog is dismissed, `terms` is undefined and is passed on as the answer. Otherwise a
  // changed copy is returned, and the gift that was passed in stays as it was.
  return terms && { ...gift, ...terms };
}

const GiftProductDialog = observer(function GiftProductDialog({ title, gifts, close }: { title: string; gifts: readonly RechargeGiftProduct[] } & DialogProps<GiftTerms>) {
  // The first gift fills the form on behalf of all: new gifts share the same defaults, and an
  // edited one is alone. `gifts` must not be empty, which both callers see to.
  const [form] = useState(() => {
    const { quantity, limitType, limitQuantity, validDays } = gifts[0]!;
    return new TypedForm({ limitType, quantity: String(quantity), limitQuantity: String(limitQuantity), validDays: String(validDays) }, numbers, true);
  });
  // Decides whether the quantity of the limit is shown. With `none` it is hidden, unless the form
  // has found a fault in just that field, as nobody could correct it otherwise.
  const { limitType } = form.entry;
  const confirm = (): void => {
    // If the form gives nothing back, the dialog stays open and no terms are answered.
    const terms = form.read();
    if (terms) close(terms as GiftTerms);
  };
  // A kind that is not offered, such as `per_member`, is added when the gift has it, so the
  // dropdown can show the current value.
  const choices = [...new Set([...offered, limitType])].map((value) => ({ value, label: limitTexts[value] ? S(limitTexts[value]) : value }));
  return (
    <FormDialog title={title} width={720} saveLabel={S('common.confirm')} onSave={confirm} onClose={() => close()}>
      <b>{S('member_management.selected_product', { name: gifts.map(({ productName }) => productName).join('、') })}</b>
      <TypedField form={form} name="quantity" />
      <Field label={S('member_management.limit_type_label')}>
        <Dropdown choices={choices} value={limitType} label={S('member_management.limit_type_label')} onChange={(type) => form.set({ limitType: type })} />
      </Field>
      {(limitType !== 'none' || form.fault?.field === 'limitQuantity') && <TypedField form={form} name="limitQuantity" />}
      <TypedField form={form} name="validDays" placeholder={S('member_management.valid_days_hint')} suffix={S('member_management.days')} />
    </FormDialog>
  );
});
