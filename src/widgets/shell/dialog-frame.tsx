import type { ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import styles from './dialog-frame.module.css';
import { CloseIcon } from './icons';

export interface DialogFrameProps {
  title: ReactNode;
  icon?: ReactNode;
  children: ReactNode;
  /** The buttons, the one that goes on last. */
  actions?: ReactNode;
  /** In pixels; never wider than the screen. */
  width?: number;
  /** Shows a cross in the corner. */
  onClose?: () => void;
}

/** The one look of every dialog: a title, content that scrolls when it must, and a row of actions. */
export function DialogFrame({ title, icon, children, actions, width = 480, onClose }: DialogFrameProps) {
  return (
    <section className={styles.frame} style={{ width }}>
      <header className={styles.header}>
        {icon}
        <h2 className={styles.title}>{title}</h2>
        {onClose && (
          <button type="button" className={styles.cross} onClick={onClose} aria-label={S('common.close')}>
            <CloseIcon size={24} />
          </button>
        )}
      </header>
      <div className={styles.content}>{children}</div>
      {actions && <footer className={styles.actions}>{actions}</footer>}
    </section>
  );
}
