import { Select, type SelectProps } from '@mantine/core';
import { type FocusEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { CheckIcon, icon } from '../shell/icons';
import { allowSystemKeyboard } from '../shell/keys/system-keyboard-gate';
import styles from './dropdown.module.css';

export interface DropdownChoice<Value extends string> {
  value: Value;
  label: string;
  /** In small type below it, as a phone number. */
  note?: string;
  /** What finds it besides. */
  words?: string;
  disabled?: boolean;
}

export interface DropdownProps<Value extends string> {
  choices: readonly DropdownChoice<Value>[];
  value: Value;
  onChange: (value: Value) => void;
  /** For who cannot see what stands above it. */
  label?: string;
  /** Stands there until something is chosen. */
  hint?: string;
  width?: number | string;
  disabled?: boolean;
  /** Of many: some letters of the name, the note or the words find it. */
  isSearched?: boolean;
  /** What a search says that finds nothing. */
  nothingFound?: string;
  /** Nothing may be chosen again. */
  onClear?: () => void;
  onOpen?: () => void;
  /** Below the choices, where it says something of them and can't be chosen: that there are more on their way. */
  lastRow?: string;
}

const ChoicesIcon = icon(<path d="m8 9 4-4 4 4M8 15l4 4 4-4" />);

/** Ports and figures read from the left in every language. */
const ownDirection = { input: { unicodeBidi: 'plaintext', textAlign: '-webkit-match-parent' } } as const;

const openingKeys = new Set(['Enter', ' ', 'ArrowDown', 'ArrowUp']);

/**
 * One of a few values, the others out of sight. What is stored and not among them is shown all the same. The kit's field and
 * its list are made once they are wanted: a page with a few of them would take several times as long to come.
 */
export function Dropdown<Value extends string>({ choices, value, onChange, label, hint, width, disabled, isSearched, nothingFound, onClear, onOpen, lastRow }: DropdownProps<Value>) {
  const [isMade, setMade] = useState(false);
  const all = choices.some((choice) => choice.value === value) || !value ? choices : [{ value, label: value }, ...choices];
  const field = { 'aria-label': label, placeholder: hint, disabled };
  if (isMade) return <Choices {...field} w={width} isSearched={isSearched} nothingFoundMessage={nothingFound} clearable={!!onClear} data={lastRow ? [...all, saying(lastRow)] : [...all]} onDropdownOpen={onOpen} value={all.some((choice) => choice.value === value) ? value : null} onChange={(chosen) => (chosen === null ? onClear?.() : onChange(chosen as Value))} />;
  const openByKey = (event: KeyboardEvent): void => {
    if (!openingKeys.has(event.key)) return;
    event.preventDefault();
    setMade(true);
  };
  return (
    <div className={styles.field} style={{ width }}>
      <input {...field} role="combobox" aria-haspopup="listbox" aria-expanded={false} readOnly value={all.find((choice) => choice.value === value)?.label ?? ''} onClick={() => setMade(true)} onKeyDown={openByKey} />
      <ChoicesIcon size={16} />
    </div>
  );
}

const saying = (label: string): DropdownChoice<string> => ({ value: ' ', label, disabled: true });

interface ChoicesProps extends Pick<SelectProps, 'clearable' | 'nothingFoundMessage' | 'onChange' | 'onDropdownOpen' | 'size' | 'styles' | 'value' | 'w'> {
  data: DropdownChoice<string>[];
  isSearched?: boolean;
}

/** Takes the place of the field, and opens. */
function Choices({ isSearched, ...props }: ChoicesProps) {
  const input = useRef<HTMLInputElement>(null);
  useEffect(() => {
    const revoke = isSearched ? allowSystemKeyboard(input.current) : undefined;
    input.current!.focus();
    input.current!.click();
    return revoke;
  }, [isSearched]);
  const clearing = props.clearable && props.value ? ({ clearButtonProps: { size: 'lg' }, rightSectionWidth: 72 } as const) : {};
  // What is typed takes the place of the name that stands there.
  const onFocus = ({ target }: FocusEvent<HTMLInputElement>): void => target.select();
  const search = isSearched ? { searchable: true, limit: mostShown, filter: findChoices, onFocus } : {};
  return <Select {...props} {...search} {...clearing} ref={input} size="md" styles={ownDirection} classNames={{ option: styles.choice }} renderOption={props.data.some(({ note }) => note) ? renderNoted : undefined} allowDeselect={false} maxDropdownHeight={400} />;
}

/** More would take too long to draw. */
const mostShown = 1000;

const findChoices: SelectProps['filter'] = ({ options, search, limit }) => {
  const wanted = search.toLowerCase();
  const found = (options as DropdownChoice<string>[]).filter(({ disabled, label, note, words }) => disabled || [label, note, words].some((text) => text?.toLowerCase().includes(wanted)));
  return found.length > limit ? [...found.slice(0, limit), saying(S('common.more_choices', { count: found.length - limit }))] : found;
};

const renderNoted: SelectProps['renderOption'] = ({ option, checked }) => (
  <span className={styles.noted} data-chosen={checked || undefined}>
    <span>{option.label}</span>
    <small>{(option as DropdownChoice<string>).note}</small>
    {checked && <CheckIcon size={20} />}
  </span>
);
