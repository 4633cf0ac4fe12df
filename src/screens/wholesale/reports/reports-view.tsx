/*
 * Shows the trader's report for a range of days, one tab at a time. The range drives the reading,
 * and its single answer feeds the tabs, the export and the printing, so changing tabs reads
 * nothing anew. Refreshing, retrying after an error and reloading after a repayment all go through
 * `range.renew`.
 */
import { observer } from 'mobx-react-lite';
import { type ComponentType, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import type { ReportTab } from '../../../services/statistics/wholesale-report-paper';
import { readWholesaleReport, type WholesaleReport } from '../../../services/statistics/wholesale-report';
import { Tabs } from '../../../widgets/kit/tabs';
import { TouchButton } from '../../../widgets/kit/touch-button';
import { BackIcon, DownloadIcon, PrinterIcon, RefreshIcon } from '../../../widgets/shell/icons';
import type { PageProps } from '../../../widgets/shell/layers/navigator';
import { DateBar } from '../../statistics/date-bar';
import { Pending } from '../../statistics/figures';
import { useDayRange, useReport } from '../../statistics/reports/report';
import { exportReport, printReport } from './put-out';
import { CustomerReport, DebtReport, OverviewReport, PaymentReport, ProductReport } from './report-parts';
import styles from './reports-view.module.css';

/**
 * The keys are also the order of the tabs on screen. The type demands an entry for every
 * ReportTab, so a new tab can't be forgotten here. Each part is offered `reload`, though only the
 * debt report uses it.
 */
const tabs: Readonly<Record<ReportTab, { label: TextKey; Part: ComponentType<{ report: WholesaleReport; reload: () => void }> }>> = {
  overview: { label: 'traders.report_overview', Part: OverviewReport },
  customer: { label: 'traders.report_customer', Part: CustomerReport },
  product: { label: 'traders.report_product', Part: ProductReport },
  debt: { label: 'traders.report_debt', Part: DebtReport },
  payment: { label: 'traders.report_payment', Part: PaymentReport },
};

/**
 * The choices offered in the date bar. Each needs its name in the table below, or paper would call
 * it a custom range.
 */
const ranges = ['today', 'yesterday', 'thisWeek', 'thisMonth'] as const;
/** On paper, which knows Chinese only. */
const rangeNames: Readonly<Record<string, string>> = { today: '今日', yesterday: '昨日', thisWeek: '本周', thisMonth: '本月' };

const read = readWholesaleReport;

/** What a trader sold, was paid and is owed. All figures come together, with the days that they are about. */
export const ReportsView = observer(function ReportsView({ args }: PageProps) {
  const range = useDayRange();
  const loading = useReport(range, read);
  // Kept apart from the range, so the open tab stays when other days are chosen.
  const [tab, setTab] = useState<ReportTab>('overview');
  // Figures of other days are neither shown nor printed.
  const report = loading.isLoading ? null : loading.answer;
  // The capital letter matters: JSX would take a lower-case name for an HTML tag.
  const { Part } = tabs[tab];
  // Is null as long as there is no report, which also disables both buttons. The preset `thisWeek`
  // is printed as 本周, and days picked by hand fall through to 自定义. The open tab goes along, so
  // paper and workbook know which one was on screen.
  const printout = report && { tab, report, range: rangeNames[range.preset ?? ''] ?? '自定义' };
  return (
    <div className={styles.view}>
      <header>
        <DateBar range={range} choices={ranges} />
        <div className={styles.buttons}>
          <TouchButton size="small" icon={<DownloadIcon size={20} />} disabled={!printout} onClick={() => printout && exportReport(printout)}>
            {S('traders.report_export')}
          </TouchButton>
          <TouchButton size="small" icon={<PrinterIcon size={20} />} disabled={!printout} onClick={() => printout && printReport(printout)}>
            {S('traders.report_print')}
          </TouchButton>
          <TouchButton size="small" icon={<RefreshIcon size={20} />} aria-label={S('common.refresh')} title={S('common.refresh')} onClick={range.renew} />
          <TouchButton size="small" icon={<BackIcon size={20} />} onClick={() => (args.goHome as () => void)()}>
            {S('shell.back')}
          </TouchButton>
        </div>
      </header>
      <Tabs choices={(Object.keys(tabs) as ReportTab[]).map((value) => ({ value, label: S(tabs[value].label) }))} value={tab} onChange={setTab} />
      <div className={styles.content}>{report ? <Part report={report} reload={range.renew} /> : <Pending error={loading.error} retry={range.renew} />}</div>
    </div>
  );
});
