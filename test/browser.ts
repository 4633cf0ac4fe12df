import { join } from 'node:path';
import Database from 'better-sqlite3';
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core';
import { afterAll, onTestFailed, onTestFinished, test, vi } from 'vitest';
import { demoMerchant, type DemoServer, startDemoServer } from '../demo/server';
import { connectScale, DemoScale } from '../demo/devices/scale';
import { findBrowser } from '../host/desktop';
import { Machine } from '../host/machine';
import { PreferencesHost } from '../host/preferences';
import { HostServer } from '../host/server';
import { programFolder } from './program-folder';
import { temporaryFolder } from './till';

const executablePath = findBrowser();
let browser: Promise<Browser> | undefined;

/** A test that needs a browser; skipped on a machine that has none. */
export const browserTest = test.skipIf(!executablePath);

export interface ServeTillOptions {
  /** A folder that an earlier till left, to start on its data. */
  data?: string;
  /** Another back-end than the demo server that each till gets. */
  server?: string;
  /** With the counter's scale, and the camera over it. */
  hasPan?: boolean;
}

export interface OpenTillOptions extends ServeTillOptions {
  viewport?: { width: number; height: number };
  /** What is done to the browser's page before the till is opened in it. */
  prepare?: (page: Page) => Promise<unknown>;
}

export interface ServedTill {
  /** Where the page is served. */
  address: string;
  data: string;
  machine: Machine;
  host: HostServer;
  demo: DemoServer;
}

export interface OpenedTill extends ServedTill {
  page: Page;
}

/** The whole till for one test, in a real browser. */
export async function openTill({ viewport, prepare, ...options }: OpenTillOptions = {}): Promise<OpenedTill> {
  const till = await serveTill(options);
  const page = await (await openContext(viewport)).newPage();
  // A fault that shows once in hundreds of runs has to tell where it stood.
  const said: string[] = [];
  const note = (line: string): void => void said.push(`${new Date().toISOString().slice(11, -1)} ${line}`);
  page.on('console', (message) => note(message.text()));
  page.on('framenavigated', (frame) => note(`→ ${frame.url()}`));
  onTestFailed(() => console.log(said.slice(-30).join('\n')));
  await prepare?.(page);
  await page.goto(till.address, { waitUntil: 'commit' });
  return { page, ...till };
}

/**
 * A demo back-end, and a host on a temporary folder that serves the built page.
 * The page must have been built before, as `npm test` does (into `TILL_PAGE`, where that is set).
 */
export async function serveTill({ data = temporaryFolder(), server, hasPan }: ServeTillOptions = {}): Promise<ServedTill> {
  const scale = hasPan ? await plugInScale(data) : undefined;
  const demo = await startDemoServer({ port: 0, ...(scale && { scale }) });
  onTestFinished(() => demo.close());
  const machine = new Machine({ data, program: programFolder, server: server ?? demo.url, camera: hasPan ? `${demo.url}/counter/camera` : undefined }, () => void host.close());
  const host = new HostServer(machine, process.env.TILL_PAGE ?? join(programFolder, 'dist/page'));
  const address = await host.listen(0);
  onTestFinished(() => host.close());
  return { address, data, machine, host, demo };
}

async function plugInScale(data: string): Promise<DemoScale> {
  const scale = new DemoScale();
  await scale.plugIn();
  onTestFinished(() => scale.unplug());
  await connectScale(scale, new PreferencesHost(join(data, 'preferences.json')));
  return scale;
}

/**
 * Writes into the open till's own file, as the demo shop's. Its page can be in the middle of a transaction, which only its
 * host can end, here in this process: whoever waited for the file would keep it from that.
 */
export async function writeToFile({ data }: ServedTill, write: (file: Database.Database) => unknown): Promise<void> {
  const file = new Database(join(data, 'databases', `merchant_${demoMerchant.merchantId}.db`), { timeout: 0 });
  await vi.waitFor(() => file.transaction(write).immediate(file)).finally(() => file.close());
}

/** From the login screen to the open till. */
export async function logIn(page: Page, { phone, password }: { phone: string; password: string } = demoMerchant): Promise<void> {
  await page.locator('[name=phone]').fill(phone);
  await page.locator('[name=password]').fill(password);
  await page.keyboard.press('Enter');
  await page.locator('header nav').waitFor();
}

/** Codes from a scanner, one right after another: its keys wait for nobody, and come a millisecond apart however busy this machine is. */
export async function scanCode(page: Page, ...codes: unknown[]): Promise<void> {
  await strike(page, codes.flatMap((code) => [...String(code), 'Enter']));
}

/** A scanner's keys, from now on or from a time that an earlier call has answered: that of the next one. Letters can be those of another alphabet: `['ھ', 'KeyA']`. */
export async function strike(page: Page, keys: Iterable<string | readonly [key: string, code: string]>, at?: number): Promise<number> {
  const scanner = await page.context().newCDPSession(page);
  const start: number = at ?? (await page.evaluate(() => performance.timeOrigin + performance.now()));
  const pressed = [...keys];
  const strokes = pressed.flatMap((struck, index) => {
    const [key, code] = typeof struck !== 'string' ? struck : [struck, struck === 'Enter' ? struck : `Digit${struck}`];
    const stroke = { key, code, timestamp: (start + index) / 1000 };
    return [scanner.send('Input.dispatchKeyEvent', { ...stroke, type: 'keyDown', text: key === 'Enter' ? '\r' : key }), scanner.send('Input.dispatchKeyEvent', { ...stroke, type: 'keyUp' })];
  });
  await Promise.all(strokes);
  await scanner.detach();
  return start + pressed.length;
}

/** The program itself is started once for each file of tests. */
export function startBrowser(): Promise<Browser> {
  browser ??= chromium.launch({
    executablePath,
    args: ['--disable-quic', '--no-first-run', '--disable-background-networking', '--disable-component-update', '--disable-sync'],
  });
  return browser;
}

/** A browser that knows nothing yet, for one test. */
export async function openContext(viewport = { width: 1280, height: 800 }): Promise<BrowserContext> {
  const context = await (await startBrowser()).newContext({ viewport, locale: 'zh-CN' });
  // On a busy machine a till takes its time to open.
  context.setDefaultTimeout(60_000);
  onTestFinished(() => context.close());
  return context;
}

afterAll(async () => {
  await (await browser)?.close();
});
