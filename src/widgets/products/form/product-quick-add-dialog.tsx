/*
 * Asks for a new unit, category or supplier in one dialog and adds it through `findOrAddChoice`.
 * `looks` decides by kind which inputs appear beside the name. Saving closes the dialog with the
 * trimmed name if the choice is new; a blank or known name and an error leave it open with what
 * was typed. Cancelling answers undefined.
 */
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import { debugLog } from '../../../utils/debug-logger';
import { Segments } from '../../kit/tabs';
import { TouchButton } from '../../kit/touch-button';
import { useWork } from '../../kit/use-work';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { allowSystemKeyboard } from '../../shell/keys/system-keyboard-gate';
import { goToField } from '../../shell/keys/text-field';
import { CenteredToast } from '../../shell/messages/centered-toast';
import { type ChoiceKind, findOrAddChoice } from '../../../services/products/product-choices';
import fields from '../../kit/fields.module.css';
import styles from './product-quick-add-dialog.module.css';

/**
 * Both the value that the sorting field starts with and the one used when it is emptied.
 */
const usualSortOrder = 1000;

type Status = 'shown' | 'hidden';

interface Look {
  kindName: TextKey;
  hasStatus: boolean;
  isSorted: boolean;
}

/**
 * The record type makes the compiler ask for an entry as soon as `ChoiceKind` gets a further
 * member.
 */
const looks: Readonly<Record<ChoiceKind, Look>> = {
  unit: { kindName: 'product_management.unit', hasStatus: false, isSorted: true },
  category: { kindName: 'product_management.category', hasStatus: true, isSorted: true },
  supplier: { kindName: 'product_edit_form.supplier', hasStatus: true, isSorted: false },
};

/** Adds what is missing without leaving the product. Answers the new name. */
export const quickAdd = (kind: ChoiceKind): Promise<string | undefined> => ask(QuickAddDialog, { kind }, { dismissible: false, name: 'QuickAddDialog' });

function QuickAddDialog({ kind, close }: { kind: ChoiceKind } & DialogProps<string>) {
  const { kindName, hasStatus, isSorted } = looks[kind];
  // Filled into the texts that name the kind, so one set of messages serves all three.
  const of = { kind: S(kindName) };
  const [text, setText] = useState('');
  const [status, setStatus] = useState<Status>('shown');
  const [sorting, setSorting] = useState(String(usualSortOrder));

  // Leads back to the input by its `name` attribute, so the two must stay the same.
  const refuse = (message: string): void => {
    goToField('name');
    CenteredToast.error(message);
  };
  const save = async (): Promise<void> => {
    const name = text.trim();
    if (!name) return refuse(S('product_edit_form.choice_name_empty'));
    try {
      // Inputs that are not drawn still send their starting values: a unit is sent as shown, a
      // supplier with 1000. An emptied sorting field means 1000 too, but a typed "0" stays 0,
      // because the text "0" is not empty.
      const { isNew } = await findOrAddChoice(kind, { name, isShown: status === 'shown', sortOrder: sorting ? Number(sorting) : usualSortOrder });
      // A name that exists already is refused instead of being answered as the choice.
      if (!isNew) return refuse(S('product_edit_form.choice_exists', { ...of, name }));
      CenteredToast.success(S('product_edit_form.choice_added', { ...of, name }));
      close(name);
    } catch (error) {
      // The log gets the error itself, the user a general message.
      debugLog(`❌ 新增${kind}失败: ${String(error)}`);
      CenteredToast.error(S('product_edit_form.choice_failed'));
    }
  };
  const { isWorking, click: confirm } = useWork(save);
  const statuses = [
    { value: 'shown', label: S('product_edit_form.choice_shown') },
    { value: 'hidden', label: S('product_edit_form.choice_hidden') },
  ] as const;
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="primary" busy={isWorking} onClick={confirm}>
        {S('common.confirm')}
      </TouchButton>
    </>
  );
  // Title and hint keys are built from the kind, such as `new_unit` and `new_unit_hint`, so a
  // further kind needs both texts. The dialog's own confirmation runs the same `confirm` as the
  // button.
  return (
    <DialogFrame title={S(`product_edit_form.new_${kind}`)} width={520} actions={actions} onConfirm={confirm} onClose={() => close()}>
      <div className={styles.rows}>
        <label>
          {S('product_edit_form.choice_name', of)}
          <input className={fields.box} ref={allowSystemKeyboard} name="name" autoFocus value={text} placeholder={S(`product_edit_form.new_${kind}_hint`)} onChange={({ target }) => setText(target.value)} />
        </label>
        {hasStatus && (
          <div>
            {S('product_edit_form.choice_status')}
            <Segments choices={statuses} value={status} onChange={setStatus} label={S('product_edit_form.choice_status')} />
          </div>
        )}
        {isSorted && (
          <label>
            {S('product_edit_form.choice_sorting')}
            <input className={fields.box} ref={allowSystemKeyboard} data-figure value={sorting} onChange={({ target }) => setSorting(target.value.replace(/\D/g, ''))} />
          </label>
        )}
      </div>
    </DialogFrame>
  );
}
