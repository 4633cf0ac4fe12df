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
  /** Called once the number was confirmed: what still stands there gives way to the next key. */
  renew?: () => void;
  allowDecimal: boolean;
  /** Keys that type a whole value, four at the most, beside the digits. */
  quick?: readonly { label: string; onPress: () => void }[];
  /** What the green key does, where it says more than "confirm". */
  confirmLabel?: string;
  /** Whether the keys of a real keyboard do the same. On unless switched off. */
  hardwareKeys?: boolean;
}

const rows = ['789', '456', '123'] as const;
const smallestKey = 40;
/** Between two keys, and around all of them. */
const gap = 4;
const margin = 10;

/**
 * The keypad of every number dialog. It fills its place with the largest keys that fit, and holds no text of its own:
 * `NumberEntry` does. In a text field the cursor stands in, a real keyboard types by itself. Whoever has one needs none of these
 * keys but the green one, which Tab leads to.
 */
export function NumberKeyboard({ onConfirmPressed, renew, ...props }: NumberKeyboardProps) {
  const { onNumberPressed, onDotPressed, onBackspacePressed, onClearPressed, allowDecimal, quick, confirmLabel = S('common.confirm') } = props;
  const place = useRef<HTMLDivElement>(null);
  const { width, height } = useBoxSize(place);
  const columns = quick ? 5 : 4;
  const keyIn = (length: number, count: number): number => (length - (count - 1) * gap - margin) / count;
  const side = Math.max(smallestKey, Math.min(keyIn(width, columns), keyIn(height, 4)));
  const confirm = (): void => {
    onConfirmPressed();
    renew?.();
  };
  useHardwareKeys({ ...props, onConfirmPressed: confirm });
  const digit = (key: string) => (
    <button type="button" tabIndex={-1} key={key} onClick={() => onNumberPressed(key)}>
      {key}
    </button>
  );
  const [first, second, third] = rows.map((row) => [...row].map(digit));
  const whole = (row: number) => {
    const key = quick?.[row];
    if (!key) return quick && <span />;
    return (
      <button type="button" tabIndex={-1} className={styles.quick} onClick={key.onPress}>
        {key.label}
      </button>
    );
  };
  return (
    <div ref={place} className={styles.place}>
      <div className={styles.keys} style={{ '--key': `${side}px`, '--before-last': columns - 1 } as object}>
        {whole(0)}
        {first}
        <button type="button" tabIndex={-1} className={styles.correct} onClick={onBackspacePressed}>
          {S('common.backspace')}
        </button>
        {whole(1)}
        {second}
        <button type="button" tabIndex={-1} className={styles.correct} onClick={onClearPressed}>
          {S('common.clear')}
        </button>
        {whole(2)}
        {third}
        <button type="button" className={styles.confirm} onClick={confirm}>
          {confirmLabel}
        </button>
        {whole(3)}
        <button type="button" tabIndex={-1} disabled={!allowDecimal} onClick={onDotPressed}>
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
