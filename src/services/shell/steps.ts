import { debugLog } from '../../utils/debug-logger';

/** One thing that the program does when it starts or ends. */
export interface Step {
  run: () => unknown;
  /** The line that tells of a failure; the error is added to it. */
  failure: string;
  /** Milliseconds after which nobody waits for it any longer; its work goes on. */
  timeout?: number;
}

/** Never fails: one broken part must not leave the others out. */
export async function runStep({ run, failure, timeout }: Step): Promise<void> {
  let impatience: ReturnType<typeof setTimeout> | undefined;
  const tooLate = new Promise<void>((resolve) => {
    if (timeout) impatience = setTimeout(() => resolve(debugLog(`${failure}: ${timeout / 1000} 秒内未完成，继续下一步`)), timeout);
  });
  try {
    await Promise.race([run(), tooLate]);
  } catch (error) {
    debugLog(`${failure}: ${String(error)}`);
  } finally {
    clearTimeout(impatience);
  }
}
