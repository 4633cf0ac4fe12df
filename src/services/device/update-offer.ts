import { makeAutoObservable } from 'mobx';
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { Interruption } from '../shell/interruption';
import { canInstall } from './auto-update-service';
import type { UpdateInfo } from './device-answers';

const failedKey = 'failed_update';

/** The update that the back-end offers, from the first word of it until it is installed or declined. The top bar marks it meanwhile. */
export class UpdateOffer {
  update: UpdateInfo | null = null;
  /** Whether the user is being asked about an update, or one is under way. */
  onScreen = false;
  private failedVersion = platform.preferences.getString(failedKey);
  private refused = '';

  constructor() {
    makeAutoObservable<this, 'refused'>(this, { refused: false }, { deep: false, autoBind: true });
  }

  /** Whether it may be shown to a user who has not called for it: never over a sale, and once only where it has failed. */
  get mayOpen(): boolean {
    return this.update !== null && !this.onScreen && this.update.latestVersion !== this.failedVersion && shared(Interruption).occupation === null;
  }

  /** The back-end tells of the same update again and again, for as long as the till is not up to date. */
  async take(update: UpdateInfo): Promise<void> {
    if (await canInstall(update)) return this.mark(update);
    if (this.refused !== update.latestVersion) debugLog(`⚠️ 本机不能安装该升级包: ${update.latestVersion} ${update.downloadUrl}`);
    this.refused = update.latestVersion;
  }

  private mark(update: UpdateInfo): void {
    if (!this.onScreen) this.update = update;
  }

  /** It is offered again within minutes. */
  decline(): void {
    this.update = null;
  }

  /** From now on this version waits for the user, after a restart too: an installer that was cancelled has ended the till. */
  async leaveToUser({ latestVersion }: UpdateInfo): Promise<void> {
    this.failedVersion = latestVersion;
    await platform.preferences.setString(failedKey, latestVersion).catch((error: unknown) => debugLog(`⚠️ 记录升级失败的版本失败: ${String(error)}`));
  }
}
