/*
 * Runs a data sync in a dialog and answers whether it was completed. A DataSyncSession does the
 * work and holds phase, progress and errors; the components observe it and draw an upload section,
 * a download section and the overall bar. Mounting starts the session and unmounting stops it.
 * Completion closes the dialog with true after a second, while skipping closes it with false, and
 * a failed or incomplete run waits for the cashier to retry or skip.
 */
import { Progress } from '@mantine/core';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { inOwnWords } from '../../l10n/known-phrases';
import { S } from '../../l10n/localization-service';
import { DataSyncSession, listedProgress, rowsOf } from '../../services/sync/data-sync-session';
import type { SyncProgress } from '../../services/sync/data-sync-type';
import { Wheel } from '../kit/wheel';
import { TouchButton } from '../kit/touch-button';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { CheckCircleIcon, DownloadIcon, ErrorIcon, SyncIcon, UpdateIcon, WarningIcon } from '../shell/icons';
import { ask, type DialogProps } from '../shell/layers/navigator';
import styles from './data-sync-dialog.module.css';

/** Brings a merchant's data into step before work starts. Answers whether all of it is there; false when it was skipped. */
export const showDataSyncDialog = async (merchantId: number): Promise<boolean> => (await ask(DataSyncDialog, { merchantId }, { dismissible: false, name: 'DataSyncDialog' })) === true;

const DataSyncDialog = observer(function DataSyncDialog({ merchantId, close }: { merchantId: number } & DialogProps<boolean>) {
  // One session for the life of the dialog; retrying calls start() on the same object, so the
  // components go on observing it.
  const [session] = useState(() => new DataSyncSession(merchantId));
  const { phase } = session;

  useEffect(() => {
    void session.start();
    // Skipping closes the dialog while the session may still be at work, so leaving has to stop
    // it.
    return () => session.stop();
  }, [session]);

  // Leaves the finished state visible for a second before closing. The cleanup drops the timer if
  // the phase changes or the dialog goes first, so close(true) can't arrive late.
  useEffect(() => {
    if (phase !== 'completed') return;
    const timer = setTimeout(() => close(true), 1000);
    return () => clearTimeout(timer);
  }, [phase, close]);

  // 'incomplete' counts as stopped as well: it does not close by itself, because the answer true
  // is kept for a completed run.
  const stopped = phase === 'failed' || phase === 'incomplete';
  // Skipping is offered once the run has stopped or stands still. Retrying needs a stopped run,
  // since one that stands still has not ended. During normal progress and after completion there
  // are no buttons.
  const actions = (stopped || (session.isStandingStill && phase !== 'completed')) && (
    <>
      <TouchButton onClick={() => close(false)}>
        {S('sync.skip')}
      </TouchButton>
      {stopped && <TouchButton kind="primary" onClick={() => void session.start()}>{S('sync.retry')}</TouchButton>}
    </>
  );
  // A failed run shows its message in place of the sections; an incomplete one keeps them, so the
  // failed types remain listed. The upload counts as done in each phase drawn here after
  // 'uploading', the download when the run is completed or incomplete.
  return (
    <DialogFrame title={S('sync.syncing_title')} icon={<SyncIcon size={28} />} width={560} actions={actions}>
      {phase === 'failed' ? (
        <div className={styles.failure}>
          <ErrorIcon size={56} />
          <strong>{S('sync.sync_failed_title')}</strong>
          <p>{inOwnWords(session.errorMessage)}</p>
        </div>
      ) : (
        <>
          <p className={styles.description}>{S(session.isStandingStill ? 'sync.standing_still' : 'sync.syncing_desc')}</p>
          <div className={styles.sections}>
            <Section icon={<UpdateIcon size={22} />} title={S('sync.uploading')} active={phase === 'uploading'} done={phase !== 'preparing' && phase !== 'uploading'} progress={session.upload} current={session.currentType} />
            <Section icon={<DownloadIcon size={22} />} title={S('sync.downloading')} active={phase === 'downloading'} done={phase === 'completed' || phase === 'incomplete'} progress={session.download} current={session.currentType} />
          </div>
          <Overall session={session} />
        </>
      )}
    </DialogFrame>
  );
});

const Overall = observer(function Overall({ session: { phase, ratio } }: { session: DataSyncSession }) {
  // Holds a text for 'failed' too, although the dialog does not draw this part then: the lookup by
  // phase needs a key for each phase to pass the type check.
  const texts = { preparing: 'sync.preparing_sync', uploading: 'sync.uploading_local', downloading: 'sync.downloading_cloud', completed: 'sync.syncing_complete', incomplete: 'sync.incomplete', failed: 'sync.sync_failed_title' } as const;
  // Phases without an entry of their own, such as 'downloading', fall back to the brand colour.
  const color = { completed: 'green', incomplete: 'orange' }[phase as string] ?? 'brand';
  // The percentage is cut off, not rounded: a ratio of 0.996 shows 99%, so 100% does not appear
  // before the work is through.
  return (
    <div className={styles.overall}>
      <div className={styles.line}>
        <span>{S('sync.total_progress')}</span>
        <strong>{Math.trunc(ratio * 100)}%</strong>
      </div>
      <Progress value={ratio * 100} color={color} size="lg" transitionDuration={0} />
      <p className={styles.status} data-phase={phase}>
        {phase === 'completed' && <CheckCircleIcon />}
        {phase === 'incomplete' && <WarningIcon />}
        {S(texts[phase])}
      </p>
    </div>
  );
});

interface SectionProps {
  icon: ReactNode;
  title: string;
  active: boolean;
  done: boolean;
  /**
   * One entry for each data type; the row counts in the header are summed over them.
   */
  progress: ReadonlyMap<string, SyncProgress>;
  /**
   * The display name of the type being worked on, compared with typeName and not with the type
   * key.
   */
  current: string;
}

/**
 * Draws one direction of the sync. Before its turn it is neither active nor done and shows no
 * counts; while active it shows rows so far out of the total, and when done the total, with a tick
 * only if no type failed.
 */
const Section = observer(function Section({ icon, title, active, done, progress, current }: SectionProps) {
  const { succeeded, failed } = listedProgress(progress);
  const total = rowsOf(progress, 'total');
  // False is turned into undefined for data-active because React would write it out as "false",
  // and a selector on the attribute's presence would still match.
  return (
    <section className={styles.section} data-active={active || undefined}>
      <header className={styles.line}>
        {icon}
        <h3>{title}</h3>
        {done && total > 0 && <span className={styles.good}>{S('sync.total_items', { count: total })}</span>}
        {active && `${rowsOf(progress, 'current')} / ${total}`}
        {done && !failed.length && <CheckCircleIcon size={20} />}
      </header>
      {done && !succeeded.length && !failed.length && <p className={styles.quiet}>{S('sync.no_data')}</p>}
      {active && !succeeded.length && !failed.length && (
        <p className={styles.quiet}>
          <Wheel size={16} /> {S('sync.checking_data')}
        </p>
      )}
      {succeeded.length > 0 && <p className={styles.good}>{S('sync.success_types', { count: succeeded.length })}</p>}
      {succeeded.map((entry) => (
        <Row key={entry.type} entry={entry} current={active && entry.typeName === current} />
      ))}
      {failed.length > 0 && (
        <p className={styles.bad} ref={done ? intoView : undefined}>
          {S('sync.failed_types', { count: failed.length })}
        </p>
      )}
      {failed.map((entry) => (
        <Row key={entry.type} entry={entry} current={false} />
      ))}
    </section>
  );
});

/**
 * Kept outside the component so that it stays the same function. React calls a ref again when it
 * is given a new one, and an inline function would pull the view back on each render. It gets null
 * when the element goes.
 */
const intoView = (element: HTMLElement | null): void => element?.scrollIntoView({ block: 'center' });

function Row({ entry: { typeName, current: done, total, isCompleted, hasError }, current }: { entry: SyncProgress; current: boolean }) {
  const row = useRef<HTMLDivElement>(null);
  // Follows the work down the list. It depends on current alone, so it scrolls when the row takes
  // its turn and not at each count, and 'nearest' leaves a row that is already visible where it
  // is.
  useEffect(() => {
    if (current) row.current?.scrollIntoView({ block: 'nearest' });
  }, [current]);
  // An error outranks completion, so a type with both flags shows as failed; the icon and the
  // outcome attribute follow the same order.
  const color = hasError ? 'red' : isCompleted ? 'green' : 'brand';
  // A total of 0 gives an empty bar instead of a division by zero; 30 of 120 gives 25.
  return (
    <div ref={row} className={styles.row} data-current={current || undefined} data-outcome={hasError ? 'failed' : isCompleted ? 'done' : undefined}>
      {hasError ? <ErrorIcon size={18} /> : isCompleted ? <CheckCircleIcon size={18} /> : <SyncIcon size={18} />}
      <span>{typeName}</span>
      <Progress value={total ? (done / total) * 100 : 0} color={color} transitionDuration={0} />
      <span className={styles.count}>
        {done} / {total}
      </span>
    </div>
  );
}
