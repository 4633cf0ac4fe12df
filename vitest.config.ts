import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    globalSetup: './test/global-setup.ts',
    setupFiles: './test/setup.ts',
    pool: 'forks',
    silent: 'passed-only',
    testTimeout: 20_000,
    projects: [
      { extends: true, test: { name: 'till', include: ['src/**/*.test.{ts,tsx}', 'host/**/*.test.ts', 'demo/**/*.test.ts'] } },
      { extends: true, test: { name: 'browser', include: ['test/**/*.test.ts'], testTimeout: 60_000, hookTimeout: 60_000 } },
    ],
  },
});
