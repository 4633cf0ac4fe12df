/*
 * Turns a sale and its lines from loose records into typed values and back, with amounts brought
 * to whole cents on the way in. Records may name a value in snake_case or camelCase; reading
 * accepts several names for many values, while writing uses one snake_case name for each. A record
 * passes through the reader, which reads each line as well, and then through the rounding; a sale
 * built in the program starts from a blank record and takes the same rounding. The constants stand
 * in the order they need, since both blank records are made while the module loads.
 */
import { epochSeconds } from '../utils/local-time';
import { Money } from '../utils/money';
import { dateTime, flag, given, integer, type JsonRecord, readList, real, text } from './read-json';

/** A line of a sale. */
export interface OrderItem {
  id: number | null;
  orderId: number | null;
  productId: number;
  /** As it was called when it was sold. */
  productName: string;
  barcode: string | null;
  pluCode: string | null;
  /** What one unit was sold for. */
  price: number;
  /** The weight for weighed goods, with every decimal. */
  quantity: number;
  /**
   * Kept as it was given: nothing here works it out again from price, quantity or discount, so
   * whoever changes one of those must set this too.
   */
  subtotal: number;
  unit: string | null;
  /** What was taken off this line. */
  discount: number | null;
  remarks: string | null;
  /**
   * The three marks are booleans in memory and are written as 1 or 0.
   */
  isMemberPrice: boolean;
  isGift: boolean;
  hasDiscount: boolean;
  /** The promotion that made the price. */
  promotionName: string | null;
  /** The retail price of a unit. */
  originalPrice: number | null;
  /** What the till asks everybody for a unit: traders pay less than the retail price. Null where its order does not tell. */
  listPrice: number | null;
  /** What was paid for the line, its share of all that was taken off the order included; null where its order does not tell. */
  paidAmount: number | null;
}

/** A sale, as the tills build it and as it is stored, shown and sent. Amounts are in yuan. */
export interface Order {
  /**
   * Null leaves the key out of the written record altogether; it is not sent as null.
   */
  id: number | null;
  orderNo: string;
  merchantId: number | null;
  memberId: number | null;
  memberNo: string | null;
  memberName: string | null;
  memberPhone: string | null;
  storeName: string | null;
  /** Before discounts. */
  totalAmount: number;
  /**
   * Stored beside totalAmount and finalAmount and not checked against them here; a caller that
   * changes one has to keep the three in step.
   */
  discountAmount: number;
  /** What is due. */
  finalAmount: number;
  paidAmount: number;
  changeAmount: number;
  /** "cash", "wechat", "alipay", "balance" and the like; "mixed" where the amounts of each method tell how it was paid. */
  paymentMethod: string;
  /** "paid", "pending" or "refunded"; orders from elsewhere bring the server's own. */
  status: string;
  items: OrderItem[];
  remarks: string | null;
  /** The cashier. */
  employeeId: number | null;
  employeeName: string | null;
  deviceId: number | null;
  /**
   * A Date in memory but epoch seconds when written; paidAt, by contrast, is text that is handed
   * on as it came.
   */
  createdAt: Date | null;
  updatedAt: Date | null;
  paidAt: string | null;
  couponId: number | null;
  couponCode: string | null;
  couponDiscount: number | null;
  /** What the member's level or price took off. */
  memberDiscount: number | null;
  /**
   * Read as a number that may have decimals, whereas pointsUsed is read as an integer.
   */
  pointsEarned: number | null;
  pointsUsed: number | null;
  /** What the member had left after this sale. */
  memberBalanceAfter: number | null;
  memberPointsAfter: number | null;
  /** The number of the sale within its day. */
  dailySerial: number | null;
  /**
   * For the amounts by method, null means that the record did not tell, which differs from 0 only
   * in memory: writing turns null into 0, so the difference is lost once an order is written and
   * read back.
   */
  cashAmount: number | null;
  wechatAmount: number | null;
  alipayAmount: number | null;
  /** Paid by a payment code that was scanned. */
  scanAmount: number | null;
  /** Paid from the member's balance. */
  memberCardAmount: number | null;
  bankCodeAmount: number | null;
  /** What the till rounded away. */
  roundingAmount: number | null;
  priceAdjustment: number | null;
  manualDiscount: number | null;
  /** What a promotion took off. */
  activityDiscount: number | null;
  activityName: string | null;
  /** Paid with points. */
  pointsDiscount: number | null;
  /** Refunded so far. */
  refundAmount: number | null;
  /** "partial" or "completed". */
  refundStatus: string | null;
  refundReason: string | null;
  /** The payment channel's number. */
  transactionId: string | null;
  /** The Suixingfu channel's own number of the order. */
  sxfUuid: string | null;
  paymentChannel: string | null;
  orderType: string | null;
  tableNumber: string | null;
  tableName: string | null;
  tableId: number | null;
  areaName: string | null;
  guestCount: number | null;
  pickupNo: string | null;
  queueNo: string | null;
  /** Eaten here or taken away. */
  diningType: string | null;
  waiterId: number | null;
  waiterName: string | null;
  orderSource: string | null;
}

/**
 * Goes to cents and back to drop the tail that binary fractions leave: 0.1 + 0.2 gives
 * 0.30000000000000004, which becomes 30 cents and then 0.3.
 */
const toTheCent = (yuan: number): number => Money.centsToYuan(Money.yuanToCents(yuan));

/**
 * The first name that holds anything but null or undefined wins, so a unit_price of 0 is kept and
 * price is not consulted. A line without a quantity counts as 1, but a missing subtotal becomes 0
 * and not price times quantity.
 */
const readItem = (map: JsonRecord): OrderItem => ({
  id: integer(map.id),
  orderId: integer(map.order_id ?? map.orderId),
  productId: integer(map.product_id ?? map.productId) ?? 0,
  productName: text(map.product_name ?? map.productName) ?? '',
  barcode: text(map.barcode),
  pluCode: text(map.plu_code ?? map.pluCode),
  price: real(map.unit_price ?? map.price) ?? 0,
  quantity: real(map.quantity) ?? 1,
  subtotal: real(map.subtotal) ?? 0,
  unit: text(map.unit),
  discount: real(map.discount_amount ?? map.discount),
  remarks: text(map.remarks ?? map.remark),
  isMemberPrice: flag(map.is_member_price),
  isGift: flag(map.is_gift),
  hasDiscount: flag(map.has_discount),
  promotionName: text(map.promotion_name ?? map.promotionName),
  originalPrice: real(map.original_price ?? map.originalPrice),
  listPrice: real(map.list_price),
  paidAmount: real(map.paid_amount),
});

/**
 * Returns a copy and leaves the given line alone. Only price and subtotal are rounded: quantity
 * must keep its decimals for weighed goods, and discount, originalPrice, listPrice and paidAmount
 * stay as they came. As the two are rounded separately, price times quantity need not equal
 * subtotal to the cent.
 */
const wholeCentsOfItem = (item: OrderItem): OrderItem => ({ ...item, price: toTheCent(item.price), subtotal: toTheCent(item.subtotal) });

/**
 * Reading an empty record yields the default of every field, so creating and reading a line share
 * one set of defaults. It has to stand below readItem, which is a constant and cannot be called
 * earlier.
 */
const blankItem = readItem({});

export const OrderItem = {
  // Nulls are dropped before the values are laid over the blank line, so a null cannot displace a
  // default.
  create: (values: Partial<OrderItem> & Pick<OrderItem, 'productId' | 'productName' | 'price' | 'quantity' | 'subtotal'>): OrderItem => wholeCentsOfItem({ ...blankItem, ...given(values) }),

  fromJson: (map: JsonRecord): OrderItem => wholeCentsOfItem(readItem(map)),

  // Null values are left out, except that a null discount is written as 0 and therefore comes back
  // as 0. The list price is not written, so a line read back from this record has none.
  toJson: (item: OrderItem): Record<string, unknown> => given({
    id: item.id,
    order_id: item.orderId,
    product_id: item.productId,
    product_name: item.productName,
    barcode: item.barcode,
    plu_code: item.pluCode,
    unit_price: item.price,
    quantity: item.quantity,
    subtotal: item.subtotal,
    unit: item.unit,
    discount_amount: item.discount ?? 0,
    remarks: item.remarks,
    is_member_price: Number(item.isMemberPrice),
    is_gift: Number(item.isGift),
    has_discount: Number(item.hasDiscount),
    promotion_name: item.promotionName,
    original_price: item.originalPrice,
    paid_amount: item.paidAmount,
  }),
};

/**
 * The order of the names matters where a record carries several: with original_amount 100 and
 * total_amount 90 the total before discounts is 100, and payment_status goes before status.
 * Without any of the names, the method falls back to "cash" and the status to "pending". Lines
 * pass through OrderItem.fromJson, so they arrive already rounded.
 */
const read = (map: JsonRecord): Order => ({
  id: integer(map.id),
  orderNo: text(map.order_no ?? map.orderNo) ?? '',
  merchantId: integer(map.merchant_id ?? map.merchantId),
  memberId: integer(map.member_id ?? map.memberId),
  memberNo: text(map.member_no ?? map.memberNo),
  memberName: text(map.member_name ?? map.memberName),
  memberPhone: text(map.member_phone ?? map.memberPhone),
  storeName: text(map.store_name ?? map.storeName),
  totalAmount: real(map.original_amount ?? map.total_amount ?? map.totalAmount) ?? 0,
  discountAmount: real(map.discount_amount ?? map.discountAmount) ?? 0,
  finalAmount: real(map.final_amount ?? map.finalAmount) ?? 0,
  paidAmount: real(map.paid_amount ?? map.paidAmount) ?? 0,
  changeAmount: real(map.change_amount ?? map.changeAmount) ?? 0,
  paymentMethod: text(map.payment_method ?? map.paymentMethod) ?? 'cash',
  status: text(map.payment_status ?? map.status) ?? 'pending',
  items: readList(map.items, OrderItem.fromJson, '订单明细'),
  remarks: text(map.remark ?? map.remarks),
  employeeId: integer(map.cashier_id ?? map.employee_id ?? map.employeeId),
  employeeName: text(map.cashier_name ?? map.employee_name ?? map.employeeName),
  deviceId: integer(map.device_id ?? map.deviceId),
  createdAt: dateTime(map.created_at ?? map.createdAt),
  updatedAt: dateTime(map.updated_at ?? map.updatedAt),
  paidAt: text(map.paid_at ?? map.paidAt),
  couponId: integer(map.coupon_id ?? map.couponId),
  couponCode: text(map.coupon_code ?? map.couponCode),
  couponDiscount: real(map.coupon_discount ?? map.couponDiscount),
  memberDiscount: real(map.member_discount ?? map.memberDiscount),
  pointsEarned: real(map.points_earned ?? map.pointsEarned),
  pointsUsed: integer(map.points_used ?? map.pointsUsed),
  memberBalanceAfter: real(map.member_balance_after ?? map.memberBalanceAfter),
  memberPointsAfter: real(map.member_points_after ?? map.memberPointsAfter),
  dailySerial: integer(map.daily_serial ?? map.dailySerial),
  cashAmount: real(map.cash_amount ?? map.cashAmount),
  wechatAmount: real(map.wechat_amount ?? map.wechatAmount),
  alipayAmount: real(map.alipay_amount ?? map.alipayAmount),
  scanAmount: real(map.scan_amount ?? map.scanAmount),
  memberCardAmount: real(map.member_card_amount ?? map.memberCardAmount),
  bankCodeAmount: real(map.bank_code_amount ?? map.bankCodeAmount),
  roundingAmount: real(map.rounding_amount ?? map.roundingAmount),
  priceAdjustment: real(map.price_adjustment ?? map.priceAdjustment),
  manualDiscount: real(map.manual_discount ?? map.manualDiscount),
  activityDiscount: real(map.activity_discount ?? map.activityDiscount),
  activityName: text(map.activity_name ?? map.activityName),
  pointsDiscount: real(map.points_discount ?? map.pointsDiscount),
  refundAmount: real(map.refund_amount ?? map.refundAmount),
  refundStatus: text(map.refund_status ?? map.refundStatus),
  refundReason: text(map.refund_reason ?? map.refundReason),
  transactionId: text(map.transaction_id ?? map.transactionId),
  sxfUuid: text(map.sxf_uuid ?? map.sxfUuid),
  paymentChannel: text(map.payment_channel ?? map.paymentChannel),
  orderType: text(map.order_type ?? map.orderType),
  tableNumber: text(map.table_number ?? map.tableNumber),
  tableName: text(map.table_name ?? map.tableName),
  tableId: integer(map.table_id ?? map.tableId),
  areaName: text(map.area_name ?? map.areaName),
  guestCount: integer(map.guest_count ?? map.guestCount),
  pickupNo: text(map.pickup_no ?? map.pickupNo),
  queueNo: text(map.queue_no ?? map.queueNo),
  diningType: text(map.dining_type ?? map.diningType),
  waiterId: integer(map.waiter_id ?? map.waiterId),
  waiterName: text(map.waiter_name ?? map.waiterName),
  orderSource: text(map.order_source ?? map.orderSource),
});

/**
 * Changes the order it is given and returns the same object. Both callers pass one they have just
 * built; a shared order, above all the blank one, must be copied first.
 */
const wholeCents = (order: Order): Order => {
  for (const name of ['totalAmount', 'discountAmount', 'finalAmount', 'paidAmount', 'changeAmount'] as const) order[name] = toTheCent(order[name]);
  // These may be null, and null has to survive the rounding as "not told". Amounts outside the two
  // lists, such as couponDiscount and refundAmount, keep the decimals they came with.
  for (const name of ['cashAmount', 'wechatAmount', 'alipayAmount', 'scanAmount', 'memberCardAmount', 'bankCodeAmount'] as const) {
    if (order[name] !== null) order[name] = toTheCent(order[name]);
  }
  return order;
};

/**
 * Made by reading an empty record, so it needs read and OrderItem to be defined above. Spreading
 * it copies one level only, so its list of items would be shared by orders that did not bring
 * their own.
 */
const blank = read({});

/**
 * What a caller must state, because the blank order would otherwise fill in plausible but
 * unfounded values: amounts of 0, an empty number, "cash" and "pending".
 */
type RequiredOfOrder = 'orderNo' | 'totalAmount' | 'finalAmount' | 'paidAmount' | 'paymentMethod' | 'status' | 'items';

export const Order = {
  // The spread makes a new object, so the rounding that follows does not touch the blank order or
  // the caller's values. The items are taken as they are; their rounding is done in
  // OrderItem.create.
  create: (values: Partial<Order> & Pick<Order, RequiredOfOrder>): Order => wholeCents({ ...blank, ...given(values) }),

  fromJson: (map: JsonRecord): Order => wholeCents(read(map)),

  // Nulls are left out, while the amounts by method and most of the reductions are written as 0
  // instead. The day's serial and what the member had left afterwards are read from records but
  // not written here.
  toJson: (order: Order): Record<string, unknown> => given({
    id: order.id,
    order_no: order.orderNo,
    merchant_id: order.merchantId,
    member_id: order.memberId,
    member_no: order.memberNo,
    member_name: order.memberName,
    member_phone: order.memberPhone,
    store_name: order.storeName,
    original_amount: order.totalAmount,
    discount_amount: order.discountAmount,
    final_amount: order.finalAmount,
    paid_amount: order.paidAmount,
    change_amount: order.changeAmount,
    payment_method: order.paymentMethod,
    payment_status: order.status,
    items: order.items.map(OrderItem.toJson),
    remark: order.remarks,
    cashier_id: order.employeeId,
    cashier_name: order.employeeName,
    device_id: order.deviceId,
    created_at: order.createdAt && epochSeconds(order.createdAt),
    updated_at: order.updatedAt && epochSeconds(order.updatedAt),
    paid_at: order.paidAt,
    coupon_id: order.couponId,
    coupon_code: order.couponCode,
    coupon_discount: order.couponDiscount,
    member_discount: order.memberDiscount,
    points_earned: order.pointsEarned,
    points_used: order.pointsUsed,
    cash_amount: order.cashAmount ?? 0,
    wechat_amount: order.wechatAmount ?? 0,
    alipay_amount: order.alipayAmount ?? 0,
    scan_amount: order.scanAmount ?? 0,
    member_card_amount: order.memberCardAmount ?? 0,
    bank_code_amount: order.bankCodeAmount ?? 0,
    rounding_amount: order.roundingAmount ?? 0,
    price_adjustment: order.priceAdjustment ?? 0,
    manual_discount: order.manualDiscount ?? 0,
    activity_discount: order.activityDiscount ?? 0,
    activity_name: order.activityName,
    points_discount: order.pointsDiscount ?? 0,
    refund_amount: order.refundAmount,
    refund_status: order.refundStatus,
    refund_reason: order.refundReason,
    transaction_id: order.transactionId,
    sxf_uuid: order.sxfUuid,
    payment_channel: order.paymentChannel,
    order_type: order.orderType,
    table_number: order.tableNumber,
    table_name: order.tableName,
    table_id: order.tableId,
    area_name: order.areaName,
    guest_count: order.guestCount,
    pickup_no: order.pickupNo,
    queue_no: order.queueNo,
    dining_type: order.diningType,
    waiter_id: order.waiterId,
    waiter_name: order.waiterName,
    order_source: order.orderSource,
  }),

  // Compares in cents, since refundAmount is not rounded on reading. With 50 due, a refund of 30
  // gives 3000 against 5000 and is partial; 50 is full. The first test keeps an order with nothing
  // due and nothing refunded from counting as refunded, as 0 >= 0 would hold. The stored
  // refundStatus is not consulted.
  isFullRefund: ({ refundAmount, finalAmount }: Order): boolean => (refundAmount ?? 0) > 0 && Money.yuanToCents(refundAmount ?? 0) >= Money.yuanToCents(finalAmount),
};
