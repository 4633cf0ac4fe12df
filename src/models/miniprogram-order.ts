import { dateTime, integer, type JsonRecord, readList, real, text } from './read-json';

export interface MiniprogramOrderItem {
  id: number;
  productId: number;
  productName: string;
  price: number;
  quantity: number;
  totalAmount: number;
}

/** An order from the shop's mini-program, which the customer collects with a code. Amounts are in yuan. */
export interface MiniprogramOrder {
  id: number;
  orderNo: string;
  payAmount: number;
  pickupCode: string;
  /** 0 to be paid, 1 to be collected, 2 collected, 3 cancelled, 4 refunded. */
  status: number;
  /** "balance", or else by WeChat. */
  paymentMethod: string | null;
  createdAt: Date;
  paidAt: Date | null;
  verifiedAt: Date | null;
  verifiedBy: string | null;
  memberName: string | null;
  memberPhone: string | null;
  /** Who comes for it, or where it goes. */
  contactName: string | null;
  contactPhone: string | null;
  contactAddress: string | null;
  buyerRemark: string | null;
  /** "completed" once its goods are picked. */
  sortingStatus: string | null;
  items: readonly MiniprogramOrderItem[];
}

const readItem = (map: JsonRecord): MiniprogramOrderItem => ({
  id: integer(map.id) ?? 0,
  productId: integer(map.product_id) ?? 0,
  productName: text(map.product_name) ?? '',
  price: real(map.price) ?? 0,
  quantity: real(map.quantity) ?? 1,
  totalAmount: real(map.total_amount) ?? 0,
});

export const MiniprogramOrder = {
  /** Throws where it has no number. */
  fromJson(map: JsonRecord): MiniprogramOrder {
    const [id, orderNo] = [integer(map.id), text(map.order_no)];
    if (id === null || orderNo === null) throw new TypeError('an order without a number');
    return {
      id,
      orderNo,
      payAmount: real(map.pay_amount) ?? 0,
      pickupCode: text(map.pickup_code) ?? '',
      status: integer(map.status) ?? 0,
      paymentMethod: text(map.payment_method ?? map.pay_method),
      createdAt: dateTime(map.created_at) ?? new Date(),
      paidAt: dateTime(map.paid_at ?? map.pay_time),
      verifiedAt: dateTime(map.verified_at),
      verifiedBy: text(map.verified_by),
      memberName: text(map.member_name),
      memberPhone: text(map.member_phone),
      contactName: text(map.contact_name),
      contactPhone: text(map.contact_phone),
      contactAddress: text(map.contact_address),
      buyerRemark: text(map.buyer_remark),
      sortingStatus: text(map.sorting_status),
      items: readList(map.items, readItem, '小程序订单明细'),
    };
  },
};
