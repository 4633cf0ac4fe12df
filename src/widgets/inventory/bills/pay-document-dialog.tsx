import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { integer, type JsonRecord } from '../../../models/read-json';
import { documentKinds, facts, idOf } from '../../../services/inventory/document-kinds';
import { type Bill, billOf, type BillSide, owed } from '../../../services/inventory/pay-bills';
import { Money } from '../../../utils/money';
import { FormDialog } from '../../kit/form-dialog';
import { WalletIcon } from '../../shell/icons';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { ToastUtils } from '../../shell/messages/toast-utils';
import { type Fact, Facts } from '../documents/document-detail';
import { figure } from '../documents/document-form';
import { BillPayment } from './bill-payment';
import { billWords, yuan } from './bill-words';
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
  const party = integer(record.supplier_id ?? record.customer_id ?? record.wholesaler_id);
  if (id === null || party === null) return ToastUtils.error('ID无效');
  const { number, party: name } = facts(documentKinds[side === 'purchase' ? 'purchase_inbound' : 'wholesale_order'], record);
  void ask(PayDocumentDialog, { side, party, bill: { ...billOf(id, record), number: number || '-' }, name, reload });
}

const PayDocumentDialog = observer(function PayDocumentDialog({ side, party, bill, name, reload, close }: { side: BillSide; party: number; bill: Bill; name: string; reload: () => unknown } & DialogProps<void>) {
  const [payment] = useState(() => new BillPayment({ side, party, bills: [bill] }, reload, [bill.id]));
  const words = billWords[side];
  const [shown = bill] = payment.bills;
  const lines: readonly Fact[] = [
    [words.number, bill.number],
    [words.party, name],
    [words.oneTotal, yuan(shown.total)],
    [words.paid, <span key="paid" style={{ color: 'var(--success)' }}>{yuan(shown.paid)}</span>],
    [words.owed, <span key="owed" style={{ color: 'var(--danger)' }}>{yuan(owed(shown))}</span>],
  ];
  const save = async (): Promise<void> => {
    const refusal = side === 'wholesale' && tooMuch(shown, figure(payment.amount));
    if (refusal) ToastUtils.error(refusal);
    else if (await payment.pay()) close();
  };
  return (
    <FormDialog title={side === 'wholesale' ? '订单收款' : `付款 - ${bill.number}`} icon={<WalletIcon />} isSaving={payment.isSaving} saveLabel={`确认${words.pay}`} onSave={save} onClose={close}>
      <Facts facts={lines} />
      <PaymentFields payment={payment} label={words.oneAmount} all={side === 'purchase' ? '全额' : '付清欠款'} />
    </FormDialog>
  );
});

/** Suppliers can be paid in advance; customers pay what they owe. */
function tooMuch(bill: Bill, amount: number): string | null {
  if (!(amount > 0)) return null;
  if (owed(bill) <= 0) return '该订单已结清，无需再收款';
  return Money.yuanToCents(amount) > owed(bill) ? `收款金额不能大于欠款金额 ${yuan(owed(bill))}` : null;
}
