/*
 * Asks for a code on a digit pad and closes with true when it equals the stored one. The last
 * digit starts the check, so there is no button to confirm. A wrong code empties the boxes and
 * leaves the dialog open; closing the frame answers nothing.
 */
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import { setting } from '../../services/shell/stored-settings';
import { DialogFrame } from '../../widgets/shell/layers/dialog-frame';
import type { DialogProps } from '../../widgets/shell/layers/navigator';
import { DigitPad } from './digit-pad';
import { showMessage } from './station-message';
import styles from './station-dialogs.module.css';

/**
 * `Array.from` below reads the number of boxes from a property of this very name.
 */
const length = 4;

/** Answers true for the right four digits. */
export function AccessCodeDialog({ close }: DialogProps<boolean>) {
  const [digits, setDigits] = useState('');
  const press = (digit: string): void => {
    // Built here because `digits` changes only with the next render: with 123 held, pressing 4
    // compares 1234 at once.
    const typed = digits + digit;
    if (typed.length < length) return setDigits(typed);
    if (typed === setting('ai_scale_settings_code')) return close(true);
    setDigits('');
    showMessage(S('dialogs.ai_scale.wrong_password'), true);
  };
  return (
    <DialogFrame title={S('dialogs.ai_scale.enter_password')} width={400} onClose={() => close()}>
      <div className={styles.boxes}>
        {Array.from({ length }, (_, index) => (
          <span key={index} data-filled={index < digits.length || undefined}>
            {index < digits.length && '●'}
          </span>
        ))}
      </div>
      <DigitPad text={digits} onDigit={press} onClear={() => setDigits('')} onBackspace={() => setDigits(digits.slice(0, -1))} onPutBack={setDigits} />
    </DialogFrame>
  );
}
