import { makeAutoObservable, reaction } from 'mobx';
import { saleAt } from '../../../services/cart/sale-service';
import { ProductCatalogue } from '../../../services/products/search/product-catalogue';
import { debugLog } from '../../../utils/debug-logger';
import { shared } from '../../../utils/registry';
import type { Counter } from '../../../widgets/cart/counter';
import { ScanInput } from '../../../widgets/cart/scan-input';
import { startSelling } from '../../../widgets/checkout/start-selling';
import { RecognisingTill } from '../../../widgets/recognition/recognising-till';
import { Responsive } from '../../../theme/responsive';
import { KeyPace } from '../../../widgets/shell/keys/key-pace';
import { GoodsState } from '../../../widgets/wholesale/goods/goods-state';
import { speak, speakOf } from '../../../widgets/wholesale/voice';
import { PaymentState } from './payment-state';
import { sellTapped } from './sell-tapped';

/** What the wholesale till shows besides the sale. */
export class HomeState {
  readonly service = saleAt('wholesale');
  readonly scan = new ScanInput(() => shared(KeyPace).last);
  readonly goods = new GoodsState(undefined, () => (Responsive.isTablet ? 3 : 6));
  /** What is searched for while goods lie on the scale that nobody has named yet. */
  readonly named = new GoodsState(3);
  readonly pan = new RecognisingTill(this.service, sellTapped, () => this.goods.search || null);
  readonly payment = new PaymentState(this.service);
  /** Whether the sale of before the start is back: until then nothing is sold, for it would have to make room. */
  isReady = false;
  isLastOrderShown = false;

  constructor() {
    makeAutoObservable(this, { service: false, scan: false, goods: false, named: false, pan: false, payment: false }, { autoBind: true });
  }

  /** For as long as the till is on screen. */
  attach(): () => void {
    const { service, payment, goods } = this;
    void this.begin();
    const ends = [
      goods.attach(),
      payment.follow(),
      speakOf(service),
      reaction(() => goods.search, (text) => text && speak(`搜索${text}`)),
      reaction(() => this.pan.isOffering, () => this.named.searchFor('')),
      reaction(() => service.isEmpty, (isEmpty) => !isEmpty && this.showLastOrder(false)),
      reaction(() => service.lastOrder, (order) => this.showLastOrder(order !== null)),
    ];
    return () => ends.forEach((end) => end());
  }

  /** For the codes that are scanned here. */
  get counter(): Counter {
    return { service: this.service, openCheckout: (opening) => this.payment.payByCode(opening?.pendingCode) };
  }

  showLastOrder(isShown: boolean): void {
    this.isLastOrderShown = isShown;
  }

  private async begin(): Promise<void> {
    const fail = (error: unknown): void => debugLog(`❌ [批发模式] ${String(error)}`);
    await startSelling(this.service, this.counter.openCheckout).catch(fail);
    this.isReady = true;
    // Codes are answered meanwhile.
    await shared(ProductCatalogue).load().catch(fail);
  }
}
