/*
 * Asks for an amount on a number keyboard and hands it back through a promise. The exported
 * function opens the dialog with its props, the dialog keeps what is typed in a NumberEntry, and
 * the kind picks the title, the caption of the present amount and whether a warning shows. Closing
 * without confirming answers undefined.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { Product } from '../../models/product';
import { greatestPrice } from '../../services/products/product-prices';
import { Money } from '../../utils/money';
import { NumberEntry } from '../../widgets/kit/number-entry';
import { NumberKeyboard } from '../../widgets/kit/number-keyboard';
import { DialogFrame } from '../../widgets/shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../widgets/shell/layers/navigator';
import styles from './station-dialogs.module.css';

/**
 * The keys are also the type of `kind`, so a new kind of question begins with an entry here.
 */
const texts = {
  tempPrice: { title: 'dialogs.ai_scale.temp_price_title', present: 'dialogs.ai_scale.current_unit_price' },
  modifyTotal: { title: 'dialogs.ai_scale.modify_total_title', present: 'dialogs.ai_scale.current_total' },
  permanentPrice: { title: 'dialogs.ai_scale.perm_price_title', present: 'dialogs.ai_scale.current_unit_price' },
} as const;

interface PackPriceDialogProps {
  kind: keyof typeof texts;
  name: string;
  /** Yuan, as all amounts here. */
  present: number;
  /**
   * What the entry starts with; the same as `present` unless the caller gives another amount.
   */
  proposed: number;
}

/** Asks what a pack, or a unit of its goods, costs; answers an amount above 0. */
export const askPackPrice = (kind: keyof typeof texts, { name }: Product, present: number, proposed = present): Promise<number | undefined> => ask(PackPriceDialog, { kind, name, present, proposed });

const PackPriceDialog = observer(function PackPriceDialog({ kind, name, present, proposed, close }: PackPriceDialogProps & DialogProps<number>) {
  // Made once, on the first render, so that redraws keep what was typed. A later change of
  // `proposed` would not reach it.
  const [entry] = useState(() => new NumberEntry(Money.format(proposed), { decimals: 2, max: greatestPrice, maxLength: 11 }));
  // With 0 nothing happens and the dialog stays open, so callers need not handle a zero: 0.00 is
  // ignored, 0.01 closes.
  const confirm = (): void => {
    if (entry.value > 0) close(entry.value);
  };
  return (
    <DialogFrame title={S(texts[kind].title, { name })} width={500} onClose={() => close()}>
      <div className={styles.price}>
        <div>
          <p>{S(texts[kind].present, { price: Money.format(present) })}</p>
          <output>
            <bdi>¥{entry.text || '0'}</bdi>
          </output>
          {kind === 'permanentPrice' && <p className={styles.warning}>{S('dialogs.ai_scale.perm_price_warning')}</p>}
        </div>
        <NumberKeyboard {...entry.keys} onConfirmPressed={confirm} />
      </div>
    </DialogFrame>
  );
});
