import { makeAutoObservable, observableRef, reaction, runInAction } from 'mobx';
import { S } from '../../l10n/localization-service';
import type { MiniprogramOrder } from '../../models/miniprogram-order';
import { MiniprogramOrderService } from '../../services/cloud-orders/miniprogram-order-service';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { Placement } from '../../services/recognition/placement';
import { recognisedProducts } from '../../services/recognition/recognised-product';
import { TillScale } from '../../services/scales/till-scale';
import { tell } from '../../services/shell/notices';
import { setting } from '../../services/shell/stored-settings';
import { completeOrder } from '../../services/sorting/complete-order';
import { forgetCollected } from '../../services/sorting/mall-orders';
import { fetchOrdersToSort, settleWithMall } from '../../services/sorting/orders-elsewhere';
import { type OrderToSort, ordersToSort } from '../../services/sorting/orders-to-sort';
import { SortingRun } from '../../services/sorting/sorting-run';
import { TtsService } from '../../services/voice/tts-service';
import { shared } from '../../utils/registry';
import { Latest } from '../../widgets/kit/latest';
import { followTables } from '../../widgets/kit/use-stored';
import { CenteredToast } from '../../widgets/shell/messages/centered-toast';
import { GoodsState } from '../../widgets/wholesale/goods/goods-state';
import { askOperator } from './ask-operator';

/** Kilograms; null while the scale is not heard: what lay there may lie there still. */
const heardWeight = (): number | null => (shared(TillScale).hasReading ? shared(TillScale).weight : null);

const whatIsOrdered = ({ order }: OrderToSort): string => JSON.stringify(order.items.map(({ productName, quantity }) => [productName, quantity]));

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
      reaction(heardWeight, (kilograms) => kilograms !== null && this.run.weigh(kilograms)),
      reaction(() => [this.showsPicked, this.day, this.pickedDay, this.mall.answer], () => void this.load(), { fireImmediately: true }),
      followTables(['orders', 'order_items'], this.load),
      // With each order that is begun, and each line of it: other tills pick too, and customers think better of it.
      reaction(() => this.run.recorded, () => void this.ask()),
      askOperator(this.run),
      ...this.followPan(),
    ];
    void this.ask();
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
    return Promise.all([this.load(), this.ask()]);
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
    if (this.current === current) runInAction(() => (this.current = null));
    // Orders of the mini-program have no row whose change could be followed.
    void this.load();
  }

  /** What the mini-program and the server know of it. */
  private ask(): Promise<unknown> {
    return Promise.all([this.loadMall(), fetchOrdersToSort()]);
  }

  private get wantedDay(): Date | null {
    if (this.day === 'picked') return this.pickedDay;
    const day = new Date();
    if (this.day === 'yesterday') day.setDate(day.getDate() - 1);
    return this.day === 'all' ? null : day;
  }

  private async load(): Promise<void> {
    await this.orders.ask(() => ordersToSort({ isPicked: this.showsPicked, day: this.wantedDay }, this.mall.answer ?? []));
    await this.follow();
  }

  /** What becomes of the order that is picked: somebody can have changed it meanwhile, or have done with it. */
  private async follow(): Promise<void> {
    const { current, run } = this;
    if (!current || this.isCompleting) return;
    // The list has said already that it could not be read.
    const waiting = await ordersToSort({ isPicked: false, day: null }, this.mall.answer ?? []).catch(() => null);
    if (!waiting || this.current !== current || this.isCompleting) return;
    const { orderNo: no, memberName } = current.order;
    const now = waiting.find(({ order }) => order.orderNo === no) ?? null;
    runInAction(() => (this.current = now));
    const told = { no, name: memberName || S('checkout.guest') };
    if (!now) {
      // Goods that lie packed already must not go to anybody.
      const action = run.recorded.size ? { text: S('common.got_it'), run: () => undefined } : undefined;
      run.end(current.order);
      tell(S('sorting.gone', told), { kind: 'warning', topic: `gone ${no}`, ...(action && { action }) });
    } else if (whatIsOrdered(now) !== whatIsOrdered(current)) {
      run.begin(now.order);
      tell(S('sorting.changed', told), { kind: 'warning', topic: `changed ${no}` });
    }
  }

  private async loadMall(): Promise<void> {
    await this.mall.ask(async () => {
      // It knows by which unit their goods are picked.
      await shared(ProductCatalogue).load();
      const waiting = await shared(MiniprogramOrderService).getPendingPickupOrders();
      await forgetCollected(waiting);
      return waiting;
    });
    if (this.mall.answer && !this.mall.error) await settleWithMall(this.mall.answer);
  }
}
