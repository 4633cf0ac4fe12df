/*
 * Gives out PLU numbers and barcodes for new products, and tells from a unit which kind of product
 * it makes. The server is asked first when the till is online; when it fails, or offers something
 * already taken here, the code is made locally. A number reserved at the server comes with a
 * token, which the caller passes back to confirmPlu or releasePlu. Errors of the server calls are
 * logged and answered with null, false or a local code, so they do not reach the caller.
 */
import { database } from '../../../database/database-helper';
import { debugLog } from '../../../utils/debug-logger';
import { shared } from '../../../utils/registry';
import { isWeightUnit } from '../../../utils/weight-units';
import { ApiService } from '../../sync/api-service';
import { NetworkManager } from '../../sync/network-manager';
import { generateMnemonicCode } from './mnemonic-code';
import { isTaken, nextOwnPlu, pluToBarcode, takenPlus } from './own-codes';

export interface PluAnswer {
  plu: number;
  barcode: string;
  /** Only for a number that the server keeps for this till until it is confirmed or released. */
  reserve_token?: string | null;
}

export type UnitProductType = 'weight' | 'count' | 'normal';

const path = '/api/merchant/products';

/** Hands out the numbers that a new product needs. Whatever is taken is never handed out. */
export class ProductCodeService {
  /** From the server when it can be reached, else from the till's own range; fails when that is used up. `promised`: to products that are not stored yet. */
  async generatePluAndBarcode(promised: readonly number[] = []): Promise<PluAnswer> {
    // Offline this is false and no request is made; null means that the server gave no usable
    // number. Both lead on to the till's own range.
    const reserved = this.isOnline && (await this.reservePlu());
    if (reserved) return reserved;
    const plu = await nextOwnPlu(database(), promised);
    return { plu, barcode: pluToBarcode(plu) };
  }

  pluToBarcode(plu: number): string {
    return pluToBarcode(plu);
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
        const { success, data } = await shared(ApiService).get(path, { queryParameters: { action: 'generate_barcode' } });
        const barcode = String((data as { barcode?: unknown } | null)?.barcode ?? '');
        // The server's barcode is used only if no product here has it, as its main or an extra
        // barcode; otherwise the local one is made.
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
    return isWeightUnit(unit);
  }

  isCountUnit(unit: string): boolean {
    return unit === '份';
  }

  needsPlu(unit: string): boolean {
    return this.isWeightUnit(unit) || this.isCountUnit(unit);
  }

  /**
   * 斤 gives weight, 份 gives count, and a unit such as 个 gives normal. Batch edits derive the
   * product type and the weighed flag from this.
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
      const { success, data, message } = await shared(ApiService).get(path, { queryParameters: { action: 'reserve-plu' } });
      const reserved = (data ?? {}) as Record<string, unknown>;
      // A missing number parses to NaN, which fails the test for more than 0 below and so counts
      // as a refusal.
      const plu = Number.parseInt(String(reserved.plu), 10);
      const token = reserved.reserve_token == null ? null : String(reserved.reserve_token);
      if (success === true && plu > 0) {
        const barcode = String(reserved.barcode ?? pluToBarcode(plu));
        // The number and its barcode are checked separately, since a product here can hold either
        // one without the other.
        if (!(await takenPlus(database())).has(plu) && !(await isTaken(database(), barcode))) return { plu, barcode, reserve_token: token };
        // A reserved number that cannot be used here is given back, so that it does not stay kept
        // for this till.
        if (token) await this.releasePlu(plu, token);
      }
      debugLog(`⚠️ PLU云端返回失败: ${String(message ?? reserved.plu)}`);
    } catch (error) {
      debugLog(`⚠️ 云端PLU获取异常: ${String(error)}`);
    }
    return null;
  }

  private async localBarcode(): Promise<string> {
    // Starts from the last six digits of the clock and counts up until one is free: after 999999
    // comes 000000, padded so that the length stays six.
    for (let number = Date.now(); ; number++) {
      const barcode = String(number % 1_000_000).padStart(6, '0');
      if (!(await isTaken(database(), barcode))) return barcode;
    }
  }

  /**
   * False covers both a refusal by the server and a failed request; only the latter is logged.
   */
  private async tell(action: string, data: Record<string, unknown>): Promise<boolean> {
    try {
      const { success } = await shared(ApiService).post(path, { data, params: { action } });
      return success === true;
    } catch (error) {
      debugLog(`⚠️ PLU ${action}: ${String(error)}`);
      return false;
    }
  }
}
