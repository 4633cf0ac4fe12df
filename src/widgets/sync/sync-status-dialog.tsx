/*
 * Shows the server connection, the sync manager's state and the queue of sync tasks in one dialog,
 * with buttons that start, retry, reset or clear work. The queue figures come from useQueue, which
 * polls and also reads again when the manager's state changes. Connection, busy flag and progress
 * are read directly from shared objects, so the observers redraw when these change. Retrying,
 * clearing and sending again each call load afterwards, so the lists need not wait for the next
 * tick. Starting a sync closes this dialog and hands over to another one.
 */
import { Badge, Progress } from '@mantine/core';
import { reaction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useCallback, useEffect, useState } from 'react';
import { inOwnWords } from '../../l10n/known-phrases';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { type SyncTask, syncTaskStatus } from '../../models/sync-task';
import { AuthService } from '../../services/session/auth-service';
import { NetworkManager } from '../../services/sync/network-manager';
import { SyncManager, type SyncState } from '../../services/sync/sync-manager';
import { listTasks, type StatusCounts, SyncQueueService } from '../../services/sync/sync-queue-service';
import { shared } from '../../utils/registry';
import { Wheel } from '../kit/wheel';
import { CenteredToast } from '../shell/messages/centered-toast';
import { confirm } from '../shell/layers/confirm';
import { TouchButton } from '../kit/touch-button';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { CheckCircleIcon, CloudDoneIcon, ErrorIcon, SyncIcon, WarningIcon } from '../shell/icons';
import { MessageBar } from '../shell/messages/message-bar';
import { ask, type DialogProps } from '../shell/layers/navigator';
import { showDataSyncDialog } from './data-sync-dialog';
import { reuploadOrders } from './reupload-orders';
import styles from './sync-status-dialog.module.css';

/**
 * Milliseconds. Each tick starts three reads at the queue service.
 */
const refreshEvery = 2000;

/** The cashier's window onto the exchange with the server. */
export const SyncStatusDialog = {
  show: (): Promise<unknown> => ask(StatusDialog, {}, { name: 'SyncStatusDialog' }),
};

/**
 * One reading of the queue. The counts cover every status, while tasks themselves are fetched only
 * for failed and pending.
 */
interface QueueView {
  counts: StatusCounts;
  failed: SyncTask[];
  pending: SyncTask[];
}

const StatusDialog = observer(function StatusDialog({ close }: DialogProps<void>) {
  const { queue, load } = useQueue();
  const [detailed, setDetailed] = useState(false);
  const manager = shared(SyncManager);
  const online = shared(NetworkManager).status === 'online';
  // Until the first reading arrives both are 0, so neither the retry button nor the details button
  // stands beside the loading wheel.
  const { pending = 0, failed = 0 } = queue?.counts ?? {};

  // Closes this dialog before the next one opens, so the two are never stacked. The function runs
  // on after close(), and the success message appears only if the data sync dialog answers with
  // something truthy.
  const sync = async (): Promise<void> => {
    const merchantId = shared(AuthService).currentMerchantId;
    // Checked before close(), so without a merchant the dialog stays open and only the error is
    // shown.
    if (merchantId === null) return MessageBar.show(S('sync.no_shop'), { kind: 'error' });
    close();
    if (await showDataSyncDialog(merchantId)) MessageBar.show(S('sync.all_done'), { kind: 'success', seconds: 2 });
  };
  // The toast tells that retrying has begun, not how it ended. The queue is read only after the
  // reset has settled, otherwise the old failed tasks could be shown again.
  const retry = async (): Promise<void> => {
    CenteredToast.success(S('sync.retrying'));
    await manager.resetFailedTasks();
    await load();
  };
  // Needs no load of its own: if the manager's state changes, the reaction in useQueue reads the
  // queue again. The button for it exists only while the manager is busy.
  const reset = (): void => {
    manager.forceResetToIdle();
    CenteredToast.success(S('sync.was_reset'));
  };
  // The question lists the tasks found beforehand, while the number in the toast is what
  // clearAllTasks returns.
  const clear = async (): Promise<void> => {
    const tasks = await shared(SyncQueueService).getClearableTasks();
    if (!tasks.length) return CenteredToast.show(S('sync.nothing_to_clear'));
    const content = S('sync.clear_question', { tasks: listTasks(tasks) });
    // Any falsy answer leaves here, before anything has been cleared.
    if (!(await confirm({ title: S('sync.clear_confirm'), content: <p className={styles.question}>{content}</p>, yes: S('sync.clear_confirm'), danger: true }))) return;
    CenteredToast.success(S('sync.cleared', { count: await shared(SyncQueueService).clearAllTasks() }));
    await load();
  };

  // Both sending buttons need a connection and a manager that is not busy; closing and clearing
  // stay possible offline. close is wrapped in a function so that the click event does not become
  // its argument.
  const actions = (
    <>
      <TouchButton className={styles.leave} onClick={() => close()}>
        {S('common.close')}
      </TouchButton>
      <TouchButton onClick={() => void clear()}>{S('sync.clear_tasks')}</TouchButton>
      <TouchButton disabled={!online || manager.isBusy} onClick={() => void reuploadOrders().then(load)}>{S('sync.send_again')}</TouchButton>
      {manager.isBusy && <TouchButton onClick={reset}>{S('sync.reset')}</TouchButton>}
      {failed > 0 && <TouchButton onClick={() => void retry()}>{S('sync.retry_failed')}</TouchButton>}
      <TouchButton kind="primary" disabled={!online || manager.isBusy} onClick={() => void sync()}>{S(manager.isBusy ? 'sync.under_way' : 'sync.now')}</TouchButton>
    </>
  );
  // An offline state turns data-online into undefined, so React leaves the attribute out and a
  // style can match on its presence; false would be written as the text "false". The counts have
  // one cell per entry of syncTaskStatus, so a new status there also needs a text under sync.task.
  return (
    <DialogFrame title={S('sync.status_title')} icon={<SyncIcon size={28} />} width={760} actions={actions}>
      <div className={styles.state}>
        <span className={styles.dot} data-online={online || undefined} />
        {S(online ? 'sync.line_is_up' : 'sync.line_is_down')}
      </div>
      <ManagerState />
      <h3 className={styles.heading}>{S('sync.queue')}</h3>
      {!queue && <Wheel size={24} />}
      {queue && (
        <div className={styles.counts}>
          {Object.values(syncTaskStatus).map(({ text }) => (
            <div key={text} className={styles.count} data-status={text}>
              {S(`sync.task.${text}`)}
              <strong>{queue.counts[text]}</strong>
            </div>
          ))}
        </div>
      )}
      {(pending > 0 || failed > 0) && (
        <TouchButton kind="quiet" onClick={() => setDetailed(!detailed)}>
          {S(detailed ? 'sync.less' : 'sync.details')}
        </TouchButton>
      )}
      {detailed && queue && <Tasks {...queue} />}
    </DialogFrame>
  );
});

/**
 * The Record over SyncState makes the type checker demand a row for each state, so the lookup in
 * ManagerState cannot miss.
 */
const marks: Readonly<Record<SyncState, { color: string; icon: React.ReactNode }>> = {
  idle: { color: 'var(--ink-soft)', icon: <CloudDoneIcon size={20} /> },
  syncing: { color: 'var(--mantine-color-brand-6)', icon: <Wheel size={18} /> },
  success: { color: 'var(--success)', icon: <CheckCircleIcon size={20} /> },
  error: { color: 'var(--danger)', icon: <ErrorIcon size={20} /> },
  partialSuccess: { color: 'var(--warning)', icon: <WarningIcon size={20} /> },
};

/**
 * An observer of its own, so that a step of progress redraws these lines and not the whole dialog
 * with its lists.
 */
const ManagerState = observer(function ManagerState() {
  const { state, progress } = shared(SyncManager);
  // The bar is drawn only with a total above 0, so the division never meets zero: 3 of 12 gives
  // 25.
  const { current, total, message = '' } = progress;
  return (
    <>
      <div className={styles.state} style={{ color: marks[state].color }}>
        {marks[state].icon}
        {S('sync.status_line', { state: S(`sync.state.${state}`) })}
      </div>
      {state === 'syncing' && total > 0 && (
        <>
          <Progress value={(current / total) * 100} transitionDuration={0} />
          <small>
            {current}/{total} {message}
          </small>
        </>
      )}
    </>
  );
});

function Tasks({ failed, pending }: QueueView) {
  // The details can outlast their tasks: when both counts drop to 0 the toggle disappears but
  // detailed stays true, and this sentence replaces the lists.
  if (!failed.length && !pending.length) return <p>{S('sync.no_tasks')}</p>;
  return (
    <>
      {failed.length > 0 && <TaskList title={S('sync.failed_tasks', { count: failed.length })} tasks={failed} color="red" />}
      {pending.length > 0 && <TaskList title={S('sync.waiting_tasks', { count: pending.length })} tasks={pending} color="orange" />}
    </>
  );
}

const operations: Readonly<Record<string, TextKey>> = { INSERT: 'sync.operation.INSERT', UPDATE: 'sync.operation.UPDATE', DELETE: 'sync.operation.DELETE' };

/**
 * Upper-cases before the lookup, so "insert" and "INSERT" get the same text. An operation without
 * a row is shown as it came.
 */
const nameOf = (operation: string): string => (operations[operation.toUpperCase()] ? S(operations[operation.toUpperCase()]!) : operation);

/**
 * The colour is used twice, as the Badge colour and inside a variable such as
 * --mantine-color-red-8, so it must name a Mantine palette and not be a CSS value.
 */
function TaskList({ title, tasks, color }: { title: string; tasks: readonly SyncTask[]; color: string }) {
  return (
    <section>
      <h3 className={styles.heading} style={{ color: `var(--mantine-color-${color}-8)` }}>{title}</h3>
      <ul className={styles.tasks}>
        {tasks.map(({ id, operation, tableName, recordId, retryCount, errorMessage }) => (
          <li key={id}>
            <Badge color={color} variant="light">{nameOf(operation)}</Badge>
            <span className={styles.task}>{tableDisplayName(tableName)} #{recordId}</span>
            {retryCount > 0 && <small>{S('sync.retried', { count: retryCount })}</small>}
            {errorMessage && <p className={styles.error}>{inOwnWords(errorMessage)}</p>}
          </li>
        ))}
      </ul>
    </section>
  );
}

/**
 * Written out because a key does not always follow from the table name: inventory_records leads to
 * sync.type_inventory_checks.
 */
const tableKeys: Readonly<Record<string, TextKey>> = {
  orders: 'sync.type_orders',
  order_items: 'sync.type_order_items',
  products: 'sync.type_products',
  product_categories: 'sync.type_product_categories',
  product_batches: 'sync.type_product_batches',
  members: 'sync.type_members',
  member_recharge_records: 'sync.type_recharge_records',
  inventory_records: 'sync.type_inventory_checks',
  payment_methods: 'sync.type_payment_methods',
  employees: 'sync.type_employees',
  suppliers: 'sync.type_suppliers',
  product_units: 'sync.type_product_units',
  promotions: 'sync.type_promotions',
  coupons: 'sync.type_coupons',
  refunds: 'sync.type_refunds',
};

/**
 * The name must match exactly, case included, unlike in nameOf. A table without a row appears
 * under its raw name.
 */
const tableDisplayName = (table: string): string => (tableKeys[table] ? S(tableKeys[table]) : table);

/** Read anew every two seconds, and whenever the manager's state changes. */
function useQueue(): { queue: QueueView | null; load: () => Promise<void> } {
  // Null means not read yet and shows the wheel; an empty queue is a view with zero counts and
  // empty lists.
  const [queue, setQueue] = useState<QueueView | null>(null);
  // The empty dependency list keeps this function the same between renders. Otherwise the effect
  // below would restart its timer and its reaction on every render.
  const load = useCallback(async (): Promise<void> => {
    const service = shared(SyncQueueService);
    // If one of the three reads fails, setQueue is not reached and the previous view stays.
    const [counts, failed, pending] = await Promise.all([
      service.getStatusCounts(),
      service.getTasksByStatus(syncTaskStatus.failed),
      service.getTasksByStatus(syncTaskStatus.pending),
    ]);
    setQueue({ counts, failed, pending });
  }, []);
  // The timer catches tasks that change while the manager's state stays the same, the reaction
  // catches a new state between two ticks. fireImmediately makes the first reading at once instead
  // of after two seconds. Both must be stopped on unmount, or the polling would go on behind a
  // closed dialog.
  useEffect(() => {
    const timer = setInterval(() => void load(), refreshEvery);
    const stopWatching = reaction(() => shared(SyncManager).state, () => void load(), { fireImmediately: true });
    return () => {
      clearInterval(timer);
      stopWatching();
    };
  }, [load]);
  return { queue, load };
}
