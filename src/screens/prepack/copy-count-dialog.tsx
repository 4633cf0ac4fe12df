/*
 * Asks for a number of copies and closes with it, or with nothing when it is left. The entry holds
 * the digits, and the pad changes it by touch or keyboard.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import { NumberEntry } from '../../widgets/kit/number-entry';
import { TouchButton } from '../../widgets/kit/touch-button';
import { DialogFrame } from '../../widgets/shell/layers/dialog-frame';
import type { DialogProps } from '../../widgets/shell/layers/navigator';
import { DigitPad } from './digit-pad';
import styles from './station-dialogs.module.css';

/**
 * Three digits without decimals make 999 the highest count.
 */
const longest = 3;

/** How many labels each print makes; answers 1 to 999. */
export const CopyCountDialog = observer(function CopyCountDialog({ close }: DialogProps<number>) {
  // Starts at 1, so confirming at once gives a single label.
  const [entry] = useState(() => new NumberEntry('1', { decimals: 0, maxLength: longest }));
  const confirm = (): void => {
    // A cleared entry shows 0 but counts as 1. A typed 0 stays 0, fails the check below and leaves
    // the dialog open.
    const count = entry.text ? entry.value : 1;
    if (count >= 1) close(count);
  };
  const actions = (
    <TouchButton kind="primary" wide onClick={confirm}>
      {S('dialogs.ai_scale.copy_confirm')}
    </TouchButton>
  );
  return (
    <DialogFrame title={S('dialogs.ai_scale.copy_count_title')} width={320} actions={actions} onConfirm={confirm} onClose={() => close()}>
      <output className={styles.count}>{entry.text || '0'}</output>
      <p className={styles.hint}>{S('dialogs.ai_scale.copy_count_hint')}</p>
      <DigitPad text={entry.text} onDigit={entry.press} onClear={entry.clear} onBackspace={entry.backspace} onPutBack={entry.propose} />
    </DialogFrame>
  );
});
