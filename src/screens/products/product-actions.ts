/*
 * Carries out the changes that the product list offers, for one product or for all ticked ones.
 * Each exported action on the list checks the user's right first, then asks or opens a dialog,
 * writes through a service, shows a message and has `goods` read again. Changes of price and
 * category share `store`, which throws on failure, so that the dialog or loop around it can offer
 * another try. Batches go through `changeAll`, which also keeps the ticks in step with what
 * succeeded.
 */
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { Product } from '../../models/product';
import { isGone, ProductBatch } from '../../services/products/batch-edit';
import { ProductService } from '../../services/products/product-service';
import { NotAllowed } from '../../services/session/not-allowed';
import { PermissionService } from '../../services/session/permission-service';
import { errorText } from '../../utils/error-text';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { ProductPriceModifyDialog } from '../../widgets/cart/dialogs/product-price-modify-dialog';
import { tillMessages } from '../../widgets/cart/till-messages';
import { chooseOne } from '../../widgets/kit/choice-dialog';
import { confirm } from '../../widgets/shell/layers/confirm';
import { ask } from '../../widgets/shell/layers/navigator';
import { CenteredToast } from '../../widgets/shell/messages/centered-toast';
import { MessageBar } from '../../widgets/shell/messages/message-bar';
import type { Goods } from './goods';

/** What can be done to the goods of the list. Each asks for its right, and tells what came of it. */

const mayEdit = (): boolean => shared(PermissionService).canEditProduct || (tillMessages.noPermission('rights.edit_product'), false);

/** Only what `changes` names is written: stock and prices may have moved since the list was read. */
async function store(goods: Goods, product: Product, changes: Partial<Product>): Promise<void> {
  // The unchanged product goes along as the second argument, to tell which fields differ. A false
  // answer becomes an exception, so callers have a single way of failing to handle.
  if (!(await shared(ProductService).updateProduct({ ...product, ...changes }, product))) throw new Error(S('product_management.no_such_product'));
  await goods.catchUp();
}

/**
 * These are also field names of `Product`: the code reads `product[kind]` and writes `{ [kind]: …
 * }` with them.
 */
export type PriceKind = 'price' | 'memberPrice' | 'wholesalePrice';

interface PriceTexts {
  labels: Readonly<Record<'title' | 'before' | 'after', TextKey>>;
  done: TextKey;
  failed: TextKey;
}

const priceTexts: Readonly<Record<PriceKind, PriceTexts>> = {
  price: {
    labels: { title: 'product_management.edit_price', before: 'product_management.original_price_label', after: 'product_management.new_price_label' },
    done: 'product_management.price_updated',
    failed: 'product_management.price_update_failed',
  },
  memberPrice: {
    labels: { title: 'product_management.edit_member_price', before: 'product_management.original_member_price_label', after: 'product_management.new_member_price_label' },
    done: 'product_management.member_price_updated',
    failed: 'product_management.member_price_update_failed',
  },
  wholesalePrice: {
    labels: { title: 'product_management.edit_wholesale_price', before: 'product_management.original_wholesale_price_label', after: 'product_management.new_wholesale_price_label' },
    done: 'product_management.wholesale_price_updated',
    failed: 'product_management.wholesale_price_update_failed',
  },
};

export async function changePrice(goods: Goods, product: Product, kind: PriceKind): Promise<void> {
  if (!mayEdit()) return;
  const { name, [kind]: price } = product;
  const { labels, done, failed } = priceTexts[kind];
  // Handed to the dialog, which gets the exception if storing fails. The error is wrapped so that
  // its text says which price was not updated.
  const save = async (next: number): Promise<void> => {
    // `next || null` turns 0 into null: a member price of 0 is stored as no member price, and the
    // list then shows a dash.
    await store(goods, product, { [kind]: next || null }).catch((error: unknown) => {
      throw new Error(`${S(failed)}: ${errorText(error)}`);
    });
  };
  const next = await ask(ProductPriceModifyDialog, { name, price, suggested: price ?? 0, labels, isOptional: kind !== 'price', save }, { dismissible: false, name: 'ProductPriceModifyDialog' });
  // Only undefined means that the dialog ended without a price; 0 is a result too and gets its
  // message.
  if (next !== undefined) MessageBar.show(S(done, { name, price: Money.format(next) }), { kind: 'success' });
}

export async function changeCategory(goods: Goods, product: Product): Promise<void> {
  if (!mayEdit()) return;
  const { readChoices } = await import('../../services/products/product-choices');
  // Read once, before the loop, so another try shows the same choices without reading again.
  const choices = await readChoices('category');
  const { name } = product;
  let chosen = product.categoryName;
  // Runs until the choice is given up, is the category the product already has, or is stored. A
  // failed attempt shows its message and opens the dialog again.
  for (;;) {
    const category = await chooseOne({
      title: S('product_management.edit_category'),
      note: `${S('product_management.product_name_label')} ${name}`,
      searchHint: S('product_edit_form.search_category'),
      nothingFound: S('product_management.no_categories'),
      confirmLabel: S('product_management.confirm'),
      choices,
      chosen,
    });
    if (!category || category.id === product.categoryId) return;
    try {
      // The name is changed along with the id, so that the product passed on doesn't pair the new
      // category with the former name.
      await store(goods, product, { categoryId: category.id, categoryName: category.name });
      return MessageBar.show(S('product_management.category_updated', { name, category: category.name }), { kind: 'success' });
    } catch (error) {
      MessageBar.show(`${S('product_management.category_update_failed')}: ${errorText(error)}`, { kind: 'error' });
      // It is asked again, with what was chosen.
      chosen = category.name;
    }
  }
}

export async function editProduct(goods: Goods, product: Product): Promise<void> {
  if (!mayEdit()) return;
  const { AddProductDialog } = await import('../../widgets/products/form/add-product-dialog');
  // Used for both ways of saving, so the list is also refreshed while the dialog stays open for
  // more.
  const changed = (): void => void goods.catchUp();
  await AddProductDialog.show({ product, onSaved: changed, onSavedAndContinue: changed });
}

export async function deleteProduct(goods: Goods, product: Product): Promise<void> {
  if (!shared(PermissionService).canDeleteProduct) return tillMessages.noPermission('rights.delete_product');
  const { id, name } = product;
  const question = { title: S('product_management.confirm_delete'), content: S('product_management.confirm_delete_msg', { name }), yes: S('product_management.delete'), danger: true };
  // Without an id there is nothing stored to delete, so the question isn't even asked.
  if (id === null || !(await confirm(question))) return;
  if (!(await shared(ProductService).deleteProduct(id))) return CenteredToast.error(S('product_management.delete_failed'));
  CenteredToast.success(S('product_management.deleted_product', { name }));
  // Unticked explicitly, or the deleted product would still be among `ticked` and be taken into
  // the next batch.
  goods.list.tick([product], false);
  await goods.catchUp();
}

export async function deleteTicked(goods: Goods): Promise<void> {
  const { ticked, rows } = goods.list;
  if (!shared(PermissionService).canDeleteProduct) return tillMessages.noPermission('rights.delete_product');
  const products = [...ticked.values()];
  if (!products.length) return CenteredToast.show(S('product_management.select_products_first'), 'warning');
  // Ticks outlast a change of page or filter, while `rows` holds just what is listed now. With 5
  // ticked and 3 of them in `rows`, 2 are out of sight, and the question gets a second line saying
  // so.
  const inSight = rows.filter(({ id }) => ticked.has(id!)).length;
  const outOfSight = products.length - inSight;
  const content = [S('product_management.confirm_batch_delete_msg', { count: products.length }), ...(outOfSight ? [S('product_management.out_of_sight', { count: outOfSight })] : [])].join('\n');
  if (!(await confirm({ title: S('product_management.confirm_batch_delete'), content, yes: S('product_management.delete'), danger: true }))) return;
  // The answer isn't needed: no dialog is waiting to be closed, and `changeAll` has shown the
  // outcome itself.
  await changeAll(goods, products, (batch) => batch.delete(products), 'product_management.deleted_count');
}

/** Does something to many products, and tells what came of it. Those that failed stay ticked; answers whether there are none. */
export async function changeAll(goods: Goods, products: readonly Product[], work: (batch: ProductBatch) => Promise<boolean>, done: TextKey): Promise<boolean> {
  const batch = shared(ProductBatch);
  const { job } = batch;
  // The job is shared, so a second batch is refused while one runs: its counts and failures would
  // mix with those read below.
  if (job.isRunning) return false;
  try {
    // The boolean that `work` answers is left unused; the outcome is read from `job` afterwards.
    await work(batch);
  } catch (error) {
    // Only a missing right is dealt with here; any other exception goes on to the caller, before
    // ticks or messages are touched.
    if (!(error instanceof NotAllowed)) throw error;
    tillMessages.noPermission(error.right);
    return false;
  }
  // The login has ended.
  if (job.state === 'idle') return false;
  const { failures, succeeded } = job;
  // Products that are gone count as failures in the message, but there is nothing left to try
  // again, so they aren't ticked.
  const failed = failures.filter((failure) => !isGone(failure)).map(({ item }) => item);
  // The order matters: first all that were handled are unticked, then the failed ones are ticked
  // again. With 5 products, `done` at 4 and one failure, the first 4 lose their tick, the failed
  // one regains it, and the fifth, not reached, keeps its own. The other way round, the failed one
  // would end up unticked.
  goods.list.tick(products.slice(0, job.done), false);
  goods.list.tick(failed, true);
  if (succeeded) CenteredToast.success(S(done, { count: succeeded }));
  // Can follow the success message, as a batch may succeed in part. Only the first reason is
  // given, for all failures together.
  if (failures.length) CenteredToast.error(S('product_management.batch_edit_failed', { count: failures.length, reason: failures[0]!.reason }));
  void goods.catchUp();
  // Goes by `failed` and not `failures`: if the only failures are products that are gone, the
  // answer is true and the edit dialog closes.
  return !failed.length;
}
