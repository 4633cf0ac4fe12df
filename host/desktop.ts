import { type ChildProcess, spawn } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { readFile, readlink, rm } from 'node:fs/promises';
import { hostname } from 'node:os';
import { delimiter, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { absent, replaceFile } from './files';
import { HostError } from './host-error';

const hasDesktop = (): boolean => process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

/** The system's own way to open a file or an address with the program that is meant for it. */
const openers: Partial<Record<NodeJS.Platform, readonly [command: string, ...args: string[]]>> = {
  linux: ['xdg-open'],
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
};

/** Returns once the program has started; an opener that stays this long is the program itself. */
const startsWithin = 3000;

export async function openWithSystem(target: string): Promise<void> {
  const [command, ...args] = openers[process.platform] ?? [];
  if (!command || !hasDesktop()) throw new HostError('UNSUPPORTED', 'this machine has no desktop that could open it');
  return new Promise((resolve, reject) => {
    const opener = spawn(command, [...args, target], { stdio: 'ignore', detached: true });
    const patience = setTimeout(resolve, startsWithin);
    const refuse = (reason: string): void => {
      clearTimeout(patience);
      reject(new HostError('UNSUPPORTED', `no program on this machine opens ${target}: ${reason}`));
    };
    opener.once('error', ({ message }) => refuse(message));
    opener.once('exit', (code) => (code === 0 ? resolve() : refuse(`${command} ended with ${code}`)));
    opener.unref();
  });
}

/**
 * A window of the till's own, without the browser's bars; where there is no Chromium, a page in the usual browser. It
 * begins with a file that leads to the till: the till's address opens it, and other users can read a command's words.
 */
export async function openWindow(door: string, profile: string, origin: string): Promise<ChildProcess | undefined> {
  if (!hasDesktop()) return undefined;
  const browser = findBrowser();
  if (!browser) {
    openWithSystem(door).catch((error: Error) => console.log(`⚠️ open ${door} in a browser: ${error.message}`));
    return undefined;
  }
  await prepareProfile(profile, origin);
  const args = [`--app=${pathToFileURL(door).href}`, `--user-data-dir=${profile}`, ...(process.getuid?.() === 0 ? asRoot : []), ...asTill];
  return spawn(browser, args, { stdio: 'ignore' }).on('error', ({ message }) => console.log(`⚠️ open ${door} in a browser: ${message}`));
}

interface BrowserPreferences {
  devtools?: object;
  printing?: object;
  profile?: { content_settings?: { exceptions?: object } };
}

/** In the browser's own words. */
const granted = ['window_placement', 'automatic_fullscreen', 'keyboard_lock', 'media_stream_camera'];

/**
 * The browser's tools for programmers would open the till's data to whoever stands before it, and the till's address at the
 * foot of a printed sheet would lead whoever reads it there. The till may put the customer's window on a second screen, fill
 * both, have the Escape key there, and know the cameras by their names, without a question that nobody at a counter could answer.
 */
export async function prepareProfile(folder: string, origin: string): Promise<void> {
  await unlockProfile(folder);
  const path = join(folder, 'Default/Preferences');
  const allowed = { [`${origin},*`]: { last_modified: '0', setting: 1 } };
  try {
    const { devtools, printing, profile, ...others } = JSON.parse(await readFile(path, 'utf8').catch(absent('{}'))) as BrowserPreferences;
    const exceptions = { ...profile?.content_settings?.exceptions, ...Object.fromEntries(granted.map((name) => [name, allowed])) };
    const preferences = { ...others, devtools: { ...devtools, availability: 2 }, printing: { ...printing, print_header_footer: false }, profile: { ...profile, content_settings: { ...profile?.content_settings, exceptions } } };
    await replaceFile(path, JSON.stringify(preferences), 0o600);
  } catch (error) {
    console.log(`⚠️ the window keeps the browser's tools: ${String(error)}`);
  }
}

/** After a power cut the browser opens no window where it thinks that another machine has its folder open: this one, under its former name. */
async function unlockProfile(folder: string): Promise<void> {
  const holder = await readlink(join(folder, 'SingletonLock')).catch(() => null);
  if (holder === null || holder.startsWith(`${hostname()}-`)) return;
  for (const name of ['SingletonLock', 'SingletonCookie', 'SingletonSocket']) await rm(join(folder, name), { force: true });
}

/** The whole screen, sound without a tap before it, a window for the customer, timers that keep their pace while it is out of sight, and none of the browser's own questions. */
const asTill = [
  '--start-maximized',
  '--disable-popup-blocking',
  '--autoplay-policy=no-user-gesture-required',
  '--auto-accept-camera-and-microphone-capture',
  '--no-first-run',
  '--no-default-browser-check',
  '--password-store=basic',
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
];

/** Without these Chromium does not start for this user, or covers the page with a warning. */
const asRoot = ['--no-sandbox', '--test-type'];

/** The browser of `TILL_BROWSER`, or the first Chromium that this machine has. */
export function findBrowser(): string | undefined {
  if (process.env.TILL_BROWSER) return process.env.TILL_BROWSER;
  const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge'];
  const onSearchPath = names.flatMap((name) => (process.env.PATH ?? '').split(delimiter).map((folder) => join(folder, name)));
  return [...onSearchPath, ...installedBrowsers()].find(isProgram);
}

function installedBrowsers(): string[] {
  if (process.platform === 'darwin') return ['Google Chrome', 'Microsoft Edge', 'Chromium'].map((name) => `/Applications/${name}.app/Contents/MacOS/${name}`);
  if (process.platform !== 'win32') return [];
  return windowsFolders().flatMap((folder) => [join(folder, 'Google/Chrome/Application/chrome.exe'), join(folder, 'Microsoft/Edge/Application/msedge.exe')]);
}

/** Where Windows keeps its programs; none on another system. */
const windowsFolders = (): string[] => [process.env.ProgramFiles, process.env['ProgramFiles(x86)'], process.env.LOCALAPPDATA].filter((folder) => folder !== undefined);

/**
 * Opens the first program for remote help that is installed, or else the one that came with the till; false when there is
 * none. The system opens it, since it alone can ask for an administrator's consent.
 */
export async function startRemoteHelp(ownFolder: string): Promise<boolean> {
  const installed = ['Oray/SunLogin/SunloginClient/SunloginClient.exe', 'Oray/AweSun/AweSun.exe'].flatMap((name) => windowsFolders().map((folder) => join(folder, name)));
  const found = [...installed, join(ownFolder, 'tools/SunloginClientSOS.exe')].find(isProgram);
  if (found) await openWithSystem(found);
  return found !== undefined;
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
