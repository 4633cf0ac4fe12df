import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { KeyboardIcon } from '../shell/icons';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../shell/layers/navigator';
import { SearchField } from './section-bar';
import styles from './pick-dialog.module.css';
import { useRowsInSight } from './rows-in-sight';
import { Tick } from './tick';
import { TouchButton } from './touch-button';
import { VirtualKeyboardManager } from './virtual-keyboard';

export interface PickQuestion<Row> {
  title: string;
  searchHint: string;
  /** What a search finds; everything for an empty text. All of it may be long: only what is in sight is drawn. */
  find: (text: string) => readonly Row[];
  keyOf: (row: Row) => number | string;
  name: (row: Row) => ReactNode;
  /** Stands smaller below the name. */
  note?: (row: Row) => ReactNode;
  /** At the end of the line: a price. */
  end?: (row: Row) => ReactNode;
  /** Ticked from the start, also where a search does not show them. */
  ticked?: readonly Row[];
  confirmLabel?: string;
}

const rowHeight = 60;

/** Some rows of a long list, searched and ticked; what is ticked outlasts the search. Nothing where it is dismissed. */
export const pickSome = <Row,>(question: PickQuestion<Row>): Promise<readonly Row[] | undefined> => ask(PickDialog<Row>, question, { name: 'PickDialog' });

function PickDialog<Row>({ title, searchHint, find, keyOf, name, note, end, ticked, confirmLabel = S('common.confirm'), close }: PickQuestion<Row> & DialogProps<readonly Row[]>) {
  const [text, setText] = useState('');
  const [chosen, setChosen] = useState(() => new Map(ticked?.map((row) => [keyOf(row), row])));
  const rows = useMemo(() => find(text.trim()), [find, text]);
  const search = useRef<HTMLDivElement>(null);
  useEffect(() => VirtualKeyboardManager.hide, []);
  const view = useRef<HTMLDivElement>(null);
  const { first, last, onScroll } = useRowsInSight(view, rows, rowHeight);
  const toggle = (row: Row): void => {
    const next = new Map(chosen);
    if (!next.delete(keyOf(row))) next.set(keyOf(row), row);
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
          <SearchField value={text} placeholder={searchHint} onChange={setText} />
          <TouchButton size="small" icon={<KeyboardIcon size={22} />} aria-label={S('product_management.virtual_keyboard')} onClick={() => VirtualKeyboardManager.show(search.current!.querySelector('input')!)} />
        </div>
        <div ref={view} className={styles.rows} onScroll={onScroll}>
          {rows.length === 0 && <p>{S('common.no_data')}</p>}
          <div style={{ height: rows.length * rowHeight }}>
            {rows.slice(first, last + 1).map((row, place) => (
              <button type="button" key={keyOf(row)} role="checkbox" aria-checked={chosen.has(keyOf(row))} style={{ height: rowHeight, top: (first + place) * rowHeight }} onClick={() => toggle(row)}>
                <Tick isOn={chosen.has(keyOf(row))} />
                <span>
                  <b>{name(row)}</b>
                  {note && <small>{note(row)}</small>}
                </span>
                {end?.(row)}
              </button>
            ))}
          </div>
        </div>
      </div>
    </DialogFrame>
  );
}
