/*
 * Keeps the list of maintenance tools and runs them, recording for each what the panel should
 * show. `run` asks the tool's question if it has one, marks the tool as running, awaits the
 * service and stores the result; the two gauges are filled by `loadOverview`, at the start by the
 * dialog and again after some tools. States are kept by tool id and apart from the category, so a
 * result is still there after switching to the other category and back.
 */
import { makeAutoObservable, observable } from 'mobx';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { DiskCleanupService, formatBytes } from '../../services/maintenance/disk-cleanup-service';
import { maintenanceFailure, type MaintenanceResult, MaintenanceService } from '../../services/maintenance/maintenance-service';
import { shared } from '../../utils/registry';
import { confirm } from '../shell/layers/confirm';

type ToolId = 'clean_junk' | 'release_mem' | 'db_check' | 'storage_info' | 'memory_info' | 'logs_info';
export type ToolCategory = 'fix' | 'check';

export interface Tool {
  id: ToolId;
  category: ToolCategory;
  /** Asked before the tool runs. */
  question?: TextKey;
  /** What is said meanwhile, where it takes its time. */
  busy?: TextKey;
  run: (service: MaintenanceService) => Promise<MaintenanceResult>;
}

const tools: readonly Tool[] = [
  {
    id: 'clean_junk',
    category: 'fix',
    busy: 'maintenance.clean_junk_busy',
    run: (service) => service.cleanJunk(),
  },
  {
    id: 'release_mem',
    category: 'fix',
    busy: 'maintenance.release_mem_busy',
    run: (service) => service.releaseMemory(),
  },
  {
    id: 'db_check',
    category: 'fix',
    busy: 'maintenance.db_check_busy',
    question: 'maintenance.db_check_question',
    run: (service) => service.checkDatabase(),
  },
  {
    id: 'storage_info',
    category: 'check',
    run: (service) => service.storageInfo(),
  },
  {
    id: 'memory_info',
    category: 'check',
    run: (service) => service.memoryInfo(),
  },
  {
    id: 'logs_info',
    category: 'check',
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
    // With `deep: false` the results and gauges are observed by reference only. Replace them
    // whole, as the methods below do; a change inside one would not be noticed.
    makeAutoObservable(this, {}, { deep: false });
  }

  get tools(): readonly Tool[] {
    return tools.filter(({ category }) => category === this.category);
  }

  stateOf({ id }: Tool): MaintenanceResult | 'running' | undefined {
    return this.states.get(id);
  }

  async run(tool: Tool): Promise<void> {
    const { id, question } = tool;
    // Stands before the question, so a press during a run neither asks nor starts anything.
    if (this.stateOf(tool) === 'running') return;
    // Closing the dialog without an answer counts as no, and the earlier state of the tool stays.
    if (question && !(await confirm({ title: S(`maintenance.${id}`), content: S(question), yes: S('maintenance.go_on'), no: S('common.cancel') }))) return;
    this.states.set(id, 'running');
    // A rejected run becomes an ordinary failed result. Without this the state would stay at
    // 'running' and the guard above would block the tool from then on.
    const result = await tool.run(shared(MaintenanceService)).catch((error: unknown) => maintenanceFailure(S('maintenance.trouble', { reason: String(error) })));
    this.states.set(id, result);
    // After these two the gauges are read again, so that they do not show the figures from before.
    if (id === 'clean_junk' || id === 'release_mem') await this.loadOverview();
  }

  async loadOverview(): Promise<void> {
    const disk = shared(DiskCleanupService);
    const free = await disk.freeBytes();
    const { ok, message } = await shared(MaintenanceService).memoryInfo();
    // Unknown free space is marked low as well, so it stands out instead of passing for good. The
    // memory gauge has no limit of its own here and takes `ok` from the service.
    this.disk = free === null ? { text: S('maintenance.no_space_known'), low: true } : { text: formatBytes(free), low: disk.isLow(free) };
    this.memory = { text: message, low: !ok };
  }
}
