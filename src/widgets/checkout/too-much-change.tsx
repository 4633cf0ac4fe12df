import { S } from '../../l10n/localization-service';
import { Money } from '../../utils/money';
import { Row } from '../kit/keypad-dialog';
import { WarningIcon } from '../shell/icons';
import { notice } from '../shell/layers/confirm';

/** Tells that an amount is a slip of the finger. Both are in cents. */
export const tellTooMuchChange = (entered: number, left: number): Promise<void> =>
  notice({
    title: S('dialogs.checkout.change_too_large'),
    icon: <WarningIcon size={28} />,
    content: (
      <>
        <Row label="付款金额：">￥{Money.display(entered)}</Row>
        <Row label="应收金额：">￥{Money.display(left)}</Row>
        <Row label="找零金额：">￥{Money.display(entered - left)}</Row>
        <p>找零金额不能超过100元，请重新输入付款金额。</p>
      </>
    ),
  });
