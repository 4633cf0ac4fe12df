/*
 * Lets the cashier pick one of the held sales by arrows and Enter or by a tap. The dialog keeps
 * only the selected index; ChoiceList moves it, and TillDialog's confirmation closes with the sale
 * at that index. A tap closes with its sale at once, without selecting it first.
 */
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { HeldSale } from '../../services/cart/sale-store';
import { totalsOf } from '../../services/cart/totals';
import { Money } from '../../utils/money';
import type { DialogProps } from '../shell/layers/navigator';
import { ChoiceList, ChoiceRow } from './choice-list';
import { KeyHints, TillDialog } from './till-dialog';

/** The sales that wait for their customers, the oldest first; answers the one to go on with. */
export function HeldOrdersDialog({ held, close }: { held: readonly HeldSale[] } & DialogProps<HeldSale>) {
  const [selected, setSelected] = useState(0);
  const hints = { '↑↓': S('keyboard.hint.choose'), Enter: S('keyboard.hint.confirm'), ESC: S('keyboard.hint.cancel') };
  return (
    <TillDialog title={`${S('keyboard.held_title')} · ${S('keyboard.order_count', { count: held.length })}`} width={500} height={420} actions={<KeyHints hints={hints} />} onConfirm={() => close(held[selected])}>
      <ChoiceList entries={held} selected={selected} onSelect={setSelected} keyOf={({ sale }) => sale.id} onTap={(index) => close(held[index])}>
        {({ sale }, index) => {
          const { lines } = sale;
          // Fractions are cut off line by line before adding, so quantities of 2 and 1.75 count as
          // 3, and a line of 0.5 adds nothing.
          const count = lines.reduce((sum, { quantity }) => sum + Math.trunc(quantity), 0);
          // Two names at most; the dots follow only from the third line on, so a sale of exactly
          // two shows both names and no dots.
          const names = lines.slice(0, 2).map(({ product }) => product.name).join('、');
          return <ChoiceRow badge={index + 1} title={S('keyboard.held_order', { number: index + 1, count })} details={lines.length > 2 ? `${names}...` : names} amount={`¥${Money.display(totalsOf(sale, []).due)}`} />;
        }}
      </ChoiceList>
    </TillDialog>
  );
}
