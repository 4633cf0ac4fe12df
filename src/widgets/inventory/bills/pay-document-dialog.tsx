/*
 * Opens a dialog that takes one payment for one document, a purchase inbound or a wholesale order.
 * The row of the list becomes a bill, the bill becomes the only one of a BillPayment, and that
 * object holds the amount which PaymentFields edits. Saving checks the amount against the debt on
 * the wholesale side alone, then hands over to payment.pay(), and closes the dialog where that
 * succeeds.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { JsonRecord } from '../../../models/read-json';
import { documentKinds, facts, idOf, partyOf } from '../../../services/inventory/document-kinds';
import { type Bill, billOf, type BillSide, owed } from '../../../services/inventory/pay-bills';
import { Money } from '../../../utils/money';
import { FormDialog } from '../../kit/form-dialog';
import { WalletIcon } from '../../shell/icons';
import { goToField } from '../../shell/keys/text-field';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { ToastUtils } from '../../shell/messages/toast-utils';
import { type Fact, Facts } from '../documents/document-detail';
import { figure } from '../documents/form-line';
import { BillPayment } from './bill-payment';
import { yuan } from './bill-words';
import { PaymentFields } from './pay-party-dialog';

interface DocumentPayment {
  side: BillSide;
  /** As its list shows it. */
  record: JsonRecord;
  reload: () => unknown;
}

/** A payment for one inbound, or from a customer for one order. */
export function payDocument({ side, record, reload }: DocumentPayment): void {
  const id = idOf(record);
  const party = partyOf(record);
  // A list of orders may name its customers alone.
  if (id === null || (party === null && side === 'purchase')) return ToastUtils.error(S('documents.id_invalid'));
  const { number, party: name } = facts(documentKinds[side === 'purchase' ? 'purchase_inbound' : 'wholesale_order'], record);
  // The number stands after the spread, so it replaces what billOf() may have put there, and a
  // document without one shows `-`.
  void ask(PayDocumentDialog, { side, party, bill: { ...billOf(id, record), number: number || '-' }, name, reload });
}

const PayDocumentDialog = observer(function PayDocumentDialog({ side, party, bill, name, reload, close }: { side: BillSide; party: number | null; bill: Bill; name: string; reload: () => unknown } & DialogProps<void>) {
  const [payment] = useState(() => new BillPayment({ side, party, bills: [bill] }, reload, [bill.id]));
  // The figures come from the payment's own list and follow it when it changes; should that list
  // be empty, the bill the dialog was opened with stands in.
  const [shown = bill] = payment.bills;
  const lines: readonly Fact[] = [
    [S(`bills.${side}.number`), bill.number],
    [S(`bills.${side}.party`), name],
    [S(`bills.${side}.one_total`), yuan(shown.total)],
    [S(`bills.${side}.paid`), <span key="paid" style={{ color: 'var(--success)' }}>{yuan(shown.paid)}</span>],
    [S(`bills.${side}.owed`), <span key="owed" style={{ color: 'var(--danger)' }}>{yuan(owed(shown))}</span>],
  ];
  const save = async (): Promise<void> => {
    const refusal = side === 'wholesale' && tooMuch(shown, figure(payment.amount));
    if (refusal) ToastUtils.error(refusal);
    else if (await payment.pay()) return close();
    // Reached after a refusal and after a payment that failed: the dialog stays open, with the
    // cursor back in the amount.
    goToField('amount');
  };
  return (
    <FormDialog title={side === 'wholesale' ? S('bills.order_payment') : S('bills.payment_of', { number: bill.number })} icon={<WalletIcon />} isSaving={payment.isSaving} saveLabel={S(`bills.${side}.confirm`)} onSave={save} onClose={close}>
      <Facts facts={lines} />
      <PaymentFields payment={payment} label={S(`bills.${side}.one_amount`)} all={side === 'purchase' ? S('bills.all') : S('bills.all_debt')} />
    </FormDialog>
  );
});

/** Suppliers can be paid in advance; customers pay what they owe. */
function tooMuch(bill: Bill, amount: number): string | null {
  // Zero, a negative figure and NaN all end here without a refusal, which leaves them to
  // payment.pay().
  if (!(amount > 0)) return null;
  if (owed(bill) <= 0) return S('bills.is_settled');
  // What is owed is in cents, so the yuan are converted first: with 1250 owed, 12.50 gives 1250
  // and passes, 12.51 gives 1251 and is refused.
  return Money.yuanToCents(amount) > owed(bill) ? S('bills.too_much', { amount: yuan(owed(bill)) }) : null;
}
