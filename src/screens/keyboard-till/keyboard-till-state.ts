import { makeAutoObservable, reaction } from 'mobx';
import type { CartItem } from '../../models/cart-item';
import type { Member } from '../../models/member';
import { platform } from '../../platform';
import { saleAt, type SaleService } from '../../services/cart/sale-service';
import { SaleStore } from '../../services/cart/sale-store';
import { ProductCatalogue } from '../../services/catalogue/search/product-catalogue';
import { PromotionCalculatorService } from '../../services/promotions/promotion-calculator-service';
import { KeyboardShortcutService } from '../../services/shortcuts/keyboard-shortcut-service';
import { SoundService } from '../../services/voice/sound-service';
import { debugLog } from '../../utils/debug-logger';
import { localTimeText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { LookUps } from '../../widgets/cart/look-ups';
import { ScanInput } from '../../widgets/cart/scan-input';
import { KeyPace } from '../../widgets/keyboard-till/key-pace';

const receiptSwitch = 'receipt_print_enabled';

/** What the keyboard till shows besides the sale. */
export class KeyboardTillState {
  readonly scan = new ScanInput(() => shared(KeyPace).last);
  readonly lookUps = new LookUps();
  /** Stands in the header; orders have numbers of their own. */
  orderNo = displayNumber();
  /** Cents that were handed back last, until the next goods come. */
  change = 0;
  /** Who paid last from the balance, with what is left of it, until the next goods come. */
  payer: Member | null = null;
  heldCount = 0;
  printsReceipts = true;

  constructor() {
    makeAutoObservable(this, { scan: false, lookUps: false }, { deep: false, autoBind: true });
  }

  get service(): SaleService {
    return saleAt('keyboard');
  }

  get member(): Member | null {
    return this.service.sale.member ?? this.payer;
  }

  get selectedLine(): CartItem | null {
    const { sale, selectedLineId } = this.service;
    return sale.lines.find(({ id }) => id === selectedLineId) ?? null;
  }

  attach(): () => void {
    shared(KeyboardShortcutService).initialize();
    shared(SoundService).initialize();
    void this.load();
    const stop = [
      reaction(() => this.service.lastOrder, (order) => (this.change = order ? this.service.lastChange : 0)),
      reaction(() => this.service.isEmpty, (isEmpty) => !isEmpty && this.forgetLastSale()),
    ];
    return () => stop.forEach((end) => end());
  }

  /** Other pages, and the other till, can have changed these meanwhile. */
  show(): () => void {
    this.printsReceipts = platform.preferences.getBool(receiptSwitch) ?? true;
    void this.countHeld();
    return this.lookUps.showPage();
  }

  /** From the first to the last line, and round. */
  select(by: 1 | -1): void {
    const { sale, selectedLineId, selectLine } = this.service;
    const { lines } = sale;
    const at = lines.findIndex(({ id }) => id === selectedLineId);
    const next = by > 0 ? (at + 1) % lines.length : at > 0 ? at - 1 : lines.length - 1;
    if (lines.length) selectLine(lines[next]!.id);
  }

  renewOrderNo(): void {
    this.orderNo = displayNumber();
  }

  async toggleReceipts(): Promise<void> {
    this.printsReceipts = !this.printsReceipts;
    await platform.preferences.setBool(receiptSwitch, this.printsReceipts);
  }

  async countHeld(): Promise<void> {
    const held = await shared(SaleStore).held('keyboard').catch((error: unknown) => (debugLog(`❌ 加载挂单失败: ${String(error)}`), null));
    if (held) this.heldCount = held.length;
  }

  private async load(): Promise<void> {
    try {
      await shared(ProductCatalogue).load();
      await shared(PromotionCalculatorService).load();
      await this.service.restore();
    } catch (error) {
      debugLog(`❌ 加载商品失败: ${String(error)}`);
    }
  }

  private forgetLastSale(): void {
    this.change = 0;
    this.payer = null;
  }
}

/** "52", the time to the second, and its milliseconds in four digits. */
function displayNumber(now = new Date()): string {
  const time = localTimeText(now).slice(2, 19).replace(/\D/g, '');
  return `52${time}${String(now.getMilliseconds()).padStart(4, '0')}`;
}
