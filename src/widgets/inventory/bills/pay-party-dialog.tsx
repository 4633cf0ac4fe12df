import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { type Bill, type BillSide, owed, readBills } from '../../../services/inventory/pay-bills';
import { errorText } from '../../../utils/error-text';
import { Dropdown } from '../../kit/dropdown';
import { Field, TextField } from '../../kit/fields';
import { FormDialog } from '../../kit/form-dialog';
import { TickList } from '../../kit/tick-list';
import { TouchButton } from '../../kit/touch-button';
import { WalletIcon } from '../../shell/icons';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { ToastUtils } from '../../shell/messages/toast-utils';
import { BillPayment } from './bill-payment';
import { billWords, payMethods, yuan } from './bill-words';
import styles from './bills.module.css';

interface PartyPayment {
  side: BillSide;
  /** The supplier's or the customer's id at the server. */
  party: number;
  name: string;
  reload: () => unknown;
}

/** One amount for some of the bills that a supplier or a customer has open; tells where there are none. */
export async function payParty({ side, party, name, reload }: PartyPayment): Promise<void> {
  const bills = await readBills(side, party).catch((error: unknown) => (ToastUtils.error(errorText(error) || '获取账单明细失败'), null));
  const open = bills?.filter((bill) => owed(bill) > 0);
  if (open?.length) void ask(PayPartyDialog, { side, party, name, reload, bills: open });
  else if (open) ToastUtils.info(billWords[side].nothingOpen);
}

const debtOf = (bill: Bill) => <b className={styles.owed}>{yuan(owed(bill))}</b>;

const PayPartyDialog = observer(function PayPartyDialog({ name, reload, close, ...source }: PartyPayment & { bills: readonly Bill[] } & DialogProps<void>) {
  const [payment] = useState(() => new BillPayment(source, reload));
  const { side, bills, ticked, isAllTicked } = payment;
  const { pay, document } = billWords[side];
  const save = async (): Promise<void> => {
    if (await payment.pay()) close();
  };
  return (
    <FormDialog
      title={`${pay} - ${name}`}
      icon={<WalletIcon />}
      isSaving={payment.isSaving}
      isIncomplete={!ticked.size}
      saveLabel={ticked.size > 1 ? `确认${pay} (${ticked.size}笔)` : `确认${pay}`}
      onSave={save}
      onClose={close}
    >
      <div className={styles.choose}>
        选择要{pay}的{document}：
        <TouchButton kind="softGo" size="small" onClick={payment.toggleAll}>
          {isAllTicked ? '取消全选' : S('common.tick_all')}
        </TouchButton>
      </div>
      <TickList
        rows={bills}
        keyOf={({ id }) => id}
        name={({ number }) => number}
        note={(bill) => `${bill.date}  欠款: ${yuan(owed(bill))}`}
        end={debtOf}
        isTicked={({ id }) => ticked.has(id)}
        onToggle={payment.toggle}
        height={186}
        empty={billWords[side].nothingOpen}
      />
      {ticked.size > 0 && <Chosen payment={payment} />}
    </FormDialog>
  );
});

const Chosen = observer(function Chosen({ payment }: { payment: BillPayment }) {
  const { side, ticked } = payment;
  const { document } = billWords[side];
  return (
    <>
      <p className={styles.sum}>
        <span>
          已选 {ticked.size} 笔{document}
        </span>
        <span>
          合计欠款: <b className={styles.owed}>{yuan(payment.owed)}</b>
        </span>
      </p>
      <PaymentFields payment={payment} label={billWords[side].amount} all="全额" />
    </>
  );
});

/** How much, how, and what is to be remembered of it. */
export const PaymentFields = observer(function PaymentFields({ payment, label, all }: { payment: BillPayment; label: string; all: string }) {
  const { side, amount, remark, method, set } = payment;
  return (
    <>
      <div className={styles.amount}>
        <TextField autoFocus isFigure isRequired unit="¥" label={label} placeholder="请输入金额" value={amount} onChange={(typed) => set({ amount: typed })} />
        <TouchButton size="small" onClick={payment.takeAll}>
          {all}
        </TouchButton>
        {side === 'wholesale' && (
          <Field label="付款方式">
            <Dropdown label="付款方式" width={140} choices={payMethods} value={method} onChange={(value) => set({ method: value })} />
          </Field>
        )}
      </div>
      <TextField label="备注" placeholder="可选填写备注信息" value={remark} onChange={(typed) => set({ remark: typed })} />
    </>
  );
});
