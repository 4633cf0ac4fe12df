/*
 * Lets the cashier type a new unit price or take one from quick buttons, and answers with it on
 * confirming. Typed keys and quick buttons change the same NumberEntry, which confirm reads at the
 * end; cancelling closes without a value.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { CartItem } from '../../models/cart-item';
import { Money } from '../../utils/money';
import { tillMessages } from '../cart/till-messages';
import { NumberEntry } from '../kit/number-entry';
import { TouchButton } from '../kit/touch-button';
import type { DialogProps } from '../shell/layers/navigator';
import { NumberField } from './number-field';
import styles from './price-change-dialog.module.css';
import { AnswerButtons, TillDialog } from './till-dialog';

/** Tenths of the usual price that are one tap away. */
const tenths = [9, 8, 5];

/** Asks for another unit price of a line; answers yuan. */
export const PriceChangeDialog = observer(function PriceChangeDialog({ line, proposed, close }: { line: CartItem; proposed: number } & DialogProps<number>) {
  const { product, price } = line;
  // Kept in cents, since discountCents and Money.display are given cents here, while price and
  // proposed go through Money.format.
  const retail = Money.yuanToCents(product.price);
  // The proposed price is read once, when the dialog opens; drawing again does not overwrite what
  // was typed.
  const [entry] = useState(() => new NumberEntry(Money.format(proposed), { decimals: 2 }));
  // Only an empty field is refused, and the dialog then stays open.
  const confirm = () => {
    if (entry.text) close(entry.value);
    else tillMessages.center(S('keyboard.price_invalid'), 'red');
  };
  // Puts a price into the entry as a proposal without closing, so it can still be typed over. With
  // a retail price of 20 yuan, the button for 8 tenths calls discountCents with 2000 and 0.8. The
  // negative tabIndex keeps these buttons out of the Tab order.
  const quick = (label: string, cents: number) => (
    <TouchButton key={label} size="small" tabIndex={-1} onClick={() => entry.propose(Money.display(cents))}>
      {label}
    </TouchButton>
  );
  return (
    <TillDialog title={S('keyboard.price_title', { name: product.name })} width={460} actions={<AnswerButtons onCancel={() => close()} onConfirm={confirm} />} onConfirm={confirm} onClose={() => close()}>
      <p className={styles.row}>
        {S('keyboard.price_retail')} <span>¥{Money.display(retail)}</span>
      </p>
      <p className={styles.row}>
        {S('keyboard.price_now')} <b>¥{Money.format(price)}</b>
      </p>
      <NumberField label={S('keyboard.price_new')} prefix="¥ " entry={entry} />
      <div className={styles.quick}>
        {tenths.map((part) => quick(S('keyboard.price_part', { tenths: part }), Money.discountCents(retail, part / 10)))}
        {quick(S('keyboard.price_full'), retail)}
      </div>
    </TillDialog>
  );
});
