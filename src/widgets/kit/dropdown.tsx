import { Combobox, InputBase, Select } from '@mantine/core';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';

export interface DropdownChoice<Value extends string> {
  value: Value;
  label: string;
}

interface DropdownProps<Value extends string> {
  choices: readonly DropdownChoice<Value>[];
  value: Value;
  onChange: (value: Value) => void;
  /** For who cannot see what stands above it. */
  label?: string;
  /** Stands there until something is chosen. */
  hint?: string;
  width?: number | string;
  disabled?: boolean;
  /** Of many: some letters of the name find it. */
  isSearched?: boolean;
}

/** Ports and figures read from the left in every language. */
const ownDirection = { input: { unicodeBidi: 'plaintext', textAlign: 'match-parent' } } as const;

const openingKeys = new Set(['Enter', ' ', 'ArrowDown', 'ArrowUp']);

/**
 * One of a few values, the others out of sight. What is stored and not among them is shown all the same. The list is made
 * once it is wanted: a page with a few of them would take several times as long to come.
 */
export function Dropdown<Value extends string>({ choices, value, onChange, label, hint, width, disabled, isSearched }: DropdownProps<Value>) {
  const [isMade, setMade] = useState(false);
  const all = choices.some((choice) => choice.value === value) || !value ? choices : [{ value, label: value }, ...choices];
  const field = { size: 'md', w: width, styles: ownDirection, 'aria-label': label, placeholder: hint, disabled };
  if (isMade) return <Choices {...field} isSearched={isSearched} data={[...all]} value={value || null} onChange={(chosen) => chosen !== null && onChange(chosen as Value)} />;
  const openByKey = (event: KeyboardEvent): void => {
    if (!openingKeys.has(event.key)) return;
    event.preventDefault();
    setMade(true);
  };
  return (
    <InputBase
      {...field}
      role="combobox"
      aria-haspopup="listbox"
      aria-expanded={false}
      readOnly
      pointer
      value={all.find((choice) => choice.value === value)?.label ?? ''}
      rightSection={<Combobox.Chevron size="md" />}
      rightSectionPointerEvents="none"
      onClick={() => setMade(true)}
      onKeyDown={openByKey}
    />
  );
}

interface ChoicesProps {
  data: DropdownChoice<string>[];
  value: string | null;
  onChange: (value: string | null) => void;
  isSearched?: boolean;
}

/** Takes the place of the field, and opens. */
function Choices({ isSearched, ...props }: ChoicesProps) {
  const input = useRef<HTMLInputElement>(null);
  useEffect(() => {
    input.current!.focus();
    input.current!.click();
  }, []);
  return <Select {...props} ref={input} searchable={isSearched} limit={isSearched ? 100 : undefined} allowDeselect={false} maxDropdownHeight={400} />;
}
