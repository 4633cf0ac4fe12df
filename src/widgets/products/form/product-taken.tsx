import { S } from '../../../l10n/localization-service';
import type { Product } from '../../../models/product';
import type { DuplicateProductException } from '../../../services/products/duplicate-product-exception';
import { WarningIcon } from '../../shell/icons';
import { notice } from '../../shell/layers/confirm';
import styles from './product-taken.module.css';

const heading = () => ({ title: S('dialogs.central_barcode.barcode_duplicate'), icon: <WarningIcon size={28} /> });

/** While a barcode is entered that the shop has already. */
export const tellKnown = ({ name }: Product): void => void notice({ ...heading(), content: `该商品条码已存在：\n${name}` });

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
