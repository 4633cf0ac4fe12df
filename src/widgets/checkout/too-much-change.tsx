import { S } from '../../l10n/localization-service';
import { Money } from '../../utils/money';
import { Row } from '../kit/keypad-dialog';
import { WarningIcon } from '../shell/icons';
import { notice } from '../shell/layers/confirm';

/** Tells that an amount, in cents, is a slip of the finger. It can also be the first digit of a customer's code, which `scans` gets whole. */
export const tellTooMuchChange = (entered: number, left: number, scans: (code: string) => void): Promise<void> =>
  notice({
    title: S('dialogs.checkout.change_too_large'),
    icon: <WarningIcon size={28} />,
    scans,
    content: (
      <>
        <Row label={S('checkout.tendered')}>¥{Money.display(entered)}</Row>
        <Row label={S('checkout.receivable')}>¥{Money.display(left)}</Row>
        <Row label={S('checkout.change_due')}>¥{Money.display(entered - left)}</Row>
        <p>{S('checkout.change_limit')}</p>
      </>
    ),
  });
