import type { ReactNode } from 'react';
import { inOwnWords } from '../../l10n/known-phrases';
import { S } from '../../l10n/localization-service';
import { errorText } from '../../utils/error-text';
import { ErrorIcon, RefreshIcon } from '../shell/icons';
import styles from './notice.module.css';
import { TouchButton } from './touch-button';

interface NoticeProps {
  icon: ReactNode;
  title?: ReactNode;
  /** Why it is so. */
  children?: ReactNode;
  /** The way on. */
  action?: ReactNode;
  isFailure?: boolean;
}

/** Stands where something else would: an empty list says why and leads on. */
export const Notice = ({ icon, title, children, action, isFailure = false }: NoticeProps) => (
  <div className={styles.notice} data-failure={isFailure || undefined} role={isFailure ? 'alert' : undefined}>
    {icon}
    {title && <b>{title}</b>}
    {children && <span>{children}</span>}
    {action}
  </div>
);

/** What could not be loaded never looks like an empty list. */
export const FailureNotice = ({ error, retry }: { error: unknown; retry?: () => unknown }) => (
  <Notice
    isFailure
    icon={<ErrorIcon size={44} />}
    title={S('common.load_failed')}
    action={
      retry && (
        <TouchButton kind="primary" size="small" icon={<RefreshIcon size={20} />} onClick={retry}>
          {S('common.retry')}
        </TouchButton>
      )
    }
  >
    {inOwnWords(errorText(error))}
  </Notice>
);
