/*
 * Shows the figures of the goods at the top, worked out by the same packOf that labels use, and
 * redraws as goods or weight change.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import { Money } from '../../utils/money';
import { fromKilograms } from '../../utils/weight-units';
import type { AiRecognitionScaleDialogState } from './ai-recognition-scale-dialog-state';
import styles from './data-area.module.css';
import { weighedIn } from './product-lines';

/** Weight, price and total of the goods that the print key would label. */
export const DataArea = observer(function DataArea({ state }: { state: AiRecognitionScaleDialogState }) {
  const { shownProduct, currentWeight } = state;
  // Falls back to kilograms when no goods are shown or when they name no unit of their own.
  const unit = (shownProduct && weighedIn(shownProduct)) ?? 'kg';
  // Only the display is converted; packOf below goes on reckoning in kilograms.
  const weight = fromKilograms(currentWeight, unit).toFixed(3);
  // Uses the live weight, so the total may differ from the label's until the scale is at rest.
  // Without goods both figures are 0.
  const { price, total } = shownProduct ? state.packOf(shownProduct) : { price: 0, total: 0 };
  return (
    <div className={styles.boxes}>
      {/* The scale tells one weight, with the tare taken off. */}
      <Figure label={S('dialogs.ai_scale.net_weight', { unit })} value={weight} />
      <Figure label={S('dialogs.ai_scale.gross_weight', { unit })} value={weight} />
      <Figure label={S('dialogs.ai_scale.unit_price')} value={Money.format(price)} />
      <Figure label={S('dialogs.ai_scale.total_price')} value={Money.format(total)} isMain />
    </div>
  );
});

/**
 * Without isMain the data-main attribute is left out altogether, as React drops undefined.
 */
const Figure = ({ label, value, isMain }: { label: string; value: string; isMain?: boolean }) => (
  <div className={styles.box} data-main={isMain}>
    <span>{label}</span>
    <output dir="ltr">{value}</output>
  </div>
);
