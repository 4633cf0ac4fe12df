/*
 * Draws the cart side of the till: the customer, the scanned text, the lines or the last order,
 * the buttons that hold and clear, and the sums. The parts share the HomeState they are given, and
 * mostly its sale service; none keeps a copy of the sale. Taps are handed to the shared cart and
 * member functions, and the parts redraw when the service changes. What is spoken afterwards
 * depends on how the service stands once such a function has finished, or on what it returned.
 */
import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { S } from '../../../l10n/localization-service';
import { SaleStore } from '../../../services/cart/sale-store';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { PauseIcon, SmileIcon } from '../../../widgets/cart/cart-icons';
import { holdCart, recallCart } from '../../../widgets/cart/held-sales';
import { clearSale } from '../../../widgets/cart/hold-sale';
import { useLineInSight } from '../../../widgets/cart/line-in-sight';
import { useHeldCount } from '../../../widgets/cart/use-held-count';
import { TapShield } from '../../../widgets/kit/tap-shield';
import { TouchButton } from '../../../widgets/kit/touch-button';
import { leaveMember, selectMember } from '../../../widgets/members/choose-member';
import { topUp } from '../../../widgets/members/top-up';
import { ScanIcon } from '../../../widgets/payments/payment-look';
import { HistoryIcon, TrashIcon, UserIcon } from '../../../widgets/shell/icons';
import { LastTapShield } from '../../../widgets/shell/layers/last-tap';
import { rechargeCustomer } from '../../../widgets/wholesale/customers/recharge-dialog';
import { speak } from '../../../widgets/wholesale/voice';
import { CartRow } from './cart-row';
import styles from './cart-panel.module.css';
import type { HomeState } from './home-state';
import { LastOrderCard } from './last-order-card';
import { pickFirst } from './pick-first';

/** Who buys what. */
export const CartPanel = observer(function CartPanel({ state }: { state: HomeState }) {
  // The card of the last order is drawn within the list's own box, after the lines. Closing it
  // only changes the flag in HomeState; the order itself stays with the service.
  return (
    <section className={styles.panel}>
      <Customer state={state} />
      <ScanField state={state} />
      <div className={styles.list}>
        <Lines state={state} />
        {state.isLastOrderShown && <LastOrderCard service={state.service} onClose={() => state.showLastOrder(false)} />}
      </div>
      <Actions state={state} />
      <Summary state={state} />
    </section>
  );
});

/**
 * Has two faces: buttons to choose a customer while the sale has none, and the customer's account
 * once it has one.
 */
const Customer = observer(function Customer({ state: { service } }: { state: HomeState }) {
  const { member } = service.sale;
  // The member is read from the service again after the dialog, because the one taken at render is
  // from before the choice. If there is still none, the walk-in customer is announced.
  const select = async () => {
    speak('请选择客户');
    await selectMember(service);
    const chosen = service.sale.member;
    speak(chosen ? `已选择${chosen.name}` : '已选择散客');
  };
  // Speaks only if leaveMember reports success; otherwise the customer stays and nothing is said.
  const leave = async () => {
    if (await leaveMember(service)) speak('已切换为散客');
  };
  if (!member) {
    return (
      <div className={styles.buttons}>
        <TouchButton kind="primary" icon={<UserIcon size={22} />} onClick={() => void select()}>
          {S('wholesale.customer')}
        </TouchButton>
        <TouchButton kind="primary" icon={<SmileIcon size={22} />} onClick={() => void select()}>
          {S('wholesale.by_face')}
        </TouchButton>
      </div>
    );
  }
  const { name, phone, balance, points } = member;
  // The amount is shown without its sign and the wording carries it: a balance of -25 reads as
  // owing 25, one of 25 as having 25. Zero counts as having.
  const amount = `¥${Money.format(Math.abs(balance))}`;
  return (
    <div className={styles.customer}>
      <p>
        <UserIcon size={22} />
        <b>{name}</b>
        <bdi dir="ltr">{phone}</bdi>
      </p>
      <p>
        <span data-owes={balance < 0 || undefined}>{S(balance < 0 ? 'wholesale.owes' : 'wholesale.has', { amount })}</span>
        <span>{S('wholesale.points', { points: points.toFixed(0) })}</span>
      </p>
      <div className={styles.buttons}>
        <TouchButton size="small" kind="soft" onClick={() => void topUp(service, member, rechargeCustomer)}>
          {S('checkout.recharge')}
        </TouchButton>
        <TouchButton size="small" onClick={() => void leave()}>
          {S('wholesale.change_customer')}
        </TouchButton>
      </div>
    </div>
  );
});

/** Shows what is typed or scanned; the keys reach the till whatever is focused. */
const ScanField = observer(function ScanField({ state: { scan } }: { state: HomeState }) {
  // An empty text turns data-typed into undefined, which leaves the attribute off. With false
  // React would write it out as "false", and a style that asks only for its presence would still
  // apply.
  return (
    <output className={styles.scan} data-typed={!!scan.text || undefined}>
      <ScanIcon size={22} />
      <span>{scan.text || S('wholesale.scan_hint')}</span>
    </output>
  );
});

/**
 * The hooks stand before the return for an empty cart, since React needs them in the same order on
 * every render. While the cart is empty there is no list, and the ref holds null.
 */
const Lines = observer(function Lines({ state: { service } }: { state: HomeState }) {
  const { sale, selectedLineId } = service;
  const view = useRef<HTMLOListElement>(null);
  useLineInSight(view, service);
  if (!sale.lines.length) return <p className={styles.empty}>{S('cashier.cart_empty')}</p>;
  return (
    <ol ref={view} className={styles.lines}>
      {sale.lines.map((line, index) => (
        <CartRow key={line.id} service={service} line={line} number={index + 1} isSelected={line.id === selectedLineId} />
      ))}
    </ol>
  );
});

/** Hold or take back, and clear. */
const Actions = observer(function Actions({ state: { service } }: { state: HomeState }) {
  const { isEmpty } = service;
  const held = useHeldCount('wholesale', isEmpty);
  // The voice confirms only a cart that has really been emptied. Both isEmpty and the count are
  // read after the hold, so the number spoken is the one that stands then.
  const hold = async () => {
    await holdCart(service);
    if (service.isEmpty) speak(`订单已挂起，共${await shared(SaleStore).countHeld('wholesale')}单`);
  };
  // The mirror of hold: success shows in the cart no longer being empty. The isEmpty of the render
  // would not do here, as it keeps its old value throughout the wait.
  const recall = async () => {
    await recallCart(service);
    if (!service.isEmpty) speak('已取回订单');
  };
  const clear = async () => {
    if (await clearSale(service)) speak('购物车已清空');
  };
  // One button does two things, chosen by isEmpty: it takes a held order back into an empty cart
  // and holds a filled one. The number of held orders appears only beside the former, and only
  // above zero.
  return (
    <div className={styles.actions}>
      <button type="button" onClick={() => void (isEmpty ? recall() : hold())}>
        {isEmpty ? <HistoryIcon size={20} /> : <PauseIcon size={20} />}
        {S(isEmpty ? 'cashier.recall_order' : 'cashier.pending_order')}
        {isEmpty && held > 0 && <i>{held}</i>}
      </button>
      <button type="button" onClick={() => void clear()}>
        <TrashIcon size={20} />
        {S('common.clear')}
      </button>
      {/* The second of two taps was meant for what the button did before. */}
      <TapShield of={isEmpty} />
      {isEmpty && <LastTapShield of within={1000} />}
    </div>
  );
});

/**
 * Pieces add up the whole part of each quantity, but at least 1 a line: 0.35, 3 and 1.5 give 1 + 3
 * + 1 = 5. Kinds are simply the lines, here 3. The amount is that of the goods; what is left to
 * pay stands in the payment panel.
 */
const Summary = observer(function Summary({ state: { service } }: { state: HomeState }) {
  const { sale, totals } = service;
  // A weight is one piece, however light.
  const pieces = sale.lines.reduce((sum, { quantity }) => sum + Math.max(1, Math.trunc(quantity)), 0);
  return (
    <footer className={styles.summary}>
      <p>
        <small>
          {S('wholesale.pieces', { count: pieces })} {S('wholesale.kinds', { count: sale.lines.length })}
        </small>
        <b>¥{Money.display(totals.goods)}</b>
      </p>
      <TouchButton kind="go" onClick={() => void pickFirst(service)}>
        {S('wholesale.to_sorting')}
      </TouchButton>
    </footer>
  );
});
