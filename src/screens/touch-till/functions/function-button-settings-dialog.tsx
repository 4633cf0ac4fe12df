/*
 * The dialog works on its own copy of the arrangement, first read from the preferences, and each
 * move, switch or reset replaces that copy in state. Nothing is stored until save writes it, and
 * the answer true then tells the caller to read the preferences again.
 */
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { tillMessages } from '../../../widgets/cart/till-messages';
import { TouchButton } from '../../../widgets/kit/touch-button';
import { DialogFrame } from '../../../widgets/shell/layers/dialog-frame';
import type { DialogProps } from '../../../widgets/shell/layers/navigator';
import { allButtons, type FunctionButton, loadFunctionButtons, saveFunctionButtons } from './function-buttons';
import styles from './function-column.module.css';

/** Arranges the function buttons; answers true when they were stored. */
export function FunctionButtonSettingsDialog({ close }: DialogProps<boolean>) {
  const [buttons, setButtons] = useState<readonly FunctionButton[]>(loadFunctionButtons);
  // The inner splice runs first, as an argument: it takes the button out, and the outer one puts
  // it back one place on. With [A, B, C], move(0, 1) leaves [B, C] and inserts A at 1, giving [B,
  // A, C]. The disabled arrows at both ends keep index + by within the list.
  const move = (index: number, by: -1 | 1) => {
    const next = [...buttons];
    next.splice(index + by, 0, ...next.splice(index, 1));
    setButtons(next);
  };
  // A switched button is a copy, because the objects in the list can be those of allButtons;
  // changing them in place would change the defaults.
  const toggle = (id: string) => setButtons(buttons.map((button) => (button.id === id ? { ...button, visible: !button.visible } : button)));
  const save = async () => {
    await saveFunctionButtons(buttons);
    tillMessages.info(S('common.settings_saved'));
    // Closing comes after the awaited write, since the caller reloads from the preferences as soon
    // as it has its answer.
    close(true);
  };
  // Reset changes the list on view alone and still has to be saved.
  const actions = (
    <>
      <TouchButton onClick={() => setButtons(allButtons)}>{S('common.reset')}</TouchButton>
      <TouchButton kind="primary" onClick={save}>
        {S('common.save')}
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={S('cashier.function_button_settings')} width={560} actions={actions} onClose={() => close()}>
      <p className={styles.hint}>{S('cashier.function_button_hint')}</p>
      {buttons.map(({ id, label, visible }, index) => (
        <div key={id} className={styles.setting}>
          <span>{S(label)}</span>
          <button type="button" aria-label="↑" disabled={index === 0} onClick={() => move(index, -1)}>
            ↑
          </button>
          <button type="button" aria-label="↓" disabled={index === buttons.length - 1} onClick={() => move(index, 1)}>
            ↓
          </button>
          <button type="button" role="switch" aria-checked={visible} aria-label={label} className={styles.switch} onClick={() => toggle(id)} />
        </div>
      ))}
    </DialogFrame>
  );
}
