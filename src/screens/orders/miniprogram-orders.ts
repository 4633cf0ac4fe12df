import { makeAutoObservable, observableRef } from 'mobx';
import type { MiniprogramOrder } from '../../models/miniprogram-order';
import { MiniprogramOrderService } from '../../services/cloud-orders/miniprogram-order-service';
import { shared } from '../../utils/registry';

/** The orders of the shop's mini-program, and the one that is shown in full. */
export class MiniprogramOrders {
  orders: readonly MiniprogramOrder[] = [];
  selected: MiniprogramOrder | null = null;
  isLoading = false;
  private loads = 0;

  constructor() {
    makeAutoObservable<this, 'loads'>(this, { orders: observableRef, selected: observableRef, loads: false }, { deep: false, autoBind: true });
  }

  select(order: MiniprogramOrder): void {
    this.selected = order;
  }

  /** The newest request wins. */
  async load(): Promise<void> {
    const load = ++this.loads;
    this.isLoading = true;
    const orders = await shared(MiniprogramOrderService).getAllOrders();
    if (load === this.loads) this.take(orders);
  }

  private take(orders: readonly MiniprogramOrder[]): void {
    this.isLoading = false;
    this.orders = orders;
    this.selected = orders[0] ?? this.selected;
  }
}
