import { chmod, mkdir, readFile } from 'node:fs/promises';
import { setDefaultAutoSelectFamilyAttemptTimeout } from 'node:net';
import { join, resolve } from 'node:path';
import { isPrivateLine } from '../src/platform/http';
import { buildAssets } from './build-assets';
import { buildPage } from './build-page';
import { openWindow } from './desktop';
import { absent, replaceFile } from './files';
import { Machine } from './machine';
import { PreferencesHost } from './preferences';
import { hideTypedSecrets, SecretsHost } from './secrets';
import { HostServer } from './server';

const { TILL_PORT = '5180', TILL_DATA, TILL_PAGE, TILL_SERVER, TILL_CAMERA, TILL_OPEN } = process.env;
const program = join(import.meta.dirname, '..');
const ownFolder = resolve(TILL_DATA ?? join(program, 'data'));
/** The demo shop keeps to itself: whoever has tried it begins with an empty till. */
const data = TILL_SERVER ? ownFolder : join(ownFolder, 'demo');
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
  const { code, message, path = data } = error;
  if (code === 'EADDRINUSE') return `Port ${error.port} is taken: by the demo shop, if it still runs, or by another program. End that, or name another port with TILL_PORT.`;
  if (code === 'ENOSPC') return `The disk is full (${path}). Make room on it, then start again.`;
  if (code !== 'EACCES' && code !== 'EPERM' && code !== 'EROFS') return message;
  if (error.port) return `Port ${error.port} is kept for the system. Name one from 1024 on with TILL_PORT.`;
  return `This user may not write to ${path}. ${path.startsWith(ownFolder) ? 'Allow it, or name another folder with TILL_DATA' : 'Start the till once as whoever has installed it'}.`;
}

/** Sales, logins and the way into the till are nobody else's. */
async function keepPrivate(folder: string): Promise<void> {
  await mkdir(folder, { recursive: true });
  await chmod(folder, 0o700).catch((error: Error) => console.log(`⚠️ other users of this machine may read ${folder}: ${error.message}`));
}

function checkSettings(): void {
  // The demo shop takes the port after the till's.
  if (!/^\d{1,5}$/.test(TILL_PORT) || port > 65_534) throw new Error(`TILL_PORT must be a number up to 65534 (${TILL_PORT})`);
  // Tokens and passwords travel to the back-end: in the clear they may only stay on this machine.
  if (TILL_SERVER && !(URL.canParse(TILL_SERVER) && isPrivateLine(new URL(TILL_SERVER)))) throw new Error(`TILL_SERVER must begin with https:// (${TILL_SERVER})`);
}

/** Two hosts on one folder would take each other's scale away: one that runs there already opens its window. */
async function isShown(): Promise<boolean> {
  const [address] = /http:[^"]+/.exec(await readFile(door, 'utf8').catch(absent(''))) ?? [];
  const answer = address && (await fetch(`${address}&show`, { signal: AbortSignal.timeout(3000) }).catch(() => null));
  return answer ? answer.status === 204 : false;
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
  const demo = await startDemoServer({ port: port && port + 1, folder: join(data, 'server'), printer, labelPrinter, scale, labelScale });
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
  checkSettings();
  await keepPrivate(ownFolder);
  if (await isShown()) return endAsSecond();
  // A line without IPv6 must not fail where a server has it: the usual quarter of a second is too short for the next address.
  setDefaultAutoSelectFamilyAttemptTimeout(2000);
  await buildAssets(program);
  await buildPage(program, page);
  const server = TILL_SERVER || (await startDemo());
  const camera = TILL_CAMERA || (TILL_SERVER ? undefined : `${server}/counter/camera`);
  const machine = new Machine({ data, program, server, camera }, (code) => setImmediate(() => void stop(code)));
  await hideTypedSecrets(machine.preferences, machine.secrets);
  const showWindow = async (): Promise<void> => {
    const window = await openWindow(door, join(data, 'window'), new URL(address).origin);
    running.push(() => window?.kill());
  };
  const host = new HostServer(machine, page, () => void showWindow());
  const address = await host.listen(port);
  running.push(() => host.close());
  await replaceFile(door, `<!doctype html><script>location.replace(${JSON.stringify(address)})</script>`, 0o600);
  console.log(`ready ${address}`);
  if (TILL_OPEN !== '0') await showWindow();
}

function endAsSecond(): Promise<void> {
  console.log('The till runs already, and has opened its window.');
  return stop(0);
}

// The last: the window in which it was started is closed.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => void stop(0));
// npm ends only its own shell when it is told to end; that shell's death tells the till.
const parent = process.ppid;
if (process.env.npm_lifecycle_event) setInterval(() => process.ppid !== parent && void stop(0), 500).unref();
// Whoever has started it may no longer listen to what it says.
for (const output of [process.stdout, process.stderr]) output.on('error', () => undefined);
// A fault in one place must not end the sale that is under way in another.
process.on('uncaughtException', (error) => console.log(`❌ ${error.stack ?? error.message}`));

start().catch(async (error: NodeJS.ErrnoException) => {
  // Two starts at the same moment.
  if (error.code === 'EADDRINUSE' && (await isShown())) return endAsSecond();
  console.error(`The till cannot start. ${explain(error)}`);
  void stop(1);
});
