/*
 * Holds the tables from which the template screen is built: the elements on offer by section,
 * their labels, and the hints for those the shop types itself. The screen walks the sections and
 * draws a row for each element, and the row looks up its label and hint by the element's name. The
 * receipt preview takes its labels from the same place, so both call an element alike.
 */
import type { TextKey } from '../../l10n/text-keys';
import { S } from '../../l10n/localization-service';
import type { ReceiptElement } from '../../models/receipt-template-model';

/**
 * The screen uses the title as React key, so no two sections may share one. Rows appear in the
 * order of `elements`.
 */
interface Section {
  title: TextKey;
  elements: readonly ReceiptElement[];
}

/** What the shop can choose, in the order of the receipt. Templates hold more, which no receipt prints. */
export const sections: readonly Section[] = [
  { title: 'settings.rt_section_basic', elements: ['ticketName', 'storeName', 'orderNumber', 'orderTime', 'cashierName', 'serialNumber'] },
  { title: 'settings.rt_section_product', elements: ['productList', 'productSpec', 'productCount'] },
  { title: 'settings.rt_section_settlement', elements: ['totalAmount', 'paidAmount', 'changeAmount', 'paymentMethod', 'discount'] },
  { title: 'settings.rt_section_member', elements: ['memberName', 'memberCard', 'memberPhone', 'memberLevel', 'memberPoints', 'memberPointsEarned', 'memberBalance'] },
  { title: 'settings.rt_section_footer', elements: ['storeAddress', 'contactPhone', 'customText', 'orderBarcode', 'electronicInvoice'] },
];

/**
 * Partial, so the type check does not report an element without a label; such a one appears under
 * the fallback of `labelOf`.
 */
const labels: Readonly<Partial<Record<ReceiptElement, TextKey>>> = {
  ticketName: 'settings.rt_ticket_name',
  storeName: 'settings.rt_store_name',
  orderNumber: 'settings.rt_order_number',
  orderTime: 'settings.rt_order_time',
  cashierName: 'settings.rt_cashier_name',
  serialNumber: 'settings.rt_serial_number',
  productList: 'settings.rt_product_list',
  productCount: 'settings.rt_product_count',
  totalAmount: 'settings.rt_total_amount',
  paidAmount: 'settings.rt_paid_amount',
  changeAmount: 'settings.rt_change_amount',
  paymentMethod: 'settings.rt_payment_method',
  discount: 'settings.rt_discount',
  memberName: 'settings.rt_member_name',
  memberCard: 'settings.rt_member_card',
  memberPhone: 'settings.rt_member_phone',
  memberLevel: 'settings.rt_member_level',
  memberPoints: 'settings.rt_member_points',
  memberPointsEarned: 'settings.rt_member_points_earned',
  memberBalance: 'settings.rt_member_balance',
  storeAddress: 'settings.rt_store_address',
  contactPhone: 'settings.rt_contact_phone',
  customText: 'settings.rt_custom_text',
  orderBarcode: 'settings.rt_order_barcode',
  electronicInvoice: 'settings.rt_electronic_invoice',
};

/** What the shop types itself, and what the empty field says. */
export const typedElements: Readonly<Partial<Record<ReceiptElement, TextKey>>> = {
  storeAddress: 'printing.type_address',
  contactPhone: 'printing.type_phone',
  customText: 'settings.rt_custom_text_hint',
};

/**
 * Of the elements in the sections, only `productSpec` has no entry in `labels` and so gets the
 * fallback text. The text is looked up at each call, not kept.
 */
export const labelOf = (element: ReceiptElement): string => S(labels[element] ?? 'printing.practice');
