/*
 * Turns an order that was paid online into a job that prints its receipt. The pushed data becomes
 * an Order once, on arrival, and the job only looks up the default printer and prints it. A print
 * that fails answers the same job again, so a retry brings out the same slip.
 */
import { Order, OrderItem } from '../../../models/order';
import { filledText, integer, type JsonRecord, text } from '../../../models/read-json';
import { shared } from '../../../utils/registry';
import { ESCPOSReceiptPrinter } from '../../printing/escpos-receipt-printer';
import { PrinterConfigService } from '../../printing/printer-config-service';
import { readPushedOrder } from '../../push/pushed-order';
import type { PrintJob, RemotePrintTask } from './remote-print-service';

type Tender = 'wechatAmount' | 'alipayAmount' | 'memberCardAmount';

/** How the customer has paid there, in the receipt's words, with the tender that it counts as. */
const methods: Readonly<Record<string, readonly [string, Tender]>> = {
  wechat: ['微信支付', 'wechatAmount'],
  alipay: ['支付宝', 'alipayAmount'],
  balance: ['余额支付', 'memberCardAmount'],
};

const tags: Readonly<Record<string, string>> = { miniprogram: '【小程序订单】', waimai: '【外卖订单】', group_buy: '【团购订单】' };

/** The receipt of an order that was paid on the internet. The time on it is that of its arrival, also when it is printed later. */
export function receiptOf({ data, source }: Pick<RemotePrintTask, 'data' | 'source'>): PrintJob {
  // Built outside the job, so that a retry also keeps the substitute number ONLINE-… of an order
  // that came without one.
  const order = orderOf(data, source ?? 'online');
  const print: PrintJob = async () => {
    const printer = shared(PrinterConfigService).getDefaultConfig();
    // Without a printer in use the receipt counts as done and is not kept for later.
    if (!printer?.isEnabled || printer.connectionMode === 'disabled') return null;
    return (await shared(ESCPOSReceiptPrinter).printCheckoutReceipt('线上订单', order)) ? null : print;
  };
  return print;
}

function orderOf(data: JsonRecord, source: string): Order {
  const { id, orderNo, memberId, memberName, memberPhone, total, discount, paid, payMethod, lines } = readPushedOrder(data);
  // A missing method is taken for WeChat. An unknown one is called 在线支付 on the slip, but its
  // amount is still booked under wechatAmount.
  const [paymentMethod, tender] = methods[payMethod ?? 'wechat'] ?? ['在线支付', 'wechatAmount'];
  return Order.create({
    id: id ?? 0,
    orderNo: orderNo || `ONLINE-${Date.now()}`,
    merchantId: integer(data.merchant_id),
    memberId,
    memberName,
    memberPhone,
    totalAmount: total,
    discountAmount: discount,
    finalAmount: paid,
    paidAmount: paid,
    paymentMethod,
    [tender]: paid,
    status: 'paid',
    remarks: remarkOf(data, source),
    employeeName: '线上订单',
    createdAt: new Date(),
    orderType: source,
    items: lines.map(({ name, ...line }) => OrderItem.create({ ...line, productName: name || '商品' })),
  });
}

/** Whoever packs the order finds on the slip for whom it is, and where it goes. */
function remarkOf(data: JsonRecord, source: string): string {
  // Only null and undefined pass on to the next name; an empty text ends the search.
  const first = (...names: string[]): string => text(names.map((name) => data[name]).find((value) => value != null)) ?? '';
  const isDelivered = first('delivery_type') === 'delivery';
  const address = first('contact_address', 'address');
  // Told only for a delivery, and below only where it differs from the contact address. Everything
  // but 'delivery' counts as pickup.
  const deliveredTo = isDelivered ? first('delivery_address', 'receiver_address') : '';
  const lines: [string, string][] = [
    ['取货码', first('pickup_code')],
    ['姓名', first('contact_name', 'receiver_name')],
    ['电话', first('contact_phone', 'receiver_phone')],
    ['地址', address],
    ['配送地址', deliveredTo === address ? '' : deliveredTo],
    ['取货方式', isDelivered ? '配送' : '自提'],
  ];
  const told = lines.flatMap(([label, value]) => (filledText(value) ? [`${label}: ${value}`] : []));
  // A source without a tag, such as 'online', adds nothing; if there is no remark either, trim
  // removes the empty first line.
  return [`${tags[source] ?? ''}${first('remark')}`, ...told].join('\n').trim();
}
