import { S } from '../../../l10n/localization-service';
import type { Product } from '../../../models/product';
import type { DuplicateProductException } from '../../../services/products/duplicate-product-exception';
import { WarningIcon } from '../../shell/icons';
import { confirm, notice } from '../../shell/layers/confirm';
import styles from './product-taken.module.css';

const heading = () => ({ title: S('dialogs.central_barcode.barcode_duplicate'), icon: <WarningIcon size={28} /> });

/** While a barcode is entered that the shop has already. */
export const tellKnown = ({ name }: Product): void => void notice({ ...heading(), content: S('product_edit_form.barcode_known', { name }) });

/** When a product could not be stored because another has its barcode. */
export const tellTaken = ({ value, productName }: DuplicateProductException): Promise<void> =>
  notice({
    ...heading(),
    content: (
      <div className={styles.taken}>
        {S('dialogs.central_barcode.barcode_used')}
        <p>
          {S('product.barcode')}: {value}
          <br />
          {S('dialogs.voice_product.barcode_used')}: {productName}
        </p>
        <small>{S('dialogs.central_barcode.modify_retry')}</small>
      </div>
    ),
  });

/** Before a link that may do harm. */
export const confirmLink = async (message: string): Promise<boolean> =>
  (await confirm({ title: S('product_edit_form.link_title'), icon: <WarningIcon size={28} />, content: <p className={styles.lines}>{message}</p>, yes: S('product_edit_form.link_anyway'), danger: true })) === true;
