import { makeAutoObservable } from 'mobx';
import { type DatabaseReport, emptyReport, readDatabaseReport } from './database-report';

export class DatabaseDebugState {
  /** What was read last; a reading that fails leaves it. */
  report = emptyReport;
  /** Null while it is being read. */
  status: string | null = null;

  constructor() {
    makeAutoObservable(this, {}, { deep: false, autoBind: true });
  }

  async load(): Promise<void> {
    this.status = null;
    try {
      this.report = await readDatabaseReport();
      this.status = statusOf(this.report);
    } catch (error) {
      this.status = `❌ 加载失败: ${String(error)}`;
    }
  }
}

function statusOf({ merchantId, counts }: DatabaseReport): string {
  if (merchantId === null) return '❌ 错误：商户ID为空！请先登录。';
  const { categories, enabled, empty, products, filed, unfiled } = counts;
  return [
    '✅ 数据加载完成',
    `总分类数: ${categories} (启用: ${enabled}, 空分类: ${empty})`,
    `总商品数: ${products} (已分类: ${filed}, 未分类: ${unfiled})`,
    `商户ID: ${merchantId}`,
  ].join('\n');
}
