/*
 * Puts the statistics page together: the tabs this user may see, a refresh button and the chosen
 * report. One StatisticsState holds the tab, the figures and the loading flag, and Content picks
 * what to draw from them. Coming to the front, or the refresh button, leads to `load`, whose flag
 * puts Loading in place of the open report and so discards it. A new day calls readToday, which
 * leaves the flag alone, so the open report stays.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { LocalizationService, S } from '../../l10n/localization-service';
import { shared } from '../../utils/registry';
import { Tabs } from '../../widgets/kit/tabs';
import { TouchButton } from '../../widgets/kit/touch-button';
import { Wheel } from '../../widgets/kit/wheel';
import { RefreshIcon } from '../../widgets/shell/icons';
import { useNewDay, usePageShown } from '../../widgets/shell/layers/page-shown';
import { LazyView, type LoadView } from '../shell/lazy-view';
import { tabIcons } from './icons';
import styles from './statistics-screen.module.css';
import { StatisticsState, type StatisticsTab, statisticsTabs } from './statistics-state';
import { TodayView } from './reports/today-view';

/** Only the day's figures are there at once: the calendars of the others take their time. */
const reports: Readonly<Record<Exclude<StatisticsTab, 'today'>, LoadView>> = {
  // Nothing is imported until its function is called, and a second call gets the module already
  // loaded. The type wants an entry for each tab except 'today', so a tab added to statisticsTabs
  // without one here does not compile.
  current_shift: async () => (await import('./reports/current-shift')).CurrentShift,
  business: async () => (await import('./reports/business-report')).BusinessReport,
  shift_records: async () => (await import('./reports/shift-records')).ShiftRecords,
  member_consume: async () => (await import('./reports/member-consumption')).MemberConsumption,
  refund_gift: async () => (await import('./reports/refund-gift-details')).RefundGiftDetails,
  category: async () => (await import('./reports/category-summary')).CategorySummary,
  product: async () => (await import('./reports/product-summary')).ProductSummary,
  profit: async () => (await import('./reports/profit-report')).ProfitReport,
};

/** What the shop took, today and over any days. */
export const StatisticsScreen = observer(function StatisticsScreen() {
  // Made in the initialiser, so the page keeps one state for as long as it is mounted.
  const [state] = useState(() => new StatisticsState());
  // The methods are passed without their object, which works because the state is set up with
  // autoBind.
  usePageShown(state.refreshData);
  useNewDay(state.readToday);
  const choices = state.visibleTabs.map((tab) => {
    // The capital letter matters: JSX would take a lower-case name for an HTML tag.
    const Icon = tabIcons[tab];
    return { value: tab, label: <><Icon size={20} />{S(statisticsTabs[tab])}</> };
  });
  return (
    <div className={styles.page}>
      <div className={styles.head}>
        <TouchButton kind="quiet" size="small" icon={<RefreshIcon size={20} />} onClick={state.load}>{S('stats.refresh')}</TouchButton>
        {state.tab && <Tabs choices={choices} value={state.tab} onChange={state.select} label={S('nav.statistics')} />}
      </div>
      <div className={styles.content}>
        <Content state={state} />
      </div>
    </div>
  );
});

/** A report begins anew, with today, whenever the day's figures do, and with another language. */
const Content = observer(function Content({ state }: { state: StatisticsState }) {
  // Comes first, so a report is unmounted during a load and mounts afresh when it is over.
  if (state.isLoading) return <Loading />;
  // There is no tab when the user has the right to none of them. This line and the next also
  // narrow the type, so that `reports` can be indexed below.
  if (!state.tab) return <div className={styles.notice}>{S('common.no_permission')}</div>;
  if (state.tab === 'today') return <TodayView state={state} />;
  // A changed key makes React drop the old view with its state and mount a new one, so going from
  // 'product' to 'profit' carries nothing over.
  return <LazyView key={`${state.tab} ${shared(LocalizationService).currentLanguage.code}`} load={reports[state.tab]} />;
});

/** Most loads are over before anybody could see it turn. */
function Loading() {
  const [isLong, setLong] = useState(false);
  useEffect(() => {
    // A load of 100 ms is gone before the timer fires, and the cleanup clears it; one of 400 ms
    // shows the wheel for its last 250 ms.
    const timer = setTimeout(() => setLong(true), 150);
    return () => clearTimeout(timer);
  }, []);
  return <div className={styles.notice} aria-busy>{isLong && <Wheel size={40} />}</div>;
}
