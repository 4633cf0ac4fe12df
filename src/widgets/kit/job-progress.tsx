/*
 * Turns the counters of a job owned by the caller into a figure, a bar and a tally. It holds no
 * state of its own: as an observer it is drawn again when observable fields it has read change,
 * and its stop button calls back into the job.
 */
import { Progress } from '@mantine/core';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import type { LongJob } from '../../services/shell/long-job';
import styles from './job-progress.module.css';
import { TouchButton } from './touch-button';

interface JobProgressProps<Item> {
  /**
   * Its `stop` goes to the button as a bare function, so it must work without being called on the
   * job.
   */
  job: LongJob<Item>;
  title: ReactNode;
  /** Further buttons, such as one that shows what failed. */
  children?: ReactNode;
}

/** How far a long job has come. It goes on when this is no longer shown. */
export const JobProgress = observer(function JobProgress<Item>({ job, title, children }: JobProgressProps<Item>) {
  const { done, total, succeeded, failures, isRunning } = job;
  // With 3 of 12 done the bar stands at 25; a total of 0 gives 0, where dividing would give NaN.
  return (
    <div className={styles.job} role="status">
      <header>
        <b>{title}</b>
        <b dir="ltr">
          {done} / {total}
        </b>
      </header>
      <Progress value={total ? (done / total) * 100 : 0} size="lg" radius="xl" transitionDuration={0} />
      <p>
        <span data-color="green">{S('common.job_done', { count: succeeded })}</span>
        {failures.length > 0 && <span data-color="red">{S('common.job_failed', { count: failures.length })}</span>}
      </p>
      <footer>
        {children}
        {isRunning && (
          <TouchButton size="small" onClick={job.stop}>
            {S('common.stop')}
          </TouchButton>
        )}
      </footer>
    </div>
  );
});
