/*
 * Draws the editor for the option groups of one kind: the known groups beside a form for the
 * current one. The parts share one `OptionGroupDraft`, which holds what is typed, so opening a
 * group in the list fills the form without any callback between them. Saving reads the draft first
 * and goes to the store only if it can be read; otherwise the field at fault is brought up. While
 * a save or a deletion runs, `isSaving` locks the controls.
 */
import { Switch } from '@mantine/core';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { OptionGroup, OptionKind } from '../../../services/products/option-groups';
import { errorText } from '../../../utils/error-text';
import fields from '../../kit/fields.module.css';
import { FailureNotice } from '../../kit/notice';
import { Tick } from '../../kit/tick';
import { TouchButton } from '../../kit/touch-button';
import { Wheel } from '../../kit/wheel';
import { BackIcon, PlusIcon, TrashIcon } from '../../shell/icons';
import { allowSystemKeyboard } from '../../shell/keys/system-keyboard-gate';
import { goToField } from '../../shell/keys/text-field';
import { confirm } from '../../shell/layers/confirm';
import { CenteredToast } from '../../shell/messages/centered-toast';
import { kindName, OptionGroupDraft, type OptionLine } from './option-group-draft';
import styles from './option-group-panel.module.css';
import { groupTemplates } from './templates';

/** Where the shop keeps what its goods can be had with: sizes and the like, or ways of making them. It fills its place. */
export const OptionGroupPanel = observer(function OptionGroupPanel({ kind: of, onBack }: { kind: OptionKind; onBack: () => void }) {
  // Made once per mounting, so the draft keeps the kind it was given first; showing another kind
  // takes a fresh mounting.
  const [draft] = useState(() => new OptionGroupDraft(of));
  // The promise is not awaited: a failed load shows through `draft.groups.error` in the list,
  // which offers a retry.
  useEffect(() => {
    void draft.load();
    return () => draft.dispose();
  }, [draft]);
  const kind = kindName(of);
  const { isSaving, id } = draft;
  const save = async (): Promise<void> => {
    // `read` answers with either a group or a message, and the presence of `message` tells them
    // apart.
    const group = draft.read();
    if ('message' in group) {
      // The field is found by its input name, such as `count` or `extra 6`. The names that `read`
      // builds must therefore match those in `Editor` and `Line`.
      goToField(group.field);
      return CenteredToast.error(group.message);
    }
    try {
      await draft.save(group);
      // `id` is the value from the rendering in which the button was pressed. By now the draft has
      // taken the stored id, yet a new group still has null here and is reported as added.
      CenteredToast.success(S(id === null ? 'option_groups.added' : 'option_groups.updated', { kind, name: group.name }));
    } catch (error) {
      CenteredToast.error(S('option_groups.save_failed', { error: errorText(error) }));
    }
  };
  // The disabled fieldset locks the inputs and buttons of list and editor in one go. The header
  // stands outside it, so its buttons need `isSaving` themselves. `draft.begin` can be passed bare
  // because the draft binds its methods.
  return (
    <section className={styles.panel}>
      <header className={styles.head}>
        <TouchButton size="small" icon={<BackIcon size={20} />} disabled={isSaving} onClick={onBack}>
          {S('option_groups.back')}
        </TouchButton>
        <h2>{S(id === null ? 'option_groups.title' : 'option_groups.edit', { kind })}</h2>
        <TouchButton size="small" icon={<PlusIcon size={20} />} disabled={isSaving} onClick={draft.begin}>
          {S('option_groups.new', { kind })}
        </TouchButton>
        <TouchButton size="small" kind="primary" busy={isSaving} onClick={save}>
          {S(id === null ? 'common.save' : 'option_groups.save_changes')}
        </TouchButton>
      </header>
      <fieldset className={styles.body} disabled={isSaving}>
        <GroupList draft={draft} />
        <Editor draft={draft} />
      </fieldset>
    </section>
  );
});

/**
 * Lists the stored groups, opens one on a press and deletes one after a question. It reads
 * `draft.groups` and `draft.id`, so it redraws itself when a save or deletion has reloaded the
 * list.
 */
const GroupList = observer(function GroupList({ draft }: { draft: OptionGroupDraft }) {
  const { answer, error } = draft.groups;
  const kind = kindName(draft.kind);
  const remove = async ({ id, name }: OptionGroup): Promise<void> => {
    if (!(await confirm({ title: S('common.delete'), content: S('option_groups.delete_question', { kind, name }), yes: S('common.delete'), danger: true }))) return;
    try {
      // A listed group comes from the store and so has its id; null belongs to one still being
      // entered. Reloading the list is part of `delete`, so the success message comes after it.
      await draft.delete(id!);
      CenteredToast.success(S('option_groups.deleted', { kind, name }));
    } catch (error) {
      CenteredToast.error(S('option_groups.delete_failed', { error: errorText(error) }));
    }
  };
  // An answer wins over an error: the failure notice appears only while there is no list at all,
  // and the wheel while there is neither. An empty list counts as an answer and gets its own text.
  // While a new group is entered `draft.id` is null, so no stored group is marked as current.
  return (
    <aside className={styles.groups}>
      <h3>{S('option_groups.known', { kind })}</h3>
      {answer?.map((group) => (
        <div key={group.id} className={styles.group} aria-current={group.id === draft.id || undefined}>
          <button type="button" onClick={() => draft.open(group)}>
            {group.name}
          </button>
          <button type="button" aria-label={`${S('common.delete')} ${group.name}`} onClick={() => void remove(group)}>
            <TrashIcon size={20} />
          </button>
        </div>
      ))}
      {answer?.length === 0 && <p>{S('option_groups.none', { kind })}</p>}
      {!answer && (error ? <FailureNotice error={error} retry={draft.load} /> : <Wheel size={32} />)}
    </aside>
  );
});

/**
 * The form for the current group. Inputs show the draft's text and write each change straight
 * back, so there is no local state to keep in step when a group is opened or a template is used.
 */
const Editor = observer(function Editor({ draft }: { draft: OptionGroupDraft }) {
  const kind = kindName(draft.kind);
  const add = (): void => {
    draft.addLine();
    // The key is read after `addLine` has replaced the array, so `at(-1)` is the new line and its
    // name field is the one to go to.
    goToField(`name ${draft.lines.at(-1)!.key}`);
  };
  const templates = groupTemplates[draft.kind];
  // The first two template names serve as examples in the placeholder of the name field; with a
  // single template it is just that one.
  const examples = templates.slice(0, 2).map(([name]) => name).join('、');
  // Pressing a template replaces all option lines, including those typed or opened before, and
  // their ids go with them. The count is plain text here, with `inputMode` merely suggesting a
  // keyboard, so letters can get in and `read` has to check it.
  return (
    <div className={styles.editor}>
      <label className={styles.name}>
        <span>
          <i>*</i> {S('option_groups.name', { kind })}
        </span>
        <input ref={allowSystemKeyboard} className={fields.box} name="name" value={draft.name} placeholder={S('option_groups.name_hint', { kind, examples })} onChange={({ target }) => draft.set({ name: target.value })} />
      </label>
      <div className={styles.templates}>
        <span>{S('option_groups.templates')}</span>
        {templates.map(([name, options]) => (
          <TouchButton key={name} size="small" kind="soft" onClick={() => draft.useTemplate(name, options)}>
            {name}
          </TouchButton>
        ))}
      </div>
      <div className={styles.rules}>
        <Switch label={S('option_groups.required')} checked={draft.isRequired} onChange={({ currentTarget }) => draft.set({ isRequired: currentTarget.checked })} />
        <label>
          {S('option_groups.count')}
          <input ref={allowSystemKeyboard} className={fields.box} name="count" data-figure inputMode="numeric" value={draft.count} placeholder="1" onChange={({ target }) => draft.set({ count: target.value })} />
        </label>
      </div>
      <div className={styles.lines}>
        <header>
          <span>{S('option_groups.option_name', { kind })}</span>
          <span>{S('option_groups.extra')}</span>
          <span>{S('option_groups.multi')}</span>
          <span>{S('option_groups.actions')}</span>
        </header>
        {draft.lines.map((line) => (
          <Line key={line.key} draft={draft} line={line} />
        ))}
      </div>
      <TouchButton wide icon={<PlusIcon size={20} />} onClick={add}>
        {S('option_groups.add_option', { kind })}
      </TouchButton>
    </div>
  );
});

/**
 * One option as a row of inputs. It is no observer and needs none: `setLine`, `addLine` and
 * `removeLine` replace `draft.lines`, which redraws `Editor` and with it each row. Wrapping it in
 * `memo` would leave the delete button stale, as it depends on the number of lines.
 */
function Line({ draft, line: { key, name, extra, isMulti } }: { draft: OptionGroupDraft; line: OptionLine }) {
  const kind = kindName(draft.kind);
  // The line's key is part of the input names, which keeps them distinct and lets `goToField`
  // reach a certain row. Deleting is disabled at one line because `read` needs a first line to
  // point at. With `tabIndex` -1 the button is skipped by the Tab key, which moves from the tick
  // to the next row.
  return (
    <div>
      <input ref={allowSystemKeyboard} className={fields.box} name={`name ${key}`} value={name} placeholder={S('option_groups.option_hint', { kind })} aria-label={S('option_groups.option_name', { kind })} onChange={({ target }) => draft.setLine(key, { name: target.value })} />
      <input ref={allowSystemKeyboard} className={fields.box} name={`extra ${key}`} data-figure dir="ltr" inputMode="decimal" value={extra} placeholder="0.00" aria-label={S('option_groups.extra')} onChange={({ target }) => draft.setLine(key, { extra: target.value })} />
      <button type="button" className={styles.tick} role="checkbox" aria-checked={isMulti} aria-label={S('option_groups.multi')} onClick={() => draft.setLine(key, { isMulti: !isMulti })}>
        <Tick isOn={isMulti} />
      </button>
      <TouchButton size="small" kind="softDanger" tabIndex={-1} disabled={draft.lines.length === 1} onClick={() => draft.removeLine(key)}>
        {S('common.delete')}
      </TouchButton>
    </div>
  );
}
