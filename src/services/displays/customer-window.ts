import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { displayChannel, displayPage, readyWord } from './display-messages';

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

/** Null where none can be opened. `onReady` is called whenever its page has been loaded, and knows nothing yet. */
export async function openCustomerWindow(onReady: () => void): Promise<CustomerWindow | null> {
  try {
    const screen = await secondScreen();
    return screen === null ? await openBesideTill(onReady) : await openOn(screen);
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

/** On a desk the till's own browser opens it. One that the till has left open before it was loaded anew is taken over as it stands. */
async function openBesideTill(onReady: () => void): Promise<CustomerWindow | null> {
  const place = await placeOfWindow();
  const opened = globalThis.window?.open('', displayChannel, place);
  if (!opened) return null;
  const channel = new BroadcastChannel(displayChannel);
  channel.addEventListener('message', ({ data }) => data === readyWord && onReady());
  if (opened.location.pathname !== displayPage) opened.location.replace(displayPage);
  return {
    // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a channel has none
    send: (message) => channel.postMessage(message),
    close: async () => {
      channel.close();
      opened.close();
    },
  };
}

interface Screens {
  currentScreen: unknown;
  screens: readonly { availLeft: number; availTop: number; availWidth: number; availHeight: number }[];
}

/** The whole of another screen, where the browser lets the till see its screens; nobody is asked for that. */
async function placeOfWindow(): Promise<string> {
  const usual = 'popup,width=1024,height=640';
  const browser = globalThis as { getScreenDetails?: () => Promise<Screens> };
  try {
    const { state } = await navigator.permissions.query({ name: 'window-management' as PermissionName });
    if (state !== 'granted' || !browser.getScreenDetails) return usual;
    const { screens, currentScreen } = await browser.getScreenDetails();
    const other = screens.find((screen) => screen !== currentScreen);
    return other ? `popup,fullscreen,left=${other.availLeft},top=${other.availTop},width=${other.availWidth},height=${other.availHeight}` : usual;
  } catch {
    return usual;
  }
}
