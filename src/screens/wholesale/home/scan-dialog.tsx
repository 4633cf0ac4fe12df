import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { SaleService } from '../../../services/cart/sale-service';
import { CheckoutDialogState } from '../../../widgets/checkout/checkout-dialog-state';
import { ScanPaymentWidget } from '../../../widgets/payments/scan-payment-widget';
import { DialogFrame } from '../../../widgets/shell/layers/dialog-frame';
import type { DialogProps } from '../../../widgets/shell/layers/navigator';

interface ScanDialogProps {
  service: SaleService;
  /** A code that was read before. */
  pendingCode?: string;
}

/** Has what is owed paid by a code that the customer shows. */
export const ScanDialog = observer(function ScanDialog({ service, pendingCode, close }: ScanDialogProps & DialogProps<void>) {
  const [state] = useState(() => new CheckoutDialogState(service, { method: 'scan' }, close));
  useEffect(() => state.leaveWithSale(), [state]);
  const charge = async (code: string): Promise<string | null> => {
    const failure = await state.charge(code);
    // A member's card can have paid a part: how the rest is paid is chosen anew.
    if (state.method !== 'scan') close();
    return failure;
  };
  return (
    <DialogFrame title={S('checkout.scan_payment')} width={640} onClose={() => service.isPaying || close()}>
      <ScanPaymentWidget cents={state.owed} charge={charge} pendingCode={pendingCode} onCancel={() => close()} />
    </DialogFrame>
  );
});
