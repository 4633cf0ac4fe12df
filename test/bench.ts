import { defineConfig } from 'vitest/config';
import type { Reporter, TestModule } from 'vitest/node';

/** Prints every figure beside its limit; the run fails when one exceeds it or can't be taken. */
class FigureTable implements Reporter {
  onTestRunEnd(modules: readonly TestModule[]): void {
    const measurements = modules.flatMap((module) => [...module.children.allTests()]);
    for (const measurement of measurements) {
      const { figure } = measurement.meta();
      const [error] = measurement.result().errors ?? [];
      const outcome = figure ? `${figure.value.toFixed(figure.value < 10 ? 2 : 0).padStart(8)} ${figure.unit}   at most ${figure.limit} ${figure.unit}` : `   failed: ${error?.message}`;
      const failed = !figure || figure.value > figure.limit;
      if (failed) process.exitCode = 1;
      console.log(`${failed ? '✗' : ' '} ${measurement.name.padEnd(62)}${outcome}`);
    }
    for (const error of modules.flatMap((module) => module.errors())) console.log(`✗ ${error.stack ?? error.message}`);
  }
}

/** `npm run bench`: the measurements of test/bench, one after another, so that none slows another down. */
export default defineConfig({
  test: {
    include: ['test/bench/*.bench.ts'],
    globalSetup: './test/global-setup.ts',
    setupFiles: './test/setup.ts',
    pool: 'forks',
    fileParallelism: false,
    testTimeout: 120_000,
    silent: true,
    reporters: [new FigureTable()],
  },
});
