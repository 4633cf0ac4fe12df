import type { Product } from '../../models/product';
import { mayBeSold, sellPiece } from '../../services/cart/add-product';
import { SaleRefused, SaleService } from '../../services/cart/sale-service';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { tillMessages } from '../../widgets/cart/till-messages';

const rights: Readonly<Record<string, string>> = {
  addTemporaryProduct: '临时商品',
  changePrice: '改价',
  orderPrice: '改价',
  discountLine: '打折',
  orderDiscount: '打折',
  giveLine: '赠送',
  member: '会员销售',
  round: '抹零',
};

/** Runs what changes the sale, and tells the cashier when it is refused. Answers whether it was done. */
export function attemptChange(change: () => void): boolean {
  try {
    change();
    return true;
  } catch (error) {
    if (!(error instanceof SaleRefused)) throw error;
    if (error.reason === 'right') tillMessages.noPermission(rights[error.action] ?? '处理销售');
    else tillMessages.center(error.reason === 'paying' ? '正在收款，请稍候' : '已收款，不能再修改', 'orange');
    return false;
  }
}

export async function tapProduct(product: Product): Promise<void> {
  const { sale } = shared(SaleService);
  if (!(await mayBeSold(product))) return tillMessages.error(`${product.name} 库存不足，无法销售`);
  // A look-up that took its time must not land in the next customer's cart.
  if (shared(SaleService).sale.id !== sale.id) return debugLog(`⚠️ 商品查询结束时已是下一单: ${product.name}`);
  attemptChange(() => sellPiece(shared(SaleService), product));
}
