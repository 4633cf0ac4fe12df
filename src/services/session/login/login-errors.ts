import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import { errorCode } from '../../../platform';
import { errorText } from '../../../utils/error-text';

const byCode: Readonly<Record<string, TextKey>> = {
  CONNECT_TIMEOUT: 'login.error.too_slow',
  SEND_TIMEOUT: 'login.error.too_slow',
  RECEIVE_TIMEOUT: 'login.error.too_slow',
  BAD_CERTIFICATE: 'login.error.certificate',
  NO_CONNECTION: 'login.error.no_line',
  CONNECTION: 'login.error.no_line',
  CANCELLED: 'login.error.failed',
  OTHER: 'login.error.failed',
};

/** What to tell the user of an error that ended a login. */
export function describeLoginError(error: unknown): string {
  const text = String(error);
  if (error instanceof SyntaxError || text.includes('FormatException')) return S('login.error.unreadable');
  // The last two are what a host on a terminal calls a network that is not there.
  const known = byCode[errorCode(error)] ?? (/SocketException|Failed host lookup/.test(text) ? 'login.error.no_network' : null);
  return known ? S(known) : S('login.error.other', { reason: errorText(error) });
}
