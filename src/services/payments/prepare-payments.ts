import { shared } from '../../utils/registry';
import { isEnabled } from './channel-configs';
import { JialianPayService } from './channels/jialian-pay-service';
import { PaymentConfigService } from './payment-config-service';
import { Sm2Signer } from './signing/sm2-signer';

/** After a login: what the merchant has set up since, and a terminal number where the channel wants one. */
export async function preparePayments(): Promise<void> {
  const document = await shared(PaymentConfigService).getPaymentConfig({ forceRefresh: true });
  if (!isEnabled(document, 'jialian')) return;
  Sm2Signer.prepare();
  await shared(JialianPayService).ensureDeviceReady();
}
