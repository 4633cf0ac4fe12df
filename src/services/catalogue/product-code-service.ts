/*
 * Finds PLU numbers and barcodes for new products, asking the server first and falling back on
 * local ones when it is offline, fails or offers something in use. Candidates from either source
 * are checked against the stored products before they are answered. A number from the server may
 * come with a token, with which the caller confirms or releases it; a local number counts as taken
 * only once a product is stored with it.
 */
import { database } from '../../database/database-helper';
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

/**
 * Both ends belong to the range, which makes 1000 numbers.
 */
const localPlus = { first: 2000, last: 2999 } as const;
/**
 * Units are put into lower case before they are looked up, so entries here must be in lower case
 * too.
 */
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

  /** From the server when it can be reached, else from the till's own range; fails when that is used up. */
  async generatePluAndBarcode(): Promise<PluAnswer> {
    // Being offline and getting null from the server both lead to the local range, so
    // PluExhaustedError can only come from there.
    return (this.isOnline && (await this.reservePlu())) || this.localPlu();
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
        // A barcode that is missing or already in use here is passed over, and the local one is
        // made instead.
        if (success === true && barcode && !(await isTaken(barcode))) return barcode;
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

  /**
   * 'KG' gives weight, 份 gives count and 件 gives normal; the first two are just those for which
   * needsPlu is true.
   */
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
      const reserved = (data ?? {}) as Record<string, unknown>;
      // A missing number is parsed to NaN, which fails the test for being above zero and so ends
      // in null.
      const plu = Number.parseInt(String(reserved.plu), 10);
      const token = reserved.reserve_token == null ? null : String(reserved.reserve_token);
      if (success === true && plu > 0) {
        const barcode = String(reserved.barcode ?? this.pluToBarcode(plu));
        if (!(await takenPlus()).has(plu) && !(await isTaken(barcode))) return { plu, barcode, reserve_token: token };
        // Handed back before the till turns to its own range, as the server would otherwise go on
        // keeping a number that is not used.
        if (token) await this.releasePlu(plu, token);
      }
      debugLog(`⚠️ PLU云端返回失败: ${String(message ?? reserved.plu)}`);
    } catch (error) {
      debugLog(`⚠️ 云端PLU获取异常: ${String(error)}`);
    }
    return null;
  }

  /** The number after the greatest: scales may still hold one that was freed below it. After the last, the lowest free one. */
  private async localPlu(): Promise<PluAnswer> {
    const { first, last } = localPlus;
    const taken = await takenPlus();
    // Starting from 1999 lets an empty range begin at 2000, and numbers outside the range do not
    // count.
    const greatest = Math.max(first - 1, ...[...taken].filter((plu) => plu >= first && plu <= last));
    const range = Array.from({ length: last - first + 1 }, (_, index) => first + index);
    // With 2000 and 2005 taken, 2006 to 2999 are tried first, and only then 2001. The second pass
    // meets the upper numbers again, but they have already been turned down.
    for (const plu of [...range.filter((number) => number > greatest), ...range]) {
      const barcode = this.pluToBarcode(plu);
      if (!taken.has(plu) && !(await isTaken(barcode))) return { plu, barcode };
    }
    throw new PluExhaustedError();
  }

  private async localBarcode(): Promise<string> {
    // Starts from the last six digits of the clock in milliseconds and counts up past those in
    // use; 999999 is followed by 000000.
    for (let number = Date.now(); ; number++) {
      const barcode = String(number % 1_000_000).padStart(6, '0');
      if (!(await isTaken(barcode))) return barcode;
    }
  }

  /**
   * Failures become false instead of being thrown, so a release that fails does not keep
   * reservePlu from falling back.
   */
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
  // The cast makes '02005' and '2005' the same number. Status is not asked, so a product that is
  // switched off still holds its number.
  const rows = await database().query<{ plu: number }>("SELECT DISTINCT CAST(plu_code AS INTEGER) AS plu FROM products WHERE plu_code IS NOT NULL AND plu_code != ''");
  return new Set(rows.map(({ plu }) => plu));
}

async function isTaken(barcode: string): Promise<boolean> {
  const rows = await database().query('SELECT id FROM products WHERE barcode = ? UNION ALL SELECT product_id FROM product_extra_barcodes WHERE barcode = ? LIMIT 1', [barcode, barcode]);
  return rows.length > 0;
}
