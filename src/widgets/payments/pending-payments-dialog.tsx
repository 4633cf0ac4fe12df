/*
 * Opens the list of pending payments in a dialog of its own, for callers that have no page around
 * it.
 */
import { S } from '../../l10n/localization-service';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../shell/layers/navigator';
import { PendingPaymentsPanel } from './pending-payments-panel';

/** The goods on screen follow their stock by themselves. */
function PendingPaymentsDialog({ showsAll, close }: { showsAll: boolean } & DialogProps<void>) {
  return (
    <DialogFrame title={S('dialogs.pending_payments.title')} width={760} height={560} onClose={() => close()}>
      <PendingPaymentsPanel showsAll={showsAll} onOrderCreated={() => undefined} />
    </DialogFrame>
  );
}

/**
 * Without an argument the list starts with open payments only; the checkbox in the panel can still
 * add the ended ones.
 */
export const showPendingPayments = ({ showsAll = false } = {}): Promise<void> => ask(PendingPaymentsDialog, { showsAll });
