import { platform } from '../../platform';
import { exchange } from '../../utils/http';

const timeouts = { connect: 5000, send: 5000, receive: 5000 };

/** Whether the server says anything sensible, over a secure line or, without one, over a plain one. */
export async function doesServerAnswer(): Promise<boolean> {
  for (const protocol of ['https:', 'http:']) {
    const url = Object.assign(new URL(platform.serverBase), { protocol });
    try {
      const { status } = await exchange('GET', url.href, { timeouts });
      return status >= 200 && status < 500;
    } catch {
      // The other line is still to be tried.
    }
  }
  return false;
}
