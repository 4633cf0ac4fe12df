/*
 * Asks whether a member's purchase is paid from the card balance or in some other way, and hands
 * 'balance' or 'other' to close; cancelling closes with no answer. The picked method and the
 * question whether the balance suffices are kept apart, and both must agree before 'balance' is
 * answered. Buttons and keys write the same method, from which the label, the hint and the answer
 * follow. No money moves here.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { Member } from '../../models/member';
import { Money } from '../../utils/money';
import { TouchButton } from '../kit/touch-button';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { useKeys } from '../shell/keys/keyboard';
import type { DialogProps } from '../shell/layers/navigator';
import { enterAfter, Figure } from './balance-payment-dialog';
import styles from './member-payment.module.css';

/** What the member who showed a live code pays with: the balance, or otherwise. */
export const MemberPayCodeDialog = observer(function MemberPayCodeDialog({ member, amount, close }: { member: Member; /** Cents. */ amount: number } & DialogProps<'balance' | 'other'>) {
  // The member's figures are in yuan and the amount is in cents, so they are converted before they
  // are compared.
  const balance = Money.yuanToCents(member.balance);
  // A balance equal to the amount is enough. With 30.00 yuan on the card and 4500 cents due, 3000
  // >= 4500 fails: the balance button is disabled and shows 15.00 as lacking.
  const canUseBalance = balance >= amount;
  const [method, setMethod] = useState<'balance' | 'other'>('balance');
  // The method starts as 'balance' even when the card holds too little, so label and answer depend
  // on this value instead: confirming then answers 'other'.
  const paysFromBalance = method === 'balance' && canUseBalance;
  const confirm = () => close(paysFromBalance ? 'balance' : 'other');
  // True marks a key as taken, false passes it on. Digits are taken although they are typed
  // nowhere; ArrowUp may pick a balance that is too small, which paysFromBalance still holds back.
  const press = ({ key }: KeyboardEvent): boolean => {
    // Whoever types for cash has not called for this; the till below would sell the amount.
    if (key === 'ArrowDown' || key === 'F2' || /^\d$/.test(key)) setMethod('other');
    else if (key === 'ArrowUp') setMethod('balance');
    else return false;
    return true;
  };
  // The inner function closes over the method of this render, so calling it later brings that one
  // back whatever was picked since.
  useKeys(press, { remember: () => () => setMethod(method) });
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="primary" onClick={confirm}>
        {S(paysFromBalance ? 'dialogs.member_pay_code.confirm_balance' : 'dialogs.member_pay_code.select_other')}
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={S('dialogs.member_pay_code.title')} width={460} actions={actions} onConfirm={confirm} enterAfter={enterAfter} onClose={() => close()}>
      <div className={styles.member}>
        <b>
          {member.name}
          {member.levelName && <small>{member.levelName}</small>}
        </b>
        <span>{member.phone}</span>
        <div className={styles.figures}>
          <Figure label={S('dialogs.member_pay_code.available_balance')} cents={balance} />
          <Figure label={S('dialogs.member_pay_code.principal')} cents={Money.yuanToCents(member.principalBalance)} />
          <Figure label={S('dialogs.member_pay_code.gift_balance')} cents={Money.yuanToCents(member.giftBalance)} />
        </div>
      </div>
      <div className={styles.options}>
        <span className={styles.note}>
          {S('dialogs.member_pay_code.select_payment')}
          <b>{S('dialogs.member_pay_code.due', { amount: Money.display(amount) })}</b>
        </span>
        <button type="button" disabled={!canUseBalance} aria-pressed={method === 'balance'} onClick={() => setMethod('balance')}>
          {S('dialogs.member_pay_code.balance_payment')}
          <small>{canUseBalance ? S('dialogs.member_pay_code.use_balance') : <>{S('dialogs.member_pay_code.insufficient_short')} <bdi dir="ltr">¥{Money.display(amount - balance)}</bdi></>}</small>
        </button>
        <button type="button" aria-pressed={method === 'other'} onClick={() => setMethod('other')}>
          {S('dialogs.member_pay_code.other_payment')}
          <small>{S('dialogs.member_pay_code.use_other')}</small>
        </button>
        {!canUseBalance && method === 'balance' && <p>{S('dialogs.member_pay_code.choose_otherwise')}</p>}
      </div>
    </DialogFrame>
  );
});
