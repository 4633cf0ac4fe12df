import { reaction } from 'mobx';
import type { PaymentRecord } from '../../models/payment-record';
import type { Product } from '../../models/product';
import type { Sale } from '../../models/sale';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { isWeighedProduct } from '../cart/add-product';
import { CartEntries } from '../cart/cart-entries';
import type { SaleService } from '../cart/sale-service';
import type { SoldSale } from '../checkout/after-sale-steps';
import { depositIn } from '../members/money/sale-moves';
import { setting } from '../shell/stored-settings';
import { TtsService } from './tts-service';

/** Customers are asked again whether they are members after so many milliseconds. */
const askAgain = 30_000;

/** What the touch till says while goods come into its cart and a member onto its sale. Answers what ends it. */
export function speakOfSelling(service: SaleService): () => void {
  let asked = { sale: '', at: -Infinity };
  const asksForMember = (): boolean => {
    const { id, member, lines } = service.sale;
    const now = performance.now();
    if (member || lines.length !== 1 || id === asked.sale) return false;
    const isDue = now - asked.at > askAgain;
    asked = { sale: id, at: isDue ? now : asked.at };
    return isDue && setting('tts_speak_join_member');
  };
  // In one text: the second would cut off the first.
  const tell = (product: Product): void => {
    const isNamed = setting(isWeighedProduct(product) ? 'tts_speak_weight_product' : 'tts_speak_normal_product');
    void shared(TtsService).speak([isNamed && product.name, asksForMember() && '加入会员'].filter(Boolean).join('，'));
  };
  const ends = [
    shared(CartEntries).listen(({ till, product }) => till === service.sale.till && tell(product)),
    reaction(() => hasGroupPrice(service), (has) => has && void shared(TtsService).speakGroupPriceEnjoyed()),
  ];
  return () => ends.forEach((end) => end());
}

const hasGroupPrice = ({ sale }: SaleService): boolean => setting('group_price_enabled') && Boolean(sale.member?.groupPriceCanEnjoy);

/** Members who have shown their code. A trader's till tells the trader who it is. */
export function welcomeAloud(service: SaleService, name: string, isNew = false): void {
  const greeting = service.sale.till === 'wholesale' ? '会员' : '欢迎';
  void shared(TtsService).speak(isNew ? `新会员${name}，欢迎光临` : `${greeting}${name}${hasGroupPrice(service) && setting('group_price_voice') ? '，已享受群友价' : ''}`);
}

/** What was paid in all, and what is handed back: coins that go to the member's card are not. Traders' tills say it in their own words. */
export function speakOfPayment({ sale, order, moves, atTill }: SoldSale): void {
  if (!atTill || order.status !== 'paid') return;
  speakOfAmount(sale, order.paymentMethod, order.paidAmount, Money.centsToYuan(Money.yuanToCents(order.changeAmount) - depositIn(moves)));
}

/** Whoever pays in parts hears each of them. What comes off a balance is told by text message. */
export function speakOfPart(sale: Sale, { method, amount }: PaymentRecord): void {
  if (method !== 'balance') speakOfAmount(sale, method, amount);
}

function speakOfAmount({ till }: Sale, method: string, amount: number, change = 0): void {
  if (till !== 'wholesale') void shared(TtsService).speakCheckoutSuccess(method === 'balance' ? 'member_card' : method, amount, change);
}
