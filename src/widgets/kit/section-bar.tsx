import type { ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import { ChevronDownIcon, CloseIcon, SearchIcon } from '../shell/icons';
import { useLayerRules } from '../shell/keys/keyboard';
import { allowSystemKeyboard } from '../shell/keys/system-keyboard-gate';
import styles from './section-bar.module.css';

/** The white strip above a list or a page: what is searched for, its sections, what is done to all that is ticked, and filters. */
export const SectionBar = ({ children, isEven = false }: { children: ReactNode; /** Whether all share the width, as where there is nothing but sections. */ isEven?: boolean }) => (
  <div className={styles.bar} data-even={isEven || undefined}>
    {children}
  </div>
);

interface SectionButtonProps {
  children: ReactNode;
  /** The one that is open. */
  isHere?: boolean;
  /** Without the right it looks grey and is tapped all the same, to say so. */
  isForbidden?: boolean;
  /** Does something at once, and is never open: green. */
  isAction?: boolean;
  /** Rests until something is ticked. */
  disabled?: boolean;
  onClick: () => unknown;
}

export const SectionButton = ({ children, isHere, isForbidden, isAction, disabled, onClick }: SectionButtonProps) => (
  <button type="button" aria-current={isHere || undefined} aria-disabled={isForbidden || undefined} data-action={isAction || undefined} disabled={disabled} onClick={() => void onClick()}>
    {children}
  </button>
);

interface FilterButtonProps {
  children: ReactNode;
  icon?: ReactNode;
  /** Whether it leaves anything out now. */
  isOn?: boolean;
  onClick: () => unknown;
}

export const FilterButton = ({ children, icon, isOn, onClick }: FilterButtonProps) => (
  <button type="button" className={styles.filter} data-on={isOn || undefined} onClick={() => void onClick()}>
    {icon}
    {children}
    <ChevronDownIcon size={16} />
  </button>
);

interface SearchFieldProps {
  value: string;
  placeholder: string;
  onChange: (text: string) => void;
  /** With Enter, and for a scanned code. */
  onSearch?: (text: string) => unknown;
  /** A cross at the end, while there is something to take away. */
  onClear?: () => unknown;
  /**
   * Whether a scanned code is searched for like a word, wherever the cursor stands. Where not, the page or dialog takes it, beside
   * what is typed here.
   */
  takesCodes?: boolean;
  autoFocus?: boolean;
  /** While something else covers what is searched: then a code counts only where the cursor stands here. */
  isCovered?: boolean;
}

export function SearchField({ value, placeholder, onChange, onSearch, onClear, takesCodes = true, autoFocus, isCovered = false }: SearchFieldProps) {
  const takeCode = (code: string): void => {
    onChange(code);
    void onSearch?.(code);
  };
  useLayerRules({ scans: takesCodes && !isCovered ? takeCode : undefined });
  return (
    <label className={styles.search}>
      <SearchIcon size={18} />
      <input
        ref={allowSystemKeyboard}
        autoFocus={autoFocus}
        value={value}
        placeholder={placeholder}
        aria-label={placeholder}
        autoComplete="off"
        enterKeyHint="search"
        data-codes={takesCodes || undefined}
        onChange={({ target }) => onChange(target.value)}
        onKeyDown={({ key, currentTarget, nativeEvent }) => key === 'Enter' && !nativeEvent.isComposing && void onSearch?.(currentTarget.value)}
      />
      {onClear && value && (
        <button type="button" className={styles.clear} aria-label={S('common.clear')} onClick={() => void onClear()}>
          <CloseIcon size={18} />
        </button>
      )}
    </label>
  );
}

/** Keeps what follows a little apart. */
export const BarGap = () => <span className={styles.gap} />;
