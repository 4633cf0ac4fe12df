import type { ReactNode } from 'react';
import styles from './tabs.module.css';

export interface Choice<Value> {
  value: Value;
  label: ReactNode;
}

interface ChoicesProps<Value> {
  choices: readonly Choice<Value>[];
  value: Value;
  onChange: (value: Value) => void;
  /** What is chosen between, for who cannot see it. */
  label?: string;
}

/** Leads to the parts of a page or dialog: `<Tabs choices={[{ value: 'all', label: S('…') }]} value={tab} onChange={setTab} />` */
export const Tabs = <Value extends string | number>(props: ChoicesProps<Value>) => <Choices {...props} className={styles.tabs} role="tablist" />;

/** One of a few values, all in sight: a period, a unit, a kind. Taken like `Tabs`. */
export const Segments = <Value extends string | number>(props: ChoicesProps<Value>) => <Choices {...props} className={styles.segments} role="radiogroup" />;

function Choices<Value extends string | number>({ choices, value: chosen, onChange, label, className, role }: ChoicesProps<Value> & { className: string | undefined; role: 'tablist' | 'radiogroup' }) {
  const state = (isChosen: boolean) => (role === 'tablist' ? { role: 'tab', 'aria-selected': isChosen } : { role: 'radio', 'aria-checked': isChosen });
  return (
    <div className={className} role={role} aria-label={label}>
      {choices.map(({ value, label }) => (
        <button type="button" key={value} {...state(value === chosen)} onClick={() => onChange(value)}>
          {label}
        </button>
      ))}
    </div>
  );
}
