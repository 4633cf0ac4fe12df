/*
 * Sends the orders of a chosen range of days again and reports the outcome. The range dialog comes
 * first, then a progress dialog fed through a shared ReuploadProgress, then an error message, a
 * toast or a table of results. The sending runs under the SyncManager's exclusive 'orders' work,
 * which may refuse it. Refusals and exceptions are turned into a result with an error text, so the
 * end has a single kind of value to judge.
 */
import { Checkbox, Progress } from '@mantine/core';
import dayjs from 'dayjs';
import { makeAutoObservable } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { inOwnWords } from '../../l10n/known-phrases';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { type OrderRange, OrderService, type ReuploadResult } from '../../services/orders/order-service';
import { SyncManager, type SyncRefusal } from '../../services/sync/sync-manager';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { Wheel } from '../kit/wheel';
import { DayPicker } from '../kit/day-picker';
import { CenteredToast } from '../shell/messages/centered-toast';
import { TouchButton } from '../kit/touch-button';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { CheckCircleIcon, UpdateIcon, WarningIcon } from '../shell/icons';
import { MessageBar } from '../shell/messages/message-bar';
import { ask, type DialogProps, navigator } from '../shell/layers/navigator';
import styles from './reupload-orders.module.css';

/**
 * Typed over SyncRefusal, so a new kind of refusal does not compile until it has a text here.
 */
const refusals: Readonly<Record<SyncRefusal, TextKey>> = { busy: 'sync.busy', offline: 'resend.offline', 'no-merchant': 'sync.no_shop' };

/**
 * Links the running upload to ProgressDialog, which observes it; a total of 0 means that the
 * number of orders isn't known yet.
 */
class ReuploadProgress {
  done = 0;
  total = 0;
  current = '';

  constructor() {
    makeAutoObservable(this);
  }

  /**
   * Sets all three in one MobX action, so the dialog never draws a new count against an old total.
   */
  show(done: number, total: number, current: string): void {
    Object.assign(this, { done, total, current });
  }
}

/** Lets the cashier send the orders of some days again, where the server has fewer of them than the till. */
export async function reuploadOrders(): Promise<void> {
  const range = await ask(RangeDialog, {});
  // No range means that the dialog was cancelled, and nothing has been started by then.
  if (!range) return;
  const progress = new ReuploadProgress();
  const dialog = navigator().openDialog(ProgressDialog, { progress }, { dismissible: false });
  // The progress dialog closes before the outcome is shown, and it would close even if send were
  // to throw.
  const result = await send(range, progress).finally(() => dialog.close());
  // The error has to be looked at first: a failed result also has a total of 0 and would otherwise
  // read as nothing to send.
  if (result.error) MessageBar.show(S('resend.trouble', { reason: result.error }), { kind: 'error' });
  else if (!result.total) CenteredToast.show(S('resend.nothing'));
  else await ask(ResultDialog, { result });
}

/**
 * Settles with a ReuploadResult for a refusal and for an exception as well, so its caller needs no
 * catch of its own.
 */
async function send(range: OrderRange, progress: ReuploadProgress): Promise<ReuploadResult> {
  // Fills the counts with zeros and the list with nothing, so the result has its full shape and
  // only the error speaks.
  const failed = (error: string): ReuploadResult => ({ total: 0, success: 0, duplicate: 0, failed: 0, failed_orders: [], error });
  try {
    // The upload gets the run that the SyncManager hands out, and reports each step straight into
    // the progress object.
    const work = shared(SyncManager).exclusive('orders', (run) => shared(OrderService).reuploadOrdersByDateRange(run, range, (...step) => progress.show(...step)), { wait: 60_000 });
    const outcome = await work;
    // The key 'refusal' tells the two outcomes apart; with it there is no result to read.
    return 'refusal' in outcome ? failed(S(refusals[outcome.refusal])) : outcome.result;
  } catch (error) {
    return failed(errorText(error));
  }
}

/**
 * Both days start as today, so confirming at once covers the whole current day.
 */
function RangeDialog({ close }: DialogProps<OrderRange>) {
  const [start, setStart] = useState(() => new Date());
  const [end, setEnd] = useState(() => new Date());
  const [onlyUnsynced, setOnlyUnsynced] = useState(false);
  // Widens the picked days to their full length: 3 to 5 March becomes the 3rd at 00:00:00.000 to
  // the 5th at 23:59:59.999, local time. Without endOf the orders made later on the last day would
  // be left out.
  const begin = (): void => close({ start: dayjs(start).startOf('day').toDate(), end: dayjs(end).endOf('day').toDate(), onlyUnsynced });
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="primary" onClick={begin}>{S('resend.begin')}</TouchButton>
    </>
  );
  // Shared by both pickers, so they keep the same format and earliest day.
  const look = { valueFormat: 'YYYY-MM-DD', minDate: '2023-01-01', w: '100%' };
  return (
    <DialogFrame title={S('sync.send_again')} icon={<UpdateIcon size={28} />} width={520} actions={actions}>
      <p className={styles.text}>{S('resend.explanation')}</p>
      <p className={styles.note}>{S('resend.hint')}</p>
      <div className={styles.dates}>
        <DayPicker label={S('resend.from')} value={start} onPick={setStart} {...look} />
        <DayPicker label={S('resend.until')} value={end} onPick={setEnd} {...look} />
      </div>
      <Checkbox
        size="lg"
        checked={onlyUnsynced}
        onChange={(event) => setOnlyUnsynced(event.currentTarget.checked)}
        label={S('resend.only_unsent')}
        description={S(onlyUnsynced ? 'resend.may_miss' : 'resend.advised')}
      />
    </DialogFrame>
  );
}

/**
 * Until the total is known the bar is full and animated, with the text for looking; after that 3
 * of 12 gives 25. It is an observer because the counts change inside the same object.
 */
const ProgressDialog = observer(function ProgressDialog({ progress: { done, total, current } }: { progress: ReuploadProgress } & DialogProps<void>) {
  return (
    <DialogFrame title={S('resend.sending')} icon={<Wheel size={24} />} width={420}>
      <p>{total ? S('resend.progress', { done, total }) : S('resend.looking')}</p>
      <Progress value={total ? (done / total) * 100 : 100} animated={!total} size="lg" />
      {current && <p className={styles.current}>{S('resend.current', { current })}</p>}
    </DialogFrame>
  );
});

/**
 * Shown for a run that found orders and had no overall error; orders can still have failed one by
 * one.
 */
function ResultDialog({ result: { total, success, duplicate, failed, failed_orders: failures }, close }: { result: ReuploadResult } & DialogProps<void>) {
  // The third item becomes part of a Mantine colour variable's name below, so it has to be a
  // colour of the theme: 'green' gives --mantine-color-green-7.
  const rows = [
    [S('resend.found'), total, 'gray'],
    [S('resend.sent'), success, 'green'],
    [S('resend.known'), duplicate, 'blue'],
    [S('resend.failed'), failed, 'red'],
  ] as const;
  const icon = failed ? <WarningIcon size={28} /> : <CheckCircleIcon size={28} />;
  // Lists at most ten failures so the dialog stays short. With 25 of them the first ten appear,
  // while the red row still gives the full count. Order numbers serve as keys and inOwnWords puts
  // the error text into words for the cashier.
  return (
    <DialogFrame title={S(failed ? 'resend.done_in_part' : 'resend.done')} icon={icon} width={460} actions={<TouchButton kind="primary" onClick={() => close()}>{S('common.got_it')}</TouchButton>}>
      <p className={styles.note}>
        {failed > 0 ? S('resend.summary_failed', { total, success, duplicate, failed }) : S('resend.summary', { total, success, duplicate })}
      </p>
      {rows.map(([label, count, color]) => (
        <div key={label} className={styles.row}>
          {label}
          <strong style={{ color: `var(--mantine-color-${color}-7)` }}>{count}</strong>
        </div>
      ))}
      {failures.length > 0 && (
        <>
          <h3 className={styles.heading}>{S('resend.failures')}</h3>
          <div className={styles.failures}>
            {failures.slice(0, 10).map(({ order_no: orderNo, error }) => (
              <div key={orderNo}>{`${orderNo}  ${inOwnWords(error)}`}</div>
            ))}
          </div>
        </>
      )}
    </DialogFrame>
  );
}
