import { Money } from '../utils/money';
import { dateTime, type Fields, flag, integer, type JsonRecord, readList, type Reader, real, recordReader, recordWriter, text } from './read-json';

/** A line of a sale. */
export interface OrderItem {
  /** Local row id. */
  id: number | null;
  /** The order's row id. */
  orderId: number | null;
  /** Product id. */
  productId: number;
  /** Product name at the time of sale. */
  productName: string;
  /** Barcode. */
  barcode: string | null;
  /** PLU code. */
  pluCode: string | null;
  /** Unit price actually charged. */
  price: number;
  /** Quantity (the weight for weighed goods). */
  quantity: number;
  /** Line amount. */
  subtotal: number;
  /** Unit. */
  unit: string | null;
  /** Discount amount of the line. */
  discount: number | null;
  /** Remark. */
  remarks: string | null;
  /** The member price was charged. */
  isMemberPrice: boolean;
  /** Gift line. */
  isGift: boolean;
  /** A discount applies to the line. */
  hasDiscount: boolean;
  /** Promotion that priced the line. */
  promotionName: string | null;
  /** Unit price before discounts. */
  originalPrice: number | null;
}

/** A sale, as the tills build it and as it is stored, shown and sent. Amounts are in yuan. */
export interface Order {
  /** Local row id. */
  id: number | null;
  /** Order number. */
  orderNo: string;
  /** Merchant. */
  merchantId: number | null;
  /** Member row id. */
  memberId: number | null;
  /** Member card number. */
  memberNo: string | null;
  /** Member name. */
  memberName: string | null;
  /** Member phone. */
  memberPhone: string | null;
  /** Store name printed on the receipt. */
  storeName: string | null;
  /** Amount before discounts. */
  totalAmount: number;
  /** Total discount. */
  discountAmount: number;
  /** Amount due. */
  finalAmount: number;
  /** Amount paid. */
  paidAmount: number;
  /** Change given. */
  changeAmount: number;
  /** Payment method, see below. */
  paymentMethod: string;
  /** Payment status, see below. */
  status: string;
  /** The lines. */
  items: OrderItem[];
  /** Remark. */
  remarks: string | null;
  /** Cashier (employee) id. */
  employeeId: number | null;
  /** Cashier name. */
  employeeName: string | null;
  /** Till device id. */
  deviceId: number | null;
  /** Creation time. */
  createdAt: Date | null;
  /** Last change. */
  updatedAt: Date | null;
  /** Payment time as text. */
  paidAt: string | null;
  /** Coupon used. */
  couponId: number | null;
  /** Coupon code. */
  couponCode: string | null;
  /** Coupon discount. */
  couponDiscount: number | null;
  /** Member (level or price) discount. */
  memberDiscount: number | null;
  /** Points earned by the sale. */
  pointsEarned: number | null;
  /** Points spent. */
  pointsUsed: number | null;
  /** Member balance after the sale. */
  memberBalanceAfter: number | null;
  /** Member points after the sale. */
  memberPointsAfter: number | null;
  /** Daily serial number of the sale. */
  dailySerial: number | null;
  /** Part paid in cash. */
  cashAmount: number | null;
  /** Part paid by WeChat. */
  wechatAmount: number | null;
  /** Part paid by Alipay. */
  alipayAmount: number | null;
  /** Part paid by a scanned payment code. */
  scanAmount: number | null;
  /** Part paid from the member balance. */
  memberCardAmount: number | null;
  /** Part paid by bank code. */
  bankCodeAmount: number | null;
  /** Amount removed by till rounding. */
  roundingAmount: number | null;
  /** Price adjustment. */
  priceAdjustment: number | null;
  /** Manual discount. */
  manualDiscount: number | null;
  /** Promotion discount. */
  activityDiscount: number | null;
  /** Promotion name. */
  activityName: string | null;
  /** Amount paid with points. */
  pointsDiscount: number | null;
  /** Amount refunded so far. */
  refundAmount: number | null;
  /** Refund state. */
  refundStatus: string | null;
  /** Refund reason. */
  refundReason: string | null;
  /** Payment channel transaction id. */
  transactionId: string | null;
  /** The Suixingfu channel's own order id. */
  sxfUuid: string | null;
  /** Payment channel. */
  paymentChannel: string | null;
  /** Order type. */
  orderType: string | null;
  /** Table number. */
  tableNumber: string | null;
  /** Table name. */
  tableName: string | null;
  /** Table id. */
  tableId: number | null;
  /** Dining area. */
  areaName: string | null;
  /** Guests. */
  guestCount: number | null;
  /** Pickup number. */
  pickupNo: string | null;
  /** Queue number. */
  queueNo: string | null;
  /** Dine-in or take-away. */
  diningType: string | null;
  /** Waiter id. */
  waiterId: number | null;
  /** Waiter name. */
  waiterName: string | null;
  /** Where the order came from. */
  orderSource: string | null;
}

const itemFields: Fields<OrderItem> = {
  id: { read: integer, keys: ['id'], json: 'id' },
  orderId: { read: integer, keys: ['order_id', 'orderId'], json: 'order_id' },
  productId: { read: integer, keys: ['product_id', 'productId'], otherwise: 0, json: 'product_id', always: true },
  productName: { read: text, keys: ['product_name', 'productName'], otherwise: '', json: 'product_name', always: true },
  barcode: { read: text, keys: ['barcode'], json: 'barcode' },
  pluCode: { read: text, keys: ['plu_code', 'pluCode'], json: 'plu_code' },
  price: { read: real, keys: ['unit_price', 'price'], otherwise: 0, json: 'unit_price', always: true },
  quantity: { read: real, keys: ['quantity'], otherwise: 1, json: 'quantity', always: true },
  subtotal: { read: real, keys: ['subtotal'], otherwise: 0, json: 'subtotal', always: true },
  unit: { read: text, keys: ['unit'], json: 'unit' },
  discount: { read: real, keys: ['discount_amount', 'discount'], json: 'discount_amount', always: true },
  remarks: { read: text, keys: ['remarks', 'remark'], json: 'remarks' },
  isMemberPrice: { read: flag, keys: ['is_member_price'], otherwise: false, json: 'is_member_price', always: true },
  isGift: { read: flag, keys: ['is_gift'], otherwise: false, json: 'is_gift', always: true },
  hasDiscount: { read: flag, keys: ['has_discount'], otherwise: false, json: 'has_discount', always: true },
  promotionName: { read: text, keys: ['promotion_name', 'promotionName'], json: 'promotion_name' },
  originalPrice: { read: real, keys: ['original_price', 'originalPrice'], json: 'original_price' },
};

const readItem = recordReader(itemFields);
const writeItem = recordWriter(itemFields);

const toTheCent = (yuan: number): number => Money.centsToYuan(Money.yuanToCents(yuan));

export const OrderItem = {
  create(values: Partial<OrderItem> & Pick<OrderItem, 'productId' | 'productName' | 'price' | 'quantity' | 'subtotal'>): OrderItem {
    const item = { ...readItem({}), ...values };
    return { ...item, price: toTheCent(item.price), subtotal: toTheCent(item.subtotal) };
  },
  fromJson: (map: JsonRecord): OrderItem => OrderItem.create(readItem(map)),
  toJson: (item: OrderItem): Record<string, unknown> => ({ ...writeItem(item), discount_amount: item.discount ?? 0 }),
};

const lines: Reader<OrderItem[]> = (value) => readList(value, OrderItem.fromJson, '订单明细');

const fields: Fields<Order> = {
  id: { read: integer, keys: ['id'], json: 'id' },
  orderNo: { read: text, keys: ['order_no', 'orderNo'], otherwise: '', json: 'order_no', always: true },
  merchantId: { read: integer, keys: ['merchant_id', 'merchantId'], json: 'merchant_id' },
  memberId: { read: integer, keys: ['member_id', 'memberId'], json: 'member_id' },
  memberNo: { read: text, keys: ['member_no', 'memberNo'], json: 'member_no' },
  memberName: { read: text, keys: ['member_name', 'memberName'], json: 'member_name' },
  memberPhone: { read: text, keys: ['member_phone', 'memberPhone'], json: 'member_phone' },
  storeName: { read: text, keys: ['store_name', 'storeName'], json: 'store_name' },
  totalAmount: { read: real, keys: ['original_amount', 'total_amount', 'totalAmount'], otherwise: 0, json: 'original_amount', always: true },
  discountAmount: { read: real, keys: ['discount_amount', 'discountAmount'], otherwise: 0, json: 'discount_amount', always: true },
  finalAmount: { read: real, keys: ['final_amount', 'finalAmount'], otherwise: 0, json: 'final_amount', always: true },
  paidAmount: { read: real, keys: ['paid_amount', 'paidAmount'], otherwise: 0, json: 'paid_amount', always: true },
  changeAmount: { read: real, keys: ['change_amount', 'changeAmount'], otherwise: 0, json: 'change_amount', always: true },
  paymentMethod: { read: text, keys: ['payment_method', 'paymentMethod'], otherwise: 'cash', json: 'payment_method', always: true },
  status: { read: text, keys: ['payment_status', 'status'], otherwise: 'pending', json: 'payment_status', always: true },
  items: { read: lines, keys: ['items'], otherwise: [], json: 'items', always: true },
  remarks: { read: text, keys: ['remark', 'remarks'], json: 'remark' },
  employeeId: { read: integer, keys: ['cashier_id', 'employee_id', 'employeeId'], json: 'cashier_id' },
  employeeName: { read: text, keys: ['cashier_name', 'employee_name', 'employeeName'], json: 'cashier_name' },
  deviceId: { read: integer, keys: ['device_id', 'deviceId'], json: 'device_id' },
  createdAt: { read: dateTime, keys: ['created_at', 'createdAt'], json: 'created_at' },
  updatedAt: { read: dateTime, keys: ['updated_at', 'updatedAt'], json: 'updated_at' },
  paidAt: { read: text, keys: ['paid_at', 'paidAt'], json: 'paid_at' },
  couponId: { read: integer, keys: ['coupon_id', 'couponId'], json: 'coupon_id' },
  couponCode: { read: text, keys: ['coupon_code', 'couponCode'], json: 'coupon_code' },
  couponDiscount: { read: real, keys: ['coupon_discount', 'couponDiscount'], json: 'coupon_discount' },
  memberDiscount: { read: real, keys: ['member_discount', 'memberDiscount'], json: 'member_discount' },
  pointsEarned: { read: real, keys: ['points_earned', 'pointsEarned'], json: 'points_earned' },
  pointsUsed: { read: integer, keys: ['points_used', 'pointsUsed'], json: 'points_used' },
  memberBalanceAfter: { read: real, keys: ['member_balance_after', 'memberBalanceAfter'] },
  memberPointsAfter: { read: real, keys: ['member_points_after', 'memberPointsAfter'] },
  dailySerial: { read: integer, keys: ['daily_serial', 'dailySerial'] },
  cashAmount: { read: real, keys: ['cash_amount', 'cashAmount'], json: 'cash_amount', always: true },
  wechatAmount: { read: real, keys: ['wechat_amount', 'wechatAmount'], json: 'wechat_amount', always: true },
  alipayAmount: { read: real, keys: ['alipay_amount', 'alipayAmount'], json: 'alipay_amount', always: true },
  scanAmount: { read: real, keys: ['scan_amount', 'scanAmount'], json: 'scan_amount', always: true },
  memberCardAmount: { read: real, keys: ['member_card_amount', 'memberCardAmount'], json: 'member_card_amount', always: true },
  bankCodeAmount: { read: real, keys: ['bank_code_amount', 'bankCodeAmount'], json: 'bank_code_amount', always: true },
  roundingAmount: { read: real, keys: ['rounding_amount', 'roundingAmount'], json: 'rounding_amount', always: true },
  priceAdjustment: { read: real, keys: ['price_adjustment', 'priceAdjustment'], json: 'price_adjustment', always: true },
  manualDiscount: { read: real, keys: ['manual_discount', 'manualDiscount'], json: 'manual_discount', always: true },
  activityDiscount: { read: real, keys: ['activity_discount', 'activityDiscount'], json: 'activity_discount', always: true },
  activityName: { read: text, keys: ['activity_name', 'activityName'], json: 'activity_name' },
  pointsDiscount: { read: real, keys: ['points_discount', 'pointsDiscount'], json: 'points_discount', always: true },
  refundAmount: { read: real, keys: ['refund_amount', 'refundAmount'], json: 'refund_amount' },
  refundStatus: { read: text, keys: ['refund_status', 'refundStatus'], json: 'refund_status' },
  refundReason: { read: text, keys: ['refund_reason', 'refundReason'], json: 'refund_reason' },
  transactionId: { read: text, keys: ['transaction_id', 'transactionId'], json: 'transaction_id' },
  sxfUuid: { read: text, keys: ['sxf_uuid', 'sxfUuid'], json: 'sxf_uuid' },
  paymentChannel: { read: text, keys: ['payment_channel', 'paymentChannel'], json: 'payment_channel' },
  orderType: { read: text, keys: ['order_type', 'orderType'], json: 'order_type' },
  tableNumber: { read: text, keys: ['table_number', 'tableNumber'], json: 'table_number' },
  tableName: { read: text, keys: ['table_name', 'tableName'], json: 'table_name' },
  tableId: { read: integer, keys: ['table_id', 'tableId'], json: 'table_id' },
  areaName: { read: text, keys: ['area_name', 'areaName'], json: 'area_name' },
  guestCount: { read: integer, keys: ['guest_count', 'guestCount'], json: 'guest_count' },
  pickupNo: { read: text, keys: ['pickup_no', 'pickupNo'], json: 'pickup_no' },
  queueNo: { read: text, keys: ['queue_no', 'queueNo'], json: 'queue_no' },
  diningType: { read: text, keys: ['dining_type', 'diningType'], json: 'dining_type' },
  waiterId: { read: integer, keys: ['waiter_id', 'waiterId'], json: 'waiter_id' },
  waiterName: { read: text, keys: ['waiter_name', 'waiterName'], json: 'waiter_name' },
  orderSource: { read: text, keys: ['order_source', 'orderSource'], json: 'order_source' },
};

const read = recordReader(fields);
const write = recordWriter(fields);

const roundedAmounts = ['totalAmount', 'discountAmount', 'finalAmount', 'paidAmount', 'changeAmount'] as const;
const splitAmounts = ['cashAmount', 'wechatAmount', 'alipayAmount', 'scanAmount', 'memberCardAmount', 'bankCodeAmount'] as const;

type RequiredOfOrder = 'orderNo' | 'totalAmount' | 'finalAmount' | 'paidAmount' | 'paymentMethod' | 'status' | 'items';

export const Order = {
  create(values: Partial<Order> & Pick<Order, RequiredOfOrder>): Order {
    const order = { ...read({}), ...values };
    for (const name of roundedAmounts) order[name] = toTheCent(order[name]);
    for (const name of splitAmounts) order[name] = order[name] === null ? null : toTheCent(order[name]);
    return order;
  },

  fromJson(map: JsonRecord): Order {
    return Order.create(read(map));
  },

  toJson(order: Order): Record<string, unknown> {
    const map = write(order);
    for (const [key, value] of Object.entries(map)) if (value === null) map[key] = 0;
    for (const key of ['created_at', 'updated_at']) if (map[key] instanceof Date) map[key] = Math.trunc(map[key].getTime() / 1000);
    map.items = order.items.map(OrderItem.toJson);
    return map;
  },

  isFullRefund: ({ refundAmount, paidAmount }: Order): boolean => (refundAmount ?? 0) > 0 && (refundAmount ?? 0) >= paidAmount,
};
