/*
 * Measures how long a paid order takes to become receipt bytes, without a page or a printer. Order
 * and printer settings are built once, outside the clock, while the template is created anew
 * inside it.
 */
import { Order, OrderItem } from '../../src/models/order';
import { PrinterConfigModel } from '../../src/models/printer-config-model';
import { ReceiptTemplateFactory } from '../../src/models/receipt-template-factory';
import { checkoutReceipt } from '../../src/services/printing/checkout-receipt';
import { measure } from '../measure';

measure('the bytes of a receipt with 20 lines, in the median', '10 ms', async () => {
  // Twenty lines of 4.92 make the 98.4 that the order below has as its total.
  const items = Array.from({ length: 20 }, (_, index) => OrderItem.create({ productId: index, productName: `红富士苹果 ${index}`, price: 12.8, quantity: 0.385, subtotal: 4.92, unit: '公斤' }));
  const order = Order.create({ orderNo: '202603011405091234', totalAmount: 98.4, finalAmount: 98.4, paidAmount: 98.4, paymentMethod: 'cash', status: 'paid', items });
  const printer = PrinterConfigModel.create({ id: '1', name: '', type: 'receipt', connectionMode: 'network', paperWidth: 80, blankLines: 2, autoCut: true, openCashDrawer: true, copies: 1 });
  const times = Array.from({ length: 100 }, () => {
    const start = performance.now();
    checkoutReceipt({ order, printer, cashierName: '101', shopName: null, template: ReceiptTemplateFactory.createDefaultTemplateA() });
    return performance.now() - start;
  });
  // Single slow rounds, such as the first ones before the code is warm, hardly move the median.
  return times.sort((one, other) => one - other)[50]!;
});
