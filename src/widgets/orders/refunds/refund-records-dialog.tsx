/*
 * Loads the refunds of one order, drops the failed ones and shows the rest as a table in a dialog.
 * The list is read once, before the dialog opens, and handed over as a prop. A refund that still
 * waits shows a text in the last column; the others have a button there that prints the slip
 * through printStoredRefund and tells in a short message how it went.
 */
import { database } from '../../../database/database-helper';
import { S } from '../../../l10n/localization-service';
import type { Refund } from '../../../models/refund';
import { refundsOf } from '../../../services/orders/refunds/refund-store';
import { debugLog } from '../../../utils/debug-logger';
import { errorText } from '../../../utils/error-text';
import { Money } from '../../../utils/money';
import { type TableColumn, VirtualTable } from '../../kit/virtual-table';
import { TouchButton } from '../../kit/touch-button';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { CloseIcon, HistoryIcon, InboxIcon } from '../../shell/icons';
import { MessageBar } from '../../shell/messages/message-bar';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { refundTime, refundWays } from './refund-look';
import { printStoredRefund } from './refund-slips';

/** All refunds of an order, each with its slip once more. */
export async function showRefundRecords(orderId: number): Promise<void> {
  // A read that fails is logged and counts as an empty list, so the dialog still opens, with the
  // text for no refunds.
  const refunds = await refundsOf(database(), orderId).catch((error: unknown) => {
    debugLog(`❌ 获取退款记录失败: ${errorText(error)}`);
    return [];
  });
  // Failed refunds end here, so the table meets only the other statuses.
  await ask(RefundRecordsDialog, { refunds: refunds.filter(({ status }) => status !== 'failed') });
}

/**
 * One height serves all rows, so the refund with the most ways decides it: 12 plus 24 for each
 * way, and at least 60. Two ways give 60, three give 84. Without refunds the spread adds nothing
 * and 60 remains.
 */
function RefundRecordsDialog({ refunds, close }: { refunds: readonly Refund[] } & DialogProps<void>) {
  const empty = (
    <>
      <InboxIcon size={56} />
      {S('order_management.no_refund_records')}
    </>
  );
  // The arrow keeps the click event from reaching close as if it were a result.
  const actions = (
    <TouchButton kind="danger" icon={<CloseIcon size={20} />} onClick={() => close()}>
      {S('order_management.close')}
    </TouchButton>
  );
  return (
    <DialogFrame title={S('order_management.refund_record_title')} icon={<HistoryIcon size={26} />} width={960} height={560} actions={actions}>
      <VirtualTable columns={columns()} rows={refunds} empty={empty} rowHeight={Math.max(60, ...refunds.map((refund) => 12 + 24 * refundWays(refund).length))} />
    </DialogFrame>
  );
}

/** The channel had accepted it, and has refused it afterwards: whoever missed that notice finds it here. */
const isRefusedSince = ({ status, steps }: Refund): boolean => status === 'completed' && !!steps?.some(({ answer }) => answer?.state === 'refused');

/**
 * A function and not a constant: the titles are looked up when the dialog draws, not when the
 * module loads. A refund that was refused afterwards shows that notice in place of its ways.
 */
const columns = (): readonly TableColumn<Refund>[] => [
  { key: 'number', title: S('order_management.refund_no'), width: '2.4fr', cell: ({ refundNo }) => <small>{refundNo}</small> },
  { key: 'amount', title: S('order_management.refund_amount'), width: '1fr', align: 'end', cell: ({ amount }) => <b style={{ color: 'var(--danger)' }}>¥{Money.format(amount)}</b> },
  { key: 'method', title: S('order_management.refund_method'), width: '1.5fr', cell: (refund) => (isRefusedSince(refund) ? <b style={{ color: 'var(--danger)' }}>{S('order_management.refund_not_arrived')}</b> : refundWays(refund).map((way) => <div key={way}>{way}</div>)) },
  { key: 'operator', title: S('order_management.operator'), width: '1fr', cell: ({ operatorName }) => operatorName ?? '-' },
  { key: 'time', title: S('order_management.refund_time'), width: '1.6fr', cell: ({ createdAt }) => <bdi dir="ltr">{refundTime(createdAt)}</bdi> },
  { key: 'print', title: S('order_management.operation'), width: '110px', cell: (refund) => <Print refund={refund} /> },
];

/** No slip says that the money is back before it is. */
function Print({ refund }: { refund: Refund }) {
  if (refund.status === 'pending') return S('order_management.refund_open');
  const print = async () => {
    // The answer picks both the text and the kind of the message.
    const isPrinted = await printStoredRefund(refund);
    MessageBar.show(S(isPrinted ? 'order_management.refund_receipt_print_success' : 'order_management.refund_receipt_print_failed'), { kind: isPrinted ? 'success' : 'error', seconds: 1.5 });
  };
  return (
    <TouchButton kind="quiet" size="small" onClick={print}>
      {S('order_management.print')}
    </TouchButton>
  );
}
