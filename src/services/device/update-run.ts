import { makeAutoObservable, when } from 'mobx';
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
    updates.report('正在下载升级包...');
    const path = await updates.downloadUpdate(this.update);
    if (!path) return this.fail('下载失败，请检查网络后重试');
    this.phase = 'installing';
    // A payment that was set aside may still be on its way.
    await when(() => shared(Interruption).mayEnd);
    updates.report('正在启动升级程序...');
    if (!(await updates.executeUpdate(path))) return this.fail('升级失败，请手动下载安装');
    await shared(UpdateOffer).leaveToUser(this.update);
    updates.report('正在自动交班...');
    await silentHandover();
    updates.report('升级程序已启动，即将关闭...');
    await new Promise((resolve) => setTimeout(resolve, 2000));
    await this.closeProgram();
  }

  private async fail(status: string): Promise<void> {
    this.phase = 'failed';
    shared(AutoUpdateService).report(status);
    await shared(UpdateOffer).leaveToUser(this.update);
  }
}
