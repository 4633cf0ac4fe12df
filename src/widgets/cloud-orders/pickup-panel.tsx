/*
 * Draws the pickup screen from a PickupState: the waiting orders or the selected one on one side,
 * the code and its keys on the other. It keeps no state of its own; taps call the state's methods,
 * and the observer components draw again when what they read changes. Selecting an order puts its
 * details in place of the list, and clearing the code brings the list back. Both views hand over
 * through the same collect.
 */
import dayjs from 'dayjs';
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { MiniprogramOrder } from '../../models/miniprogram-order';
import { Badge } from '../kit/badge';
import { FailureNotice, Notice } from '../kit/notice';
import { NumberKeyboard } from '../kit/number-keyboard';
import { TouchButton } from '../kit/touch-button';
import { Wheel } from '../kit/wheel';
import { CheckIcon, ErrorIcon, InboxIcon, RefreshIcon } from '../shell/icons';
import { miniprogramStatus } from './order-status';
import type { PickupState } from './pickup-state';
import styles from './pickup.module.css';

/**
 * Month and day without leading zeros, then the time on the 24-hour clock: 3/7 09:05.
 */
const timeOf = ({ createdAt }: MiniprogramOrder): string => dayjs(createdAt).format('M/D HH:mm');

/** The orders of the mini-program that wait to be collected, each with its pickup code, and the keys to type one. */
export const PickupPanel = observer(function PickupPanel({ state }: { state: PickupState }) {
  // Read while rendering, which is what makes the observer follow these fields. Read in a callback
  // alone they would not cause a new drawing.
  const { code, selected, fault, search } = state;
  // type, removeDigit and clear can be passed bare because the state binds its methods. find is
  // called through a function without arguments, so that it takes the typed code. The four dashes
  // are just a placeholder: type sets no limit on the length.
  return (
    <div className={styles.panel}>
      <div className={styles.orders}>
        {fault && (
          <p className={styles.fault} role="alert">
            <ErrorIcon size={20} />
            {fault}
          </p>
        )}
        {selected ? <OrderDetail order={selected} state={state} /> : <WaitingOrders state={state} />}
      </div>
      <div className={styles.keys}>
        <small>{S('pickup.code')}</small>
        <output className={styles.code} dir="ltr" data-empty={!code || undefined}>
          {code || '----'}
        </output>
        <NumberKeyboard
          allowDecimal={false}
          confirmLabel={S('pickup.find')}
          onNumberPressed={state.type}
          onDotPressed={() => undefined}
          onBackspacePressed={state.removeDigit}
          onClearPressed={state.clear}
          onConfirmPressed={() => void state.find()}
        />
        {search.isLoading && <Wheel size={24} />}
      </div>
    </div>
  );
});

/**
 * Each card has two targets: its body selects the order to show the details, its button hands the
 * order over at once. While one order is being noted the buttons of all cards are disabled, and
 * the busy sign is on its own card alone.
 */
const WaitingOrders = observer(function WaitingOrders({ state }: { state: PickupState }) {
  // isLoading drives the busy sign of the refresh button, so the old list stays usable while a new
  // one is read.
  const { answer: orders, error, isLoading } = state.waiting;
  // Holds until a first answer is there: a wheel, or the failure with a way to try again. An empty
  // array is an answer and goes on to the notice that nothing waits. If a later refresh fails, the
  // list stays and the header tells of the failure.
  if (!orders) return <div className={styles.nothing}>{error ? <FailureNotice error={error} retry={state.load} /> : <Wheel size={40} />}</div>;
  return (
    <>
      <header className={styles.head}>
        <b>{S('pickup.waiting', { count: orders.length })}</b>
        {error !== null && <em role="alert">{S('common.load_failed')}</em>}
        <TouchButton kind="soft" icon={<RefreshIcon size={20} />} busy={isLoading} onClick={() => void state.load()}>
          {S('common.refresh')}
        </TouchButton>
      </header>
      {orders.length === 0 && (
        <div className={styles.nothing}>
          <Notice icon={<InboxIcon size={44} />} title={S('pickup.none')} />
        </div>
      )}
      <div className={styles.list}>
        {orders.map((order) => (
          <div key={order.id} className={styles.card}>
            <button type="button" onClick={() => state.select(order)}>
              <span className={styles.tag}>
                <small>{S('pickup.code')}</small>
                <b dir="ltr">{order.pickupCode}</b>
              </span>
              <span className={styles.goods}>
                <b>{order.items.map(({ productName }) => productName).join('、')}</b>
                <small>
                  {S('pickup.items', { count: order.items.length })} · <bdi>{timeOf(order)}</bdi>
                </small>
              </span>
              <b dir="ltr">¥{order.payAmount.toFixed(2)}</b>
            </button>
            <TouchButton kind="go" busy={state.collecting === order.orderNo} disabled={state.collecting !== null} onClick={() => void state.collect(order)}>
              {S('pickup.verify')}
            </TouchButton>
          </div>
        ))}
      </div>
    </>
  );
});

/**
 * Shows one order in full before it is handed over, whether it was tapped in the list or found by
 * its code. Member and remark are left out where the order has none.
 */
const OrderDetail = observer(function OrderDetail({ order, state }: { order: MiniprogramOrder; state: PickupState }) {
  // An order that the server finds by code need not be waiting, so the status is shown: 1, which
  // is to collect, in the info colour and others in the warning colour.
  const { orderNo, pickupCode, payAmount, memberName, memberPhone, buyerRemark, status, items } = order;
  // The button is disabled while any order is being noted, but busy just for this one. A member
  // with a phone and no name is shown by the phone.
  return (
    <div className={styles.detail}>
      <header className={styles.head}>
        <Badge color={status === 1 ? 'info' : 'warning'}>{miniprogramStatus(status).name}</Badge>
        <b>
          {S('pickup.code')}: <bdi>{pickupCode}</bdi>
        </b>
        <strong dir="ltr">¥{payAmount.toFixed(2)}</strong>
      </header>
      <span>{S('pickup.order_no', { no: orderNo })}</span>
      {memberPhone && <span>{S('pickup.member', { name: `${memberName ?? ''} ${memberPhone}` })}</span>}
      <span>{S('pickup.ordered_at', { time: timeOf(order) })}</span>
      {buyerRemark && <span>{buyerRemark}</span>}
      <div className={styles.list}>
        {items.map(({ id, productName, quantity, totalAmount }) => (
          <div key={id} className={styles.line}>
            <span>{productName}</span>
            <b dir="ltr">x{quantity}</b>
            <b dir="ltr">¥{totalAmount.toFixed(2)}</b>
          </div>
        ))}
      </div>
      <TouchButton kind="go" size="large" wide icon={<CheckIcon size={24} />} busy={state.collecting === orderNo} disabled={state.collecting !== null} onClick={() => void state.collect(order)}>
        {S('pickup.confirm')}
      </TouchButton>
    </div>
  );
});
