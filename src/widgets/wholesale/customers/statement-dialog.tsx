/*
 * Shows a customer's account figures with the list of entries behind them, and can lead on to a
 * repayment. The entries come from getMemberTransactions by way of useStored, and entryRow draws
 * each of them with the label, sign and icon that lookOf finds for it. The dialog answers true
 * only for its repay button, and showStatement opens the repayment once that answer is there.
 */
import { observer } from 'mobx-react-lite';
import type { ComponentType } from 'react';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import type { Member } from '../../../models/member';
import { getMemberTransactions, type StatementEntry } from '../../../services/members/money/member-statement';
import { keptChange } from '../../../services/members/money/sale-moves';
import { Money } from '../../../utils/money';
import { FailureNotice, Notice } from '../../kit/notice';
import { TouchButton } from '../../kit/touch-button';
import { useStored } from '../../kit/use-stored';
import { Wheel } from '../../kit/wheel';
import { CardIcon, HistoryIcon, type IconProps, ReceiptIcon, SwapIcon, TuneIcon, UndoIcon, WalletIcon } from '../../shell/icons';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import styles from './customers.module.css';
import { takeRepayment } from './repayment-dialog';
import { useAccount } from './use-account';

/** What a customer bought, paid and owes. */
export async function showStatement(member: Member): Promise<void> {
  // Closing in another way answers undefined, and then nothing follows. The two dialogs come one
  // after the other, not on top of each other.
  if (await ask(StatementDialog, { member }, { name: 'StatementDialog' })) await takeRepayment(member);
}

interface EntryLook {
  label: TextKey;
  /**
   * Tells which way the account concerned moves, not whether it is good for the customer: a
   * recharge adds to the balance, a sale on credit adds to the debt, a repayment takes from it.
   */
  sign: '+' | '-' | '';
  Icon: ComponentType<IconProps>;
}

/**
 * Kept apart from the table because more than one type shares it, as with the next one.
 */
const bought: EntryLook = { label: 'traders.entry_consume', sign: '-', Icon: ReceiptIcon };
const onCredit: EntryLook = { label: 'common.on_credit', sign: '+', Icon: CardIcon };

/**
 * By the type of the entry. The recharge look is compared by identity in entryRow, so a copy of it
 * would lose the labels for gift and principal.
 */
const looks: Readonly<Record<string, EntryLook>> = {
  consume: bought,
  order: bought,
  recharge: { label: 'traders.entry_recharge', sign: '+', Icon: WalletIcon },
  gift_to_principal: { label: 'traders.entry_change', sign: '+', Icon: SwapIcon },
  repayment: { label: 'traders.entry_repayment', sign: '-', Icon: CardIcon },
  refund: { label: 'traders.entry_refund', sign: '+', Icon: UndoIcon },
  debt: onCredit,
  debt_add: onCredit,
  credit: onCredit,
  adjust: { label: 'traders.entry_adjust', sign: '+', Icon: TuneIcon },
};

/** Nobody has paid: the goods came back, and are owed no longer. */
const returned: EntryLook = { label: 'traders.entry_returned', sign: '-', Icon: UndoIcon };

/**
 * What an entry says beyond its type goes first; the table is asked last. Undefined means that the
 * type is not known here.
 */
const lookOf = ({ type, payment_method, remark }: StatementEntry): EntryLook | undefined => {
  // An empty payment method counts as none, just like null.
  if (type === 'repayment' && !payment_method) return returned;
  // Asked before the type, so whatever type carries this remark is shown as kept change.
  if (remark?.includes(keptChange)) return looks.gift_to_principal;
  // The type is plain text, and a word such as constructor would otherwise find something that
  // every object inherits.
  return Object.hasOwn(looks, type) ? looks[type] : undefined;
};

/** The two parts of a balance. */
const parts: Readonly<Record<string, { label: TextKey; recharge: TextKey }>> = {
  gift: { label: 'traders.part_gift', recharge: 'traders.entry_recharge_gift' },
  principal: { label: 'traders.part_principal', recharge: 'traders.entry_recharge_principal' },
};

const StatementDialog = observer(function StatementDialog({ member: given, close }: { member: Member } & DialogProps<boolean>) {
  const member = useAccount(given);
  const { latest, reload } = useStored(['balance_details', 'member_transactions', 'orders', 'refunds'], () => getMemberTransactions(given.id ?? 0));
  // Without an answer the list shows either the failure, with a way to try again, or the wheel. An
  // empty answer is a result of its own and gets a notice. Once there are entries they stay on the
  // screen, whatever error there is.
  const entries = latest.answer;
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.close')}</TouchButton>
      <TouchButton kind="primary" onClick={() => close(true)}>
        {S('traders.repay')}
      </TouchButton>
    </>
  );
  // The figures come from the member that useAccount returns, not from adding up the entries.
  // Points are rounded to whole ones, so 12.3 reads 12.
  return (
    <DialogFrame title={`${member.name} - ${S('traders.statement')}`} icon={<ReceiptIcon size={26} />} width={760} actions={actions} onClose={() => close()}>
      <div className={styles.list}>
        <div className={styles.figures}>
          <Figure label="traders.spent" value={`¥${Money.format(member.totalConsumption)}`} />
          <Figure label="traders.account_balance" value={`¥${Money.format(member.balance)}`} color="success" />
          <Figure label="traders.debt_now" value={`¥${Money.format(member.debt)}`} color={member.debt > 0 ? 'danger' : undefined} />
          <Figure label="traders.points" value={member.points.toFixed(0)} />
        </div>
        <h3>
          {S('traders.statement_entries')} <small>{S('traders.last_days')}</small>
        </h3>
        <div className={styles.entries}>
          {!entries && (latest.error ? <FailureNotice error={latest.error} retry={reload} /> : <Wheel size={40} />)}
          {entries?.length === 0 && <Notice icon={<HistoryIcon size={44} />} title={S('traders.no_entries')} />}
          {entries?.map(entryRow)}
        </div>
      </div>
    </DialogFrame>
  );
});

/**
 * Without a colour the attribute is left out altogether, as React drops one that is undefined.
 */
const Figure = ({ label, value, color }: { label: TextKey; value: string; color?: 'success' | 'danger' }) => (
  <span data-color={color}>
    <b dir="ltr">{value}</b>
    <small>{S(label)}</small>
  </span>
);

/**
 * Handed straight to map, which supplies the index. It serves as the key, and the rows hold no
 * state that could end up with the wrong entry.
 */
function entryRow(entry: StatementEntry, index: number) {
  const { type, amount, amount_type, balance_before, balance_after, remark, created_at } = entry;
  const look = lookOf(entry);
  // Stays undefined where the entry names no part of the balance or one that the table lacks.
  const part = amount_type && Object.hasOwn(parts, amount_type) ? parts[amount_type] : undefined;
  // A recharge of the gift part reads as a gift recharge, one without a part as a plain recharge.
  // A type without a look is shown as it is stored.
  const label = look ? S(look === looks.recharge && part ? part.recharge : look.label) : type;
  const sign = type === 'adjust' && amount < 0 ? '' : (look?.sign ?? '');
  const Icon = look?.Icon ?? ReceiptIcon;
  // The sign comes from the look, so the amount loses its own: a purchase of 20 or -20 reads
  // -¥20.00 either way. The balances appear only when both are there, and 0 counts as there. A
  // time such as 2024-05-01T09:30:00 is cut to 2024-05-01 09:30.
  return (
    <div key={index} className={styles.entry}>
      <Icon size={24} />
      <span>
        <b>{label}</b>
        {remark && <small>{remark}</small>}
        {balance_before !== null && balance_after !== null && (
          <small>
            <bdi dir="ltr">
              ¥{Money.format(balance_before)} → ¥{Money.format(balance_after)}
            </bdi>{' '}
            {part && S(part.label)}
          </small>
        )}
      </span>
      <span dir="ltr">
        <b data-sign={sign}>
          {sign}¥{Money.format(Math.abs(amount))}
        </b>
        <small>{created_at?.slice(0, 16).replace('T', ' ')}</small>
      </span>
    </div>
  );
}
