import { observer } from 'mobx-react-lite';
import { type FocusEvent, useEffect, useRef, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { Product } from '../../../models/product';
import { NumberKeyboard } from '../../kit/number-keyboard';
import { TouchButton } from '../../kit/touch-button';
import { useLayerRules } from '../../shell/keys/keyboard';
import { CenteredToast } from '../../shell/messages/centered-toast';
import { ProductBasics } from './product-basics';
import { ProductDraft } from './product-draft';
import styles from './product-edit-form.module.css';
import type { ProductText } from './product-entry';
import { typedText } from '../../kit/field-keypad';
import { ProductPicture } from './product-picture';
import { ProductPrices } from './product-prices-card';
import { ProductSupply } from './product-supply';
import { tellKnown, tellTaken } from './product-taken';

interface ProductEditFormProps {
  /** The one to edit, or a proposal for a new one. */
  product?: Product;
  onCancel?: () => void;
  /** After a save that ends the work. */
  onSaved: () => void;
  /** After a save that goes on with the next product. */
  onSavedAndContinue: () => void;
}

/** All that there is to say of one product. It fills its place, on a page or in a dialog. */
export const ProductEditForm = observer(function ProductEditForm({ product, onCancel, onSaved, onSavedAndContinue }: ProductEditFormProps) {
  const [draft] = useState(() => new ProductDraft(product ?? null, tellKnown));
  useEffect(() => {
    void draft.start();
    return draft.dispose;
  }, [draft]);

  const save = async (goesOn: boolean): Promise<void> => {
    const { isNew } = draft;
    const outcome = await draft.save();
    if (outcome.kind === 'taken') return void tellTaken(outcome.by);
    if (outcome.kind === 'refused') return outcome.message ? CenteredToast.error(outcome.message) : undefined;
    CenteredToast.success(S(isNew ? 'product_edit_form.product_added' : 'product_edit_form.product_updated'));
    if (!goesOn) return onSaved();
    draft.clear();
    onSavedAndContinue();
  };
  const cancel = (): void => {
    draft.clear();
    onCancel?.();
  };
  return (
    <div className={styles.form}>
      <Cards draft={draft} />
      <footer className={styles.actions}>
        <TouchButton disabled={draft.isSaving} onClick={cancel}>
          {S('common.cancel')}
        </TouchButton>
        <TouchButton disabled={draft.isSaving} onClick={() => save(true)}>
          {S('product_edit_form.save_and_continue')}
        </TouchButton>
        <TouchButton kind="primary" disabled={draft.isSaving} onClick={() => save(false)}>
          {S('common.save')}
        </TouchButton>
      </footer>
    </div>
  );
});

function Cards({ draft }: { draft: ProductDraft }) {
  /** The text field that the keypad types into. */
  const field = useRef<HTMLInputElement>(null);
  const follow = ({ target }: FocusEvent): void => {
    if (target instanceof HTMLInputElement && target.name in draft.entry) field.current = target;
  };
  const write = (change: (field: HTMLInputElement) => string): void => {
    if (field.current) draft.set({ [field.current.name]: change(field.current) });
  };
  // Whatever is scanned is the product's barcode, wherever the cursor stands.
  useLayerRules({ scans: (code) => draft.type('barcode', code) });
  return (
    <div className={styles.cards} onFocus={follow}>
      <ProductBasics draft={draft} />
      <div>
        <ProductPrices draft={draft} />
        <ProductSupply draft={draft} />
      </div>
      <div>
        {/* The cursor stays in its field. */}
        <div className={styles.keypad} onPointerDown={(event) => event.preventDefault()}>
          <NumberKeyboard
            allowDecimal
            hardwareKeys={false}
            onNumberPressed={(key) => write((field) => typedText(field, key))}
            onDotPressed={() => write((field) => typedText(field, '.'))}
            onBackspacePressed={() => write(({ value }) => value.slice(0, -1))}
            onClearPressed={() => write(() => '')}
            onConfirmPressed={() => field.current && draft.type(field.current.name as ProductText, field.current.value)}
          />
        </div>
        <ProductPicture draft={draft} />
      </div>
    </div>
  );
}
