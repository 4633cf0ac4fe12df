import { database } from '../../../database/database-helper';
import { readList } from '../../../models/read-json';
import { RechargeGiftProduct, RechargePackage } from '../../../models/recharge-package';
import { debugLog } from '../../../utils/debug-logger';

/** The shop's recharge packages. What cannot be read is answered with none. */
export class RechargeConfigService {
  async getActiveRechargePackages(): Promise<RechargePackage[]> {
    try {
      const rows = await database().query(`SELECT * FROM member_recharge_config WHERE status = 'active' AND ${database().getMerchantIdWhereClause()} ORDER BY sort_order, id`, database().getMerchantIdWhereArgs());
      return readList(rows, RechargePackage.fromJson, '储值套餐');
    } catch (error) {
      debugLog(`❌ 获取启用的储值配置失败: ${String(error)}`);
      return [];
    }
  }

  async getGiftProducts(packageId: number): Promise<RechargeGiftProduct[]> {
    try {
      return readList(await database().query('SELECT * FROM member_recharge_gift_products WHERE recharge_config_id = ? ORDER BY id', [packageId]), RechargeGiftProduct.fromJson, '储值赠品');
    } catch (error) {
      debugLog(`❌ 获取储值赠品失败: ${String(error)}`);
      return [];
    }
  }
}
