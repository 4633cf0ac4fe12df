/*
 * Offers what can be done with the customer chosen in CustomersState. Two buttons at the top
 * choose or add a customer and store the result with state.select; the buttons below come from a
 * table and run on that selection. They are disabled until someone is selected, and a shared flag
 * lets one action run at a time.
 */
import { observer } from 'mobx-react-lite';
import { type ComponentType, useRef } from 'react';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import type { Member } from '../../../models/member';
import { TouchButton } from '../../../widgets/kit/touch-button';
import { AddMemberDialog } from '../../../widgets/members/add-member-dialog';
import { MemberSelectDialog } from '../../../widgets/members/member-select-dialog';
import { CardIcon, EditIcon, HistoryIcon, type IconProps, ReceiptIcon, TrashIcon, UserIcon, UserPlusIcon, WalletIcon } from '../../../widgets/shell/icons';
import { ask } from '../../../widgets/shell/layers/navigator';
import { MessageBar } from '../../../widgets/shell/messages/message-bar';
import { showCreditOrders } from '../../../widgets/wholesale/customers/credit-orders-dialog';
import { editCustomer } from '../../../widgets/wholesale/customers/customer-form-dialog';
import { rechargeCustomer } from '../../../widgets/wholesale/customers/recharge-dialog';
import { takeRepayment } from '../../../widgets/wholesale/customers/repayment-dialog';
import { showStatement } from '../../../widgets/wholesale/customers/statement-dialog';
import { removeMember } from '../../members/member-actions';
import styles from './customer-view.module.css';
import type { CustomersState } from './customers-state';

interface AccountAction {
  /**
   * Also serves as the React key, so it must be unique in the table. The run function could not do
   * that, as two entries share showStatement.
   */
  label: TextKey;
  Icon: ComponentType<IconProps>;
  color: string;
  /**
   * Must return a promise, whose settling frees the buttons for the next action.
   */
  run: (member: Member) => Promise<unknown>;
  /** Money and what cannot be undone stand a little apart. */
  isApart?: boolean;
}

/** Whoever may open the view may do all of it; a recharge and a deletion ask for their own right. */
const actions: readonly AccountAction[] = [
  { label: 'traders.edit_customer', Icon: EditIcon, color: 'var(--primary)', run: editCustomer },
  { label: 'traders.repay', Icon: WalletIcon, color: 'var(--success)', run: takeRepayment },
  { label: 'traders.credit_orders', Icon: CardIcon, color: 'var(--warning)', run: showCreditOrders },
  { label: 'traders.view_statement', Icon: ReceiptIcon, color: 'var(--warning)', run: showStatement },
  { label: 'traders.transactions', Icon: HistoryIcon, color: 'var(--primary-dark)', run: showStatement },
  { label: 'traders.recharge', Icon: WalletIcon, color: 'var(--warning)', run: rechargeCustomer, isApart: true },
  { label: 'traders.delete_customer', Icon: TrashIcon, color: 'var(--danger)', run: removeMember, isApart: true },
];

export const ActionPanel = observer(function ActionPanel({ state }: { state: CustomersState }) {
  const { selected } = state;
  // A ref changes at once and without a render, so a second tap sees it even before React draws
  // again. State would still hold the old value in that tap's closure.
  const isRunning = useRef(false);
  /** Some ask the server before their dialog opens: a second tap starts nothing. */
  const start = async (run: AccountAction['run']): Promise<void> => {
    if (!selected || isRunning.current) return;
    isRunning.current = true;
    // finally clears the flag after a failure too; otherwise one rejected action would block all
    // the others until the panel is mounted again.
    await run(selected).finally(() => (isRunning.current = false));
  };
  const choose = async (): Promise<void> => {
    const chosen = await ask(MemberSelectDialog, { currentMember: selected }, { dismissible: false });
    // Both a closed dialog and the answer 'none' leave the present selection as it is.
    if (!chosen || chosen === 'none') return;
    state.select(chosen);
    MessageBar.show(S('traders.chosen', { name: chosen.name }), { kind: 'success' });
  };
  const add = async (): Promise<void> => {
    const added = await ask(AddMemberDialog, {}, { dismissible: false, name: 'AddMemberDialog' });
    // A new customer is selected straight away, so the actions below apply to them without a
    // further choice.
    if (added) state.select(added);
  };
  // The colour is passed as a CSS custom property, which React's style type does not know, hence
  // the cast. Without isApart, data-apart is undefined and React leaves the attribute out.
  return (
    <aside className={styles.actions}>
      <div>
        <TouchButton icon={<UserIcon size={22} />} onClick={choose}>
          {S('traders.customer')}
        </TouchButton>
        <TouchButton kind="go" icon={<UserPlusIcon size={22} />} onClick={add}>
          {S('traders.add')}
        </TouchButton>
      </div>
      {actions.map(({ label, Icon, color, run, isApart }) => (
        <button type="button" key={label} data-apart={isApart} disabled={!selected} style={{ '--color': color } as object} onClick={() => void start(run)}>
          <Icon size={26} />
          {S(label)}
        </button>
      ))}
    </aside>
  );
});
