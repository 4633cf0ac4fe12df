import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { Product } from '../../../models/product';
import { FieldKeypad } from '../../kit/field-keypad';
import { TouchButton } from '../../kit/touch-button';
import { useLayerRules } from '../../shell/keys/keyboard';
import { goToField } from '../../shell/keys/text-field';
import { LastTapShield } from '../../shell/layers/last-tap';
import { CenteredToast } from '../../shell/messages/centered-toast';
import { ProductBasics } from './product-basics';
import { ProductDraft } from './product-draft';
import styles from './product-edit-form.module.css';
import type { ProductEntry, ProductText } from './product-entry';
import { LinkCard } from './link-card';
import { ProductPrices } from './product-prices-card';
import { ProductSupply } from './product-supply';
import { confirmLink, tellKnown, tellTaken } from './product-taken';

interface ProductEditFormProps {
  /** The one to edit, or a proposal for a new one. */
  product?: Product;
  onCancel?: () => void;
  /** With what has changed, as it stands in the fields. */
  onChange?: (changes: Partial<ProductEntry>) => void;
  /** Is given each save while it lasts. */
  during?: (saving: Promise<unknown>) => void;
  /** After a save that ends the work. */
  onSaved: (product: Product) => void;
  /** After a save that goes on with the next product. */
  onSavedAndContinue: (product: Product) => void;
}

const subCodeTexts = { created: 'product_edit_form.sub_code_created', bound: 'product_edit_form.sub_code_bindded' } as const;

/** All that there is to say of one product. It fills its place, on a page or in a dialog. */
export const ProductEditForm = observer(function ProductEditForm({ product, onCancel, onChange, during, onSaved, onSavedAndContinue }: ProductEditFormProps) {
  const [draft] = useState(() => new ProductDraft(product ?? null, { tellKnown, confirmLink, tellChange: onChange }));
  useEffect(() => {
    void draft.start();
    return draft.dispose;
  }, [draft]);

  const save = async (goesOn: boolean): Promise<void> => {
    const { isNew } = draft;
    const saving = draft.save();
    during?.(saving);
    const outcome = await saving;
    if (outcome.kind === 'taken') {
      goToField('barcode');
      return void tellTaken(outcome.by);
    }
    if (outcome.kind === 'refused') {
      if (outcome.field) askFor(draft, outcome.field);
      return outcome.message ? CenteredToast.error(outcome.message) : undefined;
    }
    CenteredToast.success(outcome.subCode ? `${S('product_edit_form.product_added')}，${S(subCodeTexts[outcome.subCode])}` : S(isNew ? 'product_edit_form.product_added' : 'product_edit_form.product_updated'));
    if (!goesOn) return onSaved(outcome.product);
    draft.goOn();
    onSavedAndContinue(outcome.product);
    goToField('name');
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
        <LastTapShield of={draft.isSaving} within={1000} />
      </footer>
    </div>
  );
});

/** Leads the cursor to what is missing. A number has a dialog of its own, which opens. */
function askFor(draft: ProductDraft, field: ProductText): void {
  draft.showField(field);
  goToField(field);
  const { activeElement } = document;
  if (activeElement instanceof HTMLButtonElement && activeElement.name === field) activeElement.click();
}

function Cards({ draft }: { draft: ProductDraft }) {
  const form = useRef<HTMLDivElement>(null);
  // Whatever is scanned is the product's barcode, wherever the cursor stands; the fields for other codes take theirs.
  useLayerRules({ scans: draft.scan });
  return (
    <div className={styles.cards} ref={form} data-keypad>
      <ProductBasics draft={draft} />
      <div>
        <ProductPrices draft={draft} />
        <ProductSupply draft={draft} />
      </div>
      <div>
        <div className={styles.keypad}>
          <FieldKeypad form={form} />
        </div>
        <LinkCard draft={draft} />
      </div>
    </div>
  );
}
