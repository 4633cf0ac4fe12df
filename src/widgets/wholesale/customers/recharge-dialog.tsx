/*
 * Tops up a customer's balance by a package or by typed amounts, in cash or by a scanned payment
 * code. One QuickRechargeState holds the amounts, the chosen package, the method and whether a
 * recharge is running, and the controls work on it. Confirming goes through confirmRecharge; while
 * the state has something to scan, the scan screen takes the place of the form and creditCard does
 * the crediting. Both ways share one callback, which closes the dialog and hands back the credited
 * member.
 */
import { Switch } from '@mantine/core';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import type { Member } from '../../../models/member';
import { Money } from '../../../utils/money';
import { Field } from '../../kit/fields';
import { NumberKeyboard } from '../../kit/number-keyboard';
import { TouchButton } from '../../kit/touch-button';
import { AmountBox } from '../../members/amount-box';
import { confirmRecharge, creditCard, type RechargeEnd } from '../../members/confirm-recharge';
import { QuickRechargeState, type RechargeBox } from '../../members/quick-recharge-state';
import { useTabBetweenAmounts } from '../../members/tab-keys';
import { lookOf, ScanIcon } from '../../payments/payment-look';
import { ScanPaymentWidget } from '../../payments/scan-payment-widget';
import { WalletIcon } from '../../shell/icons';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { CenteredToast } from '../../shell/messages/centered-toast';
import { CustomerHead } from './customer-head';
import styles from './customers.module.css';
import { useAccount } from './use-account';

/** Tops up a customer's card. Answers the customer with the new balance; nothing where none has come yet. */
export const rechargeCustomer = (member: Member): Promise<Member | undefined> => ask(WholesaleRechargeDialog, { member }, { dismissible: false, name: 'WholesaleRechargeDialog' });

/** Traders pay in notes most of the time. */
function newRecharge(member: Member): QuickRechargeState {
  // The method is set before the state is handed out, so cash is already marked when the dialog
  // first appears.
  const state = new QuickRechargeState(member);
  state.payWith('cash');
  return state;
}

/**
 * Which amount each box edits and the label above it, in their order on the screen.
 */
const boxes: readonly [RechargeBox, TextKey][] = [
  ['amount', 'dialogs.quick_recharge.recharge_amount'],
  ['gift', 'dialogs.quick_recharge.gift_amount'],
];

/**
 * Looked up once when the module loads. The capital letter matters: JSX takes a lower-case name
 * for an HTML tag.
 */
const CashIcon = lookOf('cash').Icon;
/** 500, or 99.60 where it is not whole. */
const short = (yuan: number): string => (Number.isInteger(yuan) ? String(yuan) : Money.format(yuan));

/**
 * The member passed in is the starting point. What is drawn, the balance above all, comes from the
 * one that useAccount returns.
 */
const WholesaleRechargeDialog = observer(function WholesaleRechargeDialog({ member: given, close }: { member: Member } & DialogProps<Member>) {
  const member = useAccount(given);
  // Made once from the given member. A newer member does not build another state, which would lose
  // the amounts typed so far; it is handed over by follow below.
  const [state] = useState(() => newRecharge(given));
  // The void drops the promise, since an effect may return nothing but a cleanup function.
  useEffect(() => void state.load(), [state]);
  // Runs after the first render and again whenever useAccount returns another member object, so
  // the recharge and the heading go by the same one.
  useEffect(() => state.follow(member), [state, member]);
  useTabBetweenAmounts(state);
  const { scanning, packages, chosen, method, isBusy, amount } = state;
  // Closes the dialog whether or not a credited member has come. A null becomes undefined, which
  // is what rechargeCustomer promises where there is no new balance, and only a credited member
  // brings the success message.
  const end: RechargeEnd = (credited) => {
    close(credited ?? undefined);
    if (credited) CenteredToast.success(S('dialogs.quick_recharge.recharge_success'));
  };
  // Shared by the button and the keyboard's confirm key, so both end in the same way.
  const confirm = () => confirmRecharge(state, end);

  // This return has to stay below the hooks, as React needs the same ones to run in each render.
  // Closing or cancelling here only leaves the scan and brings back the form, with the dialog
  // still open. The payment widget counts in cents, so an amount of 99.60 goes to it as 9960.
  if (scanning) {
    return (
      <DialogFrame title={S('traders.recharge')} icon={<WalletIcon size={26} />} width={640} onClose={state.leaveScan}>
        <div className={styles.scan}>
          <CustomerHead member={member} />
          <ScanPaymentWidget cents={Money.yuanToCents(scanning.amount)} charge={(code) => creditCard(state, end, scanning, code)} onCancel={state.leaveScan} />
        </div>
      </DialogFrame>
    );
  }
  // The amount has to be above zero before the button can be pressed, and its label repeats the
  // sum: 500 stays 500, while 99.6 is written 99.60.
  const actions = (
    <>
      <TouchButton disabled={isBusy} onClick={() => close()}>
        {S('common.cancel')}
      </TouchButton>
      <TouchButton kind="go" busy={isBusy} disabled={amount.value <= 0} onClick={confirm}>
        {S('traders.recharge_go', { amount: short(amount.value) })}
      </TouchButton>
    </>
  );
  // While a recharge is running the close handler does nothing and the fieldset disables the
  // controls within it, so the member and the amounts stay on the screen until the end callback is
  // reached. A package is marked as pressed when it is the very object the state has chosen, not
  // one with equal amounts. The gift line is left out where a package brings no bonus.
  return (
    <DialogFrame title={S('traders.recharge')} icon={<WalletIcon size={26} />} width={900} actions={actions} onClose={() => isBusy || close()}>
      <div className={styles.columns}>
        <fieldset className={styles.fields} disabled={isBusy}>
          <CustomerHead member={member} withCard>
            <span>
              <small>{S('dialogs.quick_recharge.current_balance')}</small>
              <b dir="ltr">¥{Money.format(member.balance)}</b>
            </span>
          </CustomerHead>
          {packages.length > 0 && (
            <Field label={S('dialogs.quick_recharge.packages')}>
              <div className={styles.packages} role="group" aria-label={S('dialogs.quick_recharge.packages')}>
                {packages.map((offer) => (
                  <button type="button" key={offer.id} aria-pressed={offer === chosen} onClick={() => state.choose(offer)}>
                    <bdi dir="ltr">¥{short(offer.rechargeAmount)}</bdi>
                    {offer.bonusAmount > 0 && <small>{S('traders.recharge_gift', { amount: short(offer.bonusAmount) })}</small>}
                  </button>
                ))}
              </div>
            </Field>
          )}
          <div className={styles.sums}>
            {boxes.map(([box, label]) => (
              <AmountBox key={box} state={state} box={box} label={S(label)} onSelect={state.turnTo} />
            ))}
          </div>
          <Field label={S('dialogs.quick_recharge.payment_method')}>
            <div className={styles.ways} role="radiogroup" aria-label={S('dialogs.quick_recharge.payment_method')}>
              <button type="button" role="radio" aria-checked={method === 'cash'} onClick={() => state.payWith('cash')}>
                <CashIcon size={22} />
                {S('dialogs.quick_recharge.cash')}
              </button>
              <button type="button" role="radio" aria-checked={method === 'scan'} onClick={() => state.payWith('scan')}>
                <ScanIcon size={22} />
                {S('dialogs.quick_recharge.scan')}
              </button>
            </div>
          </Field>
          <Switch label={S('dialogs.quick_recharge.print_receipt')} checked={state.printsReceipt} onChange={state.togglePrinting} />
        </fieldset>
        <div className={styles.keys}>
          <NumberKeyboard {...state.keys} onConfirmPressed={() => void confirm()} />
        </div>
      </div>
    </DialogFrame>
  );
});
