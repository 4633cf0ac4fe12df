/*
 * Shows state.orders as cards and the sum of their tags below. Each change of a count, by button
 * or keypad, ends in state.order, which alone decides whether it is accepted or takes the product
 * off the list. During a print run the cards and the clear button are disabled. Only the cards in
 * sight are rendered, so a long list stays light.
 */
import { observer } from 'mobx-react-lite';
import { useRef, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { TagOrder } from '../../services/labels/shelf-tags';
import { KeypadDialog, Row } from '../../widgets/kit/keypad-dialog';
import { NumberEntry } from '../../widgets/kit/number-entry';
import { useRowsInSight } from '../../widgets/kit/rows-in-sight';
import { MinusIcon } from '../../widgets/labels/icons';
import { CloseIcon, PlusIcon } from '../../widgets/shell/icons';
import { ask, type DialogProps } from '../../widgets/shell/layers/navigator';
import styles from './order-column.module.css';
import { mostTags, type ShelfLabelState } from './shelf-label-state';

/**
 * In pixels. Card height, card position, total height and the reckoning of the rows in sight all
 * use it, so they must change together.
 */
const cardHeight = 108;

/** What is going to be printed, and how often. */
export const OrderColumn = observer(function OrderColumn({ state }: { state: ShelfLabelState }) {
  const { orders, tagCount, isPrinting } = state;
  const view = useRef<HTMLDivElement>(null);
  // The slice ends before its second bound, hence last + 1. Within it, place starts at 0 again, so
  // first is added back: with first = 3 the top card stands at 324. The full height, 2160 for 20
  // orders, keeps the scroll range right.
  const { first, last, onScroll } = useRowsInSight(view, orders, cardHeight);
  return (
    <section className={styles.orders}>
      <header>
        <b>
          {S('shelf_label.pending_print')} ({orders.length})
        </b>
        {orders.length > 0 && (
          <button type="button" disabled={isPrinting} onClick={state.clear}>
            {S('shelf_label.clear')}
          </button>
        )}
      </header>
      <div ref={view} className={styles.cards} onScroll={onScroll}>
        {orders.length === 0 && <p>{S('shelf_label.add_hint')}</p>}
        <div style={{ height: orders.length * cardHeight }}>
          {orders.slice(first, last + 1).map((order, place) => (
            <fieldset key={order.product.id} disabled={isPrinting} style={{ height: cardHeight, top: (first + place) * cardHeight }}>
              <OrderCard state={state} order={order} />
            </fieldset>
          ))}
        </div>
      </div>
      <footer>{S('shelf_label.total_labels', { count: tagCount })}</footer>
    </section>
  );
});

/**
 * The buttons check no limits themselves: minus at 1 asks for 0, which removes the product, and
 * plus at 999 asks for 1000, which the state refuses with a warning.
 */
function OrderCard({ state, order: { product, count } }: { state: ShelfLabelState; order: TagOrder }) {
  // Closing the keypad gives undefined and leaves the order alone. The test is not for truth,
  // because 0 is a valid answer that removes the product.
  const typeCount = async (): Promise<void> => {
    const typed = await ask(CountDialog, { name: product.name, count });
    if (typed !== undefined) state.order(product, typed);
  };
  return (
    <>
      <b>{product.name}</b>
      <button type="button" className={styles.remove} aria-label={`${S('common.delete')} ${product.name}`} onClick={() => state.order(product, 0)}>
        <CloseIcon size={18} />
      </button>
      <span>
        <bdi>¥{product.price.toFixed(2)}</bdi>
      </span>
      <div dir="ltr">
        <button type="button" aria-label="-" onClick={() => state.order(product, count - 1)}>
          <MinusIcon size={20} />
        </button>
        <button type="button" data-count onClick={() => void typeCount()}>
          {count}
        </button>
        <button type="button" aria-label="+" onClick={() => state.order(product, count + 1)}>
          <PlusIcon size={20} />
        </button>
      </div>
    </>
  );
}

const CountDialog = observer(function CountDialog({ name, count, close }: { name: string; count: number } & DialogProps<number>) {
  // Made once per opening, so the typed digits survive each render. Its maximum is the limit that
  // state.order applies too. An emptied entry shows 0 but is confirmed as 1, which keeps the
  // product on the list.
  const [entry] = useState(() => new NumberEntry(String(count), { decimals: 0, max: mostTags }));
  return (
    <KeypadDialog title={name} entry={entry} onConfirm={() => close(entry.text ? entry.value : 1)} onClose={() => close()}>
      <Row label={S('shelf_label.count')} active>
        {entry.text || '0'}
      </Row>
    </KeypadDialog>
  );
});
