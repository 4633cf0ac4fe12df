import { platform } from '../../../platform';
import { exchange } from '../../../utils/http';

const timeouts = { connect: 5000, send: 5000, receive: 5000 };

/** Whether the server says anything sensible, over the line on which the till would log in. */
export async function doesServerAnswer(): Promise<boolean> {
  try {
    const { status } = await exchange('GET', platform.serverBase, { timeouts });
    return status >= 200 && status < 500;
  } catch {
    return false;
  }
}
