/*
 * Two dialogs that answer a weight in kilograms through `close`, or nothing when they are
 * dismissed: one follows the reading of the shared scale, the other takes a number from the
 * keypad. Both reckon in kilograms, whatever unit stands on screen, and both price the weight
 * through `costOf`, which converts it to the product's own unit first. So the unit shown need not
 * be the one that the price is for.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { Product } from '../../../models/product';
import { soldUnit } from '../../../services/cart/sold-unit';
import { TillScale } from '../../../services/scales/till-scale';
import { SettingsService } from '../../../services/shell/settings-service';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { fromKilograms, toKilograms } from '../../../utils/weight-units';
import { NumberEntry } from '../../kit/number-entry';
import { Segments } from '../../kit/tabs';
import { TouchButton } from '../../kit/touch-button';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import type { DialogProps } from '../../shell/layers/navigator';
import { KeypadDialog, Row } from '../../kit/keypad-dialog';

/** What a weight of a product costs, in cents; the price is that of the product's own unit. */
const costOf = ({ price, unit }: Product, kilograms: number): number => Money.weightSubtotalCents(price, fromKilograms(kilograms, unit));

/** Shows what lies on the scale, until the cashier takes it; answers kilograms. */
export const NormalWeighDialog = observer(function NormalWeighDialog({ product, close }: { product: Product } & DialogProps<number>) {
  // Read while rendering, so that the observer draws anew with each change of the reading; taken
  // once outside, the weight would stand still.
  const { weight, isConnected } = shared(TillScale);
  const shownUnit = shared(SettingsService).showsJin ? '斤' : 'kg';
  // Confirming answers the weight of the last render, the same that the rows show. At zero or
  // below the button is off.
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="go" disabled={weight <= 0} onClick={() => close(weight)}>
        {S('cashier.confirm_add_to_cart')}
      </TouchButton>
    </>
  );
  // A reading below zero is shown as it is, but the amount is clamped, so it costs 0 and not less.
  return (
    <DialogFrame title={S('cashier.weigh_confirm')} actions={actions} onClose={() => close()}>
      <Row label={S('common.name')}>{product.name}</Row>
      <Row label={S('common.price')} color="red">
        ¥{Money.format(product.price)} / {soldUnit(product)}
      </Row>
      <Row label={S('cashier.weight_label') + (isConnected ? ` · ${S('cashier.realtime')}` : '')} active>
        {fromKilograms(weight, shownUnit).toFixed(3)} {shownUnit === '斤' ? S('common.jin') : shownUnit}
      </Row>
      <Row label={S('common.amount')} color="orange">
        ¥{Money.display(costOf(product, Math.max(0, weight)))}
      </Row>
      <p>{S('cashier.weigh_hint')}</p>
    </DialogFrame>
  );
});

const typedUnits = ['斤', 'kg', 'g'] as const;
type TypedUnit = (typeof typedUnits)[number];

/**
 * The type parameter keeps the literal units, so a choice is one of the list and not just a
 * string. Units without a translation, such as 'g', are their own label.
 */
export const unitChoices = <Unit extends string>(units: readonly Unit[]) => units.map((value) => ({ value, label: value === '斤' ? S('common.jin') : value === '千克' ? S('common.kilogram') : value }));

/** Asks for a weight where no scale gives it; answers kilograms. */
export const ManualWeightInputDialog = observer(function ManualWeightInputDialog({ product, close }: { product: Product } & DialogProps<number>) {
  // The initializer runs once; an entry made at each render would lose the digits typed so far.
  const [entry] = useState(() => new NumberEntry('0', { decimals: 3 }));
  // 克 counts as 'g'. Whatever is neither jin nor grams starts in 'kg', a product without a unit
  // included.
  const [unit, setUnit] = useState<TypedUnit>(product.unit === '斤' ? '斤' : product.unit === 'g' || product.unit === '克' ? 'g' : 'kg');
  const kilograms = toKilograms(entry.value, unit);
  // Keeps the weight and converts the number: 1.5 kg becomes 3 in jin and 1500 in 'g'. Entry and
  // unit have to change together, since `kilograms` is worked out from both.
  const change = (next: TypedUnit) => {
    entry.propose(String(fromKilograms(kilograms, next)));
    setUnit(next);
  };
  // Confirming at zero calls no `close`, so no weight of 0 is ever answered.
  return (
    <KeypadDialog title={product.name} entry={entry} onConfirm={() => kilograms > 0 && close(kilograms)} onClose={() => close()}>
      <Row label={S('cashier.unit_price')} color="red">
        ¥{Money.format(product.price)} / {soldUnit(product)}
      </Row>
      <Row label={S('cashier.weight_label')} active>
        {entry.text || '0'} {unit === '斤' ? S('common.jin') : unit}
      </Row>
      <Segments choices={unitChoices(typedUnits)} value={unit} onChange={change} />
      <Row label={S('common.subtotal')} color="orange">
        ¥{Money.display(costOf(product, kilograms))}
      </Row>
    </KeypadDialog>
  );
});
