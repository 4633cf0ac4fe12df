/*
 * Shows the goods that can be tapped, choosing one of three views from the shared dialog state. A
 * copied product comes first and hides all else; with nothing offered, a hint takes the place of
 * the grid; otherwise each offered product gets a button. The grid and the locked view draw a
 * product with the same face and send a tap to the same handler in the state.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { Product } from '../../models/product';
import { SmartImage } from '../../widgets/pictures/smart-image';
import { LockIcon } from '../../widgets/shell/icons';
import type { AiRecognitionScaleDialogState } from './ai-recognition-scale-dialog-state';
import styles from './goods-area.module.css';
import { ProductLines } from './product-lines';

interface AreaProps {
  state: AiRecognitionScaleDialogState;
}

/** The goods to tap: locked, found by what was typed, or recognised on the scale. */
export const GoodsArea = observer(function GoodsArea({ state }: AreaProps) {
  const { copiedProduct, offered } = state;
  if (copiedProduct) return <LockedProduct state={state} product={copiedProduct} />;
  // The weight picks the wording: at 0.250 the hint is to choose or search for goods, at 0 or
  // below it speaks of an empty platform.
  if (!offered.length) {
    return (
      <div className={styles.empty}>
        <b>{S(state.currentWeight > 0 ? 'dialogs.ai_scale.choose_goods' : 'dialogs.ai_scale.empty_platform')}</b>
        <span>{S(state.currentWeight > 0 ? 'dialogs.ai_scale.search_hint' : 'dialogs.ai_scale.empty_platform_hint')}</span>
      </div>
    );
  }
  // `|| undefined` makes React leave the attribute out; a plain false would be written as "false",
  // and a style that asks only for the attribute would still match.
  return (
    <div className={styles.grid}>
      {offered.map((product) => (
        <div key={product.id} className={styles.cell}>
          <button type="button" data-mode={state.operationMode} data-repriced={state.isRepriced(product) || undefined} onClick={() => void state.handleProductTap(product)}>
            <ProductFace state={state} product={product} />
          </button>
        </div>
      ))}
    </div>
  );
});

/**
 * Reads nothing from the state itself, so it is no observer; ProductLines, to which it passes the
 * state, is one.
 */
const ProductFace = ({ state, product }: AreaProps & { product: Product }) => (
  <>
    <span className={styles.lines}>
      <ProductLines state={state} product={product} />
    </span>
    <span className={styles.picture}>
      <SmartImage image={product.image} />
    </span>
  </>
);

const LockedProduct = observer(function LockedProduct({ state, product }: AreaProps & { product: Product }) {
  return (
    <div className={styles.locked}>
      <p>
        <LockIcon size={20} />
        {S('dialogs.ai_scale.locked_product_hint', { count: state.copyCount })}
      </p>
      <button type="button" onClick={() => void state.handleProductTap(product)}>
        <ProductFace state={state} product={product} />
      </button>
    </div>
  );
});
