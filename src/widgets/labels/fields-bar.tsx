/*
 * Shows a button for each entry of printFields, and a tap hands the field's name to the editor,
 * which adds it to the label.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import styles from './fields-bar.module.css';
import type { LabelEditor } from './label-editor';
import { fieldLabel, printFields } from './print-fields';

/** What labels can say: a tap puts it there. */
export const FieldsBar = observer(function FieldsBar({ editor }: { editor: LabelEditor }) {
  // React writes a boolean isCommon out as the text true or false, so a selector has to compare
  // the value.
  return (
    <div className={styles.bar}>
      <h3>
        {S('label_editor.available_fields')} <small>({S('label_editor.click_to_add')})</small>
      </h3>
      <div className={styles.fields}>
        {printFields.map(({ name, isCommon }) => (
          <button type="button" key={name} data-common={isCommon} onClick={() => editor.addField(name)}>
            {fieldLabel(name)}
          </button>
        ))}
      </div>
    </div>
  );
});
