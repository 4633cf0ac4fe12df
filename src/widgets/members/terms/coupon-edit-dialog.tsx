/*
 * Edits the terms of a coupon template, or creates one when it is given null. The template is
 * first turned into texts, which both fill the form and serve as the state to compare with later.
 * Saving trims and checks the name, then checks the value against the chosen type, and only then
 * sends the form's changes to the coupon service through `attemptChange`. The dialog closes only
 * when that reports success.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import type { CouponTemplate } from '../../../models/coupon-template';
import { CouponService } from '../../../services/members/terms/coupon-service';
import { shared } from '../../../utils/registry';
import { Dropdown } from '../../kit/dropdown';
import { Field } from '../../kit/fields';
import { FormDialog, FormRow } from '../../kit/form-dialog';
import { TypedField } from '../../kit/typed-field';
import { TypedForm, type TypedNumber } from '../../kit/typed-form';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { attemptChange } from './attempt-change';

/**
 * The 100 and 30 here are also what `entryOf` puts into a new template, so change them in both
 * places. `discountValue` has no `otherwise`: `valueFault` decides whether it is acceptable.
 */
const numbers = {
  discountValue: { label: 'member_management.face_value_label', fault: 'member_management.enter_valid_value' },
  minAmount: { label: 'member_management.min_consume_label', decimals: 2, otherwise: 0 },
  totalQuantity: { label: 'member_management.total_quantity_label', decimals: 0, otherwise: 100 },
  validDays: { label: 'member_management.valid_days_input', decimals: 0, least: 1, otherwise: 30 },
} as const satisfies Record<string, TypedNumber>;

/** The screens know four kinds; the last two are made at the server alone. */
export const couponTypes: Readonly<Record<string, TextKey>> = {
  cash: 'member_management.coupon_type_cash',
  discount: 'member_management.coupon_type_discount',
  gift: 'member_management.coupon_type_gift',
  shipping: 'member_management.coupon_type_shipping',
};

/**
 * Turns the numbers into texts, because the form holds what is typed. Without a template the value
 * stays empty, so it has to be entered, while the other numbers start with 0, 100 and 30.
 */
const entryOf = (template: CouponTemplate | null) => ({
  templateName: template?.templateName ?? '',
  couponType: template?.couponType ?? 'cash',
  discountValue: template ? String(template.discountValue) : '',
  minAmount: String(template?.minAmount ?? 0),
  totalQuantity: String(template?.totalQuantity ?? 100),
  validDays: String(template?.validDays ?? 30),
});

/** Edits a kind of coupon, or makes a new one. */
export const editCoupon = (template: CouponTemplate | null): Promise<void> => ask(CouponEditDialog, { template }, { dismissible: false, name: 'CouponEditDialog' });

const CouponEditDialog = observer(function CouponEditDialog({ template, close }: { template: CouponTemplate | null } & DialogProps<void>) {
  // Taken at the first render and kept, so that `valueFault` and `offered` go on seeing the
  // template as it was when the dialog opened.
  const [before] = useState(() => entryOf(template));
  const [form] = useState(() => new TypedForm(before, numbers, !template));
  const { couponType } = form.entry;
  // Covers everything but cash, so a gift or shipping coupon also loses the "¥". The range below 1
  // in `valueFault` holds for `discount` alone.
  const isDiscount = couponType !== 'cash';

  /** A coupon for "8折" is one of 0.8: with 8 the customer would pay eight times the price. */
  const valueFault = (): string | null => {
    const { discountValue } = form.entry;
    // A value nobody touched is let through, because the server may store a discount as 80, which
    // the check below would refuse. Such a coupon can still be renamed; once 80 is changed to 85,
    // or the type is changed, the value is checked. Texts are compared, so 0.80 in place of 0.8
    // counts as a change and then passes.
    if (template && discountValue === before.discountValue && couponType === before.couponType) return null;
    // An empty field becomes 0 and an unreadable one NaN. Neither is greater than 0, so both are
    // refused below without a check of their own.
    const value = Number(discountValue);
    if (couponType === 'discount') return value > 0 && value < 1 ? null : S('member_management.discount_value_range');
    return value > 0 ? null : S('member_management.enter_valid_value');
  };
  // Stops at the first fault, name before value, and marks that field. Nothing is sent until both
  // are in order.
  const save = async (): Promise<void> => {
    const templateName = form.entry.templateName.trim();
    if (!templateName) return void form.refuse('templateName', S('member_management.enter_coupon_name'));
    const fault = valueFault();
    if (fault) return void form.refuse('discountValue', fault);
    // Puts the trimmed name back into the form, since `form.save` takes the changes from there and
    // not from the local variable.
    form.set({ templateName });
    const coupons = shared(CouponService);
    // Passed on as a function, so that `attemptChange` starts the saving and catches what it
    // throws. If it answers false, no further message is shown and the dialog stays open.
    const store = () => form.save((changes) => (template ? coupons.updateCouponTemplate(template.id!, changes) : coupons.addCouponTemplate(changes)));
    if (await attemptChange(store, { done: S(template ? 'member_management.coupon_updated' : 'member_management.coupon_created'), failed: S('member_management.coupon_save_failed') })) close();
  };
  // The template's own type is added, and the set drops it if it is there already: a gift coupon
  // offers cash, discount and gift, a cash coupon only the first two. It comes from `before`, so
  // it can be chosen again after a switch. A type without a text is shown by its code.
  const offered = [...new Set(['cash', 'discount', before.couponType])].map((value) => ({ value, label: couponTypes[value] ? S(couponTypes[value]) : value }));
  return (
    <FormDialog title={S(template ? 'member_management.edit_coupon_title' : 'member_management.add_coupon_title')} width={800} isSaving={form.isSaving} onSave={save} onClose={() => close()}>
      <TypedField form={form} name="templateName" label="member_management.coupon_name_label" isRequired />
      <FormRow>
        <Field label={S('member_management.coupon_type_label')}>
          <Dropdown choices={offered} value={couponType} label={S('member_management.coupon_type_label')} onChange={(type) => form.set({ couponType: type })} />
        </Field>
        <TypedField form={form} name="discountValue" label={isDiscount ? 'member_management.discount_value_label' : 'member_management.face_value_label'} unit={isDiscount ? undefined : '¥'} placeholder={isDiscount ? '0.8' : undefined} isRequired />
      </FormRow>
      {couponType === 'discount' && <small>{S('member_management.discount_value_hint')}</small>}
      <FormRow>
        <TypedField form={form} name="minAmount" unit="¥" />
        <TypedField form={form} name="totalQuantity" suffix={S('member_management.unit_zhang')} />
        <TypedField form={form} name="validDays" suffix={S('member_management.days')} />
      </FormRow>
    </FormDialog>
  );
});
