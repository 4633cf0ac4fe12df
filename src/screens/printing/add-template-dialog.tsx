/*
 * Asks for a name in a text field and closes with it. The confirm button and the frame's own
 * confirm give the same answer, while cancel gives none.
 */
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import { TouchButton } from '../../widgets/kit/touch-button';
import { DialogFrame } from '../../widgets/shell/layers/dialog-frame';
import type { DialogProps } from '../../widgets/shell/layers/navigator';
import { allowSystemKeyboard } from '../../widgets/shell/keys/system-keyboard-gate';
import styles from './element-row.module.css';

/** Answers the name of a new template. */
export function AddTemplateDialog({ close }: DialogProps<string>) {
  // Handed on just as typed. Confirming an untouched field answers an empty string, which the
  // template list treats like a cancel, adding nothing.
  const [name, setName] = useState('');
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="primary" onClick={() => close(name)}>
        {S('common.confirm')}
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={S('printing.template_add')} actions={actions} onConfirm={() => close(name)}>
      <label className={styles.named} ref={allowSystemKeyboard}>
        {S('printing.template_name')}
        <input autoFocus className={styles.text} value={name} placeholder={S('printing.template_name_hint')} onChange={({ target }) => setName(target.value)} />
      </label>
    </DialogFrame>
  );
}
