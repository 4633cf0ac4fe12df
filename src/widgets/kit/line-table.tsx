import { type FocusEvent, type KeyboardEvent, memo, type ReactNode, type Ref, useEffect, useEffectEvent, useRef, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { shared } from '../../utils/registry';
import { BoxIcon, SearchIcon, TrashIcon } from '../shell/icons';
import { KeyPace } from '../shell/keys/key-pace';
import { useLayerRules } from '../shell/keys/keyboard';
import { allowSystemKeyboard } from '../shell/keys/system-keyboard-gate';
import { goToField, goToFirst } from '../shell/keys/text-field';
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
  /** A code that was scanned, wherever the cursor is. Answers the key of its line, if it has one. */
  onCode: (code: string) => Promise<number | string | undefined>;
  /** What was typed into the field for codes. Answers the key of a line to which the cursor goes. */
  onTyped: (text: string) => Promise<number | string | undefined>;
  /** Enter has ended what was typed into a figure. `before`: its line, as it stood when the cursor came there. */
  onFigure: (text: string, before: Line) => void;
  /** Opens the picker. */
  onPick?: () => unknown;
  scanHint?: string;
  scanNote?: string;
  totals?: ReactNode;
}

/** To the field for codes of the document in front. */
export const goToCodes = (): void => goToField('next-code');

/** All of one height, so that only those in sight are drawn: a delivery may have hundreds. */
const rowHeight = 53;

/** Its line stays, with what is typed there, wherever the others are scrolled to. One that moves draws nothing anew. */
class Cursor {
  line?: string;

  readonly follow = ({ target }: FocusEvent): void => {
    this.line = target.closest<HTMLElement>('[data-line]')?.dataset.line;
  };
}

/** The lines of a document. Only they scroll: head, scan field and totals stay in sight. */
export function LineTable<Line>({ columns, lines, keyOf, isNew, empty, onRemove, onCode, onTyped, onFigure, onPick, scanHint, scanNote, totals }: LineTableProps<Line>) {
  const rows = useRef<HTMLDivElement>(null);
  const { first, last, onScroll } = useRowsInSight(rows, lines, rowHeight, { showsAdded: true });
  const [cursor] = useState(() => new Cursor());
  const held = lines.findIndex((line) => String(keyOf(line)) === cursor.line);
  // One more above and below, for Tab to lead to.
  const isDrawn = (index: number): boolean => (index >= first - 1 && index <= last + 1) || (held >= 0 && Math.abs(index - held) <= 1);
  const latest = useRef({ onRemove, onFigure });
  useEffect(() => void (latest.current = { onRemove, onFigure }));
  const [actions] = useState(() => ({
    remove(line: Line): void {
      latest.current.onRemove(line);
      goToCodes();
    },
    endFigure(text: string, before: Line): void {
      latest.current.onFigure(text, before);
      goToCodes();
    },
  }));
  const codes = useRef<HTMLInputElement>(null);
  const lastScan = useRef(0);
  const [scanned, setScanned] = useState<{ key: number | string } | null>(null);
  // Once the scanner rests, what is typed is how much of it there is, unless somebody types elsewhere by then.
  const takeScan = async (code: string): Promise<void> => {
    const scan = ++lastScan.current;
    const field = codes.current!;
    field.focus();
    field.select();
    const { value } = field;
    const key = await onCode(code);
    await shared(KeyPace).pause();
    if (key !== undefined && scan === lastScan.current && document.activeElement === field && field.value === value) setScanned({ key });
  };
  useLayerRules({ scans: (code) => void takeScan(code) });
  const takeTyped = async (text: string): Promise<void> => {
    const key = await onTyped(text);
    if (key !== undefined) setScanned({ key });
  };
  const showScanned = useEffectEvent((key: number | string) => {
    const index = lines.findIndex((line) => keyOf(line) === key);
    if (index < first || index > last) rows.current!.scrollTo({ top: index * rowHeight });
    goToFirst(() => rows.current?.querySelectorAll(`[data-line="${key}"] [name=quantity]`));
  });
  useEffect(() => {
    if (scanned) showScanned(scanned.key);
  }, [scanned]);
  const gridTemplateColumns = [...columns.map(({ width }) => width), '44px'].join(' ');
  return (
    <div className={styles.table}>
      <div className={styles.lines}>
        <div className={styles.head} style={{ gridTemplateColumns }}>
          {columns.map(({ key, title, align }) => (
            <span key={key} data-align={align}>
              {title}
            </span>
          ))}
        </div>
        <div ref={rows} className={styles.rows} onScroll={onScroll} onFocus={cursor.follow}>
          {lines.length === 0 && <p>{empty}</p>}
          <div style={{ height: lines.length * rowHeight }}>
            {lines.map((line, index) => isDrawn(index) && <LineRow key={keyOf(line)} name={keyOf(line)} line={line} index={index} isNew={isNew?.(line) ?? false} columns={columns} gridTemplateColumns={gridTemplateColumns} {...actions} />)}
          </div>
        </div>
      </div>
      <ScanField inputRef={codes} hint={scanHint} note={scanNote} onCode={takeTyped} onPick={onPick} />
      {totals && <div className={styles.totals}>{totals}</div>}
    </div>
  );
}

interface LineRowProps<Line> {
  /** Its key. */
  name: number | string;
  line: Line;
  index: number;
  isNew: boolean;
  columns: readonly LineColumn<Line>[];
  gridTemplateColumns: string;
  remove: (line: Line) => void;
  endFigure: (text: string, before: Line) => void;
}

/** Drawn anew only when it has changed, where the columns are made once. */
const LineRow = memo(function LineRow<Line>({ name, line, index, isNew, columns, gridTemplateColumns, remove, endFigure }: LineRowProps<Line>) {
  const before = useRef(line);
  const takeEnter = ({ key, target, nativeEvent }: KeyboardEvent): void => {
    if (key === 'Enter' && !nativeEvent.isComposing && target instanceof HTMLInputElement && target.closest('[data-figure]')) endFigure(target.value, before.current);
  };
  return (
    <div className={styles.row} data-line={name} onFocus={() => (before.current = line)} onKeyDown={takeEnter} data-new={isNew || undefined} style={{ gridTemplateColumns, height: rowHeight, top: index * rowHeight }}>
      {columns.map(({ key, align, cell }) => (
        <div key={key} data-align={align}>
          {cell(line, index)}
        </div>
      ))}
      <TouchButton kind="softDanger" size="small" className={styles.icon} aria-label={S('common.delete')} tabIndex={-1} icon={<TrashIcon size={20} />} onClick={() => remove(line)} />
    </div>
  );
}) as <Line>(props: LineRowProps<Line>) => ReactNode;

interface ScanFieldProps {
  inputRef: Ref<HTMLInputElement>;
  hint?: string;
  note?: string;
  onCode: (code: string) => unknown;
  onPick?: () => unknown;
}

/** For codes that are typed. It is empty again before anybody looks the code up. */
function ScanField({ inputRef, hint = S('inventory.scan_or_enter_barcode'), note = S('inventory.scan_auto_add'), onCode, onPick }: ScanFieldProps) {
  const [text, setText] = useState('');
  const take = (): void => {
    const code = text.trim();
    setText('');
    if (code) onCode(code);
  };
  return (
    <div className={styles.scan}>
      <label ref={allowSystemKeyboard}>
        <input ref={inputRef} name="next-code" data-figure value={text} placeholder={hint} aria-label={hint} autoComplete="off" onChange={({ target }) => setText(target.value)} onKeyDown={({ key, nativeEvent }) => key === 'Enter' && !nativeEvent.isComposing && take()} />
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
  /** `quantity` gets the cursor once its line was scanned. */
  name?: string;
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
export const LineField = ({ name, label, value, onChange, unit, isFigure = false, isWrong = false }: LineFieldProps) => (
  <label className={styles.field} data-figure={isFigure || undefined} data-wrong={isWrong || undefined}>
    {unit && <small>{unit}</small>}
    <input ref={allowSystemKeyboard} name={name} aria-label={label} autoComplete="off" inputMode={isFigure ? 'decimal' : undefined} value={value} onInput={({ currentTarget }) => onChange(currentTarget.value)} />
  </label>
);
