import '../../../utils/newer-functions';
import { configure } from 'mobx';
import { createRoot } from 'react-dom/client';
import { displayChannel, type DisplayMessage, fillsScreen, type ForwardedKey, readyWord } from '../../../services/displays/display-messages';
import { keepBrowserPagesOut } from '../../../services/shell/browser-keys';
import { parseJson } from '../../../utils/json';
import { CustomerView } from './customer-view';
import { CustomerWindow } from './customer-window';

/** Shows what the till says, from the moment on when it has been asked for everything. */
export function showWindow(): void {
  configure({ enforceActions: 'never' });
  keepBrowserPagesOut();
  const view = new CustomerView();
  const take = ({ data }: MessageEvent): void => {
    const message = typeof data === 'string' ? (parseJson(data) as DisplayMessage | undefined) : undefined;
    if (message) view.take(message);
  };
  // On a desk the till speaks through the channel; on a terminal its host hands over each text.
  const till = new BroadcastChannel(displayChannel);
  till.addEventListener('message', take);
  window.addEventListener('message', take);
  if (location.hash === fillsScreen) void document.documentElement.requestFullscreen().catch(() => undefined);
  createRoot(document.getElementById('root')!).render(<CustomerWindow view={view} />);
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a channel has none
  const tell = (message: string | ForwardedKey): void => till.postMessage(message);
  // A new window takes the keyboard, and what is scanned then would be lost: it is meant for the till.
  window.addEventListener('keydown', (event) => {
    const { key, code, repeat, shiftKey, ctrlKey, altKey, metaKey, timeStamp } = event;
    event.preventDefault();
    tell({ key, code, repeat, shiftKey, ctrlKey, altKey, metaKey, at: performance.timeOrigin + timeStamp });
  });
  tell(readyWord);
}
