/*
 * Shows one cart line with a tab for each kind of change and closes with a single LineEdit, or
 * with nothing when cancelled. EditLineState holds the chosen mode and the number being typed; the
 * keyboard writes into its entry and the scale may do so as well. Reference shows the value before
 * the change, and Entry what is typed. Confirming reads the edit from the state, and a permanent
 * price must first be stored through changeForGood. The gift and delete buttons close at once,
 * whatever was typed.
 */
import { observer } from 'mobx-react-lite';
import { useRef, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import type { CartItem } from '../../../models/cart-item';
import { soldUnit } from '../../../services/cart/sold-unit';
import { Money } from '../../../utils/money';
import { NumberKeyboard } from '../../kit/number-keyboard';
import { Tabs } from '../../kit/tabs';
import { TouchButton } from '../../kit/touch-button';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { WarningIcon } from '../../shell/icons';
import type { DialogProps } from '../../shell/layers/navigator';
import styles from './edit-line-dialog.module.css';
import { type EditMode, EditLineState, type LineEdit } from './edit-line-state';
import { Row } from '../../kit/keypad-dialog';
import { useLiveWeight } from './live-weight';

/**
 * The order of the tabs only; which one is open at the start comes from the prop `first`.
 */
const modes: readonly { value: EditMode; label: TextKey }[] = [
  { value: 'price', label: 'cashier.edit_dialog.change_price' },
  { value: 'quantity', label: 'cashier.edit_dialog.change_quantity' },
  { value: 'subtotal', label: 'cashier.edit_dialog.change_subtotal' },
  { value: 'discount', label: 'cashier.edit_dialog.change_discount' },
  { value: 'permanentPrice', label: 'cashier.edit_dialog.permanent_price' },
];

interface EditLineDialogProps {
  line: CartItem;
  /** What is changed unless something else is chosen. */
  first: EditMode;
  /** What the till charges for one unit of the product. */
  price: number;
  /** What so much of the line comes to, in yuan; without a quantity, what it comes to now. */
  costOf: (quantity?: number) => number;
  /** Stores a new price of the product itself; false where that failed, which has been told by then. */
  changeForGood: (price: number) => Promise<boolean>;
}

/** Changes one thing of a line: price, quantity, amount, discount, or whether it is given away. */
export const EditLineDialog = observer(function EditLineDialog({ line, first, price, costOf, changeForGood, close }: EditLineDialogProps & DialogProps<LineEdit>) {
  // Made once for the life of the dialog, so a later change of `line` or `first` does not reset
  // what was typed.
  const [state] = useState(() => new EditLineState(line, first));
  const { mode, entry } = state;
  // `weigh` can be handed over bare because the state binds its methods. It ignores weights
  // outside the quantity mode and for products not sold by weight, so the scale may be followed in
  // every mode.
  const scale = useLiveWeight(state.weigh);
  // A ref, since a second press must see it at once, without waiting for a render.
  const isStoring = useRef(false);
  const confirm = async () => {
    const { edit } = state;
    // An entry that makes no sense gives a null edit, and the press does nothing.
    if (!edit || isStoring.current) return;
    isStoring.current = true;
    // Only a permanent price waits here; the other kinds skip the call and close directly.
    const isDone = edit.kind !== 'permanentPrice' || (await changeForGood(edit.value));
    isStoring.current = false;
    // After a false answer the dialog stays open with its entry, and confirming can be tried
    // again.
    if (isDone) close(edit);
  };
  const choose = (next: EditMode) => {
    // The mode has to change before the scale is followed: `follow` reports the present weight at
    // once, and in the old mode that report would be ignored, leaving the new entry empty until
    // the weight moves.
    state.choose(next);
    scale.follow();
  };
  const actions = (
    <>
      <TouchButton kind={line.isGift ? 'go' : 'plain'} onClick={() => close({ kind: 'gift', value: !line.isGift })}>
        {S(line.isGift ? 'cashier.cancel_gift' : 'cashier.gift')}
      </TouchButton>
      <TouchButton kind="danger" onClick={() => close({ kind: 'remove' })}>
        {S('cashier.edit_dialog.delete_product')}
      </TouchButton>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="primary" onClick={confirm}>
        {S('common.confirm')}
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={line.product.name} width={760} actions={actions} onClose={() => close()}>
      <Tabs choices={modes.map(({ value, label }) => ({ value, label: S(label) }))} value={mode} onChange={choose} />
      {mode === 'permanentPrice' && (
        <p className={styles.warning}>
          <WarningIcon size={22} />
          {S('cashier.edit_dialog.permanent_warning')}
        </p>
      )}
      <div className={styles.body}>
        <div className={styles.rows}>
          <Reference line={line} price={price} costOf={costOf} mode={mode} />
          <Entry state={state} costOf={costOf} />
        </div>
        <div className={styles.keys}>
          <NumberKeyboard {...scale.keysOf(entry)} onConfirmPressed={() => void confirm()} />
        </div>
      </div>
    </DialogFrame>
  );
});

function Reference({ line: { quantity }, price, costOf, mode }: Pick<EditLineDialogProps, 'line' | 'price' | 'costOf'> & { mode: EditMode }) {
  // All five pairs are built on each render before one is picked, so costOf() runs in every mode.
  // The discount has no earlier value to show and starts from a fixed 100%.
  const [label, value] = {
    price: ['cashier.edit_dialog.original_price', `¥${Money.format(price)}`],
    quantity: ['cashier.edit_dialog.original_quantity', quantity.toFixed(3)],
    subtotal: ['cashier.edit_dialog.original_subtotal', `¥${Money.format(costOf())}`],
    discount: ['cashier.edit_dialog.original_discount', '100%'],
    permanentPrice: ['cashier.edit_dialog.current_price', `¥${Money.format(price)}`],
  }[mode] as [TextKey, string];
  return <Row label={S(label)}>{value}</Row>;
}

const Entry = observer(function Entry({ state: { mode, entry, line, isWeighed, percent }, costOf }: Pick<EditLineDialogProps, 'costOf'> & { state: EditLineState }) {
  const { product } = line;
  const names: Record<EditMode, TextKey> = {
    price: 'cashier.edit_dialog.new_price',
    quantity: 'cashier.edit_dialog.new_quantity',
    subtotal: 'cashier.edit_dialog.new_subtotal',
    discount: 'cashier.edit_dialog.discount_percent',
    permanentPrice: 'cashier.edit_dialog.new_price_permanent',
  };
  // The percentage is spelled out only where it differs from the typed number: 8.5 is shown as
  // "8.5 = 85 %", while 85 is shown as "85 %".
  if (mode !== 'quantity') {
    return (
      <Row label={S(names[mode])} active>
        {entry.text || '0.00'} {mode !== 'discount' ? S('common.yuan') : percent === entry.value ? '%' : `= ${percent} %`}
      </Row>
    );
  }
  // A weighed product shows its weight with the unit and has no +1 button. For the others +1
  // rounds to the three decimals a quantity may have, so 1.25 becomes 2.25 with no floating-point
  // remains. The amount below is worked out from the typed quantity, not from the one in the line.
  return (
    <>
      <Row label={S(isWeighed ? 'cashier.weight_label' : names.quantity)} active>
        {isWeighed ? `${entry.text || '0.000'} ${soldUnit(product)}` : entry.text || '0'}
      </Row>
      {!isWeighed && <TouchButton onClick={() => entry.propose(String(Math.round((entry.value + 1) * 1000) / 1000))}>+1</TouchButton>}
      <Row label={S(isWeighed ? 'common.amount' : names.subtotal)} color="red">
        ¥{Money.format(costOf(entry.value))}
      </Row>
    </>
  );
});
