/*
 * Books money that a customer pays back on a debt. Each way of confirming, by button, keyboard or
 * the dialog itself, runs the same function: it checks the amount against the debt, sends it with
 * the method and the remark, and closes or stays open by the answer. A ref marks the time in
 * between, during which neither a second confirmation nor leaving has an effect.
 */
import { observer } from 'mobx-react-lite';
import { useRef, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { Member } from '../../../models/member';
import { recordRepaymentByNo } from '../../../services/members/money/repayment';
import { Money } from '../../../utils/money';
import { Badge } from '../../kit/badge';
import { TextField } from '../../kit/fields';
import { NumberEntry } from '../../kit/number-entry';
import { NumberKeyboard } from '../../kit/number-keyboard';
import { TouchButton } from '../../kit/touch-button';
import { useTabToRemark } from '../../members/tab-keys';
import { WalletIcon } from '../../shell/icons';
import { leaveField } from '../../shell/keys/text-field';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { CenteredToast } from '../../shell/messages/centered-toast';
import { CustomerHead } from './customer-head';
import styles from './customers.module.css';
import { useAccount } from './use-account';
import { type RepaymentMethod, WaysToRepay } from './ways-to-repay';

/** Books what a customer pays back, and tells what became of it. */
export const takeRepayment = (member: Member): Promise<void> => ask(RepaymentDialog, { member }, { name: 'RepaymentDialog' });

/** Why an amount can't be taken, in words for the cashier. */
function faultOf({ text, value }: NumberEntry, debt: number): string | null {
  // The first reason that fits is told, so without a debt the amount is not even looked at. With a
  // debt of 50, an empty entry is missing, 0 is unreadable and 60 is above the debt; exactly 50
  // passes.
  if (debt <= 0) return S('traders.nothing_owed');
  if (!text) return S('traders.amount_missing');
  if (value <= 0) return S('traders.amount_unreadable');
  return value > debt ? S('traders.amount_above_debt', { debt: Money.format(debt) }) : null;
}

const RepaymentDialog = observer(function RepaymentDialog({ member: given, close }: { member: Member } & DialogProps<void>) {
  const member = useAccount(given);
  // Taken anew in each render, so the badge, the button for paying all and the check in confirm go
  // by the same debt.
  const { debt } = member;
  // One entry for the life of the dialog. It is changed in place by its keys, which is why no
  // setter is kept.
  const [amount] = useState(() => new NumberEntry());
  const [method, setMethod] = useState<RepaymentMethod>('cash');
  const [remark, setRemark] = useState('');
  const [isBusy, setBusy] = useState(false);
  // A ref beside isBusy, because state changes only with the next render: two quick presses could
  // both still see isBusy as false and book the amount twice.
  const running = useRef(false);
  useTabToRemark(amount);

  const confirm = async (): Promise<void> => {
    if (running.current) return;
    amount.renew();
    // Checked before anything is marked as running, so a refused amount leaves the dialog ready
    // for another try.
    const fault = faultOf(amount, debt);
    if (fault) {
      leaveField();
      return CenteredToast.warning(fault);
    }
    running.current = true;
    setBusy(true);
    // Kept from before the wait, so the message afterwards names the sum that was sent.
    const { value } = amount;
    // The repayment is booked by card number and not by id. Spaces around the number and the
    // remark are cut off first.
    const { success, message, isUndecided } = await recordRepaymentByNo(value, member.memberNo?.trim() ?? '', method, remark.trim());
    running.current = false;
    setBusy(false);
    // What was refused can be mended. What nobody knows yet is followed by itself, and must not be booked twice.
    if (success || isUndecided) close();
    // A success closes with the amount paid, an undecided one closes with a warning, and a refusal
    // shows an error over the open dialog with the entries still in it.
    if (success) CenteredToast.success(S('traders.paid_back', { amount: Money.format(value) }));
    else CenteredToast.show(message, isUndecided ? 'warning' : 'error');
  };
  /** While the server is asked nothing ends the dialog: what it answers is told here. */
  const leave = (): void => {
    // Asks the ref and not isBusy, so it goes by this very moment even when called from an earlier
    // render.
    if (!running.current) close();
  };
  // The repay button can be pressed without an amount on purpose of use: pressing it is what
  // brings up the reason from faultOf.
  const actions = (
    <>
      <TouchButton disabled={isBusy} onClick={leave}>
        {S('common.cancel')}
      </TouchButton>
      <TouchButton kind="primary" busy={isBusy} onClick={() => void confirm()}>
        {S('traders.repay_go')}
      </TouchButton>
    </>
  );
  // Paying all proposes the debt as formatted text, so 12.5 is entered as 12.50, and is offered
  // only where something is owed. The 0.00 shown for an empty entry is for the eye alone; the
  // entry itself stays empty and is refused as missing.
  return (
    <DialogFrame title={S('traders.repay')} icon={<WalletIcon size={26} />} width={820} actions={actions} onConfirm={() => void confirm()} onClose={leave}>
      <div className={styles.columns}>
        <fieldset className={styles.fields} disabled={isBusy}>
          <CustomerHead member={member}>
            <Badge color={debt > 0 ? 'danger' : 'success'}>
              {S('traders.debt')}: <bdi dir="ltr">¥{Money.format(debt)}</bdi>
            </Badge>
          </CustomerHead>
          <div className={styles.amount}>
            <small>{S('traders.amount')}</small>
            <b dir="ltr" data-empty={!amount.text || undefined}>
              ¥{amount.text || '0.00'}
            </b>
            {debt > 0 && (
              <TouchButton kind="softGo" size="small" tabIndex={-1} onClick={() => amount.propose(Money.format(debt))}>
                {S('traders.pay_all')}
              </TouchButton>
            )}
          </div>
          <WaysToRepay label={S('traders.repay_method')} value={method} onChange={setMethod} />
          <TextField name="remark" label={S('traders.repay_remark')} placeholder={S('traders.repay_remark_hint')} value={remark} onChange={setRemark} />
        </fieldset>
        <div className={styles.keys}>
          <NumberKeyboard {...amount.keys} onConfirmPressed={() => void confirm()} />
        </div>
      </div>
    </DialogFrame>
  );
});
