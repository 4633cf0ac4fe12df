/*
 * Keeps the loaded orders and the one chosen among them. Loading runs through Latest, which holds
 * answer, error and loading state; orders only reads that answer. A load that succeeds also
 * selects its first order, and select is there for the clicks in the list.
 */
import { makeAutoObservable, observableRef } from 'mobx';
import { inOwnWords } from '../../l10n/known-phrases';
import { S } from '../../l10n/localization-service';
import type { MiniprogramOrder } from '../../models/miniprogram-order';
import { MiniprogramOrderService } from '../../services/cloud-orders/miniprogram-order-service';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { Latest } from '../../widgets/kit/latest';
import { MessageBar } from '../../widgets/shell/messages/message-bar';

/** The newest orders of the shop's mini-program, and the one that is shown in full. */
export class MiniprogramOrders {
  readonly latest = new Latest<readonly MiniprogramOrder[]>(true);
  selected: MiniprogramOrder | null = null;

  constructor() {
    // Orders are kept by reference and not made observable inside. autoBind lets select and load
    // be passed on as bare callbacks.
    makeAutoObservable(this, { latest: false, selected: observableRef }, { deep: false, autoBind: true });
  }

  /**
   * Empty until there is a first answer.
   */
  get orders(): readonly MiniprogramOrder[] {
    return this.latest.answer ?? [];
  }

  select(order: MiniprogramOrder): void {
    this.selected = order;
  }

  /** What was listed stays until there is something newer. */
  load(): Promise<void> {
    return this.latest.ask(async (signal) => {
      try {
        const orders = await shared(MiniprogramOrderService).getAllOrders();
        // An aborted load must not move the selection. An empty answer leaves it as it was.
        if (orders[0] && !signal.aborted) this.select(orders[0]);
        return orders;
      } catch (error) {
        // Told in a message only when rows are listed, as an empty list shows the error in their
        // place. It is thrown again either way, so that Latest learns of it.
        if (this.orders.length && !signal.aborted) MessageBar.show(`${S('common.load_failed')}: ${inOwnWords(errorText(error))}`, { kind: 'warning' });
        throw error;
      }
    });
  }
}
