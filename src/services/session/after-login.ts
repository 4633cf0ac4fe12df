import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { OrderNumberGenerator } from '../orders/order-number-generator';

export interface AfterLoginStep {
  name: string;
  /** Milliseconds after the login. */
  delay: number;
  /** Whether a session that was opened without the server takes this step too. */
  offline: boolean;
  run: () => Promise<unknown>;
}

/** What other subsystems start once somebody works at the till. A step that fails harms nobody. */
export const afterLoginSteps: AfterLoginStep[] = [
  { name: '订单号', delay: 0, offline: true, run: () => shared(OrderNumberGenerator).rememberStoredNumbers() },
];

/** Answers how to call off the steps that have not begun. */
export function startAfterLoginSteps({ offline }: { offline: boolean }): () => void {
  const timers = afterLoginSteps
    .filter((step) => step.offline || !offline)
    .map(({ name, delay, run }) => setTimeout(() => void run().catch((error: unknown) => debugLog(`⚠️ 登录后步骤失败（不影响使用）: ${name}: ${String(error)}`)), delay));
  return () => timers.forEach(clearTimeout);
}
