import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import type { TextKey } from '../../l10n/text-keys';
import { real } from '../../models/read-json';
import { DouyinVerifyService } from '../../services/cloud-orders/douyin-verify-service';
import { PermissionService } from '../../services/session/permission-service';
import { StatisticsService, type TodayStatistics } from '../../services/statistics/statistics-service';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';

/** The parts of the page, in the order of their tabs; each has a right of its own. */
export const statisticsTabs = {
  current_shift: 'stats.current_shift_tab',
  today: 'stats.today_statistics',
  business: 'stats.business_report',
  shift_records: 'stats.shift_records',
  member_consume: 'stats.member_consumption',
  refund_gift: 'stats.refund_gift_details',
  category: 'stats.category_summary',
  product: 'stats.product_summary',
  profit: 'stats.profit_report',
} as const satisfies Record<string, TextKey>;

export type StatisticsTab = keyof typeof statisticsTabs;

/** Whoever comes back so soon finds the page as it was. */
const freshFor = 500;

/** Today's figures, and which part of the page is shown. */
export class StatisticsState {
  today: TodayStatistics | null = null;
  error: unknown = null;
  isLoading = false;
  /** What the customers of each platform redeemed today, in yuan; a shop that is not linked has none. */
  platformAmounts: Readonly<Record<string, number>> = {};
  private selected: StatisticsTab = 'today';
  private loadedAt = -Infinity;

  constructor() {
    makeAutoObservable<this, 'loadedAt'>(this, { today: observableRef, error: observableRef, platformAmounts: observableRef, loadedAt: false }, { deep: false, autoBind: true });
  }

  get visibleTabs(): StatisticsTab[] {
    return (Object.keys(statisticsTabs) as StatisticsTab[]).filter((tab) => shared(PermissionService).hasPosPermission('statistics', tab));
  }

  /** The chosen one comes back with the right to it. */
  get tab(): StatisticsTab | undefined {
    return this.visibleTabs.includes(this.selected) ? this.selected : this.visibleTabs[0];
  }

  select(tab: StatisticsTab): void {
    this.selected = tab;
  }

  /** The page has come to the front. */
  refreshData(): void {
    if (!this.isLoading && Math.abs(performance.now() - this.loadedAt) >= freshFor) void this.load();
  }

  async load(): Promise<void> {
    this.loadedAt = performance.now();
    this.isLoading = true;
    await this.readToday();
    this.isLoading = false;
  }

  /** Leaves the reports as they are, with the days that were picked there. */
  async readToday(): Promise<void> {
    try {
      const today = await shared(StatisticsService).getTodayStatistics();
      runInAction(() => Object.assign(this, { today, error: null }));
    } catch (error) {
      debugLog(`❌ Load stats error: ${errorText(error)}`);
      runInAction(() => Object.assign(this, { today: null, error }));
    }
    void this.loadPlatforms();
  }

  private async loadPlatforms(): Promise<void> {
    const service = shared(DouyinVerifyService);
    if (!service.isBound) return void (this.platformAmounts = {});
    const stats = await service.getTodayStats();
    if (stats) runInAction(() => (this.platformAmounts = { douyin: real(stats.pay_amount_yuan) ?? 0 }));
  }
}
