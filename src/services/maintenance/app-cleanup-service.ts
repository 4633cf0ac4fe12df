import { runStep, type Step } from '../shell/steps';

/** Releases devices, connections and services in their order, before the program ends. */
export class AppCleanupService {
  private running: Promise<void> | null = null;

  /** Whoever asks again meanwhile waits for the same run: the program must not end in the middle of it. */
  cleanup(steps: readonly Step[]): Promise<void> {
    this.running ??= runAll(steps).finally(() => (this.running = null));
    return this.running;
  }
}

async function runAll(steps: readonly Step[]): Promise<void> {
  for (const step of steps) await runStep(step);
}
