import type { ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import { TouchButton } from '../kit/touch-button';
import { DialogFrame, type DialogFrameProps } from '../shell/layers/dialog-frame';
import styles from './till-dialog.module.css';

/** The dark frame of the keyboard till's dialogs, whatever the skin of the till. */
export const TillDialog = (props: DialogFrameProps) => (
  <div className={styles.dark}>
    <DialogFrame {...props} />
  </div>
);

interface AnswerButtonsProps {
  onCancel: () => void;
  onConfirm: () => void;
  /** What the key does here, where it does more than to agree. */
  confirm?: string;
  danger?: boolean;
}

/** Both buttons name their keys. Tab leads to what agrees, unless that is dangerous. */
export const AnswerButtons = ({ onCancel, onConfirm, confirm = S('keyboard.key.ok'), danger = false }: AnswerButtonsProps) => (
  <>
    <TouchButton tabIndex={danger ? undefined : -1} onClick={onCancel}>{S('keyboard.key.cancel')}</TouchButton>
    <TouchButton kind={danger ? 'danger' : 'go'} onClick={onConfirm}>
      {confirm}
    </TouchButton>
  </>
);

/** What the keys do, along the bottom of a list. */
export const KeyHints = ({ hints }: { hints: Readonly<Record<string, ReactNode>> }) => (
  <div className={styles.hints}>
    {Object.entries(hints).map(([key, meaning]) => (
      <span key={key}>
        <kbd>{key}</kbd>
        {meaning}
      </span>
    ))}
  </div>
);
