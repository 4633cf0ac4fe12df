import { isAddress } from '../../../models/product';
import { debugLog } from '../../../utils/debug-logger';
import { exchange, type JsonRequest, serverUrl } from '../../../utils/http';
import { objectOf } from '../../../utils/json';

export interface LibraryRecord {
  product_name?: string;
  retail_price?: number | string;
  unit_name?: string;
  category_name?: string;
  image_url?: string;
}

const path = '/backend/platform-admin/api/barcode-client.php';
const timeouts = { connect: 10_000, receive: 15_000 };

/** The catalogue that all merchants share: what a barcode stands for, wherever it is sold. */
export class CentralBarcodeService {
  /** Null when the library does not know the code, or cannot be asked. */
  async queryByBarcode(barcode: string): Promise<LibraryRecord | null> {
    try {
      const { success, data } = await this.call('GET', { query: { action: 'query', barcode } });
      const record = success === true ? objectOf(data) : null;
      // Anybody can write into the library: what is no address would name a file of this till.
      return record && { ...record, image_url: isAddress(record.image_url) ? record.image_url : undefined };
    } catch (error) {
      debugLog(`⚠️ 中央条码库查询失败: ${String(error)}`);
      return null;
    }
  }

  async uploadProduct(product: Readonly<Record<string, unknown>>, merchantId: string): Promise<boolean> {
    try {
      const { success, message } = await this.call('POST', { query: { action: 'upload' }, body: { ...product, merchant_id: merchantId } });
      if (success !== true) debugLog(`⚠️ 商品上传中央条码库失败: ${String(message)}`);
      return success === true;
    } catch (error) {
      debugLog(`⚠️ 商品上传中央条码库异常: ${String(error)}`);
      return false;
    }
  }

  private async call(method: 'GET' | 'POST', request: JsonRequest): Promise<Record<string, unknown>> {
    const { status, text } = await exchange(method, serverUrl(path), { ...request, timeouts });
    if (status < 200 || status > 299) throw new Error(`HTTP ${status}`);
    return JSON.parse(text) as Record<string, unknown>;
  }
}
