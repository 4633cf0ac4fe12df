/*
 * Shows the overdue labels with their total and lets staff settle each one with a button. The
 * dialog owns one `LossAlarmList`, loads it on mounting and picks what to show from its state:
 * failure, wheel, rows or an empty notice. A press in `Rows` goes to `list.decide`, which stores
 * the decision and reloads, so a settled row comes back with a `handle_status` and is drawn by
 * `Decided` in place of the buttons. `choices` serves both sides: it supplies the buttons, and the
 * text and colour of the badge afterwards.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { clockOf, type Decision, decisions, type LabelRow } from '../../services/loss-prevention/label-log';
import { LossPreventionLanService } from '../../services/loss-prevention/loss-prevention-lan-service';
import { parseTraceNo } from '../../services/loss-prevention/trace-number';
import { errorText } from '../../utils/error-text';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { Badge, type BadgeColor } from '../kit/badge';
import { Chips } from '../kit/chips';
import { FailureNotice, Notice } from '../kit/notice';
import { TapShield } from '../kit/tap-shield';
import { TouchButton, type TouchButtonProps } from '../kit/touch-button';
import { Wheel } from '../kit/wheel';
import { CheckCircleIcon, NetworkIcon, RefreshIcon, ShieldIcon } from '../shell/icons';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { MessageBar } from '../shell/messages/message-bar';
import { LossAlarmList } from './loss-alarm-list';
import styles from './loss-prevention-dialog.module.css';

/** What staff can decide, in the order of the buttons. */
const choices: readonly { decision: Decision; text: TextKey; color: BadgeColor; kind: TouchButtonProps['kind'] }[] = [
  { decision: decisions.loss, text: 'loss_alarms.loss', color: 'danger', kind: 'softDanger' },
  { decision: decisions.falseAlarm, text: 'loss_alarms.false_alarm', color: 'grey', kind: 'plain' },
  { decision: decisions.recovered, text: 'loss_alarms.recovered', color: 'success', kind: 'softGo' },
  { decision: decisions.backOnShelf, text: 'loss_alarms.back_on_shelf', color: 'info', kind: 'soft' },
];

/** Goods that were labelled and not paid for in time: staff record what became of each. */
export const LossPreventionDialog = observer(function LossPreventionDialog() {
  // The initializer function runs once per mounted dialog, so later renders keep the same list and
  // the effect below does not start again.
  const [list] = useState(() => new LossAlarmList());
  useEffect(() => {
    void list.load();
    // Ties the life of the pending request to the dialog: `found` is disposed of when the dialog
    // goes away.
    return () => list.found.dispose();
  }, [list]);
  const { rows, found, onlyUnhandled } = list;
  const title = (
    <span className={styles.title}>
      {S('loss_alarms.title')}
      {found.answer && <Badge>{S('loss_alarms.count', { count: rows.length })}</Badge>}
    </span>
  );
  // The order of the tests below matters. An error comes first, so a failed load offers a retry
  // instead of a wheel that turns for ever; only once there is an answer can an empty list be told
  // from one still loading.
  return (
    <DialogFrame title={title} icon={<ShieldIcon />} width={860} height={560}>
      <div className={styles.bar}>
        <b>{S('loss_alarms.total', { amount: Money.format(list.total) })}</b>
        <Chips choices={[{ value: 'open', label: S('loss_alarms.only_open') }]} chosen={onlyUnhandled ? ['open'] : []} onToggle={list.toggleUnhandled} />
        <small>{S('loss_alarms.hint')}</small>
        <TouchButton kind="quiet" icon={<RefreshIcon size={20} />} aria-label={S('loss_alarms.refresh')} title={S('loss_alarms.refresh')} onClick={list.load} />
      </div>
      {found.error ? <FailureNotice error={found.error} retry={list.load} /> : !found.answer ? <Wheel /> : rows.length ? <Rows list={list} /> : <Nothing onlyUnhandled={onlyUnhandled} />}
    </DialogFrame>
  );
});

/**
 * An empty list has more than one meaning. On a till that takes part as a slave the notice points
 * to the master, with its alias if one is known; elsewhere it says that there are no open labels,
 * or none at all when the filter is off.
 */
const Nothing = observer(function Nothing({ onlyUnhandled }: { onlyUnhandled: boolean }) {
  const { session, role, master } = shared(LossPreventionLanService);
  if (session && role === 'slave') return <Notice icon={<NetworkIcon size={44} />} title={S('loss_alarms.at_master') + (master ? `（${master.alias}）` : '')} />;
  return <Notice icon={<CheckCircleIcon size={44} />} title={S(onlyUnhandled ? 'loss_alarms.none_open' : 'loss_alarms.none')} />;
});

const Rows = observer(function Rows({ list }: { list: LossAlarmList }) {
  // `list.decide` rejects when the decision could not be stored, after it has asked for the list
  // again. The error is caught here and shown as a message, so the click handler leaves no
  // unhandled rejection.
  const decide = async (row: LabelRow, decision: Decision): Promise<void> => {
    try {
      await list.decide(row, decision);
    } catch (error) {
      MessageBar.show(`${S('loss_alarms.not_saved')}: ${errorText(error)}`, { kind: 'error' });
    }
  };
  // Drawn only while `handle_status` is 0 or otherwise falsy. The row is passed along whole, and
  // `list.decide` takes its `trace_no` from it.
  const choicesOf = (row: LabelRow) => (
    <div className={styles.choices}>
      {choices.map(({ decision, text, kind }) => (
        <TouchButton key={decision} kind={kind} onClick={() => decide(row, decision)}>
          {S(text)}
        </TouchButton>
      ))}
    </div>
  );
  return (
    <div className={styles.list}>
      <ul className={styles.rows}>
        {list.rows.map((row) => (
          <li key={row.trace_no} data-handled={row.handle_status !== 0 || undefined}>
            <About row={row} />
            {row.handle_status ? <Decided row={row} /> : choicesOf(row)}
          </li>
        ))}
      </ul>
      <TapShield of={list.rows.map(({ trace_no }) => trace_no).join()} />
    </div>
  );
});

function About({ row }: { row: LabelRow }) {
  const { trace_no, product_name, amount, weight, print_time, operator_name } = row;
  // The station number is read out of the trace number itself; one that cannot be parsed gives
  // undefined and is shown as an unknown station.
  const station = parseTraceNo(trace_no)?.deviceSeq;
  // `getMonth` counts from 0, hence the 1 added: a label printed on 5 March reads "3/5" and then
  // the clock time. Each of the three parts has its own words for a missing value, so the joined
  // line keeps its shape.
  const origin = [
    print_time ? `${new Date(print_time).getMonth() + 1}/${new Date(print_time).getDate()} ${clockOf(print_time)}` : S('loss_alarms.unknown_time'),
    station === undefined ? S('loss_alarms.unknown_station') : S('loss_alarms.station', { number: station }),
    operator_name || S('loss_alarms.unknown_staff'),
  ];
  return (
    <div className={styles.about}>
      <span className={styles.goods}>
        <b>{product_name || S('loss_alarms.unknown_goods')}</b>
        <strong>¥{Money.format(amount ?? 0)}</strong>
        {!!weight && weight > 0 && <span>{weight.toFixed(3)}</span>}
      </span>
      <span>{origin.join(' · ')}</span>
      <small>
        {S('loss_alarms.overdue', { age: ageOf(print_time) })} · {trace_no}
      </small>
    </div>
  );
}

function Decided({ row: { handle_status, handle_by } }: { row: LabelRow }) {
  // A status that matches none of the choices still gets a badge, in the warning colour with the
  // text for open. The `as const` keeps the fallback's text and colour as literal types, which `S`
  // and `Badge` need.
  const { text, color } = choices.find(({ decision }) => decision === handle_status) ?? { text: 'loss_alarms.open' as const, color: 'warning' as const };
  return (
    <div className={styles.decided}>
      <Badge color={color}>{S(text)}</Badge>
      {handle_by && <small>{handle_by}</small>}
    </div>
  );
}

/**
 * Turns a print time in milliseconds into an age in at most two units. 95 minutes give 1 hour and
 * 35 minutes; 1,500 minutes are 25 hours and so give 1 day and 1 hour, the minutes being dropped.
 * A time of 0 counts as unknown.
 */
function ageOf(time: number): string {
  if (!time) return S('loss_alarms.unknown_age');
  // A print time ahead of this till's clock would give a negative age, so it is held at 0 minutes.
  const minutes = Math.max(0, Math.floor((Date.now() - time) / 60_000));
  const hours = Math.floor(minutes / 60);
  if (hours >= 24) return S('loss_alarms.days', { days: Math.floor(hours / 24), hours: hours % 24 });
  return hours ? S('loss_alarms.hours', { hours, minutes: minutes % 60 }) : S('loss_alarms.minutes', { minutes });
}
