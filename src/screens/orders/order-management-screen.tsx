/*
 * Builds the state of the orders page and gives it to the filters, the list and the detail, which
 * meet only through it. They are mounted one after another as the stage goes up: the filters, the
 * list, then the detail. The chosen tab decides what the right side shows: a mini-program order,
 * the pending payments or an ordinary order.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import { localDateText } from '../../utils/local-time';
import { PendingPaymentsPanel } from '../../widgets/payments/pending-payments-panel';
import { useStage } from '../../widgets/kit/use-stage';
import { useNewDay, usePageShown } from '../../widgets/shell/layers/page-shown';
import { MiniprogramDetail } from './miniprogram-detail';
import { MiniprogramList } from './miniprogram-list';
import { OrderDetail } from './order-detail';
import { OrderFilters } from './order-filters';
import { OrderList } from './order-list';
import { OrderManagementState } from './order-management-state';
import styles from './order-management-screen.module.css';

/** The till's orders: found by day, number or goods on the left, the chosen one on the right. */
export const OrderManagementScreen = observer(function OrderManagementScreen() {
  // The function form creates the state once per mount; a bare `new` would build another one, with
  // its own sources, on each render.
  const [state] = useState(() => new OrderManagementState());
  // The list takes two frames itself.
  const stage = useStage(4);
  usePageShown(state.show);
  useNewDay(state.refresh);
  return (
    <div className={styles.page}>
      <section className={styles.list}>
        {stage > 0 && <OrderFilters state={state} />}
        {stage > 1 && (state.tab === 'miniprogram' ? <MiniprogramList orders={state.miniprogram} /> : <OrderList state={state} />)}
      </section>
      <section className={styles.detail} aria-label={S('order_management.order_info')}>
        {stage > 3 && <Detail state={state} />}
      </section>
    </div>
  );
});

/**
 * The order of the tests matters, since the second sends every tab but 'exception' to
 * `OrderDetail`. The payments panel gets the same days as the list, as local date texts, and an
 * order created there makes the list load again.
 */
const Detail = observer(function Detail({ state }: { state: OrderManagementState }) {
  if (state.tab === 'miniprogram') return <MiniprogramDetail order={state.miniprogram.selected} />;
  if (state.tab !== 'exception') return <OrderDetail state={state} />;
  return (
    <div className={styles.payments}>
      <PendingPaymentsPanel startDate={localDateText(state.days.start)} endDate={localDateText(state.days.end)} onOrderCreated={() => void state.loadOrders()} />
    </div>
  );
});
