/*
 * Lists, adds, renames, sorts and deletes one kind of group, either categories or units, in a
 * panel that both kinds share. `GroupPanel` reads the whole list through a `Latest` and cuts it
 * into pages itself. The form for a new group and the cards write to the services on their own,
 * then await the panel's `change`, which reads the list again and tells the owner. What is typed
 * into a card stays a draft within that card until it is saved.
 */
import { observer } from 'mobx-react-lite';
import { useCallback, useEffect, useRef, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { deleteGroup, type Group, type GroupKind, mayKeep, productsInGroup, readGroups, rightToKeep, saveGroup, unitTypes } from '../../services/products/categories-and-units';
import { addChoice } from '../../services/products/product-choices';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { tillMessages } from '../cart/till-messages';
import { Latest } from '../kit/latest';
import { FailureNotice } from '../kit/notice';
import { TouchButton } from '../kit/touch-button';
import { VirtualKeyboardManager } from '../kit/virtual-keyboard';
import { allowSystemKeyboard } from '../shell/keys/system-keyboard-gate';
import { goToField } from '../shell/keys/text-field';
import { CheckIcon, KeyboardIcon, PlusIcon, TrashIcon } from '../shell/icons';
import { confirm } from '../shell/layers/confirm';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../shell/layers/navigator';
import { CenteredToast } from '../shell/messages/centered-toast';
import styles from './category-panel.module.css';

const perPage = 18;

interface PanelProps {
  /** After each change that was stored. */
  onChanged?: () => void;
  /** Where the panel stands in a page: its own button then leads back. */
  onClose?: () => void;
}

/** Where the shop adds, renames, sorts and deletes the categories of its goods. It fills its place. */
export const CategoryPanel = (props: PanelProps) => <GroupPanel kind="category" {...props} />;

/** The same for its units of measure. */
export const UnitPanel = (props: PanelProps) => <GroupPanel kind="unit" {...props} />;

export const showCategories = (): Promise<void> => ask(CategoryDialog, {}, { dismissible: false, name: 'CategoryDialog' });

/**
 * The panel gets no `onClose` here, so it shows neither a title nor a close button of its own; the
 * frame has both.
 */
const CategoryDialog = ({ close }: DialogProps<void>) => (
  <DialogFrame title={S('category_panel.title')} width={1200} height={600} onClose={() => close()}>
    <CategoryPanel />
  </DialogFrame>
);

const GroupPanel = observer(function GroupPanel({ kind, onChanged, onClose }: PanelProps & { kind: GroupKind }) {
  // Made by an initialiser function, so one `Latest` serves the panel through all its renders.
  const [list] = useState(() => new Latest<readonly Group[]>(true));
  const [page, setPage] = useState(0);
  // Kept the same between renders because the effect below depends on it: a new function each time
  // would read the list again after every render.
  const load = useCallback(() => list.ask(() => readGroups(kind)), [list, kind]);
  useEffect(() => {
    void load();
    return () => list.dispose();
  }, [list, load]);
  const { answer: groups, error } = list;
  // The list is read again before the owner hears of the change. The form and the cards await this
  // before they announce success.
  const change = async (): Promise<void> => {
    await load();
    onChanged?.();
  };
  // An empty list still counts as one page, so the footer reads 1 / 1. With 18 to a page, 19
  // groups make 2 pages.
  const pages = Math.max(Math.ceil((groups?.length ?? 0) / perPage), 1);
  // `page` may point past the end after a deletion. When 19 groups become 18, page index 1 is
  // shown as 0. The buttons below count from `shown`, so they go on from what is seen.
  const shown = Math.min(page, pages - 1);
  return (
    <div className={styles.panel} data-embedded={onClose && true}>
      <NewGroup kind={kind} hasTitle={!!onClose} onAdded={change} />
      {error ? (
        <FailureNotice error={error} retry={load} />
      ) : groups && !groups.length ? (
        <p className={styles.none}>{S(`${kind}_panel.no_data`)}</p>
      ) : (
        <ul className={styles.cards} aria-busy={!groups}>
          {groups?.slice(shown * perPage, (shown + 1) * perPage).map((group) => <GroupCard key={`${group.id} ${group.updatedAt}`} kind={kind} group={group} onChanged={change} />)}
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
        {onClose && <TouchButton onClick={onClose}>{S('common.close')}</TouchButton>}
      </footer>
    </div>
  );
});

function NewGroup({ kind, hasTitle, onAdded }: { kind: GroupKind; hasTitle: boolean; onAdded: () => Promise<void> }) {
  const [text, setText] = useState('');
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => {
    // Called by hand, since this field needs its own ref for the virtual keyboard too. The cards
    // pass the same function directly as a ref.
    const revoke = allowSystemKeyboard(field.current);
    return () => {
      revoke?.();
      // The virtual keyboard was opened for this field, so it goes when the field does.
      VirtualKeyboardManager.hide();
    };
  }, []);
  // Puts the cursor back into the field, found by its name, so that the text can be corrected at
  // once.
  const refuse = (message: string): void => {
    goToField('newGroup');
    CenteredToast.error(message);
  };
  const add = async (): Promise<void> => {
    // A name of spaces alone counts as empty, and spaces around a name are not stored.
    const name = text.trim();
    if (!name) return refuse(S(`${kind}_panel.name_empty`));
    try {
      const { isNew } = await addChoice(kind, { name, sortOrder: 0 });
      // `addChoice` also answers for a name that exists already; `isNew` tells the two cases
      // apart.
      if (!isNew) return refuse(S(`${kind}_panel.name_exists`, { name }));
      // Emptied only after the group was stored. A name that was refused stays in the field to be
      // changed.
      setText('');
      await onAdded();
      CenteredToast.success(S(`${kind}_panel.add_success`, { name }));
    } catch (error) {
      CenteredToast.error(S('category_panel.add_failed', { error: errorText(error) }));
    }
  };
  // The form itself never submits. Enter is caught on the field, except while an input method is
  // composing: there it confirms the characters and must not store a half-written name.
  return (
    <form className={styles.add} onSubmit={(event) => event.preventDefault()}>
      {hasTitle && <h2>{S(`${kind}_panel.title`)}</h2>}
      <input ref={field} name="newGroup" value={text} placeholder={S(`${kind}_panel.add_hint`)} aria-label={S(`${kind}_panel.add_hint`)} onChange={({ target }) => setText(target.value)} onKeyDown={({ key, nativeEvent }) => key === 'Enter' && !nativeEvent.isComposing && void add()} />
      <TouchButton icon={<KeyboardIcon size={22} />} onClick={() => VirtualKeyboardManager.show(field.current!)}>
        {S('product_management.keyboard')}
      </TouchButton>
      <TouchButton kind="primary" icon={<PlusIcon size={20} />} onClick={add}>
        {S('category_panel.add_btn')}
      </TouchButton>
    </form>
  );
}

/** What is typed here counts when it is saved. Everybody may read it. */
function GroupCard({ kind, group, onChanged }: { kind: GroupKind; group: Group; onChanged: () => Promise<void> }) {
  const { id } = group;
  // These states take the group's values only when the card is mounted. The list's key joins `id`
  // and `updatedAt`, so a group with a new `updatedAt` gets a new card with fresh drafts, while
  // the other cards keep what was typed.
  const [name, setName] = useState(group.name);
  const [sorting, setSorting] = useState(String(group.sortOrder));
  // The type button takes the first entry of `unitTypes` that differs from this one, so between
  // two entries it switches back and forth. For a category the value is handed on to `saveGroup`
  // unchanged.
  const [unitType, setUnitType] = useState(group.unitType);
  const allowed = mayKeep(kind);
  // Without the right, the buttons still react, but name the missing right instead of changing
  // anything. The fields are read-only then.
  const press = (change: () => Promise<void>) => () => (allowed ? change() : tillMessages.noPermission(rightToKeep(kind)));

  const save = async (): Promise<void> => {
    const newName = name.trim();
    if (!newName) return CenteredToast.error(S(`${kind}_panel.save_name_empty`));
    try {
      // The sorting field lets only digits through, so "007" is saved as 7 and an emptied field as
      // 0.
      await saveGroup(kind, { id, name: newName, sortOrder: Number(sorting) || 0, unitType });
      await onChanged();
      CenteredToast.success(S(`${kind}_panel.save_success`, { name: newName }));
    } catch (error) {
      // The cause goes into the log only; the cashier sees a general message.
      debugLog(`❌ 保存${newName}失败: ${String(error)}`);
      CenteredToast.error(S('category_panel.save_failed'));
    }
  };
  const remove = async (): Promise<void> => {
    try {
      // Counts by the stored name, not by the draft in the field: a name typed but not saved must
      // not make a group in use look empty.
      const count = await productsInGroup(kind, group.name);
      // A group that still has products is refused before the question is asked.
      if (count) return CenteredToast.error(S(`${kind}_panel.has_products`, { count }));
      const question = { title: S(`${kind}_panel.confirm_delete`), content: S(`${kind}_panel.confirm_delete_msg`, { name: group.name }), yes: S('common.delete'), danger: true };
      // Declining leaves the group, the list and the drafts as they are.
      if (!(await confirm(question))) return;
      await deleteGroup(kind, id);
      await onChanged();
      CenteredToast.success(S(`${kind}_panel.delete_success`, { name: group.name }));
    } catch (error) {
      debugLog(`❌ 删除${group.name}失败: ${String(error)}`);
      CenteredToast.error(S('category_panel.delete_failed'));
    }
  };
  return (
    <li className={styles.card}>
      <input ref={allowSystemKeyboard} readOnly={!allowed} value={name} aria-label={S(`${kind}_panel.name`)} onChange={({ target }) => setName(target.value)} />
      {kind === 'unit' && (
        <button type="button" className={styles.type} disabled={!allowed} aria-label={S('unit_panel.type')} onClick={() => setUnitType(unitTypes.find((other) => other !== unitType)!)}>
          {S(unitType === '称重' ? 'unit_panel.weighed' : 'unit_panel.ordinary')}
        </button>
      )}
      <input ref={allowSystemKeyboard} className={styles.sorting} data-figure readOnly={!allowed} value={sorting} inputMode="numeric" aria-label={S('category_panel.sorting')} onChange={({ target }) => setSorting(target.value.replace(/\D/g, ''))} />
      <TouchButton kind={allowed ? 'go' : 'plain'} aria-label={S('category_panel.save_btn')} icon={<CheckIcon size={22} />} onClick={press(save)} />
      <TouchButton kind={allowed ? 'danger' : 'plain'} aria-label={S('category_panel.delete_btn')} icon={<TrashIcon size={22} />} onClick={press(remove)} />
    </li>
  );
}
