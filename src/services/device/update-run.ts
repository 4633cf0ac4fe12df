import { makeAutoObservable, when } from 'mobx';
import { S } from '../../l10n/localization-service';
import { pause } from '../../utils/pause';
import { shared } from '../../utils/registry';
import { Interruption } from '../shell/interruption';
import { silentHandover } from '../shifts/silent-handover';
import { AutoUpdateService } from './auto-update-service';
import type { UpdateInfo } from './device-answers';
import { UpdateOffer } from './update-offer';

export type UpdatePhase = 'preparing' | 'downloading' | 'installing' | 'failed';

/** One update on its way: the package is fetched, the installer is started, and only then the shift is closed and the till ends. */
export class UpdateRun {
  phase: UpdatePhase = 'preparing';

  constructor(
    readonly update: UpdateInfo,
    private readonly closeProgram: () => unknown,
  ) {
    makeAutoObservable(this, { update: false }, { deep: false });
  }

  async start(): Promise<void> {
    const updates = shared(AutoUpdateService);
    this.phase = 'downloading';
    updates.report(S('update.fetching'));
    const path = await updates.downloadUpdate(this.update);
    if (!path) return this.fail(S('update.not_fetched'));
    this.phase = 'installing';
    // A payment that was set aside may still be on its way.
    await when(() => shared(Interruption).mayEnd);
    updates.report(S('update.starting'));
    if (!(await updates.executeUpdate(path))) return this.fail(S('update.not_installed'));
    await shared(UpdateOffer).leaveToUser(this.update);
    updates.report(S('update.handing_over'));
    await silentHandover();
    updates.report(S('update.closing'));
    await pause(2000);
    await this.closeProgram();
  }

  private async fail(status: string): Promise<void> {
    this.phase = 'failed';
    shared(AutoUpdateService).report(status);
    await shared(UpdateOffer).leaveToUser(this.update);
  }
}
