/*
 * Loads one page of orders when it opens and lets the cashier print the receipt of one of them
 * again. Below the title stands one of four things: the error, a wheel while loading, a note that
 * there are no orders, or the list. A tap only selects, while a double tap or the confirm key runs
 * print, which checks the permission and closes the dialog after a successful print.
 */
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { Order } from '../../models/order';
import { paymentName } from '../../models/payment-methods';
import { getOrders } from '../../services/orders/order-queries';
import { PermissionService } from '../../services/session/permission-service';
import { errorText } from '../../utils/error-text';
import { localTimeText } from '../../utils/local-time';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { tillMessages } from '../cart/till-messages';
import { Wheel } from '../kit/wheel';
import type { DialogProps } from '../shell/layers/navigator';
import { ChoiceList, ChoiceRow } from './choice-list';
import styles from './order-query-dialog.module.css';
import { printAgain } from './print-again';
import { KeyHints, TillDialog } from './till-dialog';

/**
 * Size of the single page that is asked for. The count in the title is that of the loaded orders,
 * not of all orders there are.
 */
const listed = 50;

/** The newest orders; prints the chosen one again. */
export function OrderQueryDialog({ close }: DialogProps<void>) {
  // Null means not loaded yet, which is told apart from an empty list: the first shows the wheel,
  // the second the note.
  const [orders, setOrders] = useState<readonly Order[] | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [selected, setSelected] = useState(0);
  const [isPrinting, setPrinting] = useState(false);
  useEffect(() => {
    // The second argument of then catches a failed request, so its reason is shown in place of the
    // wheel, which would otherwise turn on without end.
    getOrders({ page: 1, pageSize: listed }).then(setOrders, (reason: unknown) => setError(errorText(reason)));
  }, []);

  const print = async (index: number): Promise<void> => {
    const order = orders?.[index];
    // The confirm key can arrive before the orders do, or with an empty list; there is no order at
    // the index then and nothing happens. While one receipt is being printed, further requests are
    // ignored.
    if (!order || isPrinting) return;
    if (!shared(PermissionService).canPrintOrder) return tillMessages.noPermission('rights.print_order');
    setPrinting(true);
    // printAgain has told the result by itself. After a failure the lock is lifted and the dialog
    // stays, so the same or another order can be tried.
    if (await printAgain(order)) close();
    else setPrinting(false);
  };
  const count = orders?.length ?? 0;

  const hints = { '↑↓': S('keyboard.hint.choose'), Enter: S('keyboard.hint.reprint'), ESC: S('keyboard.hint.back') };
  return (
    <TillDialog title={`${S('keyboard.orders_title')} · ${S('keyboard.order_count', { count })}`} width={700} height={560} actions={<KeyHints hints={hints} />} onConfirm={() => void print(selected)} onClose={() => close()}>
      {error ? (
        <p className={styles.error}>{S('keyboard.orders_failed', { reason: error })}</p>
      ) : !orders ? (
        <p className={styles.empty}>
          <Wheel size={36} />
        </p>
      ) : !count ? (
        <p className={styles.empty}>{S('keyboard.no_orders')}</p>
      ) : (
        <ChoiceList entries={orders} selected={selected} onSelect={setSelected} keyOf={({ orderNo }) => orderNo} onTap={setSelected} onDoubleTap={(index) => void print(index)}>
          {(order, index) => {
            const { orderNo, createdAt, items, paymentMethod, finalAmount, memberName } = order;
            // Cuts the time of day out by position: '2024-05-01 14:03:27' gives '14:03:27'. This
            // relies on a ten-character date and one separator in front of the time.
            const time = createdAt ? localTimeText(createdAt).slice(11, 19) : '--:--:--';
            const method = paymentName(paymentMethod, { balance: 'keyboard.balance' });
            return (
              <ChoiceRow badge={index + 1} title={`${orderNo}  ${time}`} details={`${S('keyboard.order_items', { count: items.length })} | ${method}`} amount={`¥${Money.format(finalAmount)}`} more={memberName} />
            );
          }}
        </ChoiceList>
      )}
    </TillDialog>
  );
}
