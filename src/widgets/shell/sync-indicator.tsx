import { reaction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { SyncManager } from '../../services/sync/sync-manager';
import { SyncQueueService } from '../../services/sync/sync-queue-service';
import { shared } from '../../utils/registry';
import { CloudDoneIcon, SyncIcon } from './icons';
import { StatusPill } from './status-pill';

const countEvery = 5000;

/** Whether sales still wait for their upload, and how one that runs gets on. */
export const SyncIndicatorWithLabel = observer(function SyncIndicatorWithLabel({ onTap }: { onTap?: () => void }) {
  const waiting = useWaitingRows();
  const { state, progress } = shared(SyncManager);
  if (state === 'syncing') {
    const text = progress.total > 0 ? `${S('sync.syncing')} ${progress.current}/${progress.total}` : S('sync.syncing');
    return <StatusPill color="blue" iconSize={16} text={text} label={text} onClick={onTap} />;
  }
  const text = waiting > 0 ? S('sync.pending_count', { count: waiting }) : S('sync.sync_success');
  const Icon = waiting > 0 ? SyncIcon : CloudDoneIcon;
  return <StatusPill color={waiting > 0 ? 'orange' : 'green'} icon={<Icon size={16} />} iconSize={16} text={text} label={text} onClick={onTap} />;
});

/** What failed waits as well: it is tried again later. Rows are added on many roads, so the queue is asked again and again, and whenever an upload changes its state. */
function useWaitingRows(): number {
  const [waiting, setWaiting] = useState(0);
  useEffect(() => {
    const count = () => void shared(SyncQueueService).getStatusCounts().then(({ pending, failed }) => setWaiting(pending + failed), () => undefined);
    const timer = setInterval(count, countEvery);
    const stopWatching = reaction(() => shared(SyncManager).state, count, { fireImmediately: true });
    return () => {
      clearInterval(timer);
      stopWatching();
    };
  }, []);
  return waiting;
}
