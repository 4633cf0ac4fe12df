/*
 * Shows the settings of a member level in two columns and saves them together. The dialog creates
 * one form and hands it to each part; the parts keep no state, so whatever is typed, chosen or
 * switched lands in that form at once. `Choice` and `Toggle` translate between the controls and
 * the types of the entry, above all for settings stored as the numbers 1 and 0. Saving goes
 * through `saveLevel`, which is shared with the short editor, as is the cashback part.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import { MemberLevel } from '../../../models/member-level';
import { Dropdown } from '../../kit/dropdown';
import { Card, Field } from '../../kit/fields';
import { FormDialog, FormRow } from '../../kit/form-dialog';
import { SwitchRow } from '../../kit/setting-card';
import { TypedField } from '../../kit/typed-field';
import { StarIcon } from '../../shell/icons';
import { goToField } from '../../shell/keys/text-field';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { type LevelEntry, levelForm, type LevelForm } from './level-form';
import styles from './member-level-edit-dialog.module.css';
import { saveLevel } from './save-level';

/** The full editor of a level, or of a new one. Answers true when it was saved. */
export const editMemberLevel = (level: MemberLevel | null): Promise<true | undefined> => ask(MemberLevelEditDialog, { level }, { dismissible: false, name: 'MemberLevelEditDialog' });

const MemberLevelEditDialog = observer(function MemberLevelEditDialog({ level, close }: { level: MemberLevel | null } & DialogProps<true>) {
  // A new level gets no `sort_order` here, unlike in the short editor, so the model's default for
  // it applies.
  const [form] = useState(() => levelForm(level ?? MemberLevel.fromJson({ level_name: '' })));
  const save = async (): Promise<void> => {
    // Closing by saving answers true, and closing in any other way answers undefined. The caller
    // can tell from that whether anything was stored.
    if (await saveLevel(form, level)) close(true);
  };
  return (
    <FormDialog title={S(level ? 'member_management.level_edit_title' : 'member_management.level_add_title')} icon={<StarIcon size={24} />} width={1220} isSaving={form.isSaving} onSave={save} onClose={() => close()}>
      <div className={styles.columns}>
        <div>
          <Basics form={form} />
          <BalanceRules form={form} />
        </div>
        <div>
          <Card title="member_management.cashback_settings">
            <Cashback form={form} part="principal" />
            <Cashback form={form} part="gift" />
          </Card>
          <Consumption form={form} />
        </div>
      </div>
    </FormDialog>
  );
});

/**
 * Each part receives the form of the dialog and must not build its own, or its changes would be
 * missing on saving.
 */
interface PartProps {
  form: LevelForm;
}

/**
 * `status` and `enableMemberPrice` are offered as the numbers 1 and 0, which `Choice` keeps as
 * numbers. The discount is a percentage of the price: 95 leaves 95% to pay.
 */
const Basics = observer(function Basics({ form }: PartProps) {
  return (
    <Card title="member_management.basic_settings">
      <FormRow>
        <TypedField form={form} name="levelName" label="member_management.level_name_label" isRequired />
        <Choice form={form} name="status" label="member_management.level_status" choices={[[1, 'member_management.level_enabled'], [0, 'member_management.level_disabled']]} />
      </FormRow>
      <FormRow>
        <TypedField form={form} name="minPoints" />
        <TypedField form={form} name="minAmount" unit="¥" />
        <TypedField form={form} name="minBalance" unit="¥" />
      </FormRow>
      <FormRow>
        <TypedField form={form} name="discountRate" suffix="%" />
        <TypedField form={form} name="pointsRatio" suffix="×" />
        <Choice form={form} name="enableMemberPrice" label="member_management.enable_member_price" choices={[[1, 'member_management.yes'], [0, 'member_management.no']]} />
      </FormRow>
      <small>{S('member_management.discount_rate_hint')}</small>
    </Card>
  );
});

/**
 * The reserve and what happens below it stay visible while the switch is off, so they can be
 * filled in before it is turned on, and turning it off clears neither.
 */
const BalanceRules = observer(function BalanceRules({ form }: PartProps) {
  return (
    <Card title="member_management.balance_consume_settings">
      <Choice form={form} name="balanceConsumeOrder" label="member_management.consume_order" choices={[['principal_first', 'member_management.principal_first'], ['gift_first', 'member_management.gift_first']]} />
      <Toggle form={form} name="reserveBalanceEnabled" label="member_management.reserve_balance_enabled" />
      <FormRow>
        <TypedField form={form} name="minReserveBalance" unit="¥" />
        <Choice form={form} name="reserveBalanceAction" label="member_management.below_reserve" choices={[['no_discount', 'member_management.below_reserve_no_discount'], ['no_consume', 'member_management.below_reserve_no_consume']]} />
      </FormRow>
    </Card>
  );
});

/** Both editors have it; the short one shows what it depends on only while it is on. */
export const Cashback = observer(function Cashback({ form, part, isShort = false }: PartProps & { part: 'principal' | 'gift'; isShort?: boolean }) {
  // The names are put together from `part`: `gift` reads `giftCashbackEnabled`. The fields below
  // appear while this is on, in the full editor regardless, and also when the form finds a fault
  // in the value; otherwise a refused value could sit in a hidden field.
  const isOn = form.entry[`${part}CashbackEnabled`] === 1;
  // `as const` keeps the exact pair of names as the type; as a plain string it could not be used
  // as a key of the entry.
  const type = `${part}CashbackType` as const;
  // Changes only how the value is labelled. Switching the type converts nothing: a 5 that meant 5%
  // then means ¥5.
  const isPercentage = form.entry[type] === 'percentage';
  return (
    <>
      <Toggle form={form} name={`${part}CashbackEnabled`} label={`member_management.enable_${part}_cashback`} bringsUp={isShort ? `${part}CashbackValue` : undefined} />
      {(isOn || !isShort || form.fault?.field === `${part}CashbackValue`) && (
        <FormRow>
          <Choice form={form} name={type} label="member_management.cashback_type" choices={[['percentage', 'member_management.by_percentage'], ['fixed', 'member_management.fixed_amount']]} />
          <TypedField form={form} name={`${part}CashbackValue`} unit={isPercentage ? undefined : '¥'} suffix={isPercentage ? '%' : undefined} />
        </FormRow>
      )}
    </>
  );
});

/**
 * Neither switch hides the fields under it or resets them. Both shares and all limits remain in
 * the form and are checked like the others when it is saved.
 */
const Consumption = observer(function Consumption({ form }: PartProps) {
  return (
    <Card title="member_management.consumption_settings">
      <Toggle form={form} name="consumptionRatioEnabled" label="member_management.consumption_ratio_enabled" />
      <FormRow>
        <TypedField form={form} name="principalConsumptionValue" suffix="%" />
        <TypedField form={form} name="giftConsumptionValue" suffix="%" />
      </FormRow>
      <Toggle form={form} name="consumptionLimitEnabled" label="member_management.consumption_limit_enabled" />
      <FormRow>
        <Choice form={form} name="limitPeriod" label="member_management.limit_period" choices={[['daily', 'member_management.daily'], ['weekly', 'member_management.weekly'], ['monthly', 'member_management.monthly']]} />
        <TypedField form={form} name="dailyFreeTimes" />
      </FormRow>
      <FormRow>
        <TypedField form={form} name="singleLimitAmount" unit="¥" />
        <Choice form={form} name="exceedPaymentType" label="member_management.exceed_payment" choices={[['cash', 'member_management.exceed_cash'], ['balance', 'member_management.exceed_balance'], ['deny', 'member_management.exceed_deny']]} />
      </FormRow>
    </Card>
  );
});

/**
 * The values in `choices` must be of the same type as the entry's field: numbers for a field that
 * holds a number, texts for the others.
 */
interface ChoiceProps extends PartProps {
  name: keyof LevelEntry;
  label: TextKey;
  choices: readonly (readonly [value: string | number, text: TextKey])[];
}

/**
 * `set` is taken off the form and called on its own, here and in `Toggle`, so it must work without
 * its object. `entry` is read while rendering, which lets the observer notice changes.
 */
const Choice = observer(function Choice({ form: { entry, set }, name, label, choices }: ChoiceProps) {
  // The dropdown knows only texts, so the current value tells what to turn the chosen one back
  // into. For a status of 1 it shows "1"; choosing "0" stores the number 0. Without this the text
  // would be stored, and comparisons with a number would fail.
  const isNumber = typeof entry[name] === 'number';
  return (
    <Field label={S(label)}>
      <Dropdown label={S(label)} choices={choices.map(([value, text]) => ({ value: String(value), label: S(text) }))} value={String(entry[name])} onChange={(value) => set({ [name]: isNumber ? Number(value) : value })} />
    </Field>
  );
});

interface ToggleProps extends PartProps {
  name: keyof LevelEntry;
  label: TextKey;
  /** The field that is there only while it is on. */
  bringsUp?: keyof LevelEntry;
}

/**
 * Shows a setting of 1 or 0 as a switch. Anything but the number 1 appears as off, so a missing
 * value does too.
 */
const Toggle = observer(function Toggle({ form: { entry, set }, name, label, bringsUp }: ToggleProps) {
  const toggle = (isOn: boolean): void => {
    // The model wants a number: true becomes 1 and false 0.
    set({ [name]: Number(isOn) });
    // Comes after `set`, because the field is drawn only once the switch is on. Switching off
    // moves the keyboard nowhere.
    if (isOn && bringsUp) goToField(bringsUp);
  };
  return <SwitchRow label={S(label)} isOn={entry[name] === 1} onSwitch={toggle} />;
});
