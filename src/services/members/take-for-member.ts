import type { PendingPayment } from '../../models/payment-record';
import { S } from '../../l10n/localization-service';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import type { ChargingPlace } from '../payments/channel-times';
import type { Charge } from '../payments/payment-channel';
import { PendingPaymentService, type Taking } from '../payments/pending-payment-service';

/** Takes a payment for a member's account. What cannot be stored, as on a full disk, fails before anything has moved. */
export function takeForMember(taking: Taking, place: ChargingPlace, charge?: Charge): Promise<PendingPayment> {
  return shared(PendingPaymentService)
    .take(taking, place, charge)
    .catch((error: unknown) => {
      debugLog(`❌ [会员] 未发起: ${errorText(error)}`);
      return { wallet: null, ...taking, id: 0, createdAt: '', reason: '', taken: false, status: 'failed', message: S('checkout.payment_not_stored') };
    });
}
