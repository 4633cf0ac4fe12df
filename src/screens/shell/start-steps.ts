import { SettingsService } from '../../services/shell/settings-service';
import type { Step } from '../../services/shell/steps';
import { shared } from '../../utils/registry';

interface StartStep extends Step {
  /** What the splash screen says meanwhile. */
  message: string;
  /** How far the start has come, from 0 to 1. */
  progress: number;
}

/** What must stand before the first page does; everything else is a step of `background-steps.ts`. */
export const startSteps: readonly StartStep[] = [
  { message: '正在初始化设置服务...', progress: 0.3, timeout: 5000, failure: '❌ 设置服务失败', run: () => shared(SettingsService).initialize() },
];
