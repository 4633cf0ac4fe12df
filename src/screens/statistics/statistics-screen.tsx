import { observer } from 'mobx-react-lite';
import { type ComponentType, useEffect, useState } from 'react';
import { LocalizationService, S } from '../../l10n/localization-service';
import { shared } from '../../utils/registry';
import { Tabs } from '../../widgets/kit/tabs';
import { TouchButton } from '../../widgets/kit/touch-button';
import { Wheel } from '../../widgets/kit/wheel';
import { RefreshIcon } from '../../widgets/shell/icons';
import { usePageShown } from '../../widgets/shell/page-shown';
import { BusinessReport } from './business-report';
import { CategorySummary } from './category-summary';
import { CurrentShift } from './current-shift';
import { tabIcons } from './icons';
import { MemberConsumption } from './member-consumption';
import { ProductSummary } from './product-summary';
import { ProfitReport } from './profit-report';
import { RefundGiftDetails } from './refund-gift-details';
import { ShiftRecords } from './shift-records';
import styles from './statistics-screen.module.css';
import { StatisticsState, type StatisticsTab, statisticsTabs } from './statistics-state';
import { TodayView } from './today-view';

const views: Readonly<Record<StatisticsTab, ComponentType<{ state: StatisticsState }>>> = {
  current_shift: CurrentShift,
  today: TodayView,
  business: BusinessReport,
  shift_records: ShiftRecords,
  member_consume: MemberConsumption,
  refund_gift: RefundGiftDetails,
  category: CategorySummary,
  product: ProductSummary,
  profit: ProfitReport,
};

/** What the shop took, today and over any days. */
export const StatisticsScreen = observer(function StatisticsScreen() {
  const [state] = useState(() => new StatisticsState());
  usePageShown(state.refreshData);
  const choices = state.visibleTabs.map((tab) => {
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
  if (state.isLoading) return <Loading />;
  if (!state.tab) return <div className={styles.notice}>{S('common.no_permission')}</div>;
  const View = views[state.tab];
  return <View key={shared(LocalizationService).currentLanguage.code} state={state} />;
});

/** Most loads are over before anybody could see it turn. */
function Loading() {
  const [isLong, setLong] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setLong(true), 150);
    return () => clearTimeout(timer);
  }, []);
  return <div className={styles.notice} aria-busy>{isLong && <Wheel size={40} />}</div>;
}
