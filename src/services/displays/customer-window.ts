import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { displayChannel, type DisplayMessage, displayPage, fillsScreen, type ForwardedKey, readyWord } from './display-messages';

/** Milliseconds that its page may take to load. */
const standsWithin = 10_000;

const exitMessage = JSON.stringify({ type: 'exit' } satisfies DisplayMessage);

/** The window that faces the customer, wherever it stands. */
export interface CustomerWindow {
  send: (message: string) => void;
  close: () => Promise<void>;
}

/** The built-in screen is the cashier's. */
async function secondScreen(): Promise<number | null> {
  const displays = await platform.presentation.displays();
  return displays.find(({ id }) => id !== 0)?.id ?? null;
}

/**
 * Null where none can be opened. `onReady` is called whenever its page has been loaded, and knows nothing yet. One that
 * nobody asked for never covers the till.
 */
export async function openCustomerWindow(onReady: () => void, isAskedFor = true): Promise<CustomerWindow | null> {
  try {
    const screen = await secondScreen();
    return screen === null ? await openBesideTill(onReady, isAskedFor) : await openOn(screen);
  } catch (error) {
    debugLog(`❌ 创建副屏失败: ${String(error)}`);
    return null;
  }
}

/** A terminal's own second screen, which its host shows and feeds. */
async function openOn(screen: number): Promise<CustomerWindow | null> {
  const { presentation } = platform;
  if (!(await presentation.show(screen, 'presentation'))) return null;
  const fail = (error: unknown): void => debugLog(`❌ 发送消息到副屏失败: ${String(error)}`);
  return { send: (message) => void presentation.transfer(message).catch(fail), close: () => presentation.hide(screen) };
}

function pressHere({ at, ...key }: ForwardedKey): void {
  const event = new KeyboardEvent('keydown', { ...key, bubbles: true, cancelable: true });
  Object.defineProperty(event, 'timeStamp', { value: at - performance.timeOrigin });
  const isFree = (document.activeElement ?? document.body).dispatchEvent(event);
  // The browser writes only what was pressed in its own window.
  if (!isFree || event.ctrlKey || event.altKey || event.metaKey) return;
  if (event.key === 'Backspace') document.execCommand('delete');
  else if ([...event.key].length === 1) document.execCommand('insertText', false, event.key);
}

/**
 * On a desk the till's own browser opens it. Without an opener it gets a process of its own: what is drawn for the
 * customer never holds up the cashier, nor the other way round.
 */
async function openBesideTill(onReady: () => void, isAskedFor: boolean): Promise<CustomerWindow | null> {
  if (!globalThis.window) return null;
  const { address, features, coversTill } = await placeOfWindow();
  if (coversTill && !isAskedFor) return null;
  const channel = new BroadcastChannel(displayChannel);
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a channel has none
  const send = (message: string): void => channel.postMessage(message);
  const close = (): void => {
    send(exitMessage);
    channel.close();
    window.removeEventListener('pagehide', close);
  };
  const stands = new Promise<boolean>((resolve) => {
    setTimeout(() => resolve(false), standsWithin);
    channel.addEventListener('message', ({ data }: MessageEvent<string | ForwardedKey>) => {
      if (typeof data === 'object') return pressHere(data);
      if (data !== readyWord) return;
      resolve(true);
      onReady();
    });
  });
  window.open(address, '_blank', `noopener,${features}`);
  // A till that has gone would leave the last customer's goods on show.
  window.addEventListener('pagehide', close);
  if (await stands) return { send, close: async () => close() };
  close();
  return null;
}

interface Screens extends EventTarget {
  currentScreen: unknown;
  screens: readonly { availLeft: number; availTop: number; availWidth: number; availHeight: number }[];
}

const browser = globalThis as { getScreenDetails?: () => Promise<Screens> };

/** Where it is not granted already, the browser would ask the cashier. */
async function screensInSight(): Promise<Screens | undefined> {
  const { state } = await navigator.permissions.query({ name: 'window-management' as PermissionName });
  return state === 'granted' ? browser.getScreenDetails?.() : undefined;
}

/** Tells when a screen is switched on or off, where the browser lets the till see them. Answers how to end that. */
export async function watchScreens(onChange: () => void): Promise<() => void> {
  const screens = await screensInSight().catch(() => undefined);
  screens?.addEventListener('screenschange', onChange);
  return () => screens?.removeEventListener('screenschange', onChange);
}

interface Place {
  address: string;
  features: string;
  /** Whether the browser names a single screen, the till's own. */
  coversTill?: boolean;
}

/** All of another screen, where there is one and the browser lets the till see it; else a window that can be moved. */
async function placeOfWindow(): Promise<Place> {
  const beside = { address: displayPage, features: 'popup,width=1024,height=640' };
  try {
    const details = await screensInSight();
    if (!details) return beside;
    const { screens, currentScreen } = details;
    const other = screens.find((screen) => screen !== currentScreen);
    if (!other) return { ...beside, coversTill: true };
    const { availLeft: left, availTop: top, availWidth: width, availHeight: height } = other;
    return { address: displayPage + fillsScreen, features: `popup,left=${left},top=${top},width=${width},height=${height}` };
  } catch {
    return beside;
  }
}
