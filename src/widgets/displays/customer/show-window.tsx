import '../../../utils/newer-functions';
import { configure } from 'mobx';
import { createRoot } from 'react-dom/client';
import { displayChannel, type DisplayMessage, readyWord } from '../../../services/displays/display-messages';
import { parseJson } from '../../../utils/json';
import { CustomerView } from './customer-view';
import { CustomerWindow } from './customer-window';

/** Milliseconds between two looks at whether the till is still there. */
const lookEvery = 2000;

/** Shows what the till says, from the moment on when it has been asked for everything. */
export function showWindow(): void {
  configure({ enforceActions: 'never' });
  const view = new CustomerView();
  const take = ({ data }: MessageEvent): void => {
    const message = typeof data === 'string' ? (parseJson(data) as DisplayMessage | undefined) : undefined;
    if (message) view.take(message);
  };
  // On a desk the till speaks through the channel; on a terminal its host hands over each text.
  const till = new BroadcastChannel(displayChannel);
  till.addEventListener('message', take);
  window.addEventListener('message', take);
  createRoot(document.getElementById('root')!).render(<CustomerWindow view={view} />);
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a channel has none
  till.postMessage(readyWord);
  // Without its till it would go on showing the last customer's goods.
  const opener = window.opener as Window | null;
  if (opener) setInterval(() => opener.closed && window.close(), lookEvery);
}
