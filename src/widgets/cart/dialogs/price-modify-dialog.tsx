/*
 * Asks for a new total on a keypad and closes with it in cents. The entry is typed in yuan and
 * turned into cents for every comparison. An amount of zero or one above the original is refused
 * with a message, and the dialog stays open with what was typed.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { Money } from '../../../utils/money';
import { NumberEntry } from '../../kit/number-entry';
import { notice } from '../../shell/layers/confirm';
import { WarningIcon } from '../../shell/icons';
import { MessageBar } from '../../shell/messages/message-bar';
import type { DialogProps } from '../../shell/layers/navigator';
import { KeypadDialog, Row } from '../../kit/keypad-dialog';

const notes = ['10', '20', '50', '100'].map((label) => ({ label, value: `${label}.00` }));

/** Sets the amount of the whole order, never above what it was; both in cents. */
export const PriceModifyDialog = observer(function PriceModifyDialog({ amount, close }: { amount: number } & DialogProps<number>) {
  // Starts with the present amount, so confirming at once answers the same total.
  const [entry] = useState(() => new NumberEntry(Money.display(amount), { decimals: 2 }));
  const entered = Money.yuanToCents(entry.value);
  const confirm = () => {
    // With an amount of 4000 cents, 40.00 is accepted because equal is allowed, 40.01 gives 4001
    // and is warned about, and 0 is refused.
    if (entered <= 0) MessageBar.show(S('dialogs.price_modify.amount_must_greater_than_zero'), { kind: 'error', seconds: 4 });
    else if (entered > amount) void warn(amount, entered);
    else close(entered);
  };
  return (
    <KeypadDialog title={S('dialogs.price_modify.title')} entry={entry} quick={notes} onConfirm={confirm} onClose={() => close()}>
      <Row label={S('dialogs.price_modify.original_amount')}>¥{Money.display(amount)}</Row>
      <Row label={S('dialogs.price_modify.modified_amount')} active>
        ¥{entry.text || '0.00'}
      </Row>
    </KeypadDialog>
  );
});

/**
 * Shows both amounts and their difference, so `entered` must be the greater one for the excess to
 * be positive. It changes nothing in the entry.
 */
function warn(amount: number, entered: number): Promise<void> {
  return notice({
    title: S('dialogs.price_modify.cannot_exceed'),
    icon: <WarningIcon size={28} />,
    content: (
      <>
        {S('dialogs.price_modify.cannot_exceed_msg')}
        <Row label={S('dialogs.price_modify.original_amount')}>¥{Money.display(amount)}</Row>
        <Row label={S('dialogs.price_modify.your_input')} color="red">
          ¥{Money.display(entered)}
        </Row>
        <Row label={S('dialogs.price_modify.exceed_amount')} color="red">
          ¥{Money.display(entered - amount)}
        </Row>
        {S('dialogs.price_modify.enter_valid_amount')}
      </>
    ),
  });
}
