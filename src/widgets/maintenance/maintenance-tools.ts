import { makeAutoObservable, observable } from 'mobx';
import { DiskCleanupService, formatBytes } from '../../services/maintenance/disk-cleanup-service';
import { maintenanceFailure, type MaintenanceResult, MaintenanceService } from '../../services/maintenance/maintenance-service';
import { shared } from '../../utils/registry';
import { confirm } from '../shell/layers/confirm';

type ToolId = 'clean_junk' | 'release_mem' | 'db_check' | 'storage_info' | 'memory_info' | 'logs_info';
export type ToolCategory = 'fix' | 'check';

export interface Tool {
  id: ToolId;
  category: ToolCategory;
  title: string;
  description: string;
  /** Asked before the tool runs. */
  confirmText?: string;
  busyText?: string;
  run: (service: MaintenanceService) => Promise<MaintenanceResult>;
}

const tools: readonly Tool[] = [
  {
    id: 'clean_junk',
    category: 'fix',
    title: '清理垃圾文件',
    description: '清理本程序的历史日志、临时文件和 AI 识别日志。不会动商品图片、标签模板、会员和经营数据',
    busyText: '正在清理日志与临时文件…',
    run: (service) => service.cleanJunk(),
  },
  {
    id: 'release_mem',
    category: 'fix',
    title: '释放内存',
    description: '回收程序不再使用的内存，交还系统。机器变卡、切换界面发顿时点这个，不影响购物车和未完成的操作',
    busyText: '正在回收内存…',
    run: (service) => service.releaseMemory(),
  },
  {
    id: 'db_check',
    category: 'fix',
    title: '数据库体检',
    description: '检查数据完整性并整理碎片，回收删除旧数据后残留的空间。软件用久变慢、数据库文件变大时有效',
    confirmText: '整理期间数据库会被锁住，收银会短暂无响应。\n建议在没有顾客结账时执行。继续吗？',
    busyText: '正在校验完整性并整理碎片，请勿关闭…',
    run: (service) => service.checkDatabase(),
  },
  {
    id: 'storage_info',
    category: 'check',
    title: '存储空间',
    description: '查看可用空间和本程序各类文件的占用明细。空间不足会导致收银失败、挂单丢失',
    run: (service) => service.storageInfo(),
  },
  {
    id: 'memory_info',
    category: 'check',
    title: '内存状态',
    description: '查看整机可用内存和本程序占用。可用内存偏低时，关掉机器上无关的应用比在软件里优化更有效',
    run: (service) => service.memoryInfo(),
  },
  {
    id: 'logs_info',
    category: 'check',
    title: '日志占用',
    description: '查看日志文件占用了多少空间。偏大时用「清理垃圾文件」清掉',
    run: (service) => service.logsInfo(),
  },
];

interface Gauge {
  text: string;
  low: boolean;
}

/** The maintenance panel: which tools it offers, and how each of them fared. */
export class MaintenanceTools {
  category: ToolCategory = 'fix';
  /** Null until they have been read. */
  disk: Gauge | null = null;
  memory: Gauge | null = null;
  private readonly states = observable.map<ToolId, MaintenanceResult | 'running'>(undefined, { deep: false });

  constructor() {
    makeAutoObservable(this, {}, { deep: false });
  }

  get tools(): readonly Tool[] {
    return tools.filter(({ category }) => category === this.category);
  }

  stateOf({ id }: Tool): MaintenanceResult | 'running' | undefined {
    return this.states.get(id);
  }

  async run(tool: Tool): Promise<void> {
    const { id, title, confirmText } = tool;
    if (this.stateOf(tool) === 'running') return;
    if (confirmText && !(await confirm({ title, content: confirmText, yes: '继续', no: '取消' }))) return;
    this.states.set(id, 'running');
    const result = await tool.run(shared(MaintenanceService)).catch((error: unknown) => maintenanceFailure(`执行异常：${String(error)}`));
    this.states.set(id, result);
    if (id === 'clean_junk' || id === 'release_mem') await this.loadOverview();
  }

  async loadOverview(): Promise<void> {
    const disk = shared(DiskCleanupService);
    const free = await disk.freeBytes();
    const { ok, message } = await shared(MaintenanceService).memoryInfo();
    this.disk = free === null ? { text: '读不到可用空间', low: true } : { text: formatBytes(free), low: disk.isLow(free) };
    this.memory = { text: message, low: !ok };
  }
}
