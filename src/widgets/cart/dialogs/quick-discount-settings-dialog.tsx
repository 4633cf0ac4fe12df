/*
 * Edits a row of discounts, each in its own NumberEntry, with one keyboard that writes into the
 * selected slot. Slots are selected by tapping, by the next button or by Tab. Saving checks all of
 * them first, jumps to the first invalid one, and closes only after the service has stored them;
 * otherwise an error is shown and the entries stay.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { QuickDiscountService } from '../../../services/checkout/quick-discount-service';
import { NumberEntry } from '../../kit/number-entry';
import { NumberKeyboard } from '../../kit/number-keyboard';
import { TouchButton } from '../../kit/touch-button';
import { useKeys } from '../../shell/keys/keyboard';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import type { DialogProps } from '../../shell/layers/navigator';
import styles from './quick-discount-settings-dialog.module.css';

/**
 * Also sets how many slots there are, fills those without a stored value, and gives the buttons
 * their keys, so the entries must differ from one another.
 */
const defaults = ['9.5', '9', '8', '7'];
/**
 * Both ends are allowed: 1 and 10 pass, 0.9 does not.
 */
const isValid = ({ value }: NumberEntry): boolean => value >= 1 && value <= 10;

/** Sets the four discounts that are one tap away; answers them as they were stored. */
export const QuickDiscountSettingsDialog = observer(function QuickDiscountSettingsDialog({ values, close }: { values: readonly number[] } & DialogProps<readonly number[]>) {
  // Values are matched by position: [8.5] gives 8.5, 9, 8 and 7, and a fifth value would be left
  // out.
  const [slots] = useState(() => defaults.map((value, index) => new NumberEntry(String(values[index] ?? value), { decimals: 1, most: 10, maxLength: 4 })));
  const [current, setCurrent] = useState(0);
  const [error, setError] = useState('');

  const select = (index: number) => {
    slots[index]!.propose(slots[index]!.text);
    setCurrent(index);
    setError('');
  };
  // Wraps around: after index 3 comes 4 % 4, which is 0.
  const selectNext = () => select((current + 1) % slots.length);
  // The comma expression answers true after selecting, which marks Tab as handled; other keys
  // answer false.
  useKeys(({ key }) => key === 'Tab' && (selectNext(), true));
  const reset = () => {
    // Changes only the entries; nothing is stored before saving.
    slots.forEach((slot, index) => slot.propose(defaults[index]!));
    setError('');
  };
  const save = async () => {
    const wrong = slots.findIndex((slot) => !isValid(slot));
    if (wrong >= 0) {
      // Has to come before setError, because selecting clears the error and would wipe the new
      // message.
      select(wrong);
      setError(S('dialogs.discount.quick_settings_invalid'));
    } else if (await QuickDiscountService.save(slots.map(({ value }) => value))) close(QuickDiscountService.values);
    else setError(S('dialogs.discount.quick_settings_save_failed'));
  };
  const actions = (
    <>
      <TouchButton kind="quiet" onClick={reset}>
        {S('dialogs.discount.quick_settings_reset')}
      </TouchButton>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton onClick={selectNext}>{S('dialogs.discount.quick_settings_next')}</TouchButton>
      <TouchButton kind="primary" onClick={save}>
        {S('common.save')}
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={S('dialogs.discount.quick_settings_title')} width={580} actions={actions} onClose={() => close()}>
      <p className={styles.tip}>{S('dialogs.discount.quick_settings_tip')}</p>
      <div className={styles.slots}>
        {slots.map((slot, index) => (
          <button type="button" key={defaults[index]} className={styles.slot} aria-current={index === current} data-invalid={!isValid(slot) || undefined} onClick={() => select(index)}>
            <small>{S('dialogs.discount.quick_settings_slot', { n: index + 1 })}</small>
            <b>{slot.text || '—'}</b>
            {isValid(slot) && <span dir="ltr">{QuickDiscountService.label(slot.value)}</span>}
          </button>
        ))}
      </div>
      {error && <p className={styles.error}>{error}</p>}
      <div className={styles.keys}>
        <NumberKeyboard {...slots[current]!.keys} onConfirmPressed={() => void save()} />
      </div>
    </DialogFrame>
  );
});
