/*
 * Turns the state of the till, settings, media and payments into plain messages for the customer's
 * window. Each topic takes no arguments and reads shared state afresh. SecondaryScreenService
 * compares the JSON of its result with the last one and sends it only when that differs, so
 * whatever a topic returns must survive JSON. Sums held in cents leave here as yuan.
 */
import { CartItem } from '../../models/cart-item';
import type { Sale } from '../../models/sale';
import { LocalizationService, S } from '../../l10n/localization-service';
import { fileUrl } from '../../platform/files';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { isMemberPrice } from '../cart/member-price';
import { tillRules } from '../cart/till-rules';
import { PaymentAnnouncer } from '../payments/announce-payments';
import { setting } from '../shell/stored-settings';
import { displayTexts, type DisplayMessage, type DisplayTexts, type ShownLine } from './display-messages';
import { storedMedia } from './display-media';
import { saleInSight, shownWeight } from './sale-in-sight';

/**
 * Each of them tells one thing, and is told anew whenever it changes; a window that opens is told all of them, in this
 * order.
 */
export const topics: readonly (() => DisplayMessage)[] = [words, settings, media, memberCode, cart, memberBar, payment, weight];

/**
 * It has to stay a function declaration, like the other topics: the list above names them before
 * their definitions, and a const arrow would not be initialised yet.
 */
function words(): DisplayMessage {
  const texts = Object.fromEntries(Object.entries(displayTexts).map(([name, key]) => [name, S(key)])) as DisplayTexts;
  // The texts are spread last, so a text named "type" or "direction" would replace the field
  // before it.
  return { type: 'secondary_screen', direction: shared(LocalizationService).currentLanguage.direction, ...texts };
}

function settings(): DisplayMessage {
  return { type: 'settings_update', carouselInterval: setting('secondary_screen_carousel_interval'), templateIndex: setting('secondary_screen_template') };
}

function media(): DisplayMessage {
  // A copy on this device goes before the remote address; an entry without a local path keeps its
  // url.
  return { type: 'media_update', mediaList: storedMedia().map(({ url, localPath, type }) => ({ url: localPath ? fileUrl(localPath) : url, type })) };
}

function memberCode(): DisplayMessage {
  return { type: 'member_qrcode_update', showMemberQrcode: setting('secondary_screen_show_member_qrcode'), memberQrcodeUrl: setting('secondary_screen_member_qrcode_url') };
}

function cart(): DisplayMessage {
  const { till, lastAdded } = saleInSight();
  const { sale, totals } = till;
  // An emptied cart needs a message of its own, or the window would keep the last lines.
  if (till.isEmpty) return { type: 'cart_clear' };
  return {
    type: 'cart_update',
    cartItems: sale.lines.map((line) => shownLine(sale, line)),
    lastAddedItem: lastAdded && shownLine(sale, lastAdded),
    totalAmount: Money.centsToYuan(totals.due),
    discountAmount: Money.centsToYuan(totals.saved),
  };
}

/**
 * The listed price is added up in cents to avoid fractions of floating point: a product at 12 with
 * 1.5 of flavour gives 1200 + 150 = 1350 cents, so 13.5.
 */
function shownLine(sale: Sale, line: CartItem): ShownLine {
  const { id, product, quantity, price, subtotal, flavorExtra, isWeighed, isGift, discount, promotionName } = line;
  // Traders compare with no retail price.
  const listed = tillRules[sale.till].prices === 'retail' ? Money.centsToYuan(Money.yuanToCents(product.price) + Money.yuanToCents(flavorExtra)) : price;
  return {
    id,
    product: { name: product.name, price: listed },
    quantity,
    price,
    subtotal,
    is_weighed: isWeighed,
    is_gift: isGift,
    is_member_price: isMemberPrice(sale, line),
    discount,
    promotion_name: promotionName,
  };
}

/** Members of a group see that they buy at its price, and what it saves them. */
function memberBar(): DisplayMessage {
  const { sale } = saleInSight().till;
  const { member } = sale;
  // Hiding is told too, so that a bar already shown goes away when the member leaves the sale.
  if (!member?.groupPriceCanEnjoy || !setting('group_price_enabled') || !setting('group_price_screen')) return { type: 'member_bar', show: false, text: '' };
  // In cents: a line worth 1200 at retail with a subtotal of 10.50 adds 150. Lines without the
  // member price add nothing, and a sum of zero or less leaves the saving out of the text.
  const saved = sale.lines.reduce((cents, line) => cents + (isMemberPrice(sale, line) ? CartItem.retailCents(line) - Money.yuanToCents(line.subtotal) : 0), 0);
  const name = member.name?.trim();
  const text = `${name ? `${name} · ` : ''}${S('secondary_screen.group_price')}${saved > 0 ? ` ${S('secondary_screen.group_saved', { amount: Money.display(saved) })}` : ''}`;
  return { type: 'member_bar', show: true, text };
}

/** The payment by code that is under way or, after a sale in cash, the change. */
function payment(): DisplayMessage {
  const { announced } = shared(PaymentAnnouncer);
  if (announced) return { type: 'payment_status', status: announced.status, payType: announced.method, amount: announced.amount, change: 0 };
  const { outcome } = saleInSight();
  // With 100 paid on 87 due, amount is 100 and change 13. Once SaleInSight forgets the outcome,
  // this falls through to hiding.
  if (outcome && outcome.change > 0) return { type: 'payment_status', status: 'success', payType: 'cash', amount: outcome.paid, change: outcome.change };
  return { type: 'payment_status_hide' };
}

/**
 * shownWeight rounds to three decimals, so smaller flickers of the scale give the same JSON and
 * send nothing.
 */
function weight(): DisplayMessage {
  return { type: 'weight_update', ...shownWeight() };
}
