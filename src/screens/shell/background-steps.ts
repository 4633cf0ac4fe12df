import { DiskCleanupService } from '../../services/maintenance/disk-cleanup-service';
import { ImageCacheService } from '../../services/pictures/image-cache-service';
import { ESCPOSReceiptPrinter } from '../../services/printing/escpos-receipt-printer';
import { PrinterConfigService } from '../../services/printing/printer-config-service';
import type { Step } from '../../services/shell/steps';
import { continueShift } from '../../services/shifts/shift';
import { NetworkManager } from '../../services/sync/network-manager';
import { SyncManager } from '../../services/sync/sync-manager';
import { TimeSyncService } from '../../services/sync/time-sync-service';
import { TtsService } from '../../services/voice/tts-service';
import { shared } from '../../utils/registry';
import { tellOfAlarms } from '../../widgets/loss-prevention/tell-of-alarms';
import { fetchView } from './lazy-view';
import { pages } from './pages';
import { loadFrame } from './routes';

/** What comes up behind the first page, one after the other. */
export const backgroundSteps: readonly Step[] = [
  // Before anybody unlocks the till: their login would begin a shift that leaves out what came in earlier.
  { timeout: 3000, failure: '⚠️ 班次检查异常', run: continueShift },
  // Nobody waits for a server that may be far away: the till sells without it.
  { failure: '❌ 网络管理器失败', run: () => void shared(NetworkManager).initialize() },
  { timeout: 10_000, failure: '❌ 同步管理器失败', run: () => shared(SyncManager).initialize() },
  { timeout: 5000, failure: '❌ 打印机配置失败', run: () => shared(PrinterConfigService).initDefaultPrinters() },
  { timeout: 5000, failure: '⚠️ 打印适配器初始化异常', run: () => shared(ESCPOSReceiptPrinter).prepare() },
  { timeout: 5000, failure: '⚠️ 图片缓存服务初始化异常', run: () => shared(ImageCacheService).initialize() },
  { timeout: 3000, failure: '⚠️ 存储清理守护初始化异常', run: () => shared(DiskCleanupService).initialize() },
  { timeout: 5000, failure: '⚠️ 时间同步异常', run: () => shared(TimeSyncService).syncOnStartup() },
  // While somebody logs in: what a login opens is there when it has succeeded.
  { failure: '⚠️ 主界面加载异常', run: () => fetchView(loadFrame) },
  // And its pages, so that each stands at the first tap.
  { failure: '⚠️ 页面加载异常', run: async () => { for (const { load } of pages) if (load) await fetchView(load); } },
  { failure: '⚠️ 防损提醒异常', run: tellOfAlarms },
  { failure: '⚠️ 标签准备异常', run: async () => (await import('../../services/labels/label-sold-goods')).prepareLabels() },
  { failure: '⚠️ TTS初始化异常', run: () => shared(TtsService).initialize() },
];
