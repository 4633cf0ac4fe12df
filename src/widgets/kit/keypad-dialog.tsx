import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import type { NumberEntry } from './number-entry';
import { NumberKeyboard } from './number-keyboard';
import { useKeys } from '../shell/keys/keyboard';
import { isTextField } from '../shell/keys/text-field';
import { DialogFrame } from '../shell/layers/dialog-frame';
import styles from './keypad-dialog.module.css';

interface KeypadDialogProps {
  title: ReactNode;
  entry: NumberEntry;
  /** What is read above the keys. */
  children: ReactNode;
  /** Keys that type a whole value. */
  quick?: readonly { label: string; value: string }[];
  width?: number;
  onConfirm: () => void;
  /** Milliseconds before Enter confirms; the green key does at once. */
  enterAfter?: number;
  onClose: () => void;
}

/** Asks for one number: what it is about above, a keypad below. The key C clears it, whatever letter it writes. */
export const KeypadDialog = observer(function KeypadDialog({ title, entry, children, quick, width = 480, onConfirm, enterAfter, onClose }: KeypadDialogProps) {
  useKeys(({ code, target, ctrlKey, altKey, metaKey }) => {
    if (code !== 'KeyC' || ctrlKey || altKey || metaKey || isTextField(target)) return false;
    entry.clear();
    return true;
  });
  return (
    <DialogFrame title={title} width={width} enterAfter={enterAfter} onClose={onClose}>
      <div className={styles.rows}>{children}</div>
      <div className={styles.keys}>
        <NumberKeyboard {...entry.keys} quick={quick?.map(({ label, value }) => ({ label, onPress: () => entry.propose(value) }))} onConfirmPressed={onConfirm} />
      </div>
    </DialogFrame>
  );
});

interface RowProps {
  label: ReactNode;
  children: ReactNode;
  /** The one that is typed. */
  active?: boolean;
  color?: 'red' | 'green' | 'orange';
}

export function Row({ label, children, active, color }: RowProps) {
  return (
    <div className={styles.row} data-active={active || undefined} data-color={color}>
      <span>{label}</span>
      <b>{children}</b>
    </div>
  );
}
