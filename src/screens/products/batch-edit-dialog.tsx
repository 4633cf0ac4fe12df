/*
 * Lets the user change several fields of all ticked products in one go. `editTicked` checks the
 * right and the selection, then opens the dialog with a fixed copy of the ticked products. The
 * dialog keeps apart which fields are ticked and what value each has; from both it derives `edit`,
 * which holds just the fields to be written. Saving passes `edit` to `changeAll`, which runs the
 * batch and reports on it, and the dialog closes only if that answers true.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { Category } from '../../models/category';
import type { Product } from '../../models/product';
import { type BatchEdit, ProductBatch } from '../../services/products/batch-edit';
import { PermissionService } from '../../services/session/permission-service';
import { shared } from '../../utils/registry';
import { tillMessages } from '../../widgets/cart/till-messages';
import { Dropdown } from '../../widgets/kit/dropdown';
import { Segments } from '../../widgets/kit/tabs';
import { Tick } from '../../widgets/kit/tick';
import { TouchButton } from '../../widgets/kit/touch-button';
import { DialogFrame } from '../../widgets/shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../widgets/shell/layers/navigator';
import { CenteredToast } from '../../widgets/shell/messages/centered-toast';
import type { Goods } from './goods';
import { changeAll } from './product-actions';
import styles from './products.module.css';

/**
 * Each text is both the label of its button and the value that is written to the products, so it
 * doesn't go through `S`.
 */
const units = ['个', '件', '斤', '公斤', '克', '包', '袋', '盒', '瓶', '罐', '箱', '份'];

/** Gives all ticked goods another unit or category, or other rules. */
export async function editTicked(goods: Goods, categories: readonly Category[]): Promise<void> {
  if (!shared(PermissionService).canEditProduct) return tillMessages.noPermission('rights.edit_product');
  // Copied into an array, because `changeAll` ticks and unticks goods while the dialog still needs
  // the same products.
  const products = [...goods.list.ticked.values()];
  if (!products.length) return CenteredToast.show(S('product_management.select_products_first'), 'warning');
  await ask(BatchEditDialog, { goods, products, categories }, { dismissible: false, name: 'BatchEditDialog' });
}

interface BatchEditDialogProps {
  goods: Goods;
  products: readonly Product[];
  categories: readonly Category[];
}

const BatchEditDialog = observer(function BatchEditDialog({ goods, products, categories, close }: BatchEditDialogProps & DialogProps<void>) {
  // Kept apart from the values, so that unticking a field and ticking it again brings back what
  // was chosen.
  const [ticked, setTicked] = useState<ReadonlySet<keyof BatchEdit>>(new Set());
  // The two rules start at 1, so ticking one of them is already a complete change. Unit and
  // category start undefined and count only after a choice.
  const [values, setValues] = useState<BatchEdit>({ allowPoints: 1, allowDiscount: 1 });
  const { isRunning } = shared(ProductBatch).job;
  const set = (changes: BatchEdit): void => setValues({ ...values, ...changes });
  // Leaves the fields that are both ticked and filled. With unit and allowPoints ticked but no
  // unit chosen, the result is { allowPoints: 1 }. The test is for undefined and not for
  // truthiness, since 0 is a real value meaning no.
  const edit = Object.fromEntries(Object.entries(values).filter(([name, value]) => ticked.has(name as keyof BatchEdit) && value !== undefined)) as BatchEdit;
  const isEmpty = !Object.keys(edit).length;
  const save = async (): Promise<void> => {
    // Needed besides the disabled button, because the frame's `onConfirm` calls `save` directly.
    if (isEmpty || isRunning) return;
    // A false answer leaves the dialog open with its values, so the user can try again.
    if (await changeAll(goods, products, (batch) => batch.edit(products, edit), 'product_management.batch_edit_success')) close();
  };
  // A plain function that returns elements, not a component: it reads `ticked` from this render.
  // The choice is rendered only while its field is ticked.
  const option = (name: keyof BatchEdit, label: TextKey, choice: ReactNode) => (
    <>
      <button
        type="button"
        className={styles.option}
        role="checkbox"
        aria-checked={ticked.has(name)}
        onClick={() => {
          // State must not be changed in place, or React would see the same set and skip the
          // render. `delete` answers whether the name was in the set, so one line turns it off or
          // else on.
          const next = new Set(ticked);
          if (!next.delete(name)) next.add(name);
          setTicked(next);
        }}
      >
        <Tick isOn={ticked.has(name)} />
        {S(label)}
      </button>
      {ticked.has(name) && <div className={styles.values}>{choice}</div>}
    </>
  );
  // The `!` holds because both rules have a starting value and `Segments` only ever sets 1 or 0.
  const isAllowed = (name: 'allowPoints' | 'allowDiscount', yes: TextKey, no: TextKey) => (
    <Segments choices={[{ value: 1, label: S(yes) }, { value: 0, label: S(no) }]} value={values[name]!} onChange={(value) => set({ [name]: value })} />
  );
  const actions = (
    <>
      <TouchButton disabled={isRunning} onClick={() => close()}>
        {S('common.cancel')}
      </TouchButton>
      <TouchButton kind="primary" busy={isRunning} disabled={isEmpty} onClick={save}>
        {S('common.confirm')}
      </TouchButton>
    </>
  );
  // While the job runs, the disabled fieldset blocks every button inside it. Pressing the chosen
  // unit again sets it to undefined, which drops it from `edit`. Category ids turn into strings
  // for the dropdown and back into numbers on a choice; an empty string stands for no choice yet.
  return (
    <DialogFrame title={`${S('product_management.batch_edit_title')} · ${S('product_management.selected_count', { count: products.length })}`} width={640} actions={actions} onConfirm={() => void save()} onClose={() => close()}>
      <p>{S('product_management.batch_edit_hint')}</p>
      <fieldset className={styles.options} disabled={isRunning}>
        {option(
          'unit',
          'product_management.edit_unit',
          units.map((unit) => (
            <TouchButton key={unit} size="small" kind={unit === values.unit ? 'primary' : 'plain'} aria-pressed={unit === values.unit} onClick={() => set({ unit: unit === values.unit ? undefined : unit })}>
              {unit}
            </TouchButton>
          )),
        )}
        {option(
          'categoryId',
          'product_management.edit_product_category',
          <Dropdown
            width={320}
            label={S('product_management.select_category')}
            hint={S('product_management.select_category')}
            choices={categories.map(({ id, name }) => ({ value: String(id), label: name }))}
            value={String(values.categoryId ?? '')}
            onChange={(id) => set({ categoryId: Number(id) })}
          />,
        )}
        {option('allowPoints', 'product_management.edit_allow_points', isAllowed('allowPoints', 'product_management.allow_points_yes', 'product_management.allow_points_no'))}
        {option('allowDiscount', 'product_management.edit_allow_discount', isAllowed('allowDiscount', 'product_management.allow_discount_yes', 'product_management.allow_discount_no'))}
      </fieldset>
    </DialogFrame>
  );
});
