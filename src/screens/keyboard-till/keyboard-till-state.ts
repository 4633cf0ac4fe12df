import { makeAutoObservable, reaction } from 'mobx';
import type { CartItem } from '../../models/cart-item';
import type { Member } from '../../models/member';
import { CartEntries } from '../../services/cart/cart-entries';
import { saleAt, type SaleService } from '../../services/cart/sale-service';
import { printsReceipts } from '../../services/printing/after-sale';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { KeyboardShortcutService } from '../../services/shortcuts/keyboard-shortcut-service';
import { SoundService } from '../../services/voice/sound-service';
import { debugLog } from '../../utils/debug-logger';
import { localTimeText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { lookUpsOf } from '../../widgets/cart/look-ups';
import { ScanInput } from '../../widgets/cart/scan-input';
import { isOpening } from '../../widgets/checkout/check-out';
import { startSelling } from '../../widgets/checkout/start-selling';
import { KeyPace } from '../../widgets/shell/keys/key-pace';
import { openCheckout } from './open-checkout';

/** What the keyboard till shows besides the sale. */
export class KeyboardTillState {
  readonly scan = new ScanInput(() => shared(KeyPace).last, () => isOpening(this.service));
  /** Stands in the header; orders have numbers of their own. */
  orderNo = displayNumber();
  /** Cents that were handed back last, until the next goods come. */
  change = 0;
  /** Who paid last from the balance, with what is left of it, until the next goods come. */
  payer: Member | null = null;
  printsReceipts = true;
  /** Once the sale of before the start is back: what is scanned or pressed earlier waits. */
  ready: Promise<void> = Promise.resolve();

  constructor() {
    makeAutoObservable(this, { scan: false, ready: false }, { deep: false, autoBind: true });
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
    const fail = (error: unknown): void => debugLog(`❌ 加载商品失败: ${String(error)}`);
    this.ready = startSelling(this.service, () => openCheckout(this)).catch(fail);
    // Codes are answered meanwhile.
    void this.ready.then(() => shared(ProductCatalogue).load()).catch(fail);
    const stop = [
      reaction(() => this.service.lastOrder, (order) => (this.change = order ? this.service.lastChange : 0)),
      shared(CartEntries).listen(({ till }) => till === 'keyboard' && shared(SoundService).playAddToCart()),
      reaction(() => this.service.isEmpty, (isEmpty) => !isEmpty && this.forgetLastSale()),
    ];
    return () => stop.forEach((end) => end());
  }

  /** Other pages, and the other till, can have changed these meanwhile. */
  show(): () => void {
    this.printsReceipts = printsReceipts();
    return lookUpsOf(this.service).showPage();
  }

  /** From the first to the last line, and round. */
  select(by: 1 | -1): void {
    const { sale, selectedLineId, selectLine } = this.service;
    const { lines } = sale;
    const at = lines.findIndex(({ id }) => id === selectedLineId);
    const next = by > 0 ? (at + 1) % lines.length : at > 0 ? at - 1 : lines.length - 1;
    if (lines.length) selectLine(lines[next]!.id);
  }

  showPayer(member: Member | null): void {
    this.payer = member;
  }

  renewOrderNo(): void {
    this.orderNo = displayNumber();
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
