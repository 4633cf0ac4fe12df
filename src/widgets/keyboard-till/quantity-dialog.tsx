/*
 * Asks for a quantity on the number keys and leaves the judgement of it to the caller's check. An
 * accepted number closes the dialog as its answer; a refused one shows the reason and leaves the
 * dialog open for another try.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import { toThousandths } from '../../utils/real-text';
import { tillMessages } from '../cart/till-messages';
import { NumberEntry } from '../kit/number-entry';
import type { DialogProps } from '../shell/layers/navigator';
import { NumberField } from './number-field';
import { AnswerButtons, TillDialog } from './till-dialog';

interface QuantityDialogProps {
  title: string;
  label: string;
  /** What the line has now. */
  quantity: number;
  /**
   * What the entry starts with, apart from quantity, which is only displayed.
   */
  proposed: number;
  /** Why a number cannot be taken; null where it can. */
  check: (typed: number) => string | null;
}

/** Asks how many. */
export const QuantityDialog = observer(function QuantityDialog({ title, label, quantity, proposed, check, close }: QuantityDialogProps & DialogProps<number>) {
  // Allows three decimals, as weighed goods need, and at most eight characters.
  const [entry] = useState(() => new NumberEntry(String(proposed), { decimals: 3, maxLength: 8 }));
  const confirm = () => {
    const refused = check(entry.value);
    if (!refused) return close(entry.value);
    // The entry is renewed before the message appears, so the cashier can go on with another
    // number straight away.
    entry.renew();
    tillMessages.center(refused, 'red');
  };
  return (
    <TillDialog title={title} width={420} actions={<AnswerButtons onCancel={() => close()} onConfirm={confirm} />} onConfirm={confirm} onClose={() => close()}>
      <p>{S('keyboard.current_quantity', { count: toThousandths(quantity) })}</p>
      <NumberField label={label} entry={entry} />
    </TillDialog>
  );
});
