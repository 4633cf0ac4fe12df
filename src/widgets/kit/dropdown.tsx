import { Select, type SelectProps } from '@mantine/core';
import { type FormEvent, type KeyboardEvent, type MouseEvent, useEffect, useRef, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { CheckIcon, icon } from '../shell/icons';
import { allowSystemKeyboard } from '../shell/keys/system-keyboard-gate';
import { wholeNameFirst } from './whole-name-first';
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
  /** Also at each click into the open one: what could not be loaded is asked for again. */
  onOpen?: () => void;
  /** For `goToField`, which opens it. */
  name?: string;
  /** Below the choices, where it says something of them and can't be chosen: that there are more on their way. */
  lastRow?: string;
}

const ChoicesIcon = icon(<path d="m8 9 4-4 4 4M8 15l4 4 4-4" />);

/** Ports and figures read from the left in every language. */
const ownDirection = { input: { unicodeBidi: 'plaintext', textAlign: '-webkit-match-parent' } } as const;

/** Around the field, and not on it: what stands there is marked as in other searches, and a scanned code is none of its words. */
const foundByWords = { 'data-codes': true };

const openingKeys = new Set(['Enter', ' ', 'ArrowDown', 'ArrowUp']);

/**
 * One of a few values, the others out of sight. What is stored and not among them is shown all the same. The kit's field and
 * its list are made once they are wanted: a page with a few of them would take several times as long to come. Where Tab has led
 * to it, Enter opens it; once something was chosen, Enter is the form's.
 */
export function Dropdown<Value extends string>({ choices, value, onChange, label, hint, width, disabled, isSearched, nothingFound, onClear, onOpen, lastRow, name }: DropdownProps<Value>) {
  const [made, make] = useState<'open' | 'closed' | null>(null);
  const all = choices.some((choice) => choice.value === value) || !value ? choices : [{ value, label: value }, ...choices];
  const field = { 'aria-label': label, placeholder: hint, disabled, name };
  if (made) return <Choices {...field} isOpen={made === 'open'} w={width} isSearched={isSearched} nothingFoundMessage={nothingFound} clearable={!!onClear} data={lastRow ? [...all, saying(lastRow)] : [...all]} onDropdownOpen={onOpen} value={all.some((choice) => choice.value === value) ? value : null} onChange={(chosen) => (chosen === null ? onClear?.() : onChange(chosen as Value))} />;
  const openByKey = (event: KeyboardEvent): void => {
    if (!openingKeys.has(event.key)) return;
    event.preventDefault();
    make('open');
  };
  // Whoever comes by Tab to a searched one can type at once; a tap opens it.
  const search = { ref: allowSystemKeyboard, onFocus: () => make('closed'), onMouseDown: (event: MouseEvent) => event.preventDefault() };
  return (
    <div className={styles.field} style={{ width }}>
      <input {...field} role="combobox" aria-haspopup="listbox" aria-expanded={false} readOnly value={all.find((choice) => choice.value === value)?.label ?? ''} data-opens onClick={() => make('open')} onKeyDown={openByKey} {...(isSearched && search)} />
      <ChoicesIcon size={16} />
    </div>
  );
}

const saying = (label: string): DropdownChoice<string> => ({ value: ' ', label, disabled: true });

interface ChoicesProps extends Pick<SelectProps, 'aria-label' | 'clearable' | 'disabled' | 'name' | 'nothingFoundMessage' | 'onChange' | 'onDropdownOpen' | 'placeholder' | 'value' | 'w'> {
  data: DropdownChoice<string>[];
  isOpen: boolean;
  isSearched?: boolean;
}

/** Takes the place of the field, and the cursor. */
function Choices({ isOpen, isSearched, name, ...props }: ChoicesProps) {
  const input = useRef<HTMLInputElement>(null);
  /** Since the cursor came. */
  const [hasChosen, setChosen] = useState(false);
  const [isTyped, setTyped] = useState(false);
  /** What was typed since the list has opened. */
  const [text, setText] = useState('');
  useEffect(() => {
    const revoke = isSearched ? allowSystemKeyboard(input.current) : undefined;
    input.current!.focus();
    if (isOpen) input.current!.click();
    return revoke;
  }, [isOpen, isSearched]);
  const clearing = props.clearable && props.value ? ({ clearButtonProps: { size: 'lg' }, rightSectionWidth: 72 } as const) : {};
  const takeKey = ({ key, currentTarget }: KeyboardEvent<HTMLInputElement>): void => {
    // The next one may empty the field: then nothing is matched.
    setTyped(false);
    if (key === 'Enter' && !('expanded' in currentTarget.dataset)) currentTarget.click();
  };
  const type = (typed: string): void => {
    setText(typed);
    setTyped(typed !== '');
  };
  // What is typed before the choices have come finds its first match then.
  const isComing = props.data.some(({ disabled }) => disabled);
  const search = isSearched
    ? { searchable: true, openOnFocus: false, limit: mostShown, filter: findChoices(text), selectFirstOptionOnChange: isTyped && !isComing, onInput: ({ currentTarget }: FormEvent<HTMLInputElement>) => type(currentTarget.value), onDropdownClose: () => type(''), onClick: props.onDropdownOpen, onKeyDown: takeKey, wrapperProps: foundByWords }
    : {};
  return <Select {...props} {...search} {...clearing} attributes={{ input: { name } }} data-opens={!hasChosen || props.value === null || undefined} onOptionSubmit={() => setChosen(true)} onBlur={() => setChosen(false)} ref={input} size="md" styles={ownDirection} classNames={{ option: styles.choice }} renderOption={props.data.some(({ note }) => note) ? renderNoted : undefined} allowDeselect={false} maxDropdownHeight={400} />;
}

/** More would take too long to draw. */
const mostShown = 1000;

/** The kit has no search once the name of the chosen one is typed. */
const findChoices = (typed: string): SelectProps['filter'] => ({ options, search, limit }) => {
  const wanted = (typed || search).toLowerCase();
  const matches = (options as DropdownChoice<string>[]).filter(({ disabled, label, note, words }) => disabled || [label, note, words].some((text) => text?.toLowerCase().includes(wanted)));
  const found = wholeNameFirst(matches, wanted, ({ label }) => label);
  return found.length > limit ? [...found.slice(0, limit), saying(S('common.more_choices', { count: found.length - limit }))] : found;
};

const renderNoted: SelectProps['renderOption'] = ({ option, checked }) => (
  <span className={styles.noted} data-chosen={checked || undefined}>
    <span>{option.label}</span>
    <small>{(option as DropdownChoice<string>).note}</small>
    {checked && <CheckIcon size={20} />}
  </span>
);
