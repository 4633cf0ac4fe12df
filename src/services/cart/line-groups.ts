import { CartItem, comboPrefix } from '../../models/cart-item';
import type { Sale } from '../../models/sale';
import { Money } from '../../utils/money';
import { sum } from '../../utils/sum';
import { isOfSet } from './cart-lines';

/** Lines that an activity sells together for one price: they are shown as one, and go as one. */
export interface LineGroup {
  name: string;
  lines: readonly CartItem[];
  /** Cents, as the shelf says and as they are charged. */
  retail: number;
  total: number;
}

/** The lines in their order; a group stands where its first line does. */
export function groupLines({ lines, promotions }: Pick<Sale, 'lines' | 'promotions'>): (CartItem | LineGroup)[] {
  const together = new Set(promotions.flatMap(({ activityType, description }) => (activityType === 'n_items_m_yuan' ? description : [])));
  const groups = new Map<string, CartItem[]>();
  for (const line of lines) {
    const name = line.promotionName ?? '';
    if (isOfSet(line) || together.has(name)) groups.set(name, [...(groups.get(name) ?? []), line]);
  }
  return lines.flatMap((line) => {
    const group = groups.get(line.promotionName ?? '') ?? [];
    if (group.length < 2) return line;
    return group[0] === line ? groupOf(line.promotionName!, group) : [];
  });
}

const groupOf = (name: string, lines: readonly CartItem[]): LineGroup => ({
  name: name.startsWith(comboPrefix) ? name.slice(comboPrefix.length) : name,
  lines,
  retail: sum(lines, CartItem.retailCents),
  total: sum(lines, ({ subtotal }) => Money.yuanToCents(subtotal)),
});
