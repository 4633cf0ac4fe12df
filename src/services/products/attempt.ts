import { debugLog } from '../../utils/debug-logger';

/** What `work` answers; `otherwise` when it fails, which is told and never stops the till. */
export async function attempt<T>(failure: string, otherwise: T, work: () => Promise<T>): Promise<T> {
  try {
    return await work();
  } catch (error) {
    debugLog(`❌ ${failure}: ${String(error)}`);
    return otherwise;
  }
}
