/*
 * Follows one UpdateRun on the screen. The run's phase decides the title, icon, buttons and bar,
 * while the status text and the progress come from the shared AutoUpdateService. Both components
 * are observers, so they redraw as these change. A retry starts the same run again, and the dialog
 * returns to its bar once the phase is no longer 'failed'.
 */
import { Button, Progress } from '@mantine/core';
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import { AutoUpdateService } from '../../services/device/auto-update-service';
import type { UpdateRun } from '../../services/device/update-run';
import { shared } from '../../utils/registry';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { ErrorIcon, UpdateIcon } from '../shell/icons';
import type { DialogProps } from '../shell/layers/navigator';
import styles from './update.module.css';

/** Shows how an update gets on. There is no way out of it until it has failed. */
export const UpdateProgressDialog = observer(function UpdateProgressDialog({ run, close }: { run: UpdateRun } & DialogProps<void>) {
  const { status } = shared(AutoUpdateService);
  const failed = run.phase === 'failed';
  const actions = failed && (
    <>
      <Button variant="default" onClick={() => close()}>
        {S('common.close')}
      </Button>
      <Button onClick={() => void run.start()}>{S('common.retry')}</Button>
    </>
  );
  return (
    <DialogFrame
      title={S(failed ? 'update.failed' : 'update.under_way')}
      icon={failed ? <span className={styles.warning}><ErrorIcon size={28} /></span> : <UpdateIcon size={28} />}
      actions={actions}
      onClose={failed ? () => close() : undefined}
    >
      <div className={styles.versions}>
        <span>{run.update.currentVersion}</span>→<strong>{run.update.latestVersion}</strong>
      </div>
      {!failed && <UpdateBar run={run} />}
      <p className={failed ? `${styles.status} ${styles.failed}` : styles.status}>{status}</p>
      {failed && <p className={styles.hint}>{S('update.stay')}</p>}
    </DialogFrame>
  );
});

/**
 * Reads progress in a component of its own, so that a step of the download redraws the bar without
 * the dialog around it.
 */
const UpdateBar = observer(function UpdateBar({ run }: { run: UpdateRun }) {
  const { progress } = shared(AutoUpdateService);
  // Only the download has a share to show; the other phases get a full, moving bar.
  if (run.phase !== 'downloading') return <Progress size="lg" value={100} animated color={run.phase === 'installing' ? 'green' : undefined} />;
  // Turns a share into a percentage: 0.256 fills the bar to 25.6 and reads 25.6%.
  const percent = progress * 100;
  return (
    <>
      <Progress size="lg" value={percent} />
      <p className={styles.percent}>{percent.toFixed(1)}%</p>
    </>
  );
});
