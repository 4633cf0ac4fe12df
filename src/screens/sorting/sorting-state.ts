import { makeAutoObservable, observableRef, reaction, runInAction } from 'mobx';
import { S } from '../../l10n/localization-service';
import type { MiniprogramOrder } from '../../models/miniprogram-order';
import { MiniprogramOrderService } from '../../services/cloud-orders/miniprogram-order-service';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { Placement } from '../../services/recognition/placement';
import { recognisedProducts } from '../../services/recognition/recognised-product';
import { TillScale } from '../../services/scales/till-scale';
import { setting } from '../../services/shell/stored-settings';
import { completeOrder } from '../../services/sorting/complete-order';
import { forgetCollected } from '../../services/sorting/mall-orders';
import { type OrderToSort, ordersToSort } from '../../services/sorting/orders-to-sort';
import { SortingRun } from '../../services/sorting/sorting-run';
import { TtsService } from '../../services/voice/tts-service';
import { shared } from '../../utils/registry';
import { Latest } from '../../widgets/kit/latest';
import { followTables } from '../../widgets/kit/use-stored';
import { CenteredToast } from '../../widgets/shell/messages/centered-toast';
import { GoodsState } from '../../widgets/wholesale/goods/goods-state';
import { askOperator } from './ask-operator';

export type SortingDay = 'all' | 'today' | 'yesterday' | 'picked';

/** The orders that wait, the one that is picked, and the goods to tap. */
export class SortingState {
  readonly run = new SortingRun(() => void this.complete(), shared(TillScale).weight);
  readonly goods = new GoodsState();
  readonly orders = new Latest<OrderToSort[]>(true);
  readonly mall = new Latest<MiniprogramOrder[]>(true);
  /** Whether the goods themselves tell which line they are for; else somebody taps it. */
  isSmart = true;
  showsPicked = false;
  day: SortingDay = 'all';
  pickedDay = new Date();
  current: OrderToSort | null = null;
  isCompleting = false;

  constructor() {
    makeAutoObservable(this, { run: false, goods: false, orders: false, mall: false, current: observableRef }, { deep: false, autoBind: true });
  }

  /** For as long as it is on screen: what was picked so far of an order is not kept. */
  attach(): () => void {
    const ends = [
      this.goods.attach(),
      reaction(() => shared(TillScale).weight, this.run.weigh),
      reaction(() => [this.showsPicked, this.day, this.pickedDay, this.mall.answer], () => void this.load(), { fireImmediately: true }),
      followTables(['orders', 'order_items'], this.load),
      askOperator(this.run),
      ...this.followPan(),
    ];
    void this.loadMall();
    return () => {
      ends.forEach((end) => end());
      this.run.dispose();
      this.orders.dispose();
      this.mall.dispose();
    };
  }

  /** Where a camera sees the pan, it tells which goods lie there. */
  private followPan(): (() => void)[] {
    const placement = shared(Placement);
    return [
      placement.use({ triggerWeight: () => setting('ai_trigger_weight') }),
      reaction(() => this.isSmart && placement.isSeeing, (isGuided) => void (this.run.isGuided = isGuided), { fireImmediately: true }),
      // It was for the goods that lay there.
      reaction(() => placement.state === 'found', (isOpen) => !isOpen && this.isSmart && this.goods.searchFor('')),
      reaction(
        () => placement.results,
        (results) => this.run.isGuided && this.run.recognise(recognisedProducts(results).map(({ product }) => product)) && placement.dismiss(),
      ),
    ];
  }

  refresh(): Promise<unknown> {
    return Promise.all([this.load(), this.loadMall()]);
  }

  showPicked(showsPicked: boolean): void {
    this.showsPicked = showsPicked;
  }

  chooseDay(day: Exclude<SortingDay, 'picked'>): void {
    this.day = day;
  }

  pickDay(midnight: Date): void {
    Object.assign(this, { day: 'picked', pickedDay: midnight });
  }

  begin(chosen: OrderToSort): void {
    this.current = chosen;
    this.run.begin(chosen.order);
  }

  toggleMode(): void {
    this.isSmart = !this.isSmart;
    void shared(TtsService).speak(this.isSmart ? '切换到智能分拣' : '切换到手动分拣');
  }

  /** The order stays as it is where its end cannot be stored. */
  async complete(): Promise<void> {
    const { current, run } = this;
    if (!current || !run.isPicked || this.isCompleting) return;
    this.isCompleting = true;
    const isStored = await completeOrder(current, run.recorded);
    runInAction(() => (this.isCompleting = false));
    if (!isStored) return CenteredToast.error(S('sorting.not_stored'));
    const { order } = current;
    void shared(TtsService).speak(`${order.memberName || '散客'}分拣完成，共${order.items.length}种商品`);
    run.end(order);
    // Orders of the mini-program have no row whose change could be followed.
    void this.load();
  }

  private get wantedDay(): Date | null {
    if (this.day === 'picked') return this.pickedDay;
    const day = new Date();
    if (this.day === 'yesterday') day.setDate(day.getDate() - 1);
    return this.day === 'all' ? null : day;
  }

  private load(): Promise<void> {
    return this.orders.ask(() => ordersToSort({ isPicked: this.showsPicked, day: this.wantedDay }, this.mall.answer ?? []));
  }

  private loadMall(): Promise<void> {
    return this.mall.ask(async () => {
      // It knows by which unit their goods are picked.
      await shared(ProductCatalogue).load();
      const waiting = await shared(MiniprogramOrderService).getPendingPickupOrders();
      await forgetCollected(waiting);
      return waiting;
    });
  }
}
