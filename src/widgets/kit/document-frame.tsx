import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect } from 'react';
import { S } from '../../l10n/localization-service';
import { CheckIcon, CloseIcon } from '../shell/icons';
import { useLayerRules } from '../shell/keys/keyboard';
import styles from './document-frame.module.css';
import { goToCodes } from './line-table';
import { FailureNotice } from './notice';
import { TouchButton } from './touch-button';
import { Wheel } from './wheel';

interface DocumentFrameProps {
  title: ReactNode;
  icon?: ReactNode;
  children: ReactNode;
  onSave: () => unknown;
  onClose: () => void;
  /** While a stored document is on its way, or is saved: nothing can be changed, and nothing saved. */
  isBusy?: boolean;
  /** Why the stored document did not come: without it, saving would replace its lines. */
  error?: unknown;
  onRetry?: () => unknown;
}

/** A document that is written line by line, with a `LineTable` that takes scanned codes. Enter only takes what was typed, since scanners send it too; the button saves. */
export const DocumentFrame = observer(function DocumentFrame({ title, icon, children, onSave, onClose, isBusy = false, error = null, onRetry }: DocumentFrameProps) {
  const isClosed = isBusy || error !== null;
  useLayerRules({ onClose, scans: isClosed ? 'refuse' : undefined });
  useEffect(() => {
    if (!isClosed) goToCodes();
  }, [isClosed]);
  return (
    <section className={styles.frame}>
      <header>
        {icon}
        <h2>{title}</h2>
        <TouchButton kind="go" icon={<CheckIcon size={20} />} disabled={isClosed} onClick={onSave}>
          {S('common.save')}
        </TouchButton>
        <button type="button" tabIndex={-1} onClick={onClose} aria-label={S('common.close')}>
          <CloseIcon size={24} />
        </button>
      </header>
      {error !== null && <FailureNotice error={error} retry={onRetry} />}
      {isBusy && (
        <div className={styles.wheel} aria-busy>
          <Wheel size={40} />
        </div>
      )}
      {/* What was typed outlasts a save that fails. */}
      <div className={styles.body} hidden={isClosed}>
        {children}
      </div>
    </section>
  );
});
