/*
 * Clears the local data of the till to the depth the user picks, and draws the dialogs that ask
 * and warn. The steps of clearData are gates in a fixed order: nothing under way, a depth chosen,
 * the server and open business looked up, a full reset confirmed; only then is anything cleared
 * and the page begun anew. For 'data', a silent server or open business ends the matter, while
 * 'everything' may go on after the user has been shown both.
 */
import { Button } from '@mantine/core';
import { S, textOf } from '../../l10n/localization-service';
import { clearLocalData, findOpenBusiness, type OpenBusiness } from '../../services/session/local-data';
import { AuthService } from '../../services/session/auth-service';
import { doesServerAnswer } from '../../services/session/login/server-contact';
import { Interruption } from '../../services/shell/interruption';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { pause } from '../../utils/pause';
import { shared } from '../../utils/registry';
import { WaitingDialog } from '../../widgets/kit/waiting-dialog';
import { notice } from '../../widgets/shell/layers/confirm';
import { DialogFrame } from '../../widgets/shell/layers/dialog-frame';
import { BroomIcon, WarningIcon } from '../../widgets/shell/icons';
import { MessageBar } from '../../widgets/shell/messages/message-bar';
import { ask, type DialogProps, navigator } from '../../widgets/shell/layers/navigator';
import { beginAnew } from './begin-anew';
import styles from './clear-data.module.css';

/**
 * 'data' keeps the settings, 'everything' does not.
 */
type Depth = 'data' | 'everything';

/**
 * Empties the till of what the server can send again, or of everything, and begins anew. What lies here alone is not
 * cleared in passing. Also while somebody works here, whom it logs out.
 */
export async function clearData(): Promise<void> {
  if (isBusy()) return;
  const depth = await ask(ClearDataDialog, {});
  // Cancel closes the dialog without a value, so this ends here with nothing touched.
  if (!depth) return;
  try {
    const isServerThere = await doesServerAnswer();
    // Without the server, the data cleared at this depth could not be fetched again. Awaiting
    // before the return keeps a failure inside this try.
    if (depth === 'data' && !isServerThere) return await notice({ title: S('login.clear_offline_title'), icon: <RedWarning />, content: S('login.clear_offline') });
    const open = await findOpenBusiness();
    if (depth === 'data' && open.length) return await tellOfOpen(open);
    if (depth === 'everything' && !(await ask(FullResetDialog, { open, isServerThere }))) return;
    // Asked a second time, because the dialogs and the server check took a while, in which
    // something may have begun that must not be cut off.
    if (isBusy()) return;
    const left = await clear(depth);
    // The clearing can itself answer with open business, even when the look above found none; the
    // page is then not loaded anew.
    if (left.length) return await tellOfOpen(left);
    beginAnew(S(depth === 'data' ? 'clear.done' : 'clear.done_all'));
  } catch (error) {
    debugLog(`❌ 清除缓存失败: ${String(error)}`);
    MessageBar.show(S('clear.failed', { reason: errorText(error) }), { kind: 'error' });
  }
}

/** Money on its way must arrive first. */
function isBusy(): boolean {
  // Also tells the user why nothing happens, so the callers simply return.
  const { mayEnd } = shared(Interruption);
  if (!mayEnd) MessageBar.show(S('clear.busy'), { kind: 'warning' });
  return !mayEnd;
}

/** The pages of whoever works here end before, and write what they still have to. */
async function clear(depth: Depth): Promise<readonly OpenBusiness[]> {
  if (shared(AuthService).isLoggedIn) navigator().replaceAll('/login');
  // Cannot be dismissed by the user; it goes away only through the finally below, also when the
  // clearing throws, and clearData then reports the error.
  const clearing = navigator().openDialog(WaitingDialog, { title: S('clear.title') }, { dismissible: false });
  try {
    // Leaves a moment between the change to the login page and the clearing.
    await pause(100);
    // The await matters: without it, finally would close the waiting dialog while the clearing
    // still runs.
    return await clearLocalData({ keepSettings: depth === 'data' });
  } finally {
    clearing.close();
  }
}

const tellOfOpen = (open: readonly OpenBusiness[]): Promise<void> => notice({ title: S('login.open_title'), icon: <RedWarning />, content: <LogInFirst open={open} /> });

function ClearDataDialog({ close }: DialogProps<Depth>) {
  const actions = (
    <>
      <Button variant="default" onClick={() => close()}>
        {S('common.cancel')}
      </Button>
      <Button variant="subtle" color="red" size="md" h={50} onClick={() => close('everything')}>
        {S('clear.reset')}
      </Button>
      <Button color="orange" onClick={() => close('data')}>
        {S('clear.confirm')}
      </Button>
    </>
  );
  return (
    <DialogFrame title={S('clear.title')} icon={<BroomIcon size={28} />} width={560} actions={actions}>
      <div className={styles.text}>
        <p>{S('clear.explanation')}</p>
        <div className={styles.open}>
          <strong>{S('login.open_lost')}</strong>
          <Lines lines={[S('clear.lost_orders')]} />
        </div>
        <strong>{S('clear.kept')}</strong>
        <Lines lines={[S('clear.kept_printers'), S('clear.kept_devices'), S('clear.kept_templates')]} />
        <small>{S('clear.hint')}</small>
      </div>
    </DialogFrame>
  );
}

/**
 * Open business and a silent server only add warnings here and do not prevent the reset. Anything
 * but an explicit true makes clearData stop.
 */
function FullResetDialog({ open, isServerThere, close }: { open: readonly OpenBusiness[]; isServerThere: boolean } & DialogProps<boolean>) {
  const actions = (
    <>
      <Button variant="subtle" color="red" onClick={() => close(true)}>
        {S('clear.reset_confirm')}
      </Button>
      <Button onClick={() => close(false)}>{S('common.cancel')}</Button>
    </>
  );
  return (
    <DialogFrame title={S('clear.reset_title')} icon={<RedWarning />} width={520} actions={actions}>
      <div className={styles.text}>
        {open.length > 0 && (
          <OnlyHere title={S('login.open_lost')} open={open} />
        )}
        {!isServerThere && <strong className={styles.danger}>{S('login.clear_offline')}</strong>}
        <p>{S('clear.reset_also')}</p>
        <Lines lines={[S('clear.reset_features'), S('clear.reset_printers'), S('clear.reset_devices'), S('clear.kept_templates')]} />
        <p className={styles.danger}>{S('clear.reset_warning')}</p>
      </div>
    </DialogFrame>
  );
}

const RedWarning = () => (
  <span className={styles.danger}>
    <WarningIcon size={28} />
  </span>
);

/** Names what would be lost with a till's data. */
export const OnlyHere = ({ title, open }: { title?: string; open: readonly OpenBusiness[] }) => (
  <div className={styles.open}>
    {title && <strong>{title}</strong>}
    <Open open={open} />
  </div>
);

const LogInFirst = ({ open }: { open: readonly OpenBusiness[] }) => (
  <div className={styles.text}>
    <OnlyHere open={open} />
    <p>{S('login.open_login_first')}</p>
  </div>
);

/**
 * Null counts stand for data that could not be read and give one line; otherwise each kind gives
 * its own. A shop with two kinds and an unreadable one make three lines. The text key is built
 * from the kind, so a new kind needs a text under login.open_ as well.
 */
const Open = ({ open }: { open: readonly OpenBusiness[] }) => (
  <Lines
    lines={open.flatMap(({ merchantId, counts }) =>
      counts ? Object.entries(counts).map(([kind, count]) => textOf(`login.open_${kind}`, { merchantId, count })) : S('login.open_unreadable', { merchantId }),
    )}
  />
);

/**
 * The text itself is the React key, so the lines of one list must differ.
 */
const Lines = ({ lines }: { lines: readonly string[] }) => (
  <div>
    {lines.map((line) => (
      <p key={line}>· {line}</p>
    ))}
  </div>
);
