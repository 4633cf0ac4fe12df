import { database } from '../../database/database-helper';
import type { Executor } from '../../database/executor';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { ApiService } from '../sync/api-service';
import { NetworkManager } from '../sync/network-manager';
import { generateMnemonicCode } from './mnemonic-code';

export interface PluAnswer {
  plu: number;
  barcode: string;
  /** Only for a number that the server keeps for this till until it is confirmed or released. */
  reserve_token?: string | null;
}

export type UnitProductType = 'weight' | 'count' | 'normal';

const localPlus = { first: 2000, last: 2999 } as const;
const weightUnits = new Set(['斤', '公斤', 'kg', 'g', '克', '千克', '两', 'lb', 'oz']);
const path = '/api/merchant/products';

/** Every number of the till's own range belongs to a product. */
export class PluExhaustedError extends Error {
  override readonly name = 'PluExhaustedError';
  constructor() {
    super('本地PLU已用完（2000-2999）');
  }
}

/** Hands out the numbers that a new product needs. Whatever is taken is never handed out. */
export class ProductCodeService {
  private readonly api = new ApiService();

  /** From the server when it can be reached, else from the till's own range. */
  async generatePluAndBarcode(): Promise<PluAnswer> {
    const reserved = this.isOnline ? await this.reservePlu() : null;
    if (reserved) return reserved;
    const plu = await this.localPlu();
    return { plu, barcode: this.pluToBarcode(plu) };
  }

  pluToBarcode(plu: number): string {
    return String(plu).padStart(5, '0');
  }

  confirmPlu(plu: number, token: string | null): Promise<boolean> {
    return this.tell('confirm-plu', { plu, reserve_token: token ?? '' });
  }

  releasePlu(plu: number, token: string): Promise<boolean> {
    return this.tell('release-plu', { plu, reserve_token: token });
  }

  /** A barcode for goods that carry none. */
  async generateBarcode(): Promise<string> {
    if (this.isOnline) {
      try {
        const { success, data } = await this.api.get(path, { queryParameters: { action: 'generate_barcode' } });
        const barcode = String((data as { barcode?: unknown } | null)?.barcode ?? '');
        if (success === true && barcode && !(await isTaken(database(), barcode))) return barcode;
      } catch (error) {
        debugLog(`⚠️ 生成条码失败: ${String(error)}`);
      }
    }
    return this.localBarcode();
  }

  generateMnemonicCode(name: string): string {
    return generateMnemonicCode(name);
  }

  isWeightUnit(unit: string): boolean {
    return weightUnits.has(unit.toLowerCase());
  }

  isCountUnit(unit: string): boolean {
    return unit === '份';
  }

  needsPlu(unit: string): boolean {
    return this.isWeightUnit(unit) || this.isCountUnit(unit);
  }

  getProductTypeByUnit(unit: string): UnitProductType {
    if (this.isWeightUnit(unit)) return 'weight';
    return this.isCountUnit(unit) ? 'count' : 'normal';
  }

  private get isOnline(): boolean {
    return shared(NetworkManager).status === 'online';
  }

  private async reservePlu(): Promise<PluAnswer | null> {
    try {
      const { success, data, message } = await this.api.get(path, { queryParameters: { action: 'reserve-plu' } });
      const { plu, barcode, reserve_token: token } = (data ?? {}) as Record<string, unknown>;
      const number = Number.parseInt(String(plu), 10);
      if (success === true && number > 0) {
        if (!(await takenPlus()).has(number)) return { plu: number, barcode: String(barcode ?? this.pluToBarcode(number)), reserve_token: token == null ? null : String(token) };
        if (token) await this.releasePlu(number, String(token));
      }
      debugLog(`⚠️ PLU云端返回失败: ${String(message ?? plu)}`);
    } catch (error) {
      debugLog(`⚠️ 云端PLU获取异常: ${String(error)}`);
    }
    return null;
  }

  /** The number after the greatest: scales may still hold one that was freed below it. After the last, the lowest free one. */
  private async localPlu(): Promise<number> {
    const taken = await takenPlus();
    const own = [...taken].filter((plu) => plu >= localPlus.first && plu <= localPlus.last);
    const next = own.length ? Math.max(...own) + 1 : localPlus.first;
    if (next <= localPlus.last) return next;
    for (let plu: number = localPlus.first; plu <= localPlus.last; plu++) if (!taken.has(plu)) return plu;
    throw new PluExhaustedError();
  }

  private async localBarcode(): Promise<string> {
    for (let number = Date.now(); ; number++) {
      const barcode = String(number % 1_000_000).padStart(6, '0');
      if (!(await isTaken(database(), barcode))) return barcode;
    }
  }

  private async tell(action: string, data: Record<string, unknown>): Promise<boolean> {
    try {
      const { success } = await this.api.post(path, { data, params: { action } });
      return success === true;
    } catch (error) {
      debugLog(`⚠️ PLU ${action}: ${String(error)}`);
      return false;
    }
  }
}

async function takenPlus(): Promise<Set<number>> {
  const rows = await database().query<{ plu: number }>("SELECT DISTINCT CAST(plu_code AS INTEGER) AS plu FROM products WHERE plu_code IS NOT NULL AND plu_code != ''");
  return new Set(rows.map(({ plu }) => plu));
}

async function isTaken(executor: Executor, barcode: string): Promise<boolean> {
  const [row] = await executor.query('SELECT id FROM products WHERE barcode = ? LIMIT 1', [barcode]);
  return row !== undefined;
}
