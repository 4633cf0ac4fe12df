/*
 * Draws the column of orders from which one is chosen for picking. What it shows comes from the
 * SortingState it is given: a tap on a tab or a day changes that state, whose reaction loads the
 * list again, and these observers redraw. Until there are orders, the list gives way to a wheel, a
 * failure or an empty notice; then it becomes cards of fixed height, two in a row. A tap on a card
 * that still waits hands its order to state.begin, and the footer adds up the same list.
 */
import dayjs from 'dayjs';
import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { S } from '../../l10n/localization-service';
import type { OrderToSort } from '../../services/sorting/orders-to-sort';
import { DayPicker } from '../../widgets/kit/day-picker';
import { FailureNotice, Notice } from '../../widgets/kit/notice';
import { useRowsInSight } from '../../widgets/kit/rows-in-sight';
import { Wheel } from '../../widgets/kit/wheel';
import { CheckCircleIcon, InboxIcon, PlayIcon, RefreshIcon } from '../../widgets/shell/icons';
import styles from './order-panel.module.css';
import type { SortingState } from './sorting-state';

/**
 * Pairs of the key that chooseDay takes and the text key of its button. The day 'picked' is absent
 * because it is set through the DayPicker; while it holds, none of these buttons is pressed.
 * Without "as const" the keys would be plain strings, which chooseDay does not accept.
 */
const days = [
  ['all', 'cashier.all'],
  ['today', 'stats.today'],
  ['yesterday', 'stats.yesterday'],
] as const;

/**
 * Pixels that one row takes up in the scrolled list. The cards are drawn 8 lower, at 132, which
 * leaves room between rows. The scroll arithmetic relies on every row having this height.
 */
const cardHeight = 140;

/**
 * Rounds for display only: 12.4 becomes ¥12 and 12.6 becomes ¥13.
 */
export const wholeYuan = (yuan: number): string => `¥${yuan.toFixed(0)}`;

/** The orders that wait, or whose goods are picked. */
export const OrderPanel = observer(function OrderPanel({ state }: { state: SortingState }) {
  // showPicked works apart from its object because SortingState binds its methods. A failed mall
  // request only adds a retry button; the list and the sums go on showing what orders.answer
  // holds.
  const { showsPicked, showPicked, orders, mall } = state;
  return (
    <section className={styles.panel}>
      <Days state={state} />
      <div className={styles.kinds}>
        <button type="button" aria-pressed={!showsPicked} onClick={() => showPicked(false)}>
          {S('sorting.waiting')}
        </button>
        <button type="button" aria-pressed={showsPicked} onClick={() => showPicked(true)}>
          {S('sorting.picked')}
        </button>
      </div>
      {mall.error !== null && (
        <button type="button" className={styles.fault} onClick={() => void state.refresh()}>
          {S('sorting.mall_failed')} · {S('common.retry')}
        </button>
      )}
      <Orders state={state} />
      <Sums orders={orders.answer ?? []} name={S(showsPicked ? 'sorting.picked' : 'sorting.waiting')} />
    </section>
  );
});

/**
 * The picker reaches from 30 days back to 7 days ahead, counted anew at each drawing. The wheel on
 * the refresh button follows the mall request alone, not the loading of the list.
 */
const Days = observer(function Days({ state }: { state: SortingState }) {
  // pickDay sets the day to 'picked' together with the date, while chooseDay leaves pickedDay
  // alone, so the picker still shows the last date after a tap on one of the buttons.
  const { day, pickedDay, chooseDay, pickDay, mall, refresh } = state;
  return (
    <div className={styles.days}>
      {days.map(([key, label]) => (
        <button type="button" key={key} aria-pressed={day === key} onClick={() => chooseDay(key)}>
          {S(label)}
        </button>
      ))}
      <DayPicker w={70} className={styles.day} value={pickedDay} minDate={dayjs().subtract(30, 'day').toDate()} maxDate={dayjs().add(7, 'day').toDate()} onPick={pickDay} />
      <button type="button" title={S('common.refresh')} aria-label={S('common.refresh')} onClick={() => void refresh()}>
        {mall.isLoading ? <Wheel size={20} /> : <RefreshIcon size={22} />}
      </button>
    </div>
  );
});

/**
 * Cards come first whenever there are any, even while the mall is loading or orders.error is set.
 */
const Orders = observer(function Orders({ state }: { state: SortingState }) {
  const { orders, mall, showsPicked, refresh } = state;
  if (orders.answer?.length) return <Cards orders={orders.answer} state={state} />;
  // Some may still be on their way from the mini-program.
  const isEmpty = orders.answer !== null && !mall.isLoading;
  // An empty answer is believed only once the mall has finished loading: with [] and the mall
  // still busy the wheel turns, and afterwards the notice appears. A null answer shows the failure
  // if there is one, else the wheel.
  return (
    <div className={styles.nothing}>
      {isEmpty && <Notice icon={<InboxIcon size={44} />} title={S(showsPicked ? 'sorting.none_picked' : 'sorting.none_waiting')} />}
      {!isEmpty && (orders.error ? <FailureNotice error={orders.error} retry={refresh} /> : <Wheel size={40} />)}
    </div>
  );
});

/** Two in a row. There can be thousands: only those in sight are drawn. */
const Cards = observer(function Cards({ orders, state }: { orders: readonly OrderToSort[]; state: SortingState }) {
  const view = useRef<HTMLDivElement>(null);
  // Rounded up, so that 5 orders get 3 rows, the last with a single card.
  const rows = Math.ceil(orders.length / 2);
  // Both first and last are row numbers, and both rows are drawn. With first 2 and last 5, the
  // slice takes orders 4 to 11 and the padding above them is 280 pixels, in place of the two rows
  // left out.
  const { first, last, onScroll } = useRowsInSight(view, { length: rows }, cardHeight);
  return (
    <div ref={view} className={styles.list} onScroll={onScroll}>
      <div className={styles.cards} style={{ height: rows * cardHeight, paddingTop: first * cardHeight }}>
        {orders.slice(first * 2, (last + 1) * 2).map((order) => (
          <OrderCard key={order.order.orderNo} chosen={order} state={state} />
        ))}
      </div>
    </div>
  );
});

/**
 * The button of a picked order is disabled, so it cannot be begun again from here.
 */
const OrderCard = observer(function OrderCard({ chosen, state }: { chosen: OrderToSort; state: SortingState }) {
  const { order, isPicked, mall } = chosen;
  // Compared by order number, as SortingState does when it follows the current order, so it does
  // not matter whether the list holds the same object as the run.
  const isOpen = !isPicked && state.run.order?.orderNo === order.orderNo;
  // A missing orderType becomes an empty text, which is not in the list, so such an order counts
  // as made here unless it has a mall entry.
  const isFromElsewhere = mall !== null || ['group_buy', 'miniprogram', 'online'].includes(order.orderType ?? '');
  return (
    <button type="button" className={styles.card} style={{ height: cardHeight - 8 }} aria-current={isOpen || undefined} data-picked={isPicked || undefined} disabled={isPicked} onClick={() => state.begin(chosen)}>
      <b>
        {isPicked ? <CheckCircleIcon size={18} /> : isOpen ? <PlayIcon size={18} /> : <i className={styles.open} />}
        <span>{order.memberName || S('checkout.guest')}</span>
      </b>
      <span>{S('sorting.kinds', { count: order.items.length })}</span>
      <span>
        <bdi>{wholeYuan(order.finalAmount)}</bdi>
        <em data-elsewhere={isFromElsewhere || undefined}>{S(isFromElsewhere ? 'sorting.from_mall' : 'sorting.from_here')}</em>
      </span>
      <strong>{S(isPicked ? 'sorting.done' : isOpen ? 'sorting.picking' : 'sorting.begin_order')}</strong>
    </button>
  );
});

/**
 * Rounds after adding, so the total can differ from the sum of the cards: two orders of 12.4 show
 * ¥12 each and ¥25 here. An empty list gives ¥0.
 */
function Sums({ orders, name }: { orders: readonly OrderToSort[]; name: string }) {
  return (
    <footer className={styles.sums}>
      <span>{name}</span>
      <b>{S('sorting.orders', { count: orders.length })}</b>
      <span>{S('sorting.sum')}</span>
      <b dir="ltr">{wholeYuan(orders.reduce((sum, { order }) => sum + order.finalAmount, 0))}</b>
    </footer>
  );
}
