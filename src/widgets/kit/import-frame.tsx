import type { ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import { CloseIcon, DownloadIcon, ErrorIcon } from '../shell/icons';
import styles from './import-frame.module.css';
import { Notice } from './notice';
import { TouchButton } from './touch-button';
import { Wheel } from './wheel';

interface ImportFrameProps {
  /** Its name, once one is chosen. */
  file: string | null;
  /** How many rows it has, in words. */
  count: string;
  /** Beside the name. */
  badges: ReactNode;
  isReading: boolean;
  fault: string | null;
  /** What stands where a file is still to be chosen. */
  invitation: { title: string; hint: ReactNode; button: string };
  onChoose: () => unknown;
  /** Absent while its rows are brought in. */
  onClear?: () => void;
  /** How far it is, or how it ended. */
  progress?: ReactNode;
  /** A table. */
  rows: ReactNode;
  actions: ReactNode;
}

/** Brings in the rows of a file: first it is chosen, then its rows are looked at, then they are brought in. */
export const ImportFrame = ({ file, count, badges, isReading, fault, invitation, onChoose, onClear, progress, rows, actions }: ImportFrameProps) => (
  <div className={styles.frame}>
    {fault && (
      <p className={styles.fault} role="alert">
        <ErrorIcon size={20} />
        {fault}
      </p>
    )}
    {isReading && (
      <div className={styles.place}>
        <Notice icon={<Wheel size={44} />} title={S('batch_import.reading')} />
      </div>
    )}
    {!isReading && file === null && (
      <button type="button" className={styles.place} onClick={() => void onChoose()}>
        <Notice icon={<DownloadIcon size={56} />} title={invitation.title} action={<span className={styles.choose}>{invitation.button}</span>}>
          {invitation.hint}
        </Notice>
      </button>
    )}
    {!isReading && file !== null && (
      <>
        <header className={styles.file}>
          <b>{file}</b>
          <span>{count}</span>
          {badges}
          {onClear && <TouchButton size="small" kind="softDanger" aria-label={S('common.clear')} icon={<CloseIcon size={20} />} onClick={onClear} />}
        </header>
        {progress}
        <div className={styles.rows}>{rows}</div>
      </>
    )}
    <footer>{actions}</footer>
  </div>
);
