import { MessageBar } from '../../widgets/shell/messages/message-bar';

const key = 'begun_anew';

/** Loads the page anew, so that nothing it holds of the former shop is written back; the login screen then says why. */
export function beginAnew(reason: string): void {
  sessionStorage.setItem(key, reason);
  location.reload();
}

export function tellOfBeginning(): void {
  const reason = sessionStorage.getItem(key);
  if (!reason) return;
  sessionStorage.removeItem(key);
  MessageBar.show(reason, { kind: 'success' });
}
