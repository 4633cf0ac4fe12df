import { AutoUpdateService } from '../../services/device/auto-update-service';
import type { UpdateInfo } from '../../services/device/device-answers';
import { UpdateRun } from '../../services/device/update-run';
import { RunningPayments } from '../../services/payments/running-payments';
import { shared } from '../../utils/registry';
import { confirm } from '../shell/confirm';
import { UpdateIcon } from '../shell/icons';
import { ask } from '../shell/navigator';
import styles from './update.module.css';
import { UpdateProgressDialog } from './update-progress-dialog';

/** Tells of an update that the back-end offers, or carries it out at once where the back-end insists. */
export const offerUpdate = (update: UpdateInfo, closeProgram: () => unknown): Promise<void> =>
  alone(async () => {
    if (update.forceUpdate || (await isWanted(update))) await showProgress(update, closeProgram);
  });

/** Carries out an update that the user has asked for; ends when its dialog is closed. */
export const carryOutUpdate = (update: UpdateInfo, closeProgram: () => unknown): Promise<void> => alone(() => showProgress(update, closeProgram));

/** One update at a time, and none while a customer pays: the back-end offers it again within minutes. */
async function alone(show: () => Promise<unknown>): Promise<void> {
  const updates = shared(AutoUpdateService);
  if (updates.onScreen || shared(RunningPayments).any) return;
  updates.onScreen = true;
  try {
    await show();
  } finally {
    updates.onScreen = false;
  }
}

function showProgress(update: UpdateInfo, closeProgram: () => unknown): Promise<void> {
  const run = new UpdateRun(update, closeProgram);
  void run.start();
  return ask(UpdateProgressDialog, { run }, { dismissible: false, name: 'UpdateProgressDialog' });
}

const isWanted = ({ latestVersion, updateLog }: UpdateInfo): Promise<boolean> =>
  confirm(
    {
      title: '发现新版本',
      icon: <UpdateIcon size={28} />,
      content: (
        <>
          新版本 {latestVersion} 可用
          {updateLog && (
            <>
              <p className={styles.caption}>更新内容:</p>
              <div className={styles.log}>{updateLog}</div>
            </>
          )}
        </>
      ),
      yes: '立即升级',
      no: '稍后再说',
    },
    { dismissible: false, name: 'UpdatePrompt' },
  );
