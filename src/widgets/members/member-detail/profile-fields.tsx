/*
 * Draws the editable facts of a member and carries out saving and cancelling. What is typed goes
 * into the form of the profile and comes back from there as the value of each field, so the
 * component keeps no state of its own. Saving and cancelling first ask for the right to edit, then
 * wait for the profile, which answers null or the reason for a refusal. The parent hears of
 * success through its callbacks, while the user gets a toast either way.
 */
import { Switch } from '@mantine/core';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import { dateTime } from '../../../models/read-json';
import { cardEnd, extendedCard } from '../../../services/members/card-validity';
import { readDay } from '../../../services/members/import/check-rows';
import { isPhone } from '../../../services/members/member-records';
import { PermissionService } from '../../../services/session/permission-service';
import { localDateText } from '../../../utils/local-time';
import { shared } from '../../../utils/registry';
import { tillMessages } from '../../cart/till-messages';
import { DayPicker } from '../../kit/day-picker';
import { TouchButton } from '../../kit/touch-button';
import { useKeys } from '../../shell/keys/keyboard';
import { allowSystemKeyboard } from '../../shell/keys/system-keyboard-gate';
import { goToField, isTextField, leaveField } from '../../shell/keys/text-field';
import { confirm } from '../../shell/layers/confirm';
import { CenteredToast } from '../../shell/messages/centered-toast';
import styles from './member-detail-dialog.module.css';
import type { MemberProfile, TypedText } from './member-profile';

interface ProfileFieldsProps {
  profile: MemberProfile;
  /** The keys of the dialog type into this field from now on. */
  onSelect: (field: TypedText) => void;
  /**
   * Called once the save has answered null, just before the toast; a refusal does not reach the
   * parent.
   */
  onSaved: () => void;
  /** The card is cancelled: there is nothing left to show. */
  onCancelled: () => void;
}

const terms = [
  [1, 'member_management.one_month'],
  [3, 'member_management.one_quarter'],
  [6, 'member_management.half_year'],
  [12, 'member_management.one_year'],
] as const;

/** What is known of a member, and changed here; nothing is stored before it is saved. */
export const ProfileFields = observer(function ProfileFields({ profile, onSelect, onSaved, onCancelled }: ProfileFieldsProps) {
  const { member, form } = profile;
  // These are the values of this render, which is also what makes the observer draw again when
  // they change. set is called without its form further down, so it must not depend on its caller
  // for this.
  const { entry, fault, isSaving, set } = form;
  const save = async () => {
    if (!mayEdit()) return;
    leaveField();
    const refused = await profile.save();
    if (refused === null) return onSaved(), CenteredToast.success(S('member_management.saved'));
    // The fault is read from the form again, because the one taken above dates from before the
    // save. A refusal while storing names no field, and then the focus goes back to the one being
    // typed into.
    const field = form.fault?.field ?? profile.typed;
    if (field) goToField(field);
    CenteredToast.error(refused);
  };
  // A payment code is typed in the same dialog.
  useKeys(({ key, target }) => key === 'Enter' && isTextField(target) && target.name === profile.typed && (void save(), true));
  const switchPassword = (hasPassword: boolean): void => {
    // The password is emptied in both directions: switching off drops what was half typed, and
    // switching on starts afresh. With a password already stored none has to be typed, as the
    // stored one is kept.
    set({ hasPassword, password: '' });
    if (hasPassword) goToField('password');
  };
  const cancelCard = async () => {
    // The right is checked before the question, so nobody confirms something they may not do.
    if (!mayEdit()) return;
    const question = { title: S('member_management.confirm_cancel_title'), content: S('member_management.confirm_cancel_content', { name: member.name }), yes: S('member_management.cancel_member_btn'), danger: true };
    if (!(await confirm(question))) return;
    const refused = await profile.cancelCard();
    if (refused !== null) return CenteredToast.error(S('member_management.cancel_failed', { reason: refused }));
    onCancelled();
    CenteredToast.success(S('member_management.member_cancelled', { name: member.name }));
  };
  const extend = (months: number) => {
    // It builds on the date in the form, not the stored one, so taps add up: one month tapped
    // twice extends the result of the first tap.
    const date = extendedCard(entry.cardExpiryDate, months);
    set({ cardExpiryDate: date });
    CenteredToast.show(S('member_management.expiry_changed', { date }));
  };
  const makePermanent = () => {
    // Empty text is how the form holds a card without an end.
    set({ cardExpiryDate: '' });
    CenteredToast.show(S('member_management.made_permanent'));
  };
  // A plain function called while rendering, not a component. As a component defined in here it
  // would be a new type on each render, and React would replace the input and lose its focus at
  // every key.
  const input = (field: TypedText, hint: TextKey) => {
    // These two take free text and so let the system keyboard in; phone and password are marked as
    // figures instead.
    const isTyped = field === 'remarks' || field === 'address';
    // A stored password is only hinted at, and the first digit takes its place.
    const value = field === 'password' && entry.hasPassword && !entry.password && member.payPassword ? '******' : entry[field];
    // The input shows what the form holds, so text that write turns down never stays in the box.
    // Over a stored password the box holds six stars: typing 1 hands "******1" to write, which
    // strips all but digits and leaves "1". The data attributes fall back to undefined because
    // false would still be written out as an attribute.
    return (
      <input
        ref={isTyped ? allowSystemKeyboard : undefined}
        name={field}
        className={styles.box}
        type={field === 'password' ? 'password' : 'text'}
        autoComplete="off"
        data-active={profile.typed === field || undefined}
        data-figure={!isTyped || undefined}
        data-wrong={fault?.field === field || undefined}
        disabled={field === 'password' && !entry.hasPassword}
        placeholder={S(hint)}
        aria-label={S(hint)}
        value={value}
        onFocus={() => onSelect(field)}
        onChange={({ target }) => profile.write(field, target.value)}
      />
    );
  };
  // The disabled fieldset holds back the native controls inside it while a save is running; the
  // day picker is told separately. A birthday that neither reader understands stays visible as the
  // placeholder.
  return (
    <fieldset className={styles.facts} disabled={isSaving}>
      <Fact label="member_management.phone_label">{input('phone', 'member_management.phone_hint')}</Fact>
      <Fact label="member_management.birthday_label">
        <DayPicker
          className={styles.date}
          w={undefined}
          size="md"
          disabled={isSaving}
          // Some shops have written "5月12日".
          placeholder={entry.birthday || S('member_management.select_date')}
          valueFormat="YYYY-MM-DD"
          minDate="1900-01-01"
          defaultDate="1990-01-01"
          value={dateTime(entry.birthday) ?? dateTime(readDay(entry.birthday))}
          onPick={(day) => set({ birthday: localDateText(day) })}
        />
      </Fact>
      <Fact label="member_management.card_no_label">
        <input className={styles.box} readOnly tabIndex={-1} aria-label={S('member_management.card_no_label')} value={member.memberNo || (isPhone(member.phone) ? member.phone! : '')} />
      </Fact>
      <Fact label="member_management.pay_password_label">
        <Switch checked={entry.hasPassword} aria-label={S('member_management.pay_password_label')} onChange={({ target }) => switchPassword(target.checked)} />
        {input('password', 'member_management.password_hint')}
      </Fact>
      <Fact label="member_management.remark_label">{input('remarks', 'member_management.remark_hint')}</Fact>
      <Fact label="member_management.address_label">{input('address', 'member_management.address_hint')}</Fact>
      <div className={styles.validity}>
        <span>{S('member_management.expiry_label')}</span>
        <b>{expiryText(entry.cardExpiryDate)}</b>
        {terms.map(([months, text]) => (
          <TouchButton key={months} kind="soft" size="small" onClick={() => extend(months)}>
            {S(text)}
          </TouchButton>
        ))}
        <TouchButton kind="soft" size="small" onClick={makePermanent}>
          {S('member_management.set_permanent')}
        </TouchButton>
        <TouchButton className={styles.cancelCard} size="small" onClick={cancelCard}>
          {S('member_management.cancel_member')}
        </TouchButton>
      </div>
      <TouchButton className={styles.save} kind="primary" size="small" busy={isSaving} onClick={() => void save()}>
        {S(isSaving ? 'member_management.saving' : 'member_management.save_changes')}
      </TouchButton>
    </fieldset>
  );
});

/**
 * The label is a plain span with no tie to its control, which is why the inputs and the switch
 * carry an aria-label of their own.
 */
const Fact = ({ label, children }: { label: TextKey; children: ReactNode }) => (
  <div>
    <span>{S(label)}</span>
    {children}
  </div>
);

/**
 * True without a word, or false after telling the user. Typing is not held back by it; save and
 * cancelCard ask.
 */
const mayEdit = (): boolean => shared(PermissionService).canEditMember || (tillMessages.noPermission('rights.edit_members'), false);

function expiryText(cardExpiryDate: string): string {
  const end = cardEnd(cardExpiryDate);
  // Text that gives no end is shown as it stands, so a date nobody can read is not passed off as
  // permanent; that word is for empty text.
  if (!end) return cardExpiryDate || S('member_management.permanent');
  // The end is compared with the present moment at the time of drawing, and a card counts as
  // expired once its end lies before it.
  return end < new Date() ? S('member_management.expired') : localDateText(end);
}
