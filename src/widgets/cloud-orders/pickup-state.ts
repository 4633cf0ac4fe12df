import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import { S } from '../../l10n/localization-service';
import type { MiniprogramOrder } from '../../models/miniprogram-order';
import { collectOrder, type PickupPlace } from '../../services/cloud-orders/collect-order';
import { MiniprogramOrderService } from '../../services/cloud-orders/miniprogram-order-service';
import { TtsService } from '../../services/voice/tts-service';
import { shared } from '../../utils/registry';
import { Latest } from '../kit/latest';
import { CenteredToast } from '../shell/messages/centered-toast';

/** Milliseconds in which a second tap still means the order that has just gone: by then the next one stands in its place. */
const sameTap = 800;

/** The orders that wait to be collected, and the one that is handed over. */
export class PickupState {
  readonly waiting = new Latest<MiniprogramOrder[]>(true);
  /** The order of the code that was looked up. */
  readonly search = new Latest<MiniprogramOrder | null>();
  code = '';
  selected: MiniprogramOrder | null = null;
  fault = '';
  /** The one whose customer has just come for it. */
  collecting: string | null = null;
  private isClosed = false;
  private collectedAt = Number.NEGATIVE_INFINITY;

  constructor(private readonly place: PickupPlace) {
    makeAutoObservable<this, 'isClosed' | 'collectedAt' | 'place'>(this, { selected: observableRef, isClosed: false, collectedAt: false, place: false }, { deep: false, autoBind: true });
    this.search.isLoading = false;
    void this.load();
  }

  async load(): Promise<void> {
    await this.waiting.ask(() => shared(MiniprogramOrderService).getPendingPickupOrders());
    // The code of one of them may have been scanned before they came.
    const { listed } = this;
    if (this.search.isLoading && listed) this.select(listed);
  }

  type(digits: string): void {
    // The next customer's, while the order before is noted.
    if (this.selected && this.selected.orderNo === this.collecting) this.clear();
    this.code += digits;
  }

  removeDigit(): void {
    this.code = this.code.slice(0, -1);
  }

  clear(): void {
    this.search.dispose();
    Object.assign(this, { code: '', selected: null, fault: '' });
    this.search.isLoading = false;
  }

  select(order: MiniprogramOrder): void {
    this.clear();
    Object.assign(this, { code: order.pickupCode, selected: order });
  }

  async find(code = this.code): Promise<void> {
    if (!code) return void Object.assign(this, { selected: null, fault: S('pickup.type_code') });
    Object.assign(this, { code, selected: null, fault: '' });
    if (this.listed) return this.select(this.listed);
    const question = this.search.ask(() => shared(MiniprogramOrderService).getOrderByPickupCode(code));
    await question;
    // A later question, or a chosen order, has taken its place.
    if (this.code !== code || this.selected || this.search.isLoading) return;
    const { answer, error } = this.search;
    runInAction(() => Object.assign(this, { selected: answer, fault: answer ? '' : error ? `${S('common.load_failed')}: ${error instanceof Error ? error.message : ''}` : S('pickup.not_found') }));
  }

  private get listed(): MiniprogramOrder | undefined {
    return this.waiting.answer?.find(({ pickupCode }) => pickupCode === this.code);
  }

  /** The cashier hears how it ended, also once the dialog is closed. */
  async collect(order: MiniprogramOrder): Promise<void> {
    if (this.collecting || performance.now() - this.collectedAt < sameTap) return;
    Object.assign(this, { collecting: order.orderNo, fault: '' });
    const outcome = await collectOrder(order, this.place);
    runInAction(() => (this.collecting = null));
    if (outcome.state === 'done') {
      this.collectedAt = performance.now();
      void shared(TtsService).speak('取货成功');
      CenteredToast.success(`${S('pickup.collected')} · ${S('pickup.code')}: ${order.pickupCode}`);
      if (this.isClosed) return;
      if (this.code === order.pickupCode || this.selected?.orderNo === order.orderNo) this.clear();
      return this.load();
    }
    const fault = `${order.pickupCode}: ${outcome.message || S('pickup.failed')}`;
    if (this.isClosed) CenteredToast.error(fault);
    else runInAction(() => (this.fault = fault));
  }

  dispose(): void {
    this.isClosed = true;
    this.waiting.dispose();
    this.search.dispose();
  }
}
