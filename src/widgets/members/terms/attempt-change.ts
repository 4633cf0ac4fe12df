import { NotAllowed } from '../../../services/session/not-allowed';
import { debugLog } from '../../../utils/debug-logger';
import { errorText } from '../../../utils/error-text';
import { tillMessages } from '../../cart/till-messages';
import { MessageBar } from '../../shell/messages/message-bar';

/** Does what somebody asked for, and tells what came of it; answers whether it was done. `work` that answers false has told by itself. */
export async function attemptChange(work: () => Promise<unknown>, { done, failed }: { done: string; failed: string }): Promise<boolean> {
  try {
    if ((await work()) === false) return false;
    MessageBar.show(done, { kind: 'success' });
    return true;
  } catch (error) {
    if (error instanceof NotAllowed) return tillMessages.noPermission(error.right), false;
    debugLog(`❌ ${failed}: ${errorText(error)}`);
    MessageBar.show(`${failed}: ${errorText(error)}`, { kind: 'error' });
    return false;
  }
}
