/*
 * Lets the user add a customer or change one, depending on whether null or a member is passed in.
 * One CustomerForm lives as long as the dialog: the fields write into the TypedForm inside it, and
 * what its save answers decides whether the dialog closes, tells a reason or simply stays open.
 * The member levels are fetched after the first render and handed to that form, which may choose
 * one for a new customer. For a known customer the account figures follow the fields, to be read
 * only.
 */
import { Switch } from '@mantine/core';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { Member } from '../../../models/member';
import type { MemberLevel } from '../../../models/member-level';
import { dateTime, integer } from '../../../models/read-json';
import { MemberLevelService } from '../../../services/members/terms/member-level-service';
import { errorText } from '../../../utils/error-text';
import { localDateText } from '../../../utils/local-time';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { Badge } from '../../kit/badge';
import { DayPicker } from '../../kit/day-picker';
import { Field, TextField } from '../../kit/fields';
import { FormDialog, FormRow } from '../../kit/form-dialog';
import { TypedField } from '../../kit/typed-field';
import { minute } from '../../members/member-detail/record-list';
import { EditIcon, UserPlusIcon } from '../../shell/icons';
import { goToField } from '../../shell/keys/text-field';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { CenteredToast } from '../../shell/messages/centered-toast';
import { CustomerForm } from './customer-form';
import styles from './customers.module.css';

/** Adds a customer, or changes one. */
export const editCustomer = (customer: Member | null): Promise<void> => ask(CustomerFormDialog, { customer }, { dismissible: false, name: 'CustomerFormDialog' });

/**
 * Null for the customer means a new one: it switches the title, the icon, the words on the save
 * button and the final message, and leaves out the account figures.
 */
const CustomerFormDialog = observer(function CustomerFormDialog({ customer, close }: { customer: Member | null } & DialogProps<void>) {
  // Built by the initializer on the first render alone, so what was typed outlives later renders.
  // Another customer passed in afterwards would not replace it.
  const [state] = useState(() => new CustomerForm(customer));
  // Null until the answer is there. This keeps loading apart from a shop without levels: only an
  // empty list brings up the text that there are none.
  const [levels, setLevels] = useState<readonly MemberLevel[] | null>(null);
  const { form } = state;
  // Both are taken off the form and used by themselves, so set has to work without being called on
  // it. It takes just the fields that change.
  const { entry, set } = form;
  // The offer has to wait for the levels, as it picks from them. It chooses only for a new
  // customer without a level; a known one keeps the stored level, which a later save then leaves
  // alone.
  useEffect(() => {
    void shared(MemberLevelService).getMemberLevels().then((levels) => {
      setLevels(levels);
      state.offer(levels);
    });
  }, [state]);

  // The entry changes first, because the password field is disabled while hasPassword is false and
  // a disabled input can't take the focus.
  const switchPassword = (hasPassword: boolean): void => {
    set({ hasPassword });
    if (hasPassword) goToField('password');
  };
  // Null from the form means saved, an empty text that a field already shows what is wrong, and
  // other text is a reason to be told here, such as a card number that is taken.
  const save = async (): Promise<void> => {
    // A rejected save is turned into text too, so a failure and a refusal go the same way below.
    const refused = await state.save().catch(errorText);
    if (refused) CenteredToast.error(S('traders.save_failed', { reason: refused }));
    // Compared with null and not just tested for truth: the empty text is falsy as well, but
    // nothing was saved then and the dialog has to stay.
    if (refused !== null) return;
    close();
    CenteredToast.success(S(customer ? 'traders.saved' : 'traders.added'));
  };
  // The checked level is found by id through state.levelId, which falls back to the stored one, so
  // a known customer's level is marked before anything is pressed. A press keeps the whole level
  // and not its id alone, since saving also needs its name, discount and member price.
  return (
    <FormDialog
      title={S(customer ? 'traders.edit_customer' : 'traders.add_customer')}
      icon={customer ? <EditIcon size={26} /> : <UserPlusIcon size={26} />}
      width={1080}
      isSaving={form.isSaving}
      saveLabel={S(customer ? 'common.save' : 'traders.add')}
      onSave={save}
      onClose={() => close()}
    >
      <FormRow>
        <TypedField form={form} name="phone" label="traders.phone" placeholder={S('traders.phone_hint')} maxLength={11} data-figure />
        <TypedField form={form} name="name" label="traders.name" placeholder={S('traders.name_hint')} />
      </FormRow>
      <FormRow>
        <TypedField form={form} name="memberNo" label="traders.card_no" placeholder={S('traders.card_no_hint')} />
        <Field label={S('traders.birthday')}>
          <DayPicker w={undefined} size="md" valueFormat="YYYY-MM-DD" minDate="1900-01-01" defaultDate="1990-01-01" placeholder={S('member_management.select_date')} value={dateTime(entry.birthday)} onPick={(day) => set({ birthday: localDateText(day) })} />
        </Field>
      </FormRow>
      <FormRow>
        <Field label={S('traders.password_on')}>
          <Switch className={styles.switch} aria-label={S('traders.password_on')} label={S(entry.hasPassword ? 'traders.password_is_on' : 'traders.password_is_off')} checked={entry.hasPassword} onChange={({ target }) => switchPassword(target.checked)} />
        </Field>
        <PasswordField state={state} />
        <TypedField form={form} name="creditLimit" unit="¥" placeholder={S('traders.no_limit_hint')} />
      </FormRow>
      <small>
        <Badge>{S('traders.wholesale_only')}</Badge> {S('traders.credit_limit_hint')}
      </small>
      <Field label={S('traders.level')}>
        <div className={styles.levels} role="radiogroup" aria-label={S('traders.level')}>
          {levels?.map((level) => (
            <button type="button" key={level.id} role="radio" aria-checked={level.id === state.levelId} onClick={() => set({ level })}>
              {level.levelName}
            </button>
          ))}
          {levels?.length === 0 && S('member_management.no_member_levels')}
        </div>
      </Field>
      <FormRow>
        <TypedField form={form} name="address" label="traders.address" placeholder={S('traders.optional')} />
        <TypedField form={form} name="remarks" label="traders.remark" placeholder={S('traders.optional')} />
      </FormRow>
      {customer && <Account customer={customer} />}
    </FormDialog>
  );
});

/** A stored one is only hinted at, and what is typed takes its place. */
const PasswordField = observer(function PasswordField({ state: { form, customer } }: { state: CustomerForm }) {
  // With a stored password the entry starts out empty, so the stars are only a placeholder:
  // leaving the field empty keeps the old one, typing 246810 replaces it. The fault is passed on
  // only if it belongs to this field, as the form holds one that may concern another.
  const { entry, fault, set } = form;
  return (
    <TextField
      name="password"
      label={S('traders.password')}
      type="password"
      isFigure
      maxLength={6}
      disabled={!entry.hasPassword}
      placeholder={!entry.hasPassword ? S('traders.password_off_hint') : customer?.payPassword ? '******' : S('traders.password_hint')}
      value={entry.password}
      fault={fault?.field === 'password' ? fault : null}
      onChange={(password) => set({ password })}
    />
  );
});

/**
 * The figures are those of the member the dialog was opened with. Nothing typed in the form
 * changes them.
 */
const Account = ({ customer }: { customer: Member }) => {
  // Values run left to right even in a right-to-left language, so that the currency sign and the
  // digits keep their order.
  const fact = (label: ReactNode, value: string) => (
    <span>
      <small>{label}</small>
      <b dir="ltr">{value}</b>
    </span>
  );
  // The time of creation is read as a number where it is one, and as it stands otherwise. The
  // first ten characters are kept, and a dash stands in where nothing is left.
  return (
    <div className={styles.account} aria-label={S('traders.account')}>
      {fact(S('traders.balance'), `¥${Money.format(customer.balance)}`)}
      {fact(S('member.points'), customer.points.toFixed(1))}
      {fact(S('traders.spent'), `¥${Money.format(customer.totalConsumption)}`)}
      {fact(S('traders.times'), String(customer.consumptionCount))}
      {fact(S('traders.debt'), `¥${Money.format(customer.debt)}`)}
      {fact(S('traders.created'), minute(dateTime(integer(customer.createdAt) ?? customer.createdAt)).slice(0, 10) || '-')}
    </div>
  );
};
