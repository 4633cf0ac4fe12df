/*
 * Draws the bar on which a report's days are chosen: preset buttons, a picker for each end, then
 * whatever controls the report adds. It keeps no state of its own. Each choice goes to the
 * DayRange it was given, and as an observer it draws again when that range changes.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import { Segments } from '../../widgets/kit/tabs';
import { DayPicker } from '../../widgets/kit/day-picker';
import styles from './date-bar.module.css';
import { type DayRange, type Preset, presets } from './day-range';

interface DateBarProps {
  range: DayRange;
  choices: readonly Preset[];
  /** A report's own controls. */
  children?: ReactNode;
}

/**
 * Shared by both pickers, so that they look alike.
 */
const look = { valueFormat: 'MM/DD', w: 76, styles: { input: { padding: 0, textAlign: 'center' } } } as const;

/** Which days a report is about. */
export const DateBar = observer(function DateBar({ range, choices, children }: DateBarProps) {
  // The range's methods are handed over bare, which works because DayRange binds them itself. The
  // end picker begins at the start day; pickStart moves the end along when it would fall behind.
  return (
    <div className={styles.bar}>
      <Segments choices={choices.map((preset) => ({ value: preset, label: S(presets[preset].label) }))} value={range.preset ?? ''} onChange={(preset) => preset && range.choose(preset)} />
      <div className={styles.days}>
        <DayPicker {...look} value={range.start} minDate="2020-01-01" onPick={range.pickStart} />-
        <DayPicker {...look} value={range.end} minDate={range.start} onPick={range.pickEnd} />
      </div>
      {children}
    </div>
  );
});
