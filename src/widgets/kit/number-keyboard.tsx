import { useRef } from 'react';
import { S } from '../../l10n/localization-service';
import { useKeys, useLayerRules } from '../shell/keys/keyboard';
import type { PutBack } from '../shell/keys/scan-trace';
import { isTextField } from '../shell/keys/text-field';
import { useBoxSize } from './box-size';
import styles from './number-keyboard.module.css';

export interface NumberKeyboardProps {
  /** Given "0" to "9", or "00". */
  onNumberPressed: (key: string) => void;
  onDotPressed: () => void;
  onBackspacePressed: () => void;
  onClearPressed: () => void;
  onConfirmPressed: () => void;
  /** Answers how to bring back what is typed now, after a scanned code that was no number. Without it the number is cleared then. */
  remember?: () => PutBack;
  allowDecimal: boolean;
  /** Whether the keys of a real keyboard do the same. On unless switched off. */
  hardwareKeys?: boolean;
}

const rows = ['789', '456', '123'] as const;
const smallestKey = 40;
/** Between the keys, and around them. */
const gaps = 22;

/**
 * The keypad of every number dialog. It fills its place with the largest keys that fit, and holds no text of its own:
 * `NumberEntry` does. In a text field the cursor stands in, a real keyboard types by itself.
 */
export function NumberKeyboard(props: NumberKeyboardProps) {
  const { onNumberPressed, onDotPressed, onBackspacePressed, onClearPressed, onConfirmPressed, allowDecimal } = props;
  const place = useRef<HTMLDivElement>(null);
  const { width, height } = useBoxSize(place);
  const side = Math.max(smallestKey, (Math.min(width, height) - gaps) / 4);
  useHardwareKeys(props);
  const digit = (key: string) => (
    <button type="button" key={key} onClick={() => onNumberPressed(key)}>
      {key}
    </button>
  );
  const [first, second, third] = rows.map((row) => [...row].map(digit));
  return (
    <div ref={place} className={styles.place}>
      <div className={styles.keys} style={{ '--key': `${side}px` } as object}>
        {first}
        <button type="button" className={styles.correct} onClick={onBackspacePressed}>
          {S('common.backspace')}
        </button>
        {second}
        <button type="button" className={styles.correct} onClick={onClearPressed}>
          {S('common.clear')}
        </button>
        {third}
        <button type="button" className={styles.confirm} onClick={onConfirmPressed}>
          {S('common.confirm')}
        </button>
        <button type="button" disabled={!allowDecimal} onClick={onDotPressed}>
          .
        </button>
        {digit('0')}
        {digit('00')}
      </div>
    </div>
  );
}

function useHardwareKeys({ onNumberPressed, onDotPressed, onBackspacePressed, onClearPressed, onConfirmPressed, allowDecimal, hardwareKeys = true, remember = () => onClearPressed }: NumberKeyboardProps): void {
  const type = ({ key, target, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean => {
    if (ctrlKey || altKey || metaKey || isTextField(target)) return false;
    if (/^\d$/.test(key)) onNumberPressed(key);
    else if (key === '.' || key === ',') void (allowDecimal && onDotPressed());
    else if (key === 'Backspace') onBackspacePressed();
    else if (key === 'Delete') onClearPressed();
    else return false;
    return true;
  };
  useKeys((event) => hardwareKeys && type(event), { remember: hardwareKeys ? remember : undefined });
  useLayerRules({ onConfirm: hardwareKeys ? ({ target }) => isTextField(target) || onConfirmPressed() : undefined });
}
