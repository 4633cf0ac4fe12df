import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { defineConfig } from 'vitest/config';

/** What is still being stored when its test has ended. */
const isFolderGone = (error: object): boolean => 'code' in error && error.code === 'ENOENT' && 'path' in error && String(error.path).startsWith(join(tmpdir(), 'till-'));

export default defineConfig({
  test: {
    globalSetup: './test/global-setup.ts',
    setupFiles: './test/setup.ts',
    pool: 'forks',
    silent: 'passed-only',
    testTimeout: 60_000,
    // What is waited for comes late on a busy machine; a test that fails waits longer, and no other does.
    expect: { poll: { timeout: 30_000 } },
    // A till fetches in advance what it needs later: a test that is over by then has not failed.
    onUnhandledError: (error) => error.name !== 'EnvironmentTeardownError' && !isFolderGone(error),
    projects: [
      { extends: true, test: { name: 'till', include: ['src/**/*.test.{ts,tsx}', 'host/**/*.test.ts', 'demo/**/*.test.ts'] } },
      { extends: true, test: { name: 'browser', include: ['test/**/*.test.ts'], testTimeout: 120_000, hookTimeout: 120_000 } },
    ],
  },
});
