import { useRef } from 'react';
import { S } from '../../l10n/localization-service';
import { shared } from '../../utils/registry';
import { KeyPace } from '../shell/keys/key-pace';
import { useKeys } from '../shell/keys/keyboard';
import { useBoxSize } from './box-size';
import styles from './number-keyboard.module.css';

export interface NumberKeyboardProps {
  /** Given "0" to "9", or "00". */
  onNumberPressed: (key: string) => void;
  onDotPressed: () => void;
  onBackspacePressed: () => void;
  onClearPressed: () => void;
  onConfirmPressed: () => void;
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

function useHardwareKeys({ onNumberPressed, onDotPressed, onBackspacePressed, onClearPressed, onConfirmPressed, allowDecimal, hardwareKeys = true }: NumberKeyboardProps): void {
  useKeys(({ key, repeat, target, ctrlKey, altKey, metaKey }) => {
    if (!hardwareKeys || ctrlKey || altKey || metaKey || isTextField(target)) return false;
    // A code that is scanned into the keypad by mistake is no number, and its Enter confirms none.
    const isScan = key === 'Enter' && shared(KeyPace).isScanning;
    if (/^\d$/.test(key)) onNumberPressed(key);
    else if (key === '.' || key === ',') press(onDotPressed, allowDecimal);
    else if (key === 'Backspace') onBackspacePressed();
    else if (key === 'Delete' || isScan) onClearPressed();
    else if (key === 'Enter') press(onConfirmPressed, !repeat);
    else return false;
    return true;
  });
}

const press = (action: () => void, isAllowed: boolean): void => void (isAllowed && action());

const isTextField = (target: EventTarget | null): boolean => target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
