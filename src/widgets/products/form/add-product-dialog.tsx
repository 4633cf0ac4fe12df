import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { Product } from '../../../models/product';
import { ScreenSize } from '../../../theme/responsive';
import { shared } from '../../../utils/registry';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { ProductEditForm } from './product-edit-form';

export interface AddProductOptions {
  /** The one to edit; a new one when absent. */
  product?: Product;
  /** After a save that ends the work. */
  onSaved?: () => void;
  /** After a save that goes on with the next product. */
  onSavedAndContinue?: () => void;
}

/** Adds products, or edits one, above whatever page is open. A page that has room of its own shows `ProductEditForm`. */
export const AddProductDialog = {
  show: (options: AddProductOptions): Promise<void> => ask(ProductDialog, options, { dismissible: false, name: 'AddProductDialog' }),
};

const ProductDialog = observer(function ProductDialog({ product, onSaved, onSavedAndContinue, close }: AddProductOptions & DialogProps<void>) {
  const { width, height } = shared(ScreenSize);
  const [name, setName] = useState(product?.name);
  const save = (): void => {
    close();
    onSaved?.();
  };
  const goOn = (): void => {
    setName(undefined);
    onSavedAndContinue?.();
  };
  return (
    <DialogFrame title={name || S('product_edit_form.new_product')} width={width * 0.9} height={height * 0.9} onClose={() => close()}>
      <ProductEditForm product={product} onCancel={() => close()} onSaved={save} onSavedAndContinue={goOn} />
    </DialogFrame>
  );
});
