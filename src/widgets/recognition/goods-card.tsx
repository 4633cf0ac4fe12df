import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { Product } from '../../models/product';
import { isWeighedProduct } from '../../services/cart/add-product';
import { soldUnit } from '../../services/cart/sold-unit';
import { TillScale } from '../../services/scales/till-scale';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { fromKilograms } from '../../utils/weight-units';
import { useLongPress } from '../kit/long-press';
import { SmartImage } from '../pictures/smart-image';
import styles from './goods-card.module.css';

interface GoodsCardProps {
  product: Product;
  /** Yuan for one unit, at this till. */
  price: number;
  /** What goods are counted in that have no unit. */
  piece?: string;
  /** Shown where it is lower. */
  memberPrice?: number | null;
  /** A tile stands among its like. The likeliest goods can stand large, with the others small beside them. */
  look?: 'tile' | 'large' | 'small';
  /** How sure the recogniser is, from 0 to 1. */
  score?: number;
  onTake: () => void;
  /** A long press, or a tap on the corner of the picture. */
  onMore: () => void;
}

/** Goods with what they cost as they lie on the scale now. */
export const GoodsCard = observer(function GoodsCard({ product, price, piece = S('common.piece'), memberPrice, look = 'tile', score, onTake, onMore }: GoodsCardProps) {
  const { name, barcode, image } = product;
  const presses = useLongPress(onTake, onMore);
  const isWeighed = isWeighedProduct(product);
  const unit = soldUnit(product, piece);
  const quantity = isWeighed ? fromKilograms(shared(TillScale).weight, product.unit) : 1;
  // A price that is no amount is shown as it is: it must not take the other goods away.
  const total = (each: number): string => (isWeighed && Number.isFinite(each * 100) ? Money.display(Money.weightSubtotalCents(each, quantity)) : Money.format(each));
  return (
    <div className={styles.card} data-look={look}>
      <button type="button" className={styles.take} {...presses}>
        <span className={styles.lines}>
          <b>{name}</b>
          <span className={styles.code}>{S('cashier.found_barcode', { code: barcode || S('cashier.last_order.none') })}</span>
          <span>{S('cashier.found_price', { price: Money.format(price), unit })}</span>
          <span>{isWeighed ? S('cashier.found_weight', { weight: quantity.toFixed(3), unit }) : S('cashier.found_count', { unit })}</span>
          {!!memberPrice && memberPrice < price && <span className={styles.member}>{S('recognition.for_members', { amount: total(memberPrice) })}</span>}
          <span>
            {S('cashier.found_total')} <strong>{total(price)}</strong>
          </span>
        </span>
        <span className={styles.picture}>
          {image && <SmartImage image={image} errorView={null} />}
          {score !== undefined && <em data-sure={score >= 0.8 ? 'very' : score >= 0.6 ? 'rather' : undefined}>{Math.round(score * 100)}%</em>}
        </span>
      </button>
      <button type="button" className={styles.more} onClick={onMore}>
        {S('cashier.found_more')}
      </button>
    </div>
  );
});
