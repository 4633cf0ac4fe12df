import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { useStage } from '../kit/use-stage';
import type { GoodsSearch } from './goods-search';
import styles from './search-frame.module.css';

const rows = ['1234567890', 'QWERTYUIOP', 'ASDFGHJKL-', 'ZXCVBNM,./'];

interface SearchFrameProps {
  label?: string;
  search: GoodsSearch;
  /** What is typed here, or by hand elsewhere, comes this way. */
  write?: (text: string) => void;
  hint: string;
  /** The goods, with a heading or without. */
  children: ReactNode;
  /** Stand on either side of the two that turn pages. */
  before?: ReactNode;
  after?: ReactNode;
  /** Whether a keyboard types into the field, as it does from the start where nothing is said, and what a tap on it does. */
  isActive?: boolean;
  onActivate?: () => void;
}

/** Goods to tap, and letters to find others by: it covers the product section of a till. */
export const SearchFrame = observer(function SearchFrame({ label, search, write = search.write, hint, children, before, after, isActive, onActivate }: SearchFrameProps) {
  const { page, pages, turn } = search;
  // Goods are waited for; nobody types before the next frame.
  const hasKeys = useStage(1) > 0;
  return (
    <section className={styles.frame} aria-label={label}>
      <div className={styles.goods}>{children}</div>
      <div className={styles.entry}>
        <SearchField text={search.text} write={write} hint={hint} isActive={isActive} onActivate={onActivate} />
        {before}
        <button type="button" disabled={page === 0} onClick={() => turn(-1)}>
          {S('cashier.prev_page')}
        </button>
        <button type="button" disabled={page >= pages - 1} onClick={() => turn(1)}>
          {S('cashier.next_page')}
        </button>
        {after}
      </div>
      <div className={styles.keyboard}>{hasKeys && <Keys search={search} write={write} />}</div>
    </section>
  );
});

/** The keys of a keyboard come by way of the page. An input method writes here, and what it has made of them is searched for. */
function SearchField({ text, write, hint, isActive, onActivate }: Pick<SearchFrameProps, 'hint' | 'isActive' | 'onActivate'> & { text: string; write: (text: string) => void }) {
  const field = useRef<HTMLInputElement>(null);
  const [draft, setDraft] = useState<string | null>(null);
  const hasCursor = isActive ?? true;
  useEffect(() => {
    if (hasCursor) field.current!.focus({ preventScroll: true });
    else field.current!.blur();
  }, [hasCursor]);
  const end = (value: string) => {
    setDraft(null);
    write(value);
  };
  return (
    <input
      ref={field}
      aria-label={hint}
      autoComplete="off"
      inputMode="none"
      spellCheck={false}
      placeholder={hint}
      value={draft ?? text}
      data-active={isActive || undefined}
      onFocus={onActivate}
      onChange={({ currentTarget: { value }, nativeEvent }) => ((nativeEvent as InputEvent).isComposing ? setDraft(value) : end(value))}
      onCompositionEnd={({ currentTarget: { value } }) => end(value)}
    />
  );
}

const Keys = observer(function Keys({ search, write }: { search: GoodsSearch; write: (text: string) => void }) {
  return (
    <>
      <div className={styles.letters}>
        {[...rows.join('')].map((key) => (
          <button type="button" key={key} onClick={() => write(search.text + key)}>
            {key}
          </button>
        ))}
      </div>
      <button type="button" className={styles.delete} onClick={() => write(search.text.slice(0, -1))}>
        {S('common.delete')}
      </button>
      <button type="button" className={styles.clear} onClick={() => write('')}>
        {S('common.clear')}
      </button>
    </>
  );
});

/** What was searched for, or that there is none. */
export const FoundGoods = observer(function FoundGoods({ search: { text, found }, children }: { search: GoodsSearch; children: ReactNode }) {
  return text.trim() && !found.length ? <p className={styles.nothing}>{S('dialogs.ai_recognition.no_match')}</p> : <GoodsTiles>{children}</GoodsTiles>;
});

/** Two rows of three; a place without goods stays empty. */
export const GoodsTiles = ({ children }: { children: ReactNode }) => <div className={styles.tiles}>{children}</div>;
