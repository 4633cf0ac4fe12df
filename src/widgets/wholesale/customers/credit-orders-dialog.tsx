/*
 * Lists a customer's open credit orders, lets the cashier tick some and settles them with one way
 * of payment. CreditOrders holds the list, the ticks, the sum and the method; the dialog asks the
 * questions and tells the outcome. Settling goes from a confirmation of the total to
 * orders.settle, which may call back to ask whether part of an order was repaid earlier. What was
 * repaid then is taken off the amount told at the end, so the cashier collects only what is really
 * due.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { Member } from '../../../models/member';
import { paymentName } from '../../../models/payment-methods';
import type { AskRepaid, OpenCreditOrder } from '../../../services/orders/credit-orders';
import { localTimeText } from '../../../utils/local-time';
import { Money } from '../../../utils/money';
import { sum as sumOf } from '../../../utils/sum';
import { Badge } from '../../kit/badge';
import { Notice } from '../../kit/notice';
import { TouchButton } from '../../kit/touch-button';
import { type TableColumn, VirtualTable } from '../../kit/virtual-table';
import { CardIcon, CheckCircleIcon } from '../../shell/icons';
import { confirm, notice } from '../../shell/layers/confirm';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { CenteredToast } from '../../shell/messages/centered-toast';
import { CreditOrders } from './credit-orders';
import { CustomerHead } from './customer-head';
import styles from './customers.module.css';
import { useAccount } from './use-account';
import { WaysToRepay } from './ways-to-repay';

/** Shows what a customer has bought on credit and not paid for, to be paid order by order. */
export const showCreditOrders = (member: Member): Promise<void> => ask(CreditOrdersDialog, { member }, { name: 'CreditOrdersDialog' });

/** Less is owed than is open: whoever stands at the till knows whether the rest was paid. */
const askRepaid: AskRepaid = async ({ orderNo }, rest) => {
  const question = { title: S('traders.credit_orders'), content: S('traders.repaid_before', { orderNo, amount: Money.format(rest) }), yes: S('traders.repaid_before_yes'), no: S('traders.repaid_before_no') };
  // Cannot be dismissed, as both answers change what is collected: a plain no must stay distinct
  // from no answer at all.
  const wasRepaid = await confirm(question, { dismissible: false });
  // The till was locked meanwhile: the order stays open.
  if (wasRepaid === undefined) throw new Error('没有人回答');
  return wasRepaid;
};

/**
 * Built at each render, so the headings follow the language.
 */
const columns = (): readonly TableColumn<OpenCreditOrder>[] => [
  {
    key: 'order',
    title: S('traders.credit_orders'),
    width: '1fr',
    // The first 16 characters keep date and minutes: 2024-05-01T09:30:00 becomes 2024-05-01 09:30.
    // An order without a time shows nothing there.
    cell: ({ order: { orderNo, createdAt } }) => (
      <span className={styles.order}>
        <b dir="ltr">{orderNo}</b> <Badge color="warning">{S('common.on_credit')}</Badge>
        <small dir="ltr">{createdAt && localTimeText(createdAt).slice(0, 16).replace('T', ' ')}</small>
      </span>
    ),
  },
  { key: 'goods', title: '', width: '130px', cell: ({ order }) => S('traders.goods_count', { count: order.items.length }) },
  { key: 'left', title: S('traders.debt'), width: '150px', align: 'end', cell: ({ left }) => <b>¥{Money.display(left)}</b> },
];

const CreditOrdersDialog = observer(function CreditOrdersDialog({ member: given, close }: { member: Member } & DialogProps<void>) {
  // The account shown in the head comes from this hook, while the orders are loaded once for the
  // customer given at the start.
  const member = useAccount(given);
  const [orders] = useState(() => new CreditOrders(given));
  useEffect(() => {
    void orders.load();
    return () => orders.open.dispose();
  }, [orders]);
  // The sum and what is left of each order are in cents, but member.debt and the rest asked about
  // are in yuan: 2000 here is a debt of 20. That is why Money.display is used for the one and
  // Money.format for the other.
  const { open, ticked, sum, method, isSettling } = orders;
  // Empty while nothing has loaded yet, so the pay button and the choice of payment stay hidden
  // until there are orders.
  const all = open.answer ?? [];

  const settle = async (): Promise<void> => {
    // Kept from before, since settling changes both the ticks and the sum, and the messages below
    // speak of what was confirmed.
    const [count, owed] = [ticked.length, sum];
    const question = S('traders.settle_question', { count, amount: Money.display(owed), method: paymentName(method) });
    if (!(await confirm({ title: S('traders.settle_confirm'), content: question, yes: S('traders.settle_confirm') }))) return;
    // Cents repaid earlier, by order id. Only a yes is entered; an unanswered question throws past
    // the entry.
    const repaidBefore = new Map<number, number>();
    const wasRepaid: AskRepaid = async (order, rest) => {
      const was = await askRepaid(order, rest);
      if (was) repaidBefore.set(order.id!, Money.yuanToCents(rest));
      return was;
    };
    const isComplete = await orders.settle(wasRepaid);
    // An order that stays open says nothing of what was received.
    const stillOpen = new Set(orders.ticked.map(({ order }) => order.id));
    // Counts earlier repayments only for orders that are no longer ticked, that is, those that
    // were settled.
    const repaid = sumOf([...repaidBefore].filter(([id]) => !stillOpen.has(id)), ([, cents]) => cents);
    if (!isComplete) {
      // Some may be paid all the same: that money lies on the counter.
      const received = owed - repaid - orders.sum;
      // With an error on the list, or nothing received, no amount is named and a plain failure is
      // told.
      if (orders.open.error || received <= 0) return CenteredToast.error(S('traders.settle_failed'));
      return void notice({ title: S('traders.settle_failed'), content: S('traders.partly_settled', { amount: Money.display(received), left: Money.display(orders.sum) }) });
    }
    // Reached only when all went through. The dialog closes first, so the notice or toast stands
    // without it.
    close();
    const done = S('traders.settled', { count });
    // Less is to be taken than the cashier was told before.
    if (repaid > 0) await notice({ title: done, content: S('traders.settled_received', { repaid: Money.display(repaid), amount: Money.display(owed - repaid) }) });
    else CenteredToast.success(done);
  };
  /** What becomes of the orders is told here. */
  const leave = (): void => {
    // Leaving is refused while settling runs, so the messages of settle still find the dialog
    // open.
    if (!orders.isSettling) close();
  };
  const actions = (
    <>
      <TouchButton disabled={isSettling} onClick={leave}>
        {S('common.close')}
      </TouchButton>
      {all.length > 0 && (
        <TouchButton kind="go" busy={isSettling} disabled={!ticked.length} onClick={settle}>
          {S('traders.settle', { amount: Money.display(sum) })}
        </TouchButton>
      )}
    </>
  );
  // Once a list was loaded it stays in sight: a later load shows neither the waiting state nor an
  // error in its place. The fieldsets are disabled while settling, so ticks and payment method
  // cannot change under the running payment.
  return (
    <DialogFrame title={S('traders.credit_orders')} icon={<CardIcon size={26} />} width={860} actions={actions} onClose={leave}>
      <div className={styles.list}>
        <CustomerHead member={member}>
          <Badge color={member.debt > 0 ? 'danger' : 'success'}>
            {S('traders.total_debt')}: <bdi dir="ltr">¥{Money.format(member.debt)}</bdi>
          </Badge>
        </CustomerHead>
        <fieldset className={styles.rows} disabled={isSettling}>
          <VirtualTable
            columns={columns()}
            rows={all}
            rowHeight={60}
            isLoading={open.isLoading && !open.answer}
            error={open.answer ? null : open.error}
            onRetry={orders.load}
            empty={
              <Notice icon={<CheckCircleIcon size={44} />} title={S('traders.no_credit_orders')}>
                {member.debt > 0 ? S('traders.owed_elsewhere', { debt: Money.format(member.debt) }) : S('traders.no_credit_orders_hint')}
              </Notice>
            }
            ticks={{ isTicked: (order) => ticked.includes(order), isAllTicked: ticked.length === all.length, tick: orders.tick }}
          />
        </fieldset>
        {all.length > 0 && (
          <fieldset className={styles.foot} disabled={isSettling}>
            <span>{S('traders.chosen_orders', { count: ticked.length, amount: Money.display(sum) })}</span>
            <WaysToRepay label={S('traders.settle_method')} value={method} onChange={orders.payBy} />
          </fieldset>
        )}
      </div>
    </DialogFrame>
  );
});
