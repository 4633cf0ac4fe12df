/*
 * Opens the checkout for the shared sale, after silencing earlier speech and, where it fits,
 * asking for the payment code aloud.
 */
import { SaleService } from '../../services/cart/sale-service';
import { TtsService } from '../../services/voice/tts-service';
import { shared } from '../../utils/registry';
import type { Counter } from '../../widgets/cart/counter';
import { lookUpsOf } from '../../widgets/cart/look-ups';
import { checkOut, type Opening } from '../../widgets/checkout/check-out';

export async function openCheckout(opening?: Opening): Promise<void> {
  const service = shared(SaleService);
  // An empty cart still goes on while a look-up is running, because its goods may be about to
  // arrive.
  if (service.isEmpty && !lookUpsOf(service).isRunning) return;
  const voice = shared(TtsService);
  voice.stop();
  if (!opening?.inCash && !opening?.pendingCode && service.isAllowed('pay')) void voice.playShowPaymentCodeMp3();
  await checkOut(service, opening);
}

/** For the codes that are scanned here. */
export const touchCounter = (): Counter => ({ service: shared(SaleService), openCheckout });
