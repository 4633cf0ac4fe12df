import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { Money } from '../../../utils/money';
import { NumberEntry } from '../../kit/number-entry';
import type { DialogProps } from '../../shell/layers/navigator';
import { KeypadDialog, Row } from '../../kit/keypad-dialog';
import { tillMessages } from '../till-messages';

interface ProductPriceModifyDialogProps {
  name: string;
  /** Yuan. */
  price: number;
  suggested?: number;
}

/** Answers the new price of a product. */
export const ProductPriceModifyDialog = observer(function ProductPriceModifyDialog({ name, price, suggested, close }: ProductPriceModifyDialogProps & DialogProps<number>) {
  const [entry] = useState(() => new NumberEntry(suggested === undefined ? '' : Money.format(suggested), { decimals: 2 }));
  const confirm = () => (entry.value > 0 ? close(entry.value) : tillMessages.error('价格必须大于0'));
  return (
    <KeypadDialog title="修改售价" entry={entry} onConfirm={confirm} onClose={() => close()}>
      <Row label="商品名称：">{name}</Row>
      <Row label="原售价：" color="orange">
        ￥{Money.format(price)}
      </Row>
      <Row label="新售价：" active>
        {entry.text || '0.00'} 元
      </Row>
    </KeypadDialog>
  );
});
