/*
 * Asks how much of an order line there is, by the scale in one dialog and by keypad in the other.
 * Both answer through close: a number confirms, and no argument means cancelled. The weight dialog
 * judges the line again whenever the scale changes and takes its texts and button from one table.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { OrderItem } from '../../models/order';
import { TillScale } from '../../services/scales/till-scale';
import { judgeWeight, quantityText, unitOf } from '../../services/sorting/order-lines';
import { shared } from '../../utils/registry';
import { fromKilograms } from '../../utils/weight-units';
import { KeypadDialog, Row } from '../../widgets/kit/keypad-dialog';
import { NumberEntry } from '../../widgets/kit/number-entry';
import { TouchButton, type TouchButtonProps } from '../../widgets/kit/touch-button';
import { CheckCircleIcon, WarningIcon } from '../../widgets/shell/icons';
import { DialogFrame } from '../../widgets/shell/layers/dialog-frame';
import type { DialogProps } from '../../widgets/shell/layers/navigator';
import styles from './question-dialogs.module.css';

/**
 * Holds text keys rather than texts, so that S looks them up at each drawing and not once when the
 * module loads.
 */
interface Look {
  title: TextKey;
  difference: TextKey;
  hint: TextKey;
  confirm: TextKey;
  kind: TouchButtonProps['kind'];
}

/**
 * Stands for both 'none' and 'short'; the two differ only in that the dialog disables its button
 * for 'none'.
 */
const short: Look = { title: 'sorting.short_title', difference: 'sorting.missing', hint: 'sorting.hint_short', confirm: 'sorting.confirm_short', kind: 'softWarning' };

/**
 * Keyed by the states judgeWeight can return, so a state added there does not compile until it has
 * a look here.
 */
const looks: Readonly<Record<ReturnType<typeof judgeWeight>['state'], Look>> = {
  none: short,
  short,
  met: { title: 'sorting.met_title', difference: 'sorting.difference', hint: 'sorting.hint_met', confirm: 'sorting.confirm_met', kind: 'go' },
  over: { title: 'sorting.over_title', difference: 'sorting.excess', hint: 'sorting.hint_over', confirm: 'sorting.confirm_over', kind: 'softWarning' },
};

/** Whether what lies on the scale will do; it follows as goods are added or taken off. Answers in the unit of the line. */
export const WeightDialog = observer(function WeightDialog({ line, close }: { line: OrderItem } & DialogProps<number>) {
  // Reading the shared scale during drawing is what makes the observer follow it. A reading below
  // zero counts as nothing there.
  const there = Math.max(0, fromKilograms(shared(TillScale).weight, line.unit));
  const { state, difference } = judgeWeight(line, there);
  // The difference is shown without its sign, since its label already tells the side: under
  // 'sorting.missing', both -0.5 and 0.5 read 0.500.
  const { title, difference: name, hint, confirm, kind } = looks[state];
  // Three decimals are for display only; the confirm button answers with the unrounded quantity.
  const column = (label: TextKey, quantity: number) => (
    <div>
      <span>{S(label)}</span>
      <b dir="ltr">{quantity.toFixed(3)}</b>
      <span>{unitOf(line)}</span>
    </div>
  );
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      {/* A line with nothing recorded counts as skipped. */}
      <TouchButton kind={kind} disabled={state === 'none'} onClick={() => close(there)}>
        {S(confirm)}
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={`${S(title)} · ${line.productName}`} icon={state === 'met' ? <CheckCircleIcon size={26} /> : <WarningIcon size={26} />} width={560} actions={actions} onClose={() => close()}>
      <div className={styles.weights} data-state={state}>
        {column('sorting.needed_weight', line.quantity)}
        {column('sorting.now_weight', there)}
        {column(name, Math.abs(difference))}
      </div>
      <p className={styles.hint}>{S(hint)}</p>
    </DialogFrame>
  );
});

/** How many pieces there are. */
export const CountDialog = observer(function CountDialog({ line, close }: { line: OrderItem } & DialogProps<number>) {
  // The keypad takes no decimals, so the suggested count is cut to a whole number.
  const needed = Math.trunc(line.quantity);
  // Starts at the needed count, so confirming at once answers with the full quantity. It is kept
  // in state so that redraws do not lose what was typed.
  const [entry] = useState(() => new NumberEntry(String(needed), { decimals: 0, maxLength: 6 }));
  // With 6 needed, 6 is green, 4 orange and 8 red. The colour blocks nothing: any count above zero
  // can be confirmed, while at zero close is not called.
  const color = entry.value === line.quantity ? 'green' : entry.value < line.quantity ? 'orange' : 'red';
  return (
    <KeypadDialog title={line.productName} entry={entry} onConfirm={() => entry.value > 0 && close(entry.value)} onClose={() => close()}>
      <Row label={S('sorting.needed_count', { quantity: '' })}>{quantityText(line, needed)}</Row>
      <Row label={S('common.quantity')} color={color} active>
        {entry.text || '0'}
      </Row>
    </KeypadDialog>
  );
});
