import { S } from '../../l10n/localization-service';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../shell/layers/navigator';
import { PendingPaymentsPanel } from './pending-payments-panel';

/** The goods on screen follow their stock by themselves. */
function PendingPaymentsDialog({ close }: DialogProps<void>) {
  return (
    <DialogFrame title={S('dialogs.pending_payments.title')} width={760} height={560} onClose={() => close()}>
      <PendingPaymentsPanel onOrderCreated={() => undefined} />
    </DialogFrame>
  );
}

export const showPendingPayments = (): Promise<void> => ask(PendingPaymentsDialog, {});
