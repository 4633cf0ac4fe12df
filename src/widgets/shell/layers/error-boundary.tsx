/*
 * Draws a card in place of children that threw while rendering, with ways to retry, go back or
 * read the stack. `CatchError` holds the failure and passes it to the card together with the
 * `reset` that clears it. Errors thrown in event handlers don't come here.
 */
import type { ReactNode } from 'react';
import { S } from '../../../l10n/localization-service';
import { TouchButton } from '../../kit/touch-button';
import { CatchError } from './catch-error';
import { DialogFrame } from './dialog-frame';
import styles from './error-boundary.module.css';
import { BackIcon, ErrorIcon, RefreshIcon } from '../icons';
import { ask, type DialogProps, navigator } from './navigator';

/** Keeps a failure to the part of the screen that it stands around, and offers to try again. */
export function ErrorBoundary({ children, onRetry }: { children: ReactNode; onRetry: () => void }) {
  const card = (error: Error, reset: () => void) => (
    <ErrorCard
      error={error}
      onRetry={() => {
        // Both run in one click, so React draws once, with whatever `onRetry` has changed. Should
        // the children throw again, the card returns.
        reset();
        onRetry();
      }}
    />
  );
  return <CatchError renderError={card}>{children}</CatchError>;
}

function ErrorCard({ error, onRetry }: { error: Error; onRetry: () => void }) {
  // A thrown 'x' has become an Error by now and reads "Error: x". With a single layer there is
  // nothing to go back to, so that button is left out.
  return (
    <div className={styles.place}>
      <div className={styles.card}>
        <span className={styles.icon}>
          <ErrorIcon size={56} />
        </span>
        <strong className={styles.title}>{S('shell.page_failed')}</strong>
        <p className={styles.message}>{String(error)}</p>
        <div className={styles.buttons}>
          <TouchButton kind="primary" icon={<RefreshIcon />} onClick={onRetry}>
            {S('common.retry')}
          </TouchButton>
          {navigator().layers.length > 1 && (
            <TouchButton icon={<BackIcon />} onClick={() => navigator().pop()}>
              {S('shell.back')}
            </TouchButton>
          )}
        </div>
        {error.stack && (
          <TouchButton kind="quiet" onClick={() => void ask(ErrorDetails, { error })}>
            {S('shell.see_details')}
          </TouchButton>
        )}
      </div>
    </div>
  );
}

function ErrorDetails({ error, close }: { error: Error } & DialogProps<void>) {
  // Stands in a layer of its own: closing it leaves the card below as it was.
  return (
    <DialogFrame title={S('shell.error_details')} width={760} actions={<TouchButton kind="primary" onClick={() => close()}>{S('common.close')}</TouchButton>}>
      <strong>{S('shell.error_message')}</strong>
      <p className={styles.detail}>{String(error)}</p>
      <strong>{S('shell.error_trace')}</strong>
      <pre className={styles.stack}>{error.stack}</pre>
    </DialogFrame>
  );
}
