import { SaleRefused } from '../../services/cart/sale-service';
import { tillMessages } from './till-messages';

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
