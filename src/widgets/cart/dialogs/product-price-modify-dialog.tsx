import { observer } from 'mobx-react-lite';
import { useRef, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import { greatestPrice } from '../../../services/products/product-prices';
import { errorText } from '../../../utils/error-text';
import { Money } from '../../../utils/money';
import { NumberEntry } from '../../kit/number-entry';
import type { DialogProps } from '../../shell/layers/navigator';
import { KeypadDialog, Row } from '../../kit/keypad-dialog';
import { tillMessages } from '../till-messages';

interface ProductPriceModifyDialogProps {
  name: string;
  /** Yuan; null where there is none. */
  price: number | null;
  suggested?: number;
  /** Which price it is; that of the sale when absent. */
  labels?: Readonly<Record<'title' | 'before' | 'after', TextKey>>;
  /** Whether goods can do without: 0 is an answer then. */
  isOptional?: boolean;
  /** Stores it while the dialog stands. What it throws is told, and what was typed stays. */
  save?: (price: number) => Promise<unknown>;
}

const saleLabels = { title: 'price_dialog.title', before: 'price_dialog.before', after: 'price_dialog.after' } as const;

/** Answers the new price of a product; nothing where it was left as it is. */
export const ProductPriceModifyDialog = observer(function ProductPriceModifyDialog({ name, price, suggested, labels = saleLabels, isOptional = false, save, close }: ProductPriceModifyDialogProps & DialogProps<number>) {
  const proposed = suggested === undefined ? '' : Money.format(suggested);
  const [entry] = useState(() => new NumberEntry(proposed, { decimals: 2, max: greatestPrice, maxLength: 11 }));
  const isSaving = useRef(false);
  const confirm = async (): Promise<void> => {
    const { value, text } = entry;
    if (isSaving.current) return;
    // It may have more decimals than are shown.
    if (text === proposed && suggested === (price ?? 0)) return close();
    if (!isOptional && value <= 0) return tillMessages.error(S('price_dialog.above_zero'));
    isSaving.current = true;
    try {
      await save?.(value);
      close(value);
    } catch (error) {
      tillMessages.error(errorText(error));
    } finally {
      isSaving.current = false;
    }
  };
  return (
    <KeypadDialog title={S(labels.title)} entry={entry} onConfirm={() => void confirm()} onClose={() => close()}>
      <Row label={S('price_dialog.product')}>{name}</Row>
      <Row label={S(labels.before)} color="orange">
        {price === null ? S('product_management.not_set') : `¥${Money.format(price)}`}
      </Row>
      <Row label={S(labels.after)} active>
        {entry.text || '0.00'} {S('common.yuan')}
      </Row>
    </KeypadDialog>
  );
});
