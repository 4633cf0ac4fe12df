/*
 * Presses the buttons of PaymentActions against a test shop whose channel hesitates, fails or pays
 * on command. The buttons are not rendered: press finds one by its key and calls its onClick. The
 * tests cover a login that ends while a question is still out, and money that arrives while
 * somebody is about to write the payment off.
 */
import { expect, test, vi } from 'vitest';
import { openShop } from '../../../test/shop';
import { database } from '../../database/database-helper';
import type { PendingPayment } from '../../models/payment-record';
import { Product } from '../../models/product';
import { sellPiece } from '../../services/cart/add-product';
import { SaleService } from '../../services/cart/sale-service';
import { payByCode } from '../../services/checkout/pay-sale';
import { OpenPayments } from '../../services/payments/open-payments';
import { PaymentConfigService } from '../../services/payments/payment-config-service';
import { PendingPaymentService } from '../../services/payments/pending-payment-service';
import { Notices } from '../../services/shell/notices';
import { shared } from '../../utils/registry';
import { navigator } from '../shell/layers/navigator';
import { PaymentActions } from './payment-actions';

// Vitest lifts this above the imports, so the services get the short waits from the start. The
// rest of the module stays real.
vi.mock('../../services/payments/channel-times', async (load) => ({ ...(await load<object>()), paymentWaits: () => [0.05] }));

/** A customer pays by phone, and hesitates. */
async function beginPayment() {
  // The hesitation has to be set before payByCode, or the payment would not stay open. The 100
  // paid here reads ¥1.00 in the last test.
  const control = await openShop();
  control.enablePaymentChannels(['leshua']);
  await shared(PaymentConfigService).refreshConfig();
  const till = shared(SaleService);
  sellPiece(till, Product.create({ id: 1, name: '茶', price: 10 }));
  control.hesitation = 600_000;
  await payByCode(till, '134567890123456788', 'checkout', 100);
  return { control, payOrderNo: till.payments[0]!.payOrderNo };
}

function press(action: string, payment: PendingPayment, isInSight = true): Promise<void> {
  // An action that the payment does not offer is not found, and the press then throws.
  const button = PaymentActions({ payment, desk: { onOrderCreated: () => undefined, isInSight: () => isInSight } }).find(({ key }) => key === action)!;
  return (button.props as { onClick: () => Promise<void> }).onClick();
}

test('whoever works here after the login has ended hears nothing of a question that was asked before', async () => {
  const { control, payOrderNo } = await beginPayment();
  const payments = shared(PendingPaymentService);
  let answer!: () => void;
  // The gateway holds its reply until answer is called, which leaves time to end the login in
  // between.
  control.fail({ until: new Promise<void>((resolve) => (answer = resolve)) }, { path: 'lepos_pay_gateway.cgi' });
  await payments.setAside(payOrderNo);
  // Not awaited, as pause has to come while the question is out. Out of sight, news would go to
  // Notices, where the test looks.
  const asked = press('ask', shared(OpenPayments).find(payOrderNo)!, false);
  await payments.pause();
  answer();
  await asked;
  expect(shared(Notices).current).toEqual([]);
});

test.each(['while that is being asked', 'while the question stands'])('money that comes %s is not written off as never paid', async (when) => {
  const { control, payOrderNo } = await beginPayment();
  const payments = shared(PendingPaymentService);
  await payments.undo(payOrderNo);

  /** And no refund gets through. */
  const pay = (): void => {
    // Healing comes first, as it is there to lift the failure of the whole gateway; after it only
    // requests that mention a refund fail.
    control.heal();
    control.fail({ status: 500 }, { when: (request) => JSON.stringify(request).includes('refund') });
    control.trades()[0]!.pays_at = 0;
  };
  const isAsking = when.includes('asked');
  // In the first case the query within settle finds the money itself. In the second the gateway
  // fails, so settle gets as far as its question.
  if (isAsking) pay();
  else control.fail({ status: 500 }, { path: 'lepos_pay_gateway.cgi' });
  const standing = () => shared(OpenPayments).find(payOrderNo)!;
  const settled = press('settle', standing());
  if (!isAsking) {
    await expect.poll(() => navigator().top?.name).toBe('ConfirmDialog');
    pay();
    // The money is on record before the question gets its yes, which was meant for a payment that
    // nobody had paid.
    await payments.query(payOrderNo);
    navigator().top!.close(true);
  }
  await expect.poll(() => navigator().top?.name).toBe('NoticeDialog');
  navigator().top!.close();
  await settled;
  // The payment still has to go back, and no cash is noted as returned.
  expect([standing(), await database().query('SELECT * FROM cash_returns')]).toMatchObject([{ status: 'returning', taken: true }, []]);

  // Whoever sells by then is told in passing.
  await press('ask', standing(), false);
  expect([navigator().top, shared(Notices).current.at(-1)?.message]).toEqual([undefined, 'dialogs.pending_payments.title ¥1.00 · payments.status.returning: payments.going_back']);
});
