import { makeAutoObservable } from 'mobx';
import { shared } from '../../utils/registry';
import { silentHandover } from '../shifts/silent-handover';
import { AutoUpdateService, isInstallable } from './auto-update-service';
import type { UpdateInfo } from './device-answers';

export type UpdatePhase = 'preparing' | 'downloading' | 'installing' | 'failed';

/** One update on its way: the package is fetched, the shift is closed, the installer is started, and only then the till ends. */
export class UpdateRun {
  phase: UpdatePhase = 'preparing';
  private shiftClosed = false;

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
    if (isInstallable(path)) await this.closeShift();
    updates.report('正在启动升级程序...');
    if (!(await updates.executeUpdate(path))) return this.fail('升级失败，请手动下载安装');
    updates.report('升级程序已启动，即将关闭...');
    await new Promise((resolve) => setTimeout(resolve, 2000));
    await this.closeProgram();
  }

  /** Once: a second attempt at the installation must not count the day's takings again. */
  private async closeShift(): Promise<void> {
    if (this.shiftClosed) return;
    shared(AutoUpdateService).report('正在自动交班...');
    await silentHandover();
    this.shiftClosed = true;
  }

  private fail(status: string): void {
    this.phase = 'failed';
    shared(AutoUpdateService).report(status);
  }
}
