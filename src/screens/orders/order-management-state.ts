import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import { database } from '../../database/database-helper';
import { S } from '../../l10n/localization-service';
import type { Order } from '../../models/order';
import type { Refund } from '../../models/refund';
import { isListed, type ListedOrder, listedOrders, listOrders, type OrderFilter } from '../../services/orders/order-list';
import { isOrderNumber } from '../../services/orders/order-number-generator';
import { getOrderById, getOrderIdByOrderNo } from '../../services/orders/order-queries';
import { refundsOf } from '../../services/orders/refunds/refund-store';
import { type SoldProduct, soldProducts } from '../../services/orders/sold-products';
import { paymentsToSee } from '../../services/payments/payment-list';
import { debugLog } from '../../utils/debug-logger';
import { PagedRows, type RowSource } from '../../widgets/kit/paged-rows';
import { MessageBar } from '../../widgets/shell/messages/message-bar';
import { MiniprogramOrders } from './miniprogram-orders';
import { type DayPreset, type Days, daysOf, wholeDays } from './order-days';

export type OrderTab = OrderFilter['kind'] | 'miniprogram';

/** The order whose details are shown. */
export interface OrderInSight {
  order: Order;
  /** The newest first. */
  refunds: readonly Refund[];
  products: ReadonlyMap<number, SoldProduct>;
}

/** Whoever switches between pages quickly does not load them each time. */
const freshFor = 500;

/** Milliseconds. What was bought shortly before midnight comes back after it. */
const sixHours = 6 * 3_600_000;

/** What the orders page shows: the orders of some days that a tab and a search let through, and one of them in full. */
export class OrderManagementState {
  tab: OrderTab = 'all';
  preset: DayPreset = 'today';
  days: Days = wholeDays(new Date());
  searchText = '';
  readonly orders: PagedRows<ListedOrder>;
  readonly miniprogram = new MiniprogramOrders();
  /** Another one with each choice of what is listed. */
  filterNumber = 0;
  selectedId: number | null = null;
  inSight: OrderInSight | null = null;
  isShown = false;
  /** Whether somebody has chosen the order in sight, or searched for it. Until then it is the newest one: most often that is the one to take back. */
  private isChosen = false;
  /** Whether a scanner has written the search. */
  private isScanned = false;
  private source = new OrderSource(this);
  private lastLoad = { number: 0, at: -Infinity, isRunning: false };

  constructor() {
    this.orders = new PagedRows(this.source);
    makeAutoObservable<this, 'source' | 'lastLoad' | 'isChosen' | 'isScanned'>(this, { orders: false, miniprogram: false, days: observableRef, inSight: observableRef, source: false, lastLoad: false, isShown: false, isChosen: false, isScanned: false }, { deep: false, autoBind: true });
  }

  /** What waits on the list of abnormal payments. */
  get exceptionCount(): number {
    return paymentsToSee().length;
  }

  /** When the page comes to the front. Answers what is to be done when it is left. */
  show(): () => void {
    this.isShown = true;
    this.refreshData();
    return () => void (this.isShown = false);
  }

  refreshData(): void {
    const { isRunning, at } = this.lastLoad;
    const isFresh = isRunning || Math.abs(performance.now() - at) < freshFor;
    if (isFresh && !this.isScanned) return;
    // The code was perhaps meant for another page, and would hide the last sale.
    if (this.isScanned) this.searchText = '';
    this.isScanned = false;
    // The order from before must not lie under a tap that is meant for the last sale.
    this.selectNone();
    this.isChosen = false;
    void this.refresh();
  }

  refresh(): Promise<void> {
    return this.tab === 'miniprogram' ? this.miniprogram.load() : this.loadOrders();
  }

  chooseTab(tab: OrderTab): void {
    this.tab = tab;
    void (tab === 'miniprogram' ? this.miniprogram.load() : this.loadOrders({ anew: true }));
  }

  chooseDays(preset: DayPreset, days = this.days): void {
    this.preset = preset;
    this.days = days;
    void this.loadOrders({ anew: true });
  }

  /** Searched when it is asked for; an emptied field lets all through again. */
  typeSearch(text: string): void {
    this.searchText = text;
    this.isScanned = false;
    if (!text) void this.search();
  }

  /** Each scan shows the first order that it finds, whichever was chosen before. */
  scan(code: string): Promise<void> {
    this.searchText = code;
    this.isScanned = true;
    this.isChosen = false;
    return this.search();
  }

  /** Whoever holds a receipt need not know how its order stands, nor which till has sold it. */
  async search(): Promise<void> {
    const text = this.searchText.trim();
    // Each number holds its day; a name need not be looked up.
    if (/\d{8}/.test(text) && (await getOrderIdByOrderNo(text)) !== null) runInAction(() => (this.tab = 'all'));
    else if (isOrderNumber(text)) MessageBar.show(S('order_management.sold_elsewhere'), { kind: 'warning' });
    await this.loadOrders({ anew: true });
  }

  /** The list stays as it is until its new rows are there; one that is loaded anew begins at its top. */
  async loadOrders({ anew = false } = {}): Promise<void> {
    this.days = daysOf(this.preset, this.days);
    const number = this.lastLoad.number + 1;
    this.lastLoad = { number, at: performance.now(), isRunning: true };
    const chosen = this.selectedId;
    if (anew) {
      this.filterNumber++;
      this.source = new OrderSource(this);
    }
    await this.orders.reload(this.source);
    if (number !== this.lastLoad.number) return;
    this.lastLoad.isRunning = false;
    if (this.orders.state === 'failed') return debugLog(`❌ [订单管理] 加载订单失败: ${String(this.orders.error)}`);
    const isSearch = this.searchText.trim() !== '';
    const [isListedStill, [first]] = await Promise.all([isSearch ? chosen !== null && isListed(chosen) : this.isSelectionInDays(), listedOrders(0, 1)]);
    if (number !== this.lastLoad.number) return;
    if ((this.isChosen && isListedStill) || this.selectedId !== chosen) await this.display(this.selectedId);
    else if (first) {
      this.isChosen = isSearch;
      await this.display(first.id);
    }
    // Nobody refunds another order than the one that was looked for.
    else if (isSearch) this.selectNone();
    else await this.display(chosen);
  }

  /** Somebody wants to see an order. */
  select(id: number): Promise<void> {
    this.isChosen = true;
    return this.display(id);
  }

  /** Shows an order as it stands by now. */
  private async display(id: number | null): Promise<void> {
    if (id === null) return;
    this.selectedId = id;
    const order = await getOrderById(id);
    if (!order || this.selectedId !== id) return;
    const [refunds, products] = await Promise.all([refundsOf(database(), id).catch(() => []), soldProducts(order.items)]);
    runInAction(() => {
      if (this.selectedId === id) this.inSight = { order, refunds, products };
    });
  }

  private selectNone(): void {
    this.selectedId = null;
    this.inSight = null;
  }

  private isSelectionInDays(): boolean {
    const at = this.inSight?.order.createdAt;
    return Boolean(at && at >= this.days.start && at <= this.days.end);
  }
}

/** Counting lists all orders that the page is to show; they are read as they come in sight. */
class OrderSource implements RowSource<ListedOrder> {
  private listed: Promise<unknown> = Promise.resolve();

  constructor(private readonly page: Pick<OrderManagementState, 'days' | 'preset' | 'tab' | 'searchText'>) {}

  count(): Promise<number> {
    const { days, preset, tab, searchText } = this.page;
    const start = preset === 'today' && searchText.trim() ? new Date(Math.min(days.start.getTime(), Date.now() - sixHours)) : days.start;
    const count = listOrders({ start, end: days.end, kind: tab === 'miniprogram' ? 'all' : tab, text: searchText });
    this.listed = count;
    return count;
  }

  async load(offset: number, limit: number): Promise<ListedOrder[]> {
    await this.listed;
    return listedOrders(offset, limit);
  }
}
