import { shared } from '../../utils/registry';
import { leaveSales } from '../cart/sale-service';
import { LossPreventionSyncService } from '../loss-prevention/loss-prevention-sync-service';
import { UnwantedMoves } from '../members/money/unwanted-moves';
import { OrderNumberGenerator } from '../orders/order-number-generator';
import { RefundService } from '../orders/refunds/refunds';
import { PendingPaymentService } from '../payments/pending-payment-service';
import { WebSocketService } from '../push/web-socket-service';
import { endLongJobs } from '../shell/long-job';
import { setting } from '../shell/stored-settings';

export interface AfterLoginStep {
  name: string;
  /** Milliseconds after the login. */
  delay: number;
  /** Whether a session that was opened without the server takes this step too; 'anew' where it does so once more when the server has let it in after all. */
  offline: boolean | 'anew';
  /** Once after each login, whoever worked here before. */
  run: () => unknown;
  /** Ends what goes on since: at a logout, and before another merchant's data is opened. */
  end?: () => unknown;
}

const lossPrevention = async () => import('../loss-prevention/loss-prevention');
const pole = async () => shared((await import('../displays/pole-display')).PoleDisplay);
const learningExchange = async () => shared((await import('../recognition/ai-learn-sync-service')).AiLearnSyncService);
const customerDisplay = async () => shared((await import('../displays/secondary-screen-service')).SecondaryScreenService);

/** What other subsystems start once somebody works at the till. A step that fails harms nobody. */
export const afterLoginSteps: AfterLoginStep[] = [
  { name: '订单号', delay: 0, offline: true, run: () => shared(OrderNumberGenerator).rememberStoredNumbers() },
  { name: '称台号', delay: 0, offline: false, run: () => shared(LossPreventionSyncService).ensureStation() },
  { name: '防损', delay: 1000, offline: true, run: async () => (await lossPrevention()).startLossPrevention(), end: async () => (await lossPrevention()).endLossPrevention() },
  // The till's own page fetches the sale that it left there. It leaves before its payments do: without them it would seem unpaid.
  { name: '当前购物车', delay: 0, offline: true, run: () => undefined, end: leaveSales },
  { name: '未完成的支付', delay: 0, offline: true, run: () => shared(PendingPaymentService).resume(), end: () => shared(PendingPaymentService).pause() },
  { name: '已撤销的会员操作', delay: 0, offline: true, run: () => shared(UnwantedMoves).follow(), end: () => shared(UnwantedMoves).dispose() },
  { name: '未完成的退款', delay: 0, offline: true, run: () => shared(RefundService).resumeAll(), end: () => shared(RefundService).pause() },
  { name: '批量任务', delay: 0, offline: true, run: () => undefined, end: endLongJobs },
  { name: '线上订单打印', delay: 0, offline: true, run: async () => shared((await import('../labels/remote/remote-print-service')).RemotePrintService).keepToMerchant() },
  // Also where the server was away: it may come back.
  { name: '推送通道', delay: 0, offline: 'anew', run: () => shared(WebSocketService).initialize(), end: () => void shared(WebSocketService).disconnect() },
  {
    name: '条码秤和电子价签',
    delay: 3000,
    offline: true,
    run: async () => shared((await import('../label-scales/barcode-scale-sync-manager')).BarcodeScaleSyncManager).start(),
    end: async () => shared((await import('../label-scales/barcode-scale-sync-manager')).BarcodeScaleSyncManager).stop(),
  },
  { name: '客显屏', delay: 1000, offline: true, run: async () => (await pole()).begin(), end: async () => (await pole()).end() },
  { name: '副屏', delay: 1000, offline: true, run: async () => (await customerDisplay()).begin(), end: async () => (await customerDisplay()).close() },
  { name: '促销播报', delay: 0, offline: true, run: () => undefined, end: async () => shared((await import('../voice/promo-broadcast-service')).PromoBroadcastService).clearQueue() },
  { name: '语音提问', delay: 0, offline: true, run: () => undefined, end: async () => shared((await import('../voice/voice-query-service')).VoiceQueryService).dispose() },
  { name: '人脸识别', delay: 2000, offline: false, run: async () => setting('face_recognition_enabled') && shared((await import('../cameras/baidu-face-service')).BaiduFaceService).initialize() },
  { name: '学习数据同步', delay: 3000, offline: true, run: async () => (await learningExchange()).start(), end: async () => (await learningExchange()).stop() },
  { name: '支付配置', delay: 2000, offline: false, run: async () => (await import('../payments/prepare-payments')).preparePayments() },
  { name: '抖音团购', delay: 2000, offline: true, run: async () => shared((await import('../cloud-orders/douyin-verify-service')).DouyinVerifyService).loadBoundCache() },
];
