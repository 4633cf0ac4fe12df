/*
 * Edits the shop's points rules in four cards that share one form. The stored config is read first
 * and poured into the form; typing and switching change the form's entry, and saving sends on just
 * the differences. Until the first answer the fields are disabled, and a failed first read
 * replaces the whole panel with a notice.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { PointsConfig } from '../../../models/points-config';
import { readPointsConfig, savePointsConfig } from '../../../services/members/terms/points-rules';
import { FieldKeypad } from '../../kit/field-keypad';
import { FormRow } from '../../kit/form-dialog';
import { FailureNotice } from '../../kit/notice';
import { SettingCard, SwitchRow } from '../../kit/setting-card';
import { TouchButton } from '../../kit/touch-button';
import { TypedField } from '../../kit/typed-field';
import { useStored } from '../../kit/use-stored';
import { ClockIcon, PlusIcon, StarIcon, WalletIcon } from '../../shell/icons';
import { useLayerRules } from '../../shell/keys/keyboard';
import { attemptChange } from './attempt-change';
import { pointsChanges, pointsEntry, pointsForm, type PointsForm } from './points-form';
import styles from './points-rules-panel.module.css';

/** How members earn points, and pay with them. It fills its place, and follows what is stored while nothing is typed. */
export const PointsRulesPanel = observer(function PointsRulesPanel() {
  const { latest, reload } = useStored(['member_points_settings'], readPointsConfig);
  // One form lives as long as the panel. These first values are placeholders that the effect below
  // replaces once the stored config arrives.
  const [form] = useState(() => pointsForm(PointsConfig.fromJson({ earn_enabled: 1 })));
  const fields = useRef<HTMLDivElement>(null);
  const { answer, error } = latest;
  // A new answer refills the form only while it is untouched, so a read that arrives in the middle
  // of typing doesn't wipe out what was entered.
  useEffect(() => {
    if (answer && !form.isTouched) form.begin(pointsEntry(answer));
  }, [answer, form]);

  const save = async (): Promise<void> => {
    const store = () => form.save((changes) => savePointsConfig(pointsChanges(form, changes)));
    // After a successful save the form begins again from its own entry, which makes the saved
    // values the new starting point for later changes. After a failure this is skipped and the
    // typed values stay as changes.
    if (await attemptChange(store, { done: S('member_management.config_saved'), failed: S('member_management.config_save_failed') })) form.begin(form.entry);
  };
  // This hook must stay above the early return below, since React needs the same hooks in the same
  // order on each render. Without an answer there is nothing to confirm, so no handler is given.
  useLayerRules({ onConfirm: answer ? () => void save() : undefined });
  if (!answer && error) return <FailureNotice error={error} retry={reload} />;
  // The disabled fieldset blocks the controls inside it, both before the first answer and during a
  // save. The save button lies outside and needs its own disabled.
  const isResting = !answer || form.isSaving;
  return (
    <div ref={fields} className={styles.panel} data-keypad>
      <fieldset disabled={isResting}>
        <div>
          <Earning form={form} />
          <Expiry form={form} />
        </div>
        <div>
          <Paying form={form} />
          <Bonus form={form} />
        </div>
      </fieldset>
      <div className={styles.end}>
        <div className={styles.keypad}>
          <FieldKeypad form={fields} onConfirm={() => void save()} />
        </div>
        <TouchButton kind="primary" wide disabled={!answer} onClick={save}>
          {S('member_management.save_config')}
        </TouchButton>
      </div>
    </div>
  );
});

interface CardProps {
  form: PointsForm;
}

/**
 * The cards are observers that read form.entry themselves. The form prop stays the same object, so
 * it is this reading that redraws a card when a value changes.
 */
const Earning = observer(function Earning({ form }: CardProps) {
  return (
    <SettingCard icon={<PlusIcon size={22} />} title={S('member_management.points_earn_rules')} hint={S('member_management.enable_consume_points')} isOn={form.entry.earnEnabled} onSwitch={(earnEnabled) => form.set({ earnEnabled })}>
      <FormRow>
        <TypedField form={form} name="earnAmount" suffix={S('member_management.yuan')} />
        <TypedField form={form} name="earnPoints" suffix={S('member_management.fen')} />
      </FormRow>
    </SettingCard>
  );
});

/**
 * The switch changes expires alone. The days keep their text while it is off, and are back in
 * force when it is turned on again.
 */
const Expiry = observer(function Expiry({ form }: CardProps) {
  return (
    <SettingCard icon={<ClockIcon size={22} />} title={S('member_management.points_expiry_settings')} hint={S('member_management.enable_points_expiry')} isOn={form.entry.expires} onSwitch={(expires) => form.set({ expires })}>
      <TypedField form={form} name="expireDays" suffix={S('member_management.days')} />
    </SettingCard>
  );
});

/**
 * The first two fields are stored together as one ratio, yuan divided by points: 100 points for 3
 * yuan is 0.03.
 */
const Paying = observer(function Paying({ form }: CardProps) {
  return (
    <SettingCard icon={<WalletIcon size={22} />} title={S('member_management.points_deduction_rules')} hint={S('member_management.enable_points_deduction')} isOn={form.entry.redeemEnabled} onSwitch={(redeemEnabled) => form.set({ redeemEnabled })}>
      <FormRow>
        <TypedField form={form} name="redeemPoints" suffix={S('member_management.fen')} />
        <TypedField form={form} name="redeemAmount" suffix={S('member_management.yuan')} />
      </FormRow>
      <TypedField form={form} name="redeemMaxPercent" suffix={S('member_management.percent')} />
    </SettingCard>
  );
});

const Bonus = observer(function Bonus({ form }: CardProps) {
  // set is called here without form in front of it, so this relies on it working when taken off
  // its object.
  const { entry, set } = form;
  return (
    <SettingCard icon={<StarIcon size={22} />} title={S('member_management.bonus_points_rules')}>
      <SwitchRow label={S('member_management.enable_register_points')} isOn={entry.signupEnabled} onSwitch={(signupEnabled) => set({ signupEnabled })} />
      <TypedField form={form} name="signupPoints" suffix={S('member_management.fen')} />
      <SwitchRow label={S('member_management.enable_birthday_points')} isOn={entry.birthdayEnabled} onSwitch={(birthdayEnabled) => set({ birthdayEnabled })} />
      <TypedField form={form} name="birthdayPoints" suffix={S('member_management.fen')} />
    </SettingCard>
  );
});
