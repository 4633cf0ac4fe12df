import { ImageCacheService } from '../../services/pictures/image-cache-service';
import { DiskCleanupService } from '../../services/maintenance/disk-cleanup-service';
import { SettingsService } from '../../services/shell/settings-service';
import type { Step } from '../../services/shell/steps';
import { NetworkManager } from '../../services/sync/network-manager';
import { SyncManager } from '../../services/sync/sync-manager';
import { TimeSyncService } from '../../services/sync/time-sync-service';
import { shared } from '../../utils/registry';

interface StartStep extends Step {
  /** What the splash screen says meanwhile. */
  message: string;
  /** How far the start has come, from 0 to 1. */
  progress: number;
}

/** What must stand before anything is sold. */
export const startSteps: readonly StartStep[] = [
  { message: '正在初始化设置服务...', progress: 0.3, timeout: 5000, failure: '❌ 设置服务失败', run: () => shared(SettingsService).initialize() },
  // Nobody waits for a server that may be far away: the till sells without it.
  { message: '正在初始化网络服务...', progress: 0.5, failure: '❌ 网络管理器失败', run: () => void shared(NetworkManager).initialize() },
  { message: '正在初始化同步服务...', progress: 0.6, timeout: 10_000, failure: '❌ 同步管理器失败', run: () => shared(SyncManager).initialize() },
];

/** What comes up behind the first screen, one after the other. */
export const backgroundSteps: readonly Step[] = [
  { timeout: 5000, failure: '⚠️ 图片缓存服务初始化异常', run: () => shared(ImageCacheService).initialize() },
  { timeout: 3000, failure: '⚠️ 存储清理守护初始化异常', run: () => shared(DiskCleanupService).initialize() },
  { timeout: 5000, failure: '⚠️ 时间同步异常', run: () => shared(TimeSyncService).syncOnStartup() },
];
