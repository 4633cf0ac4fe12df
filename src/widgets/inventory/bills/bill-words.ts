import type { BillSide } from '../../../services/inventory/pay-bills';

/** What the shop pays its suppliers, and what wholesale customers pay the shop, in the words of each. */
export const billWords = {
  purchase: {
    pay: '付款', amount: '付款金额', document: '入库单', title: '供应商账单管理', list: '供应商账单列表', party: '供应商名称', total: '账单总额', paid: '已付金额', unpaid: '未付金额',
    number: '入库单号', documentTotal: '入库金额', oneTotal: '入库总额', oneAmount: '付款金额', owed: '待付金额', nothingOpen: '该供应商没有未结清的账单',
  },
  wholesale: {
    pay: '收款', amount: '收款金额', document: '订单', title: '批发账单管理', list: '批发账单列表', party: '客户名称', total: '订单总额', paid: '已收金额', unpaid: '未收金额',
    number: '订单号', documentTotal: '订单金额', oneTotal: '订单金额', oneAmount: '本次收款金额', owed: '欠款金额', nothingOpen: '该客户没有未结清的订单',
  },
} as const satisfies Record<BillSide, Record<string, string>>;

export const payMethods = [
  { value: 'cash', label: '现金' },
  { value: 'wechat', label: '微信支付' },
  { value: 'alipay', label: '支付宝' },
  { value: 'bank_transfer', label: '银行转账' },
  { value: 'other', label: '其他' },
] as const;

/** From cents. */
export const yuan = (cents: number): string => `¥${(cents / 100).toFixed(2)}`;
