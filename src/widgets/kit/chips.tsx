import { CloseIcon } from '../shell/icons';
import styles from './chips.module.css';
import type { Choice } from './tabs';

interface ChipsProps<Value> {
  choices: readonly Choice<Value>[];
  chosen: readonly Value[];
  onToggle: (value: Value) => void;
  /** Names what is chosen and no longer offered: it can only be taken away. Without it, such a choice is not shown. */
  nameOfGone?: (value: Value) => string;
}

/** Any number of a few values, all in sight: `<Chips choices={weekdays} chosen={draft.days} onToggle={draft.toggleDay} />` */
export const Chips = <Value extends string | number>({ choices, chosen, onToggle, nameOfGone }: ChipsProps<Value>) => (
  <div className={styles.chips}>
    {choices.map(({ value, label }) => (
      <button type="button" key={value} aria-pressed={chosen.includes(value)} onClick={() => onToggle(value)}>
        {label}
      </button>
    ))}
    {nameOfGone &&
      chosen
        .filter((value) => !choices.some((choice) => choice.value === value))
        .map((value) => (
          <button type="button" key={value} data-gone onClick={() => onToggle(value)}>
            {nameOfGone(value)}
            <CloseIcon size={18} />
          </button>
        ))}
  </div>
);
