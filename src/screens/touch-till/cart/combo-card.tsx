/*
 * Shows the lines of one set as a single numbered entry, with its parts, the retail sum and what
 * the set costs. The parts have no controls of their own; the one button hands the whole group to
 * takeLinesOut in a single call, so the set leaves together.
 */
import { S } from '../../../l10n/localization-service';
import type { LineGroup } from '../../../services/cart/line-groups';
import { SaleService } from '../../../services/cart/sale-service';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { BoxIcon, TrashIcon } from '../../../widgets/shell/icons';
import styles from './cart-line.module.css';
import { takeLinesOut } from '../../../widgets/cart/edit-line';

/** What an activity sells together, as one entry of the cart. */
export function ComboCard({ group: { name, lines, retail, total }, number }: { group: LineGroup; number: number }) {
  // Both sums are in cents, as Money.display expects: a retail of 3000 and a total of 2500 show a
  // saving of 500 cents. With equal sums the saving is left out. Part quantities lose their
  // fraction, so 2.5 reads as 2.
  return (
    <li className={styles.combo}>
      <div className={styles.first}>
        <b className={styles.name}>
          {number}. <BoxIcon size={20} /> {name}
        </b>
        <button type="button" className={styles.remove} title={S('cashier.remove_set')} onClick={() => takeLinesOut(shared(SaleService), lines)}>
          <TrashIcon size={22} />
        </button>
      </div>
      {lines.map(({ id, product, quantity }) => (
        <div key={id} className={styles.part}>
          {product.name} ×{Math.trunc(quantity)}
        </div>
      ))}
      <div className={styles.sum}>
        <s>¥{Money.display(retail)}</s>
        {retail > total && <b>-¥{Money.display(retail - total)}</b>}
        <span className={styles.reduced}>¥{Money.display(total)}</span>
      </div>
    </li>
  );
}
