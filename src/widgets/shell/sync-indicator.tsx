/*
 * Shows one pill for two sources: the observed state of the sync manager and a count of queue rows
 * read from the database. A running sync comes before everything else, then waiting rows, then the
 * question whether the data is complete. The count is renewed by a watch on the queue table, not
 * by the sync state.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { database } from '../../database/database-helper';
import { S } from '../../l10n/localization-service';
import { SyncManager } from '../../services/sync/sync-manager';
import { SyncQueueService } from '../../services/sync/sync-queue-service';
import { shared } from '../../utils/registry';
import { CloudDoneIcon, SyncIcon } from './icons';
import { StatusPill } from './status-pill';

/** Whether sales still wait for their upload, and how one that runs gets on. */
export const SyncIndicatorWithLabel = observer(function SyncIndicatorWithLabel({ onTap }: { onTap?: () => void }) {
  // Stands before the early return below, because hooks must run in the same order at each render.
  const waiting = useWaitingRows();
  const { state, progress, isDataComplete } = shared(SyncManager);
  if (state === 'syncing') {
    const text = progress.total > 0 ? `${S('sync.syncing')} ${progress.current}/${progress.total}` : S('sync.syncing');
    return <StatusPill color="blue" iconSize={16} text={text} label={text} onClick={onTap} />;
  }
  const isDone = waiting === 0 && isDataComplete;
  // With 3 rows waiting the count is shown even if data is missing; with 0 rows and missing data
  // the pill stays orange and says so.
  const text = waiting > 0 ? S('sync.pending_count', { count: waiting }) : S(isDataComplete ? 'sync.sync_success' : 'sync.data_missing');
  const Icon = isDone ? CloudDoneIcon : SyncIcon;
  return <StatusPill color={isDone ? 'green' : 'orange'} icon={<Icon size={16} />} iconSize={16} text={text} label={text} onClick={onTap} />;
});

/** A burst of changes is counted once. */
const countAfter = 300;

/** What failed waits as well: it is tried again later. */
function useWaitingRows(): number {
  const [waiting, setWaiting] = useState(0);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const count = () => {
      // Cleared before the query starts, so a change during the query plans another count.
      timer = undefined;
      void shared(SyncQueueService).getStatusCounts().then(({ pending, failed }) => setWaiting(pending + failed));
    };
    count();
    // Changes at 0, 100 and 250 ms share the first timer and lead to one count at 300 ms; later
    // changes do not push it back.
    const stopWatching = database().watch(['sync_queue'], () => (timer ??= setTimeout(count, countAfter)));
    return () => {
      clearTimeout(timer);
      stopWatching();
    };
  }, []);
  return waiting;
}
