import { reaction } from 'mobx';
import type { CartItem } from '../../models/cart-item';
import type { Order } from '../../models/order';
import { chinesePaymentName } from '../../models/payment-methods';
import { CartEntries } from '../../services/cart/cart-entries';
import type { SaleService } from '../../services/cart/sale-service';
import { soldUnit } from '../../services/cart/sold-unit';
import { TtsService } from '../../services/voice/tts-service';
import { Money } from '../../utils/money';
import { shortNumber } from '../../utils/real-text';
import { shared } from '../../utils/registry';

/** Milliseconds: of what happens at once, the last is heard, and the screen does not wait for the voice. */
const breath = 100;
let next: ReturnType<typeof setTimeout> | undefined;

/** Traders look at their goods and hear what the till does. Its voice speaks Chinese only. */
export function speak(text: string): void {
  clearTimeout(next);
  next = setTimeout(() => void shared(TtsService).speak(text), breath);
}

/** For what all tills share: the others tell it without words. */
export const speakToTrader = ({ sale }: SaleService, text: string): void => void (sale.till === 'wholesale' && speak(text));

const goneFrom = (lines: readonly CartItem[], left: readonly CartItem[]): CartItem | undefined => lines.find(({ id }) => !left.some((line) => line.id === id));

const spokenMethods: Readonly<Record<string, string>> = { scan: '扫码支付', balance: '余额支付' };
const settled = ({ paymentMethod, finalAmount }: Order): string => `结算成功，${spokenMethods[paymentMethod] ?? chinesePaymentName(paymentMethod)}${Money.format(finalAmount)}元`;

/** Says what comes into the cart and leaves it, and how a sale was paid. Answers what ends it. */
export function speakOf(service: SaleService): () => void {
  const ends = [
    shared(CartEntries).listen(({ till, product, quantity }) => {
      if (till === service.sale.till) speak(`${product.name}，${shortNumber(quantity)}${soldUnit(product)}`);
    }),
    reaction(
      () => service.sale,
      (sale, before) => {
        const gone = sale.id === before.id && goneFrom(before.lines, sale.lines);
        if (gone) speak(`已删除${gone.product.name}`);
      },
    ),
    reaction(() => service.lastOrder, (order) => order && speak(settled(order))),
  ];
  return () => ends.forEach((end) => end());
}
