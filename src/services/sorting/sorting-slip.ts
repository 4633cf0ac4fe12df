/*
 * Builds the printed ticket that goes with an order to whoever picks it, as the bytes of one
 * `Slip`. The calls on the slip are chained and print in the order they are made: seller,
 * customer, goods table, sums. The small helpers turn one cart line into its text. The total is
 * printed as the caller gives it, not added up from the lines.
 */
import type { CartItem } from '../../models/cart-item';
import type { Member } from '../../models/member';
import type { PrinterConfigModel } from '../../models/printer-config-model';
import { Money } from '../../utils/money';
import { shortNumber } from '../../utils/real-text';
import { isWeighedProduct } from '../cart/add-product';
import { soldUnit } from '../cart/sold-unit';
import { Slip } from '../printing/slip';
import { minuteText } from '../printing/slip-text';

/** What a customer has ordered and has to be picked. */
export interface GoodsToPick {
  seller: string;
  customer: Member;
  lines: readonly CartItem[];
  /** Cents. */
  total: number;
}

const longestName = 10;

/**
 * The ellipsis counts towards the ten: a name of 11 characters keeps its first 9, and one of
 * exactly 10 stays whole.
 */
const shortName = (name: string): string => (name.length > longestName ? `${name.slice(0, longestName - 1)}…` : name);

/** A weight is one piece, however light. */
const pieces = ({ quantity }: CartItem): number => Math.max(1, Math.trunc(quantity));

/** Boxes are sold in halves too. */
const quantityText = ({ product, quantity }: CartItem): string => `${isWeighedProduct(product) ? quantity.toFixed(2) : shortNumber(quantity)}${soldUnit(product)}`;

/** For whoever picks the goods. */
export function sortingSlip({ seller, customer, lines, total }: GoodsToPick, printer: PrinterConfigModel): Uint8Array {
  const slip = new Slip(printer).heading('medium', '待分拣单').align('center').line(seller).feed().align('left').rule();
  slip.bold(true).line(`客户: ${customer.name}`).bold(false);
  if (customer.phone) slip.line(`电话: ${customer.phone}`);
  if (customer.address) slip.line(`地址: ${customer.address}`);
  slip.line(`时间: ${minuteText()}`).rule().row('商品名称', '数量', '金额').rule();
  for (const [index, line] of lines.entries()) {
    // The name has a line to itself, so the first column below it stays empty. A gift shows 0,
    // whatever its subtotal says.
    slip.line(`${String(index + 1).padStart(2)}.${shortName(line.product.name)}`).row('', quantityText(line), `¥${Money.format(line.isGift ? 0 : line.subtotal)}`);
  }
  slip.rule().bold(true);
  // Kinds are cart lines, so a product on two lines counts twice. Quantities of 0.35 and 3 make 1
  // + 3 = 4 pieces.
  slip.sized('tall', `合计: ${lines.length}种 ${lines.reduce((sum, line) => sum + pieces(line), 0)}件`).sized('tall', `金额: ¥${Money.display(total)}`);
  return slip.bold(false).rule().align('center').line('[ 待分拣 ]').feed(5).bytes;
}
