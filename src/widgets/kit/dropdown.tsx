import { Select } from '@mantine/core';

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
  width?: number | string;
  disabled?: boolean;
}

/** One of a few values, the others out of sight. What is stored and not among them is shown all the same. */
export function Dropdown<Value extends string>({ choices, value, onChange, label, width, disabled }: DropdownProps<Value>) {
  const all = choices.some((choice) => choice.value === value) || !value ? choices : [{ value, label: value }, ...choices];
  return (
    <Select
      size="md"
      w={width}
      aria-label={label}
      data={[...all]}
      value={value || null}
      disabled={disabled}
      allowDeselect={false}
      maxDropdownHeight={400}
      onChange={(chosen) => chosen !== null && onChange(chosen as Value)}
    />
  );
}
