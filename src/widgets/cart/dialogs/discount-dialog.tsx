/*
 * Lets the cashier enter a discount in tenths of the price, so that 8.5 means paying 85%. Each
 * render works out the amount from the entry, and confirming closes the dialog with that same
 * amount, so what is shown is what is answered. Goods that take no discount are added back
 * unchanged. The quick buttons can be edited in a second dialog without leaving this one.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { QuickDiscountService } from '../../../services/checkout/quick-discount-service';
import { Money } from '../../../utils/money';
import { IconButton } from '../../kit/icon-button';
import { NumberEntry } from '../../kit/number-entry';
import { MessageBar } from '../../shell/messages/message-bar';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { KeypadDialog, Row } from '../../kit/keypad-dialog';
import styles from './discount-dialog.module.css';
import { QuickDiscountSettingsDialog } from './quick-discount-settings-dialog';
import { SettingsIcon } from '../cart-icons';

interface DiscountDialogProps {
  /** Cents that a discount can reduce. */
  eligible: number;
  /** Cents of goods that take none. */
  excluded: number;
}

/** Takes a discount off the whole order; answers what is left to pay, in cents. */
export const DiscountDialog = observer(function DiscountDialog({ eligible, excluded, close }: DiscountDialogProps & DialogProps<number>) {
  // Starts at 10, the full price. The initialiser runs once, so one entry object keeps what is
  // typed across renders.
  const [entry] = useState(() => new NumberEntry('10', { decimals: 1, most: 10 }));
  const [quick, setQuick] = useState(QuickDiscountService.values);
  // With 10000 eligible, 2000 excluded and 8.5 entered: 10000 × 0.85 + 2000 = 10500 cents.
  const discounted = Money.discountCents(eligible, entry.value / 10) + excluded;

  const refuse = (message: string) => MessageBar.show(message, { kind: 'error', seconds: 4 });
  const confirm = () => {
    // Refusing leaves the dialog open. Zero and 0.5 get different messages; 1, a tenth of the
    // price, is the least that passes, and 10 passes as no discount.
    if (entry.value <= 0) refuse(S('dialogs.discount.discount_must_greater_than_zero'));
    else if (entry.value < 1) refuse(S('dialogs.discount.below_one'));
    else close(discounted);
  };
  const openSettings = async () => {
    const saved = await ask(QuickDiscountSettingsDialog, { values: quick }, { dismissible: false });
    // Without an answer the quick values stay as they were.
    if (!saved) return;
    // The state was filled from the service only when the dialog opened, so the new buttons appear
    // through this call.
    setQuick(saved);
    MessageBar.show(S('dialogs.discount.quick_settings_saved'), { kind: 'success', seconds: 2 });
  };
  const title = (
    <span className={styles.title}>
      {S('dialogs.discount.title')}
      <IconButton aria-label={S('dialogs.discount.quick_settings_tooltip')} title={S('dialogs.discount.quick_settings_tooltip')} onClick={() => void openSettings()}>
        <SettingsIcon size={24} />
      </IconButton>
    </span>
  );
  return (
    <KeypadDialog
      title={title}
      entry={entry}
      quick={quick.map((value) => ({ label: QuickDiscountService.label(value), value: String(value) }))}
      onConfirm={confirm}
      onClose={() => close()}
    >
      <Row label={S('dialogs.discount.original_amount')}>¥{Money.display(eligible + excluded)}</Row>
      {excluded > 0 && (
        <>
          <Row label={S('dialogs.discount.eligible_amount')} color="green">
            ¥{Money.display(eligible)}
          </Row>
          <Row label={S('dialogs.discount.excluded_amount')} color="orange">
            ¥{Money.display(excluded)}
          </Row>
        </>
      )}
      <Row label={S('dialogs.discount.discount_label')} active>
        {entry.text || '0'}
      </Row>
      <Row label={S('dialogs.discount.discounted_amount')} color="green">
        ¥{Money.display(discounted)}
      </Row>
    </KeypadDialog>
  );
});
