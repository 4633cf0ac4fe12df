import { useEffect, useState } from 'react';
import type { Period } from '../../../services/shifts/takings';
import { Latest } from '../../../widgets/kit/latest';
import { PagedRows, type RowSource } from '../../../widgets/kit/paged-rows';
import { useNewDay } from '../../../widgets/shell/layers/page-shown';
import { DayRange } from '../day-range';

/** A report over the days of a range, read anew when they change, or `read` does: it must be the same between two drawings. */
export function useReport<Figures>({ period }: DayRange, read: (period: Period, signal: AbortSignal) => Promise<Figures>): Latest<Figures> {
  const [report] = useState(() => new Latest<Figures>());
  useEffect(() => {
    void report.ask((signal) => read(period, signal));
    return () => report.dispose();
  }, [report, read, period]);
  return report;
}

/** The same for a list of any length. */
export function usePagedReport<Row>({ period }: DayRange, sourceOf: (period: Period) => RowSource<Row>): PagedRows<Row> {
  const [rows] = useState(() => new PagedRows(sourceOf(period)));
  useEffect(() => void rows.reload(sourceOf(period)), [rows, sourceOf, period]);
  return rows;
}

/** Once a page has it in sight at midnight, "today" is the new day; days picked by hand stay. */
export function useDayRange(): DayRange {
  const [range] = useState(() => new DayRange());
  useNewDay(() => range.preset && range.renew());
  return range;
}
