import { chmod, mkdir } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { isPrivateLine } from '../src/platform/http';
import { buildAssets } from './build-assets';
import { buildPage } from './build-page';
import { openWindow } from './desktop';
import { replaceFile } from './files';
import { Machine } from './machine';
import { PreferencesHost } from './preferences';
import { SecretsHost } from './secrets';
import { HostServer } from './server';

const { TILL_PORT = '5180', TILL_DATA, TILL_PAGE, TILL_SERVER, TILL_CAMERA, TILL_OPEN } = process.env;
const program = join(import.meta.dirname, '..');
const data = resolve(TILL_DATA ?? join(program, 'data'));
const page = resolve(TILL_PAGE ?? join(program, 'dist/page'));
const port = Number(TILL_PORT);
/** Leads its reader, the till's own user, into the till that was started last. */
const door = join(data, 'open.html');

/** What was started, the last first. */
const running: (() => unknown)[] = [];
let stopping = false;

async function stop(code: number): Promise<void> {
  if (stopping) return;
  stopping = true;
  // What cannot end must not keep the others, nor the program.
  for (const end of running.toReversed()) await Promise.resolve().then(end).catch((error: Error) => console.log(`⚠️ ${error.message}`));
  process.exit(code);
}

function explain(error: NodeJS.ErrnoException & { port?: number }): string {
  if (error.code !== 'EADDRINUSE') return error.message;
  return `Port ${error.port} is taken. If the till already runs, open ${door} in a browser; otherwise name another port with TILL_PORT.`;
}

/** Sales, logins and the way into the till are nobody else's. */
async function keepPrivate(folder: string): Promise<void> {
  await mkdir(folder, { recursive: true });
  await chmod(folder, 0o700).catch((error: Error) => console.log(`⚠️ other users of this machine may read ${folder}: ${error.message}`));
}

/** Tokens and passwords travel to the back-end: in the clear they may only stay on this machine. */
function checkServer(address: string): void {
  if (!isPrivateLine(new URL(address))) throw new Error(`TILL_SERVER must begin with https:// (${address})`);
}

async function startDemo(): Promise<string> {
  const { startDemoServer, demoCashier, demoManager, demoMerchant } = await import('../demo/server');
  const { connectPrinter, DemoPrinter } = await import('../demo/devices/printer');
  const { DemoLabelPrinter } = await import('../demo/devices/label-printer');
  const { connectScale, DemoScale } = await import('../demo/devices/scale');
  const { connectLabelScale, DemoLabelScale } = await import('../demo/devices/label-scale');
  const { connectShelfLabels } = await import('../demo/devices/price-panels');
  const { connectStorage } = await import('../demo/routes/display-media');
  const { connectOutsideServices } = await import('../demo/outside-services');
  const printer = new DemoPrinter();
  const labelPrinter = new DemoLabelPrinter();
  const scale = new DemoScale();
  const labelScale = new DemoLabelScale();
  const demo = await startDemoServer({ port: port && port + 1, folder: join(data, 'demo'), printer, labelPrinter, scale, labelScale });
  running.push(() => demo.close());
  for (const device of [printer, labelPrinter, scale, labelScale]) {
    await device.plugIn();
    running.push(() => device.unplug());
  }
  const preferences = new PreferencesHost(join(data, 'preferences.json'));
  await connectPrinter(printer, preferences);
  await connectPrinter(labelPrinter, preferences, 'label');
  await connectScale(scale, preferences);
  await connectLabelScale(labelScale, preferences);
  await connectShelfLabels(demo.url, preferences);
  await connectOutsideServices(demo.url, preferences);
  await connectStorage(demo.url, new SecretsHost(join(data, 'secrets.json'), join(data, 'secrets.key')));
  console.log(`demo shop: owner ${demoMerchant.phone} / ${demoMerchant.password}`);
  for (const { merchantId, employeeNo, password } of [demoManager, demoCashier]) {
    console.log(`           merchant ${merchantId}, employee ${employeeNo} / ${password}`);
  }
  console.log(`its counter, with printers, scales, shelf labels and customers: ${demo.url}/counter`);
  return demo.url;
}

async function start(): Promise<void> {
  if (!/^\d{1,5}$/.test(TILL_PORT)) throw new Error(`TILL_PORT must be a number (${TILL_PORT})`);
  if (TILL_SERVER) checkServer(TILL_SERVER);
  await keepPrivate(data);
  await buildAssets(program);
  buildPage(program, page);
  const server = TILL_SERVER || (await startDemo());
  const camera = TILL_CAMERA || (TILL_SERVER ? undefined : `${server}/counter/camera`);
  const machine = new Machine({ data, program, server, camera }, (code) => setImmediate(() => void stop(code)));
  const host = new HostServer(machine, page);
  const address = await host.listen(port);
  running.push(() => host.close());
  await replaceFile(door, `<!doctype html><script>location.replace(${JSON.stringify(address)})</script>`, 0o600);
  console.log(`ready ${address}`);
  if (TILL_OPEN === '0') return;
  const window = await openWindow(door, join(data, 'window'), new URL(address).origin);
  running.push(() => window?.kill());
}

process.on('SIGINT', () => void stop(0));
process.on('SIGTERM', () => void stop(0));
// npm ends only its own shell when it is told to end; that shell's death tells the till.
const parent = process.ppid;
if (process.env.npm_lifecycle_event) setInterval(() => process.ppid !== parent && void stop(0), 500).unref();
// A fault in one place must not end the sale that is under way in another.
process.on('uncaughtException', (error) => console.log(`❌ ${error.stack ?? error.message}`));

start().catch((error: Error) => {
  console.error(`The till cannot start. ${explain(error)}`);
  void stop(1);
});
