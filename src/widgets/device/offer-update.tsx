import { reaction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { UpdateInfo } from '../../services/device/device-answers';
import { DeviceService } from '../../services/device/device-service';
import { UpdateOffer } from '../../services/device/update-offer';
import { UpdateRun } from '../../services/device/update-run';
import { Interruption } from '../../services/shell/interruption';
import { shared } from '../../utils/registry';
import { confirm } from '../shell/layers/confirm';
import { UpdateIcon } from '../shell/icons';
import { ask } from '../shell/layers/navigator';
import { StatusPill } from '../shell/status-pill';
import styles from './update.module.css';
import { UpdateProgressDialog } from './update-progress-dialog';

/** Shows what the back-end offers as soon as no sale is open. Returns how to end that. */
export function watchForUpdates(closeProgram: () => unknown): () => void {
  const offer = shared(UpdateOffer);
  const device = shared(DeviceService);
  device.updateListener = (update) => void offer.take(update);
  const stopWatching = reaction(() => offer.mayOpen, (mayOpen) => mayOpen && void showOffer(closeProgram), { fireImmediately: true });
  return () => {
    stopWatching();
    device.updateListener = null;
  };
}

/** Stands in the top bar while an update waits, for the till or for the user. */
export const UpdateMark = observer(function UpdateMark({ closeProgram }: { closeProgram: () => unknown }) {
  const { update } = shared(UpdateOffer);
  return update && <StatusPill color="orange" icon={<UpdateIcon size={18} />} iconSize={18} label={S('update.found_version', { version: update.latestVersion })} onClick={() => void showOffer(closeProgram)} />;
});

/** Tells of the update that is offered, or carries it out at once where the back-end insists. */
const showOffer = (closeProgram: () => unknown): Promise<void> =>
  alone(async () => {
    const { update, decline } = shared(UpdateOffer);
    if (!update) return;
    if (update.forceUpdate || (await isWanted(update))) await showProgress(update, closeProgram);
    else decline();
  });

/** Carries out an update that the user has asked for; ends when its dialog is closed. */
export const carryOutUpdate = (update: UpdateInfo, closeProgram: () => unknown): Promise<void> => alone(() => showProgress(update, closeProgram));

/** One update at a time, and none while a customer pays. */
async function alone(show: () => Promise<unknown>): Promise<void> {
  const offer = shared(UpdateOffer);
  if (offer.onScreen || !shared(Interruption).mayEnd) return;
  offer.onScreen = true;
  try {
    await show();
  } finally {
    offer.onScreen = false;
  }
}

function showProgress(update: UpdateInfo, closeProgram: () => unknown): Promise<void> {
  const run = new UpdateRun(update, closeProgram);
  void run.start();
  return ask(UpdateProgressDialog, { run }, { dismissible: false, name: 'UpdateProgressDialog' });
}

const isWanted = ({ latestVersion, updateLog }: UpdateInfo): Promise<boolean | undefined> =>
  confirm(
    {
      title: S('update.found'),
      icon: <UpdateIcon size={28} />,
      content: (
        <>
          {S('update.available', { version: latestVersion })}
          {updateLog && (
            <>
              <p className={styles.caption}>{S('update.what_is_new')}</p>
              <div className={styles.log}>{updateLog}</div>
            </>
          )}
        </>
      ),
      yes: S('update.now'),
      no: S('update.later'),
    },
    { dismissible: false, name: 'UpdatePrompt' },
  );
