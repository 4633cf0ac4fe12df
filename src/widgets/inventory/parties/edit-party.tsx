/*
 * Asks for the data of a supplier or wholesale customer in a dialog and saves them. editParty
 * opens PartyDialog and resolves with what the dialog passes to close. Inside, a TypedForm holds
 * the entries; save checks the name, sends the data through saveParty and acts on the outcome. A
 * refusal keeps the dialog open with its entries, the other outcomes close it.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { integer, type JsonRecord, text } from '../../../models/read-json';
import { nameOf, type Party, saveParty } from '../../../services/inventory/parties';
import { recordExists } from '../../../services/sync/upload/upload-rule';
import { FormDialog } from '../../kit/form-dialog';
import { TypedField } from '../../kit/typed-field';
import { TypedForm, type TypedNumber } from '../../kit/typed-form';
import { EditIcon, UserPlusIcon } from '../../shell/icons';
import { goToField } from '../../shell/keys/text-field';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { ToastUtils } from '../../shell/messages/toast-utils';
import { partyTexts } from './party-texts';

interface PartyProps {
  party: Party;
  /** As the server lists it; null for a new one. */
  record: JsonRecord | null;
  /** Name, contact and phone alone: in the middle of a document. */
  isQuick?: boolean;
}

/**
 * The credit limit is the one entry the form treats as a number; the others stay text.
 */
const numbers = { credit_limit: { label: 'wholesale.credit_limit', decimals: 2, otherwise: 0 } } as const satisfies Record<string, TypedNumber>;

/** Answers the id at the server once it is saved; 0 where the server told none. */
export const editParty = (props: PartyProps): Promise<number | undefined> => ask(PartyDialog, props, { dismissible: false });

const PartyDialog = observer(function PartyDialog({ party, record, isQuick = false, close }: PartyProps & DialogProps<number>) {
  const texts = partyTexts[party];
  // The initialiser runs once per opened dialog, so a record that changes later does not overwrite
  // what was typed.
  const [form] = useState(() => {
    const known = (field: string): string => text(record?.[field]) ?? '';
    // A missing or empty credit limit starts as "0".
    return new TypedForm({ name: record ? nameOf(party, record) : '', contact_person: known('contact_person'), phone: known('phone'), credit_limit: known('credit_limit') || '0', address: known('address') }, numbers, true);
  });
  const save = async (): Promise<void> => {
    const { entry } = form;
    const name = entry.name.trim();
    // A name of nothing but spaces is empty after trimming; it is refused at the field before a
    // request is made.
    if (!name) return void form.refuse('name', S(texts.nameMissing));
    const [contact_person, phone, address] = [entry.contact_person, entry.phone, entry.address].map((typed) => typed.trim()) as [string, string, string];
    await form.save(async ({ credit_limit }) => {
      // A null id stands for a new party. In the quick form credit limit and address are left out
      // of the data altogether, since the user never saw those fields; spreading false adds
      // nothing.
      const outcome = await saveParty(party, record && integer(record.id), { name, contact_person, phone, ...(!isQuick && { credit_limit, address }) });
      if (outcome.state === 'refused') {
        // Where the message contains one of the words for an existing record, the cursor goes back
        // to the name.
        if (recordExists?.some((word) => outcome.message.includes(word))) goToField('name');
        return ToastUtils.error(outcome.message || S('wholesale.operation_failed'));
      }
      // Nobody knows here whether the server has it, so the user gets a warning and no word of
      // success.
      if (outcome.state === 'unknown') ToastUtils.warning(outcome.message);
      else ToastUtils.success(S(record ? 'wholesale.update_success' : isQuick ? texts.created : 'wholesale.add_success'));
      // A saved party without a readable id gives 0, so callers must compare with undefined and
      // not test for truth. An unknown outcome gives undefined, just as closing the dialog does.
      close(outcome.state === 'done' ? (integer(outcome.data.id) ?? 0) : undefined);
    });
  };
  return (
    <FormDialog title={S(record ? texts.edit : texts.add)} icon={record ? <EditIcon /> : <UserPlusIcon />} isSaving={form.isSaving} onSave={save} onClose={() => close()}>
      <TypedField autoFocus isRequired form={form} name="name" label={texts.name} placeholder={S(texts.enterName)} />
      <TypedField form={form} name="contact_person" label="wholesale.contact_person" placeholder={S('inventory.enter_contact')} />
      <TypedField form={form} name="phone" label="wholesale.contact_phone" placeholder={S('inventory.enter_phone')} />
      {!isQuick && (
        <>
          <TypedField form={form} name="credit_limit" unit="¥" />
          <TypedField form={form} name="address" label={texts.address} />
        </>
      )}
    </FormDialog>
  );
});
