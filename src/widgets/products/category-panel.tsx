import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { Category } from '../../models/category';
import { deleteCategory, productsInCategory, readCategories, saveCategory } from '../../services/products/edit-category';
import { findOrAddChoice } from '../../services/products/product-choices';
import { PermissionService } from '../../services/session/permission-service';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { tillMessages } from '../cart/till-messages';
import { TouchButton } from '../kit/touch-button';
import { allowSystemKeyboard } from '../shell/keys/system-keyboard-gate';
import { CheckIcon, PlusIcon, TrashIcon } from '../shell/icons';
import { confirm } from '../shell/layers/confirm';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../shell/layers/navigator';
import { CenteredToast } from '../shell/messages/centered-toast';
import styles from './category-panel.module.css';

const perPage = 18;

/** Where the shop adds, renames, sorts and deletes the categories of its goods. */
export const showCategories = (): Promise<void> => ask(CategoryDialog, {}, { dismissible: false, name: 'CategoryDialog' });

const CategoryDialog = ({ close }: DialogProps<void>) => (
  <DialogFrame title={S('category_panel.title')} width={1200} height={600} onClose={() => close()}>
    <CategoryPanel />
  </DialogFrame>
);

function CategoryPanel() {
  const [categories, setCategories] = useState<readonly Category[] | null>(null);
  const [page, setPage] = useState(0);
  const load = async (): Promise<void> => setCategories(await readCategories());
  useEffect(() => void readCategories().then(setCategories), []);
  const pages = Math.max(Math.ceil((categories?.length ?? 0) / perPage), 1);
  const shown = Math.min(page, pages - 1);
  return (
    <div className={styles.panel}>
      <NewCategory onAdded={load} />
      {categories && !categories.length ? (
        <p className={styles.none}>{S('category_panel.no_data')}</p>
      ) : (
        <ul className={styles.cards} aria-busy={!categories}>
          {categories?.slice(shown * perPage, (shown + 1) * perPage).map((category) => <CategoryCard key={`${category.id} ${category.updatedAt}`} category={category} onChanged={load} />)}
        </ul>
      )}
      <footer className={styles.pages}>
        <TouchButton disabled={shown === 0} onClick={() => setPage(shown - 1)}>
          {S('category_panel.prev_page')}
        </TouchButton>
        <bdi dir="ltr">{`${shown + 1} / ${pages}`}</bdi>
        <TouchButton disabled={shown === pages - 1} onClick={() => setPage(shown + 1)}>
          {S('category_panel.next_page')}
        </TouchButton>
      </footer>
    </div>
  );
}

function NewCategory({ onAdded }: { onAdded: () => Promise<void> }) {
  const [text, setText] = useState('');
  const add = async (): Promise<void> => {
    const name = text.trim();
    if (!name) return CenteredToast.error(S('category_panel.name_empty'));
    try {
      const { isNew } = await findOrAddChoice('category', { name, sortOrder: 0 });
      if (!isNew) return CenteredToast.error(S('category_panel.name_exists', { name }));
      setText('');
      await onAdded();
      CenteredToast.success(S('category_panel.add_success', { name }));
    } catch (error) {
      CenteredToast.error(S('category_panel.add_failed', { error: errorText(error) }));
    }
  };
  return (
    <form className={styles.add} onSubmit={(event) => event.preventDefault()}>
      <input ref={allowSystemKeyboard} value={text} placeholder={S('category_panel.add_hint')} aria-label={S('category_panel.add_hint')} onChange={({ target }) => setText(target.value)} onKeyDown={({ key, nativeEvent }) => key === 'Enter' && !nativeEvent.isComposing && void add()} />
      <TouchButton kind="primary" icon={<PlusIcon size={20} />} onClick={add}>
        {S('category_panel.add_btn')}
      </TouchButton>
    </form>
  );
}

/** What is typed here counts when it is saved. Everybody may read it. */
function CategoryCard({ category, onChanged }: { category: Category; onChanged: () => Promise<void> }) {
  const [name, setName] = useState(category.name);
  const [sorting, setSorting] = useState(String(category.sortOrder));
  const id = category.id!;
  const allowed = shared(PermissionService).canManageCategory;
  const press = (change: () => Promise<void>) => () => (allowed ? change() : tillMessages.noPermission('分类管理'));

  const save = async (): Promise<void> => {
    const newName = name.trim();
    if (!newName) return CenteredToast.error(S('category_panel.save_name_empty'));
    try {
      await saveCategory(id, { name: newName, sortOrder: Number(sorting) || 0 });
      await onChanged();
      CenteredToast.success(S('category_panel.save_success', { name: newName }));
    } catch (error) {
      debugLog(`❌ 保存分类失败: ${String(error)}`);
      CenteredToast.error(S('category_panel.save_failed'));
    }
  };
  const remove = async (): Promise<void> => {
    try {
      const count = await productsInCategory(category.name);
      if (count) return CenteredToast.error(S('category_panel.has_products', { count }));
      const question = { title: S('category_panel.confirm_delete'), content: S('category_panel.confirm_delete_msg', { name: category.name }), yes: S('common.delete'), danger: true };
      if (!(await confirm(question))) return;
      await deleteCategory(id);
      await onChanged();
      CenteredToast.success(S('category_panel.delete_success', { name: category.name }));
    } catch (error) {
      debugLog(`❌ 删除分类失败: ${String(error)}`);
      CenteredToast.error(S('category_panel.delete_failed'));
    }
  };
  return (
    <li className={styles.card}>
      <input ref={allowSystemKeyboard} readOnly={!allowed} value={name} aria-label={S('category_panel.name')} onChange={({ target }) => setName(target.value)} />
      <input className={styles.sorting} readOnly={!allowed} value={sorting} inputMode="numeric" aria-label={S('category_panel.sorting')} onChange={({ target }) => setSorting(target.value.replace(/\D/g, ''))} />
      <TouchButton kind={allowed ? 'go' : 'plain'} aria-label={S('category_panel.save_btn')} icon={<CheckIcon size={22} />} onClick={press(save)} />
      <TouchButton kind={allowed ? 'danger' : 'plain'} aria-label={S('category_panel.delete_btn')} icon={<TrashIcon size={22} />} onClick={press(remove)} />
    </li>
  );
}
