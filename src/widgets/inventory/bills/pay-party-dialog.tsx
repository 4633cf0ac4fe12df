/*
 * Lets somebody tick open bills of one supplier or customer and pay one amount for them.
 * payParty() reads the bills, keeps those with a debt and opens the dialog; the dialog makes one
 * BillPayment, which holds the ticks, the amount, the remark and the method for all the components
 * here. They are observers and keep no copy of their own, so a tick in the list shows at once in
 * the sum and in the fields. PaymentFields is shared with the dialog that pays a single document.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { type Bill, type BillSide, owed, readBills } from '../../../services/inventory/pay-bills';
import { errorText } from '../../../utils/error-text';
import { Dropdown } from '../../kit/dropdown';
import { Field, TextField } from '../../kit/fields';
import { FormDialog } from '../../kit/form-dialog';
import { TickList } from '../../kit/tick-list';
import { TouchButton } from '../../kit/touch-button';
import { WalletIcon } from '../../shell/icons';
import { goToField } from '../../shell/keys/text-field';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { ToastUtils } from '../../shell/messages/toast-utils';
import type { IsInSight } from '../inventory-list';
import { BillPayment } from './bill-payment';
import { payMethods, yuan } from './bill-words';
import styles from './bills.module.css';

interface PartyPayment {
  side: BillSide;
  /** The supplier's or the customer's id at the server. */
  party: number;
  name: string;
  reload: () => unknown;
}

/** One amount for some of the bills that a supplier or a customer has open; tells where there are none. */
export async function payParty({ side, party, name, reload }: PartyPayment, isInSight: IsInSight): Promise<void> {
  // A failed read is told here and becomes null, which is kept apart from an empty list: null ends
  // without another word, while an empty list leads to the message that nothing is open.
  const bills = await readBills(side, party).catch((error: unknown) => (ToastUtils.error(errorText(error) || S('bills.not_read')), null));
  // The page may have been left while the bills were read; the dialog must not open over another
  // one.
  if (!isInSight()) return;
  // Settled and overpaid bills drop out, so whatever can be ticked has a debt above zero.
  const open = bills?.filter((bill) => owed(bill) > 0);
  if (open?.length) void ask(PayPartyDialog, { side, party, name, reload, bills: open });
  else if (open) ToastUtils.info(S(`bills.${side}.nothing_open`));
}

const debtOf = (bill: Bill) => <b className={styles.owed}>{yuan(owed(bill))}</b>;

const PayPartyDialog = observer(function PayPartyDialog({ name, reload, close, ...source }: PartyPayment & { bills: readonly Bill[] } & DialogProps<void>) {
  // Made once for the life of the dialog, so ticks and typed text outlast each rendering. `source`
  // is what remains of the props: side, party and bills.
  const [payment] = useState(() => new BillPayment(source, reload));
  const { side, bills, ticked, isAllTicked } = payment;
  const save = async (): Promise<void> => {
    // Closes after a payment that went through; otherwise all that was typed stays, and the cursor
    // returns to the amount.
    if (await payment.pay()) close();
    else goToField('amount');
  };
  return (
    <FormDialog
      title={`${S(`bills.${side}.pay`)} - ${name}`}
      icon={<WalletIcon />}
      isSaving={payment.isSaving}
      isIncomplete={!ticked.size}
      saveLabel={ticked.size > 1 ? S(`bills.${side}.confirm_many`, { count: ticked.size }) : S(`bills.${side}.confirm`)}
      onSave={save}
      onClose={close}
    >
      <div className={styles.choose}>
        {S(`bills.${side}.choose`)}
        {S('documents.colon')}
        <TouchButton kind="softGo" size="small" onClick={payment.toggleAll}>
          {isAllTicked ? S('bills.untick_all') : S('common.tick_all')}
        </TouchButton>
      </div>
      <TickList
        rows={bills}
        keyOf={({ id }) => id}
        name={({ number }) => number}
        note={(bill) => `${bill.date}  ${S('bills.debt', { amount: yuan(owed(bill)) })}`}
        end={debtOf}
        isTicked={({ id }) => ticked.has(id)}
        onToggle={payment.toggle}
        height={186}
        empty={S(`bills.${side}.nothing_open`)}
      />
      {ticked.size > 0 && <Chosen payment={payment} />}
    </FormDialog>
  );
});

/**
 * Mounted only while at least one bill is ticked, so without a tick there is neither a sum nor an
 * amount to fill in.
 */
const Chosen = observer(function Chosen({ payment }: { payment: BillPayment }) {
  const { side, ticked } = payment;
  return (
    <>
      <p className={styles.sum}>
        <span>{S(`bills.${side}.chosen`, { count: ticked.size })}</span>
        <span>
          {S('bills.debt_in_all')}
          {S('documents.colon')}
          <b className={styles.owed}>{yuan(payment.owed)}</b>
        </span>
      </p>
      <PaymentFields payment={payment} label={S(`bills.${side}.amount`)} all={S('bills.all')} />
    </>
  );
});

/** How much, how, and what is to be remembered of it. */
export const PaymentFields = observer(function PaymentFields({ payment, label, all }: { payment: BillPayment; label: string; all: string }) {
  // `set` is called here without its object, and takeAll, toggle and toggleAll are handed over as
  // bare handlers, so BillPayment has to keep them working when detached. The method is offered to
  // the wholesale side only.
  const { side, amount, proposals, remark, method, set } = payment;
  // Runs when the fields appear and again whenever `proposals` changes; a falsy value leaves the
  // cursor where it is.
  useEffect(() => {
    if (proposals) goToField('amount');
  }, [proposals]);
  return (
    <>
      <div className={styles.amount}>
        <TextField autoFocus isFigure isRequired name="amount" unit="¥" label={label} placeholder={S('bills.amount_hint')} value={amount} onChange={(typed) => set({ amount: typed })} />
        <TouchButton size="small" tabIndex={-1} onClick={payment.takeAll}>
          {all}
        </TouchButton>
        {side === 'wholesale' && (
          <Field label={S('bills.method')}>
            <Dropdown label={S('bills.method')} width={140} choices={payMethods()} value={method} onChange={(value) => set({ method: value })} />
          </Field>
        )}
      </div>
      <TextField label={S('wholesale.remark')} placeholder={S('bills.remark_hint')} value={remark} onChange={(typed) => set({ remark: typed })} />
    </>
  );
});
