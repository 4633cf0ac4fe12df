/** Where work is timed once monitoring is wanted; it is off, so the work is only done. */
export class PerformanceMonitorService {
  measure<T>(work: () => T): T {
    return work();
  }
}

export const perfMonitor = new PerformanceMonitorService();
