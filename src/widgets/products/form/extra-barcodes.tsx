/*
 * Shows the extra barcodes of a draft with a box to add one and a button to remove each. Typing
 * goes into the draft at once; Enter or the button runs `add`, which lets the draft check the code
 * and tells the outcome in a toast. The component keeps no state of its own: it draws again when
 * the draft replaces its entry.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import fields from '../../kit/fields.module.css';
import { TouchButton } from '../../kit/touch-button';
import { CloseIcon } from '../../shell/icons';
import { goToField } from '../../shell/keys/text-field';
import { CenteredToast } from '../../shell/messages/centered-toast';
import styles from './extra-barcodes.module.css';
import { LinkNote } from './link-note';
import type { ProductDraft } from './product-draft';

/** The further barcodes of packed goods: each finds the same product. */
export const ExtraBarcodes = observer(function ExtraBarcodes({ draft }: { draft: ProductDraft }) {
  const { extraBarcode, extraBarcodes } = draft.entry;
  // Called by Enter as well as by the button. Enter is passed over while an input method is
  // composing, since there it only confirms the characters.
  const add = async (): Promise<void> => {
    // Whatever becomes of it, the next code takes its place.
    goToField('extraBarcode');
    // Null means that the code was added, a text says why not. The draft empties the box only if
    // it still holds the code that was checked, so one scanned during the wait is kept; a refused
    // code stays in the box too.
    const fault = await draft.addExtraBarcode();
    if (fault) CenteredToast.error(fault);
    else CenteredToast.success(S('product_edit_form.extra_added'));
  };
  // The codes serve as keys, so they have to differ: `addExtraBarcode` refuses one that is already
  // listed.
  return (
    <>
      <LinkNote>{S('product_edit_form.extra_note')}</LinkNote>
      <div className={styles.input}>
        <input
          className={fields.box}
          name="extraBarcode"
          aria-label={S('product_edit_form.extra_hint')}
          autoComplete="off"
          data-codes
          value={extraBarcode}
          placeholder={S('product_edit_form.extra_hint')}
          onChange={({ target }) => draft.type('extraBarcode', target.value)}
          onKeyDown={({ key, nativeEvent }) => key === 'Enter' && !nativeEvent.isComposing && void add()}
        />
        <TouchButton size="small" kind="soft" onClick={add}>
          {S('product_edit_form.extra_add')}
        </TouchButton>
      </div>
      {extraBarcodes.length ? <b>{S('product_edit_form.extra_list', { count: extraBarcodes.length })}</b> : <p className={styles.none}>{S('product_edit_form.extra_none')}</p>}
      <ol className={styles.codes}>
        {extraBarcodes.map((code, index) => (
          <li key={code}>
            <i>{index + 1}</i>
            <bdi dir="ltr">{code}</bdi>
            <TouchButton size="small" kind="softDanger" tabIndex={-1} aria-label={S('product_edit_form.extra_remove', { code })} icon={<CloseIcon size={20} />} onClick={() => draft.removeExtraBarcode(code)} />
          </li>
        ))}
      </ol>
    </>
  );
});
