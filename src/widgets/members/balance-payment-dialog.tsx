/*
 * Asks how much of a sale a member's card is to pay and passes the chosen cents to close; the
 * deduction itself is not made here. The entry holds yuan, which every render converts to cents
 * and compares with the balance, the sum owed and the limits. Confirming closes with the amount,
 * or warns and, for a broken limit, proposes that limit instead. A top-up replaces the member in
 * state, so limits and split are worked out anew.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { Member } from '../../models/member';
import type { MemberLevel } from '../../models/member-level';
import { balanceLimits, type CardParts, previewSplit } from '../../services/members/terms/balance-rules';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { KeypadDialog, Row } from '../kit/keypad-dialog';
import { NumberEntry } from '../kit/number-entry';
import { TouchButton } from '../kit/touch-button';
import { KeyboardRouter, useKeys } from '../shell/keys/keyboard';
import { MessageBar } from '../shell/messages/message-bar';
import { type DialogProps, navigator } from '../shell/layers/navigator';
import styles from './member-payment.module.css';

/** An Enter that was meant for what lay below must not pay. */
export const enterAfter = 500;

/** The checkout's keys for whatever is done in place of this payment. */
const checkoutKeys: ReadonlySet<string> = new Set(['F1', 'F2', 'F4', 'F6']);

export interface BalancePaymentDialogProps {
  member: Member;
  /**
   * Null leaves out the level's name and the line about the consumption ratio.
   */
  level: MemberLevel | null;
  /** Cents still due. */
  owed: number;
  /** What this purchase has taken from the card already. */
  paid?: CardParts;
  /** Tops the card up; answers the member as it is then. */
  recharge?: (member: Member) => Promise<Member | null>;
}

/** Asks how much the card pays; answers cents. */
export const BalancePaymentDialog = observer(function BalancePaymentDialog({ member: given, level, owed, paid, recharge, close }: BalancePaymentDialogProps & DialogProps<number>) {
  // Held in state because a top-up answers a new member; the prop only supplies the first one.
  const [member, setMember] = useState(given);
  const limits = balanceLimits(member, level, owed, paid);
  // Proposes the highest permitted amount once, on opening. A later top-up raises the limits but
  // not what is already entered.
  const [entry] = useState(() => new NumberEntry(Money.display(limits.most)));

  const cents = Money.yuanToCents(entry.value);
  // Can be below zero: the card is then in debt, which is shown as a positive figure in red.
  const balance = Money.yuanToCents(member.balance);
  const split = previewSplit(member, cents);
  // Takes the limit in cents, tells why the amount is too high and puts the limit in its place;
  // the cashier has to confirm again.
  const lower = (message: string, most: number) => {
    MessageBar.show(message, { kind: 'warning', seconds: 2 });
    entry.propose(Money.display(most));
  };
  const confirm = () => {
    // Ends without a message, since the note in the dialog already tells of an amount above the
    // balance.
    if (cents <= 0 || cents > balance) return;
    // Limits are tried in order, and null means there is none. With 100 yuan on the card, 80 owed,
    // a single limit of 50 and a share limit of 30, 90 only brings a warning; 60 is lowered to 50,
    // the next confirmation lowers that to 30, and the third closes with 3000.
    if (cents > owed) MessageBar.show(S('dialogs.balance_payment.above_due', { amount: Money.display(owed) }), { kind: 'warning', seconds: 2 });
    else if (limits.single !== null && cents > limits.single) lower(S('dialogs.balance_payment.single_limit', { amount: Money.display(limits.single) }), limits.single);
    else if (limits.share !== null && cents > limits.share) lower(S('dialogs.balance_payment.share_limit', { amount: Money.display(limits.share) }), limits.share);
    else close(cents);
  };
  const topUp = async () => {
    const changed = await recharge?.(member);
    // Covers both a missing recharge and one that came to nothing; the dialog stays as it was.
    if (!changed) return;
    setMember(changed);
    // Taken from the answer, because member in this closure is still the one from before the
    // top-up.
    const held = Money.yuanToCents(changed.balance);
    // Only ever lowers: with 80 entered and 50 on the card it becomes 50, while 30 stays 30.
    if (Money.yuanToCents(entry.value) > held) entry.propose(Money.display(held));
  };
  useKeys((event) => {
    // Otherwise after all: the checkout below takes the key. Right above a till, the amount that is typed next would be sold.
    if (!checkoutKeys.has(event.key) || navigator().layers.at(-2)?.kind !== 'dialog') return false;
    // Closes without an amount, and before the key is routed again, so that it goes to what lies
    // below and not back to this handler.
    close();
    const goOn = (): void => shared(KeyboardRouter).route(event);
    // Points are paid in a dialog of the same kind, which opens once this one has ended.
    if (event.key === 'F4') setTimeout(goOn);
    else goOn();
    // The key counts as handled here, even where its second routing is still waiting for the
    // timer.
    return true;
  });

  // The note shows one message at a time: no share allowed, then too little balance, then more
  // than is due, then the split. A debt does not add to the shortage: with -20 on the card and 50
  // entered, 50 is missing, not 70.
  return (
    <KeypadDialog title={S('dialogs.balance_payment.title')} entry={entry} width={560} onConfirm={confirm} enterAfter={enterAfter} onClose={() => close()}>
      <Row label={S('dialogs.balance_payment.payment_amount')} active>
        ¥{entry.text || '0'}
      </Row>
      <div className={styles.member}>
        <b>
          {member.name}
          {level?.levelName && <small>{level.levelName}</small>}
        </b>
        <span>{member.phone}</span>
        <div className={styles.figures}>
          <Figure label={balance < 0 ? S('dialogs.balance_payment.debt') : S('dialogs.balance_payment.total_balance')} cents={Math.abs(balance)} color={balance < 0 ? 'red' : undefined} />
          <Figure label={S('dialogs.balance_payment.principal')} cents={Money.yuanToCents(member.principalBalance)} />
          <Figure label={S('dialogs.balance_payment.gift')} cents={Money.yuanToCents(member.giftBalance)} />
        </div>
      </div>
      {level?.consumptionRatioEnabled === 1 && (
        <small>{S('dialogs.balance_payment.consumption_ratio', { principal: level.principalConsumptionValue.toFixed(0), gift: level.giftConsumptionValue.toFixed(0) })}</small>
      )}
      {limits.single !== null && <small>{S('dialogs.balance_payment.single_limit', { amount: Money.display(limits.single) })}</small>}
      <div className={styles.note} role="status">
        {limits.share === 0 ? (
          <span data-color="red">{S('dialogs.balance_payment.no_share')}</span>
        ) : cents > balance ? (
          <>
            <span data-color="red">{S('dialogs.balance_payment.insufficient_balance', { amount: Money.display(cents - Math.max(0, balance)) })}</span>
            {recharge && <TouchButton onClick={topUp}>{S('dialogs.balance_payment.recharge_now')}</TouchButton>}
          </>
        ) : cents > owed ? (
          <span>{S('dialogs.balance_payment.no_change', { amount: Money.display(owed) })}</span>
        ) : (
          cents > 0 && (
            <span>
              {S('dialogs.balance_payment.deduction_preview')} {S('dialogs.balance_payment.principal_deduct', { amount: Money.display(split.principal) })}{' '}
              {S('dialogs.balance_payment.gift_deduct', { amount: Money.display(split.gift) })}
            </span>
          )
        )}
      </div>
    </KeypadDialog>
  );
});

/**
 * Expects cents, so balances held in yuan are converted by the caller.
 */
export function Figure({ label, cents, color }: { label: string; cents: number; color?: 'red' }) {
  return (
    <span data-color={color}>
      <small>{label}</small>¥{Money.display(cents)}
    </span>
  );
}
