import { memo, type ReactNode, useEffect, useRef, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { BoxIcon, SearchIcon, TrashIcon } from '../shell/icons';
import { allowSystemKeyboard } from '../shell/keys/system-keyboard-gate';
import styles from './line-table.module.css';
import { useRowsInSight } from './rows-in-sight';
import { TouchButton } from './touch-button';

export interface LineColumn<Line> {
  key: string;
  title: ReactNode;
  /** A track of a grid: `84px`, `1fr`. */
  width: string;
  /** `end` for figures. */
  align?: 'end';
  cell: (line: Line, index: number) => ReactNode;
}

interface LineTableProps<Line> {
  /** Made once for an open form, so that a changed line doesn't draw the others anew. */
  columns: readonly LineColumn<Line>[];
  lines: readonly Line[];
  keyOf: (line: Line) => number | string;
  /** New goods stand out. */
  isNew?: (line: Line) => boolean;
  empty: ReactNode;
  onRemove: (line: Line) => void;
  /** A code that was typed or scanned into the field below the lines. */
  onCode: (code: string) => void;
  /** Opens the picker. */
  onPick?: () => unknown;
  scanHint?: string;
  scanNote?: string;
  totals?: ReactNode;
}

/** All of one height, so that only those in sight are drawn: a delivery may have hundreds. */
const rowHeight = 53;

/** The lines of a document. Only they scroll: head, scan field and totals stay in sight. */
export function LineTable<Line>({ columns, lines, keyOf, isNew, empty, onRemove, onCode, onPick, scanHint, scanNote, totals }: LineTableProps<Line>) {
  const rows = useRef<HTMLDivElement>(null);
  const { first, last, onScroll } = useRowsInSight(rows, lines, rowHeight, { showsAdded: true });
  const removal = useRef(onRemove);
  useEffect(() => void (removal.current = onRemove));
  const [remove] = useState(() => (line: Line) => removal.current(line));
  const gridTemplateColumns = [...columns.map(({ width }) => width), '44px'].join(' ');
  return (
    <div className={styles.table}>
      <div className={styles.head} style={{ gridTemplateColumns }}>
        {columns.map(({ key, title, align }) => (
          <span key={key} data-align={align}>
            {title}
          </span>
        ))}
      </div>
      <div ref={rows} className={styles.rows} onScroll={onScroll}>
        {lines.length === 0 && <p>{empty}</p>}
        <div style={{ height: lines.length * rowHeight }}>
          {lines.slice(first, last + 1).map((line, place) => (
            <LineRow key={keyOf(line)} line={line} index={first + place} isNew={isNew?.(line) ?? false} columns={columns} gridTemplateColumns={gridTemplateColumns} onRemove={remove} />
          ))}
        </div>
      </div>
      <ScanField hint={scanHint} note={scanNote} onCode={onCode} onPick={onPick} />
      {totals && <div className={styles.totals}>{totals}</div>}
    </div>
  );
}

interface LineRowProps<Line> {
  line: Line;
  index: number;
  isNew: boolean;
  columns: readonly LineColumn<Line>[];
  gridTemplateColumns: string;
  onRemove: (line: Line) => void;
}

/** Drawn anew only when it has changed, where the columns are made once. */
const LineRow = memo(function LineRow<Line>({ line, index, isNew, columns, gridTemplateColumns, onRemove }: LineRowProps<Line>) {
  return (
    <div className={styles.row} data-new={isNew || undefined} style={{ gridTemplateColumns, height: rowHeight, top: index * rowHeight }}>
      {columns.map(({ key, align, cell }) => (
        <div key={key} data-align={align}>
          {cell(line, index)}
        </div>
      ))}
      <TouchButton kind="softDanger" size="small" className={styles.icon} aria-label={S('common.delete')} icon={<TrashIcon size={20} />} onClick={() => onRemove(line)} />
    </div>
  );
}) as <Line>(props: LineRowProps<Line>) => ReactNode;

interface ScanFieldProps {
  hint?: string;
  note?: string;
  onCode: (code: string) => void;
  onPick?: () => unknown;
}

/** For codes that are typed; scanned ones go to the document itself. It is empty again before anybody looks the code up. */
function ScanField({ hint = S('inventory.scan_or_enter_barcode'), note = S('inventory.scan_auto_add'), onCode, onPick }: ScanFieldProps) {
  const [text, setText] = useState('');
  const take = (): void => {
    const code = text.trim();
    setText('');
    if (code) onCode(code);
  };
  return (
    <div className={styles.scan}>
      <label>
        <input data-next-code autoFocus value={text} placeholder={hint} aria-label={hint} autoComplete="off" onChange={({ target }) => setText(target.value)} onKeyDown={({ key }) => key === 'Enter' && take()} />
        <button type="button" aria-label={S('common.search')} onClick={take}>
          <SearchIcon size={20} />
        </button>
      </label>
      <span>{note}</span>
      {onPick && <TouchButton kind="soft" size="small" className={styles.icon} aria-label={S('inventory.manual_select')} icon={<BoxIcon size={20} />} onClick={onPick} />}
    </div>
  );
}

interface LineFieldProps {
  label: string;
  value: string;
  onChange: (text: string) => void;
  /** Stands before it: `¥`. */
  unit?: string;
  isFigure?: boolean;
  /** Of a value that can't be read. */
  isWrong?: boolean;
}

/** What can be changed in a line. It tells of each key, also of one that writes what stood there. */
export const LineField = ({ label, value, onChange, unit, isFigure = false, isWrong = false }: LineFieldProps) => (
  <label className={styles.field} data-figure={isFigure || undefined} data-wrong={isWrong || undefined}>
    {unit && <small>{unit}</small>}
    <input ref={allowSystemKeyboard} aria-label={label} autoComplete="off" inputMode={isFigure ? 'decimal' : undefined} value={value} onInput={({ currentTarget }) => onChange(currentTarget.value)} onFocus={({ target }) => isFigure && target.select()} />
  </label>
);
