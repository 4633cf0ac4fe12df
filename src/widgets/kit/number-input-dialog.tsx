/*
 * Asks for one number in a dialog and hands it back as text. The keypad holds nothing itself: its
 * keys change the text kept here, which is drawn anew after each. Confirming closes the dialog
 * with that text, closing it otherwise gives `undefined`, so a caller can tell an empty entry from
 * none.
 */
import { useState } from 'react';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../shell/layers/navigator';
import styles from './number-input-dialog.module.css';
import { NumberKeyboard } from './number-keyboard';

interface NumberInput {
  title: string;
  /** What the number is for. */
  label: string;
  fieldName: string;
  unit: string;
  /**
   * Passed on to the keypad, which then ignores the point; nothing here checks it again.
   */
  allowDecimal: boolean;
}

/** Collects one number as it was typed, for a form that reads it itself; the text may be empty. Answers nothing when it is closed. */
export const showNumberInputDialog = (input: NumberInput): Promise<string | undefined> => ask(NumberInputDialog, input, { dismissible: false, name: 'NumberInputDialog' });

function NumberInputDialog({ title, label, fieldName, unit, allowDecimal, close }: NumberInput & DialogProps<string>) {
  // Text and not a number, so that `1.` and `0.50` keep their form while they are typed. Empty is
  // shown as `0` but handed back as an empty string.
  const [value, setValue] = useState('');
  // Builds on the newest text, so two keys before the next drawing both count.
  const append = (key: string) => setValue((value) => value + key);
  return (
    <DialogFrame title={title} width={440} onClose={() => close()}>
      <p className={styles.label}>{label}</p>
      <div className={styles.value}>
        {fieldName}：<b>{value || '0'}</b>
        <small>{unit}</small>
      </div>
      <div className={styles.keys}>
        <NumberKeyboard
          allowDecimal={allowDecimal}
          onNumberPressed={append}
          onDotPressed={() => setValue((value) => (value.includes('.') ? value : `${value}.`))}
          onBackspacePressed={() => setValue((value) => value.slice(0, -1))}
          onClearPressed={() => setValue('')}
          remember={() => () => setValue(value)}
          onConfirmPressed={() => close(value)}
        />
      </div>
    </DialogFrame>
  );
}
