import dayjs, { type Dayjs } from 'dayjs';
import { makeAutoObservable, observableRef } from 'mobx';
import type { TextKey } from '../../l10n/text-keys';
import type { Period } from '../../services/shifts/takings';

/** The days that are one tap away, in the order of their buttons. A week begins on Monday. */
export const presets = {
  today: { label: 'stats.today', days: (today) => [today, today] },
  yesterday: { label: 'stats.yesterday', days: (today) => [today.subtract(1, 'day'), today.subtract(1, 'day')] },
  thisWeek: { label: 'stats.this_week', days: (today) => [monday(today), today] },
  lastWeek: { label: 'stats.last_week', days: (today) => [monday(today).subtract(7, 'day'), monday(today).subtract(1, 'day')] },
  thisMonth: { label: 'stats.this_month', days: (today) => [today.startOf('month'), today] },
  lastMonth: { label: 'stats.last_month', days: (today) => [today.subtract(1, 'month').startOf('month'), today.startOf('month').subtract(1, 'day')] },
} as const satisfies Record<string, { label: TextKey; days: (today: Dayjs) => [Dayjs, Dayjs] }>;

export type Preset = keyof typeof presets;

const monday = (today: Dayjs): Dayjs => today.subtract((today.day() + 6) % 7, 'day');

/** The days of a report, both ends among them. */
export class DayRange {
  /** None once a day was picked by hand. */
  preset: Preset | null = 'today';
  start: Date;
  end: Date;

  constructor() {
    const today = dayjs().startOf('day').toDate();
    this.start = today;
    this.end = today;
    makeAutoObservable(this, { start: observableRef, end: observableRef }, { deep: false, autoBind: true });
  }

  /** Another one whenever days were chosen, also the same ones again. */
  get period(): Period {
    return { from: this.start, until: dayjs(this.end).add(1, 'day').toDate() };
  }

  get dayCount(): number {
    return dayjs(this.end).diff(this.start, 'day') + 1;
  }

  choose(preset: Preset): void {
    const [start, end] = presets[preset].days(dayjs().startOf('day'));
    this.set(preset, start.toDate(), end.toDate());
  }

  pickStart(day: Date): void {
    this.set(null, day, day > this.end ? new Date(day) : this.end);
  }

  pickEnd(day: Date): void {
    this.set(null, this.start, day);
  }

  /** For whoever wants the same days read anew; after midnight, today is another one. */
  renew(): void {
    if (this.preset) this.choose(this.preset);
    else this.set(null, new Date(this.start), this.end);
  }

  private set(preset: Preset | null, start: Date, end: Date): void {
    Object.assign(this, { preset, start, end });
  }
}
