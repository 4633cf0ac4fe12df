/*
 * Takes a price and a quantity for an item typed in by hand, in two forms side by side: one by
 * piece, one by weight. All four numbers are held at once, and a single keyboard writes into the
 * current field. The scale fills the weight until a key is pressed there. Adding checks the form
 * it belongs to, moves to the field that is missing, or closes with a TemporaryItem.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import type { TemporaryItem } from '../../../services/cart/add-product';
import { TillScale } from '../../../services/scales/till-scale';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { fromKilograms, toKilograms } from '../../../utils/weight-units';
import { NumberEntry } from '../../kit/number-entry';
import { NumberKeyboard } from '../../kit/number-keyboard';
import { Segments } from '../../kit/tabs';
import { TouchButton } from '../../kit/touch-button';
import { useKeys } from '../../shell/keys/keyboard';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import type { DialogProps } from '../../shell/layers/navigator';
import { useLiveWeight } from './live-weight';
import styles from './temporary-item-dialog.module.css';
import { tillMessages } from '../till-messages';
import { unitChoices } from './weigh-dialogs';

/**
 * The prefix matters: the keyboard's confirm key picks the form by whether the current field
 * starts with `w_`.
 */
type Field = 'p_price' | 'p_qty' | 'w_price' | 'w_weight';

/**
 * The order of the keys here is also the order in which Tab walks through the fields.
 */
const captions: Record<Field, TextKey> = { p_price: 'temporary.price_by_piece', p_qty: 'temporary.quantity', w_price: 'temporary.price_by_weight', w_weight: 'temporary.weight' };
const units = ['斤', 'kg', '千克'] as const;

interface TemporaryItemDialogProps {
  /** The field that has the keys first. */
  first?: Field;
}

/** Sells by piece or by weight what has no barcode and no card. */
export const TemporaryItemDialog = observer(function TemporaryItemDialog({ first = 'p_price', close }: TemporaryItemDialogProps & DialogProps<TemporaryItem>) {
  const [fields] = useState<Record<Field, NumberEntry>>(() => ({
    p_price: new NumberEntry('0', { decimals: 2 }),
    p_qty: new NumberEntry('1', { decimals: 3 }),
    w_price: new NumberEntry('0', { decimals: 2 }),
    w_weight: new NumberEntry('0', { decimals: 3 }),
  }));
  const [current, setCurrent] = useState(first);
  const [unit, setUnit] = useState<(typeof units)[number]>('斤');
  // Writes into the weight whichever field has the keys, so typing a price does not stop the
  // scale. The unit is that of the latest render, since useLiveWeight takes the new callback after
  // each one.
  const scale = useLiveWeight((kilograms) => fields.w_weight.propose(fromKilograms(kilograms, unit).toFixed(3)));

  const select = (field: Field) => {
    fields[field].propose(fields[field].text);
    setCurrent(field);
    // Coming back to the weight follows the scale again, and a connected scale then replaces a
    // weight typed before.
    if (field === 'w_weight') scale.follow();
  };
  const changeUnit = (next: (typeof units)[number]) => {
    // Goes through kilograms so that the weight stays the same and only its number changes: 1.000
    // 斤 becomes 0.500 kg. It must use the old unit, hence before setUnit.
    fields.w_weight.propose(fromKilograms(toKilograms(fields.w_weight.value, unit), next).toFixed(3));
    setUnit(next);
  };
  /** The next key writes what is missing. */
  const askFor = (field: Field, question: TextKey) => {
    select(field);
    tillMessages.info(S(question));
  };
  const add = (weighed: boolean) => {
    const [price, quantity] = weighed ? [fields.w_price.value, fields.w_weight.value] : [fields.p_price.value, fields.p_qty.value];
    // The price is asked for first when both numbers are missing, and the field asked for becomes
    // the current one.
    if (price <= 0) return weighed ? askFor('w_price', 'temporary.need_price_by_weight') : askFor('p_price', 'temporary.need_price_by_piece');
    if (quantity <= 0) return weighed ? askFor('w_weight', 'temporary.need_weight') : askFor('p_qty', 'temporary.need_quantity');
    // The unit is null for an item sold by piece, and that is how the receiver can tell the two
    // apart.
    close({ name: S(weighed ? 'cashier.temp_weigh_product_name' : 'cashier.temp_product_name'), price, quantity, unit: weighed ? unit : null });
  };
  const row = (field: Field, label: string, text = fields[field].text || '0') => (
    <button type="button" className={styles.row} aria-current={field === current} onClick={() => select(field)}>
      {label}
      <b>{text}</b>
    </button>
  );
  const form = (weighed: boolean) => {
    const [price, quantity]: [Field, Field] = weighed ? ['w_price', 'w_weight'] : ['p_price', 'p_qty'];
    // Worked out on every render from both entries, so the subtotal follows each key and each
    // change of the scale.
    const cents = Money.subtotalCents(Money.yuanToCents(fields[price].value), fields[quantity].value);
    return (
      <section className={styles.form} data-weighed={weighed || undefined}>
        <h3>{S(weighed ? 'temporary.by_weight' : 'temporary.by_piece')}</h3>
        {row(price, S('cashier.unit_price'), `¥${fields[price].text || '0'}`)}
        {row(quantity, S(weighed ? 'cashier.weight_label' : 'cashier.quantity'))}
        {weighed && <Segments choices={unitChoices(units)} value={unit} onChange={changeUnit} />}
        <p>
          {S('common.subtotal')} <b>¥{Money.display(cents)}</b>
        </p>
        <TouchButton kind={weighed ? 'primary' : 'go'} wide size="large" onClick={() => add(weighed)}>
          {S('cashier.confirm_add_to_cart')}
        </TouchButton>
      </section>
    );
  };

  // To the next number, and back; no button is meant.
  useKeys(({ key, shiftKey }) => {
    if (key !== 'Tab') return false;
    const order = Object.keys(captions) as Field[];
    // From the last field forward, 4 % 4 gives 0, the first. From the first one back, -1 % 4 stays
    // -1, which `at` reads as the last.
    select(order.at((order.indexOf(current) + (shiftKey ? -1 : 1)) % order.length)!);
    return true;
  });

  // Only the weight's keys are wrapped to stop the scale before they write; otherwise the next
  // reading would overwrite what was typed.
  const keys = current === 'w_weight' ? scale.keysOf(fields.w_weight) : fields[current].keys;
  return (
    <DialogFrame title={S(shared(TillScale).isConnected ? 'temporary.title_with_scale' : 'temporary.title')} width={1040} onClose={() => close()}>
      <div className={styles.columns}>
        {form(false)}
        <div className={styles.keypad}>
          <p>{S('temporary.entering', { field: S(captions[current]) })}</p>
          <div>
            <NumberKeyboard {...keys} onConfirmPressed={() => add(current.startsWith('w_'))} />
          </div>
        </div>
        {form(true)}
      </div>
    </DialogFrame>
  );
});
