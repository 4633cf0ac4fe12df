import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { KeyboardIcon } from '../shell/icons';
import { goToFirst } from '../shell/keys/text-field';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../shell/layers/navigator';
import { Dropdown, type DropdownChoice } from './dropdown';
import { Latest } from './latest';
import styles from './pick-dialog.module.css';
import { SearchField } from './section-bar';
import { Tick } from './tick';
import { TickList } from './tick-list';
import { TouchButton } from './touch-button';
import { VirtualKeyboardManager } from './virtual-keyboard';

export interface PickQuestion<Row> {
  title: string;
  searchHint: string;
  /** What a search finds, here or in the database; everything for an empty text. All of it may be long: only what is in sight is drawn. */
  find: (text: string, group: string) => readonly Row[] | Promise<readonly Row[]>;
  /** What the rows can be narrowed down to; the first is chosen at the start. */
  groups?: readonly DropdownChoice<string>[];
  /** Whether all that is shown can be ticked at once. */
  ticksAll?: boolean;
  keyOf: (row: Row) => number | string;
  name: (row: Row) => ReactNode;
  /** Stands smaller below the name. */
  note?: (row: Row) => ReactNode;
  /** At the end of the line: a price. */
  end?: (row: Row) => ReactNode;
  /** Ticked from the start, also where a search does not show them. */
  ticked?: readonly Row[];
  confirmLabel?: string;
  /** What the list leaves out, and why. */
  hint?: string;
  /** Stands there where nothing is found. */
  empty?: ReactNode;
}

/** Some rows of a long list, searched and ticked; what is ticked outlasts the search. Nothing where it is dismissed. */
export const pickSome = <Row,>(question: PickQuestion<Row>): Promise<readonly Row[] | undefined> => ask(PickDialog<Row>, question, { name: 'PickDialog' });

const PickDialog = observer(function PickDialog<Row>({ title, searchHint, find, groups, ticksAll, keyOf, name, note, end, ticked, confirmLabel = S('common.confirm'), hint, empty = S('common.no_data'), close }: PickQuestion<Row> & DialogProps<readonly Row[]>) {
  const [text, setText] = useState('');
  const [chosen, setChosen] = useState(() => new Map(ticked?.map((row) => [keyOf(row), row])));
  const [group, setGroup] = useState(groups?.[0]?.value ?? '');
  const [found] = useState(() => new Latest<readonly Row[]>());
  useEffect(() => {
    void found.ask(() => find(text.trim(), group));
    return () => found.dispose();
  }, [found, find, text, group]);
  const rows = found.answer ?? [];
  const search = useRef<HTMLDivElement>(null);
  useEffect(() => {
    goToFirst(() => search.current?.querySelectorAll('[data-codes]'));
    return VirtualKeyboardManager.hide;
  }, []);
  const toggle = (row: Row): void => {
    const next = new Map(chosen);
    if (!next.delete(keyOf(row))) next.set(keyOf(row), row);
    setChosen(next);
  };
  const isAllTicked = rows.length > 0 && rows.every((row) => chosen.has(keyOf(row)));
  const toggleAll = (): void => {
    const next = new Map(chosen);
    for (const row of rows) if (isAllTicked) next.delete(keyOf(row));
    else next.set(keyOf(row), row);
    setChosen(next);
  };
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="primary" onClick={() => close([...chosen.values()])}>
        {confirmLabel} ({chosen.size})
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={title} width={640} height={680} actions={actions}>
      <div className={styles.body}>
        <div ref={search} className={styles.search}>
          {groups && <Dropdown choices={groups} value={group} onChange={setGroup} width={180} />}
          <SearchField value={text} placeholder={searchHint} onChange={setText} />
          <TouchButton size="small" icon={<KeyboardIcon size={22} />} aria-label={S('product_management.virtual_keyboard')} onClick={() => VirtualKeyboardManager.show(search.current!.querySelector('input[data-codes]')!)} />
        </div>
        {ticksAll && (
          <button type="button" className={styles.all} role="checkbox" aria-checked={isAllTicked} onClick={toggleAll}>
            <Tick isOn={isAllTicked} />
            {S('common.tick_all')}
            <small dir="ltr">
              {chosen.size} / {rows.length}
            </small>
          </button>
        )}
        <TickList rows={rows} keyOf={keyOf} name={name} note={note} end={end} isTicked={(row) => chosen.has(keyOf(row))} onToggle={toggle} empty={found.error ? S('common.load_failed') : found.answer && empty} />
        {hint && <small>{hint}</small>}
      </div>
    </DialogFrame>
  );
}) as <Row>(props: PickQuestion<Row> & DialogProps<readonly Row[]>) => ReactNode;
