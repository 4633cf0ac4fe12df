import type { MiniprogramOrder, MiniprogramOrderItem } from '../../models/miniprogram-order';
import { Order, OrderItem } from '../../models/order';
import { Money } from '../../utils/money';
import { parseJson } from '../../utils/json';
import { shared } from '../../utils/registry';
import { ProductCatalogue } from '../products/search/product-catalogue';
import { StorageService } from '../session/storage-service';

/** An order that lies in the shop's mini-program alone, as if it had been sold here. */
export function orderOfMall({ orderNo, payAmount, contactName, contactPhone, paymentMethod, createdAt, items }: MiniprogramOrder): Order {
  return Order.create({
    orderNo,
    memberName: contactName || '团购客户',
    memberPhone: contactPhone,
    totalAmount: payAmount,
    finalAmount: payAmount,
    paidAmount: payAmount,
    paymentMethod: paymentMethod ?? 'wechat',
    status: 'paid',
    orderType: 'group_buy',
    createdAt,
    items: items.map(lineOfMall),
  });
}

function lineOfMall({ id, productId, productName, price, quantity, totalAmount }: MiniprogramOrderItem): OrderItem {
  const product = shared(ProductCatalogue).findById(productId);
  const subtotal = totalAmount || Money.centsToYuan(Money.subtotalCents(Money.yuanToCents(price), quantity));
  return OrderItem.create({ id, productId, productName, barcode: product?.barcode, price, quantity, subtotal, unit: product?.unit || '个' });
}

const setting = 'sorted_mall_orders';

const numbersIn = (stored: string | null | undefined): string[] => {
  const numbers = parseJson(stored ?? '[]');
  return Array.isArray(numbers) ? numbers.map(String) : [];
};

/** The server goes on listing what was picked here until it is collected. */
export const pickedMallOrders = async (): Promise<string[]> => numbersIn(await shared(StorageService).getSetting(setting));

/** Answers whether that is stored. */
export const markMallOrderPicked = (orderNo: string): Promise<boolean> => change((numbers) => [...new Set([...numbers, orderNo])]);

/** Given all that the server lists: numbers of orders that were collected are no longer needed. */
export async function forgetCollected(waiting: readonly MiniprogramOrder[]): Promise<void> {
  await change((numbers) => numbers.filter((number) => waiting.some(({ orderNo }) => orderNo === number)));
}

const change = (edit: (numbers: readonly string[]) => readonly string[]): Promise<boolean> => shared(StorageService).changeSetting(setting, (stored) => JSON.stringify(edit(numbersIn(stored))));
