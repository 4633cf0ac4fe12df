import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import { useEffect, useState } from 'react';
import type { Period } from '../../../services/shifts/takings';
import { debugLog } from '../../../utils/debug-logger';
import { errorText } from '../../../utils/error-text';
import { PagedRows, type RowSource } from '../../../widgets/kit/paged-rows';
import { DayRange } from '../day-range';

/** What was read for a report. Of several questions the last one counts. */
export class Report<Figures> {
  figures: Figures | null = null;
  error: unknown = null;
  isLoading = true;
  private question: AbortController | null = null;

  constructor() {
    makeAutoObservable<this, 'question'>(this, { figures: observableRef, error: observableRef, question: false }, { deep: false });
  }

  async load(read: (signal: AbortSignal) => Promise<Figures>): Promise<void> {
    this.dispose();
    const question = new AbortController();
    this.question = question;
    this.isLoading = true;
    this.error = null;
    const settle = (result: Partial<Pick<this, 'figures' | 'error'>>): void => {
      if (!question.signal.aborted) runInAction(() => Object.assign(this, { isLoading: false }, result));
    };
    try {
      const figures = await read(question.signal);
      settle({ figures });
    } catch (error) {
      if (!question.signal.aborted) debugLog(`❌ 统计报表加载失败: ${errorText(error)}`);
      // Figures of other days must not stand under these.
      settle({ figures: null, error });
    }
  }

  dispose(): void {
    this.question?.abort();
  }
}

/** A report over the days of a range, read anew when they change, or `read` does: it must be the same between two drawings. */
export function useReport<Figures>({ period }: DayRange, read: (period: Period, signal: AbortSignal) => Promise<Figures>): Report<Figures> {
  const [report] = useState(() => new Report<Figures>());
  useEffect(() => {
    void report.load((signal) => read(period, signal));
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

export const useDayRange = (): DayRange => useState(() => new DayRange())[0];
