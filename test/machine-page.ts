/*
 * Builds a small page once before the tests of a file and opens it for a single test on a real
 * host. The folder is made on import, filled by `beforeAll` and removed by `afterAll`, so
 * `openMachinePage` has something to serve only while tests run.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, onTestFinished } from 'vitest';
import { build } from 'vite';
import { Machine } from '../host/machine';
import { HostServer } from '../host/server';
import { openContext } from './browser';
import { programFolder } from './program-folder';
import { temporaryFolder } from './till';

/** The built page without a screen (`page/main.ts`). */
export const machinePage = mkdtempSync(join(tmpdir(), 'till-page-'));

beforeAll(async () => {
  const root = join(programFolder, 'test/page');
  await build({ root, configFile: false, logLevel: 'warn', build: { outDir: machinePage, emptyOutDir: true, target: 'chrome100' } });
});

afterAll(() => rmSync(machinePage, { recursive: true }));

/** That page in a real browser, on a host with a temporary folder. */
export async function openMachinePage({ server = 'http://127.0.0.1:9' } = {}): Promise<Page> {
  const machine = new Machine({ data: temporaryFolder(), program: programFolder, server }, () => undefined);
  const host = new HostServer(machine, machinePage);
  // Port 0 lets the system pick a free one, so the address is known only after listening has
  // begun.
  const address = await host.listen(0);
  onTestFinished(() => host.close());
  const page = await (await openContext()).newPage();
  await page.goto(address);
  return page;
}
