/*
 * Passes the platform, the registry and the session and payment parts on unchanged, for use from
 * outside the page's modules.
 */
import { platform } from '../../src/platform';
import { AuthService } from '../../src/services/session/auth-service';
import { preparePayments } from '../../src/services/payments/prepare-payments';
import { UnifiedPaymentService } from '../../src/services/payments/unified-payment-service';
import { shared } from '../../src/utils/registry';

export { platform, shared, AuthService, preparePayments, UnifiedPaymentService };
