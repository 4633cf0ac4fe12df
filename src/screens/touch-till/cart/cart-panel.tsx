/*
 * Lays out the cart side of the till: search field, list of lines, the hold and member rows, money
 * already taken and the checkout button. The panel itself passes on only the till state, for the
 * typed text and the last order card; the other parts read the shared sale service themselves. The
 * list also guards against taps that land on a line which has just moved up after a removal. For
 * that it compares the time of each click with the time of the last removal.
 */
import { observer } from 'mobx-react-lite';
import { useLayoutEffect, useRef } from 'react';
import { S } from '../../../l10n/localization-service';
import { groupLines } from '../../../services/cart/line-groups';
import { SaleService } from '../../../services/cart/sale-service';
import { Responsive } from '../../../theme/responsive';
import { shared } from '../../../utils/registry';
import { useLineInSight } from '../../../widgets/cart/line-in-sight';
import { CloseIcon, SearchIcon } from '../../../widgets/shell/icons';
import styles from './cart-panel.module.css';
import { CartActions } from './cart-actions';
import { CartLine } from './cart-line';
import { CheckoutSection } from './checkout-section';
import { ComboCard } from './combo-card';
import { LastOrderCard } from './last-order-card';
import { MemberRow } from './member-row';
import { PaidRow } from './paid-row';
import { chooseFunction } from '../functions/function-menu';
import { MoreIcon } from '../icons';
import type { TouchTillState } from '../touch-till-state';

/** The sale in progress: lines, member and what is due. */
export const CartPanel = observer(function CartPanel({ state }: { state: TouchTillState }) {
  const { arrangement } = Responsive;
  // In the 'row' arrangement data-below is undefined and React leaves the attribute out; otherwise
  // it carries the arrangement's name for the style sheet to match.
  return (
    <section className={styles.panel} data-below={arrangement === 'row' ? undefined : arrangement}>
      <div className={styles.header}>
        <span>{S('cashier.cart_header_name')}</span>
        <span>{S('cashier.unit_price')}</span>
        <span>{S('common.quantity')}</span>
        <span>{S('common.subtotal')}</span>
      </div>
      <SearchField state={state} />
      <div className={styles.list}>
        <Lines />
        {state.isLastOrderShown && <LastOrderCard onClose={() => state.showLastOrder(false)} />}
      </div>
      <div className={styles.rows}>
        <CartActions />
        <MemberRow />
      </div>
      <PaidRow />
      <CheckoutSection />
    </section>
  );
});

/** Shows what was typed or scanned; the keys reach the till whatever is focused. */
const SearchField = observer(function SearchField({ state: { scan, showSearch } }: { state: TouchTillState }) {
  // On a phone the empty field doubles as the way into the product search and also holds the
  // button for more functions. As soon as there is text, a clear button takes that place.
  const isPhone = Responsive.arrangement === 'phone';
  return (
    <div className={styles.search} onClick={() => isPhone && !scan.text && showSearch(true)}>
      <SearchIcon size={22} />
      <span className={scan.text ? styles.typed : styles.hint}>{scan.text || S(isPhone ? 'cashier.search_product' : 'cashier.search_placeholder')}</span>
      {scan.text && (
        <button type="button" aria-label={S('common.clear')} onClick={() => scan.clear()}>
          <CloseIcon size={20} />
        </button>
      )}
      {isPhone && !scan.text && (
        <button
          type="button"
          aria-label={S('cashier.more')}
          onClick={(event) => {
            // The button lies inside the field, whose own click would open the search behind the
            // function menu.
            event.stopPropagation();
            void chooseFunction();
          }}
        >
          <MoreIcon size={24} />
        </button>
      )}
    </div>
  );
});

/** Milliseconds in which a tap too many would hit the line that has moved up. */
const settling = 300;

const Lines = observer(function Lines() {
  const service = shared(SaleService);
  const { sale, selectedLineId } = service;
  const view = useRef<HTMLOListElement>(null);
  const count = useRef(0);
  // Minus infinity makes the time since the last removal infinite, so no tap is swallowed before a
  // first line has gone.
  const removedAt = useRef(-Infinity);
  // A layout effect runs before the browser paints, so the time is set by the time the moved lines
  // can be seen. It runs when sale.lines is a different array, which means that a removal has to
  // replace the array to be noticed. Only a shorter list counts: going from 3 to 2 lines sets the
  // time, going from 2 to 3 only updates the count.
  useLayoutEffect(() => {
    if (sale.lines.length < count.current) removedAt.current = performance.now();
    count.current = sale.lines.length;
  }, [sale.lines]);
  // Has to stay above the return for an empty cart, since React needs the same hooks in the same
  // order at each render. The ref is null while no list is drawn.
  useLineInSight(view, service);
  const isPhone = Responsive.arrangement === 'phone';
  if (!sale.lines.length) {
    return (
      <p className={styles.empty}>
        {S('cashier.cart_empty')}
        {!isPhone && <small>{S('cashier.cart_empty_hint')}</small>}
      </p>
    );
  }
  // The click is caught in the capture phase, before a line or a button in it can react. Event
  // times and performance.now() count from the same origin: after a removal at 5000, a tap at 5200
  // is 200 ms old and stopped, while one at 5300 is let through.
  return (
    <ol ref={view} className={styles.lines} onClickCapture={(event) => event.timeStamp - removedAt.current < settling && event.stopPropagation()}>
      {groupLines(sale).map((entry, index) => {
        // An entry with lines of its own is a set, known to React by the id of its first line, so
        // a group must never be empty. The number counts entries: a set of three lines takes one
        // number, and the next entry gets the following one.
        if ('lines' in entry) return <ComboCard key={entry.lines[0]!.id} group={entry} number={index + 1} />;
        return <CartLine key={entry.id} line={entry} number={index + 1} selected={entry.id === selectedLineId} swipes={isPhone} />;
      })}
    </ol>
  );
});
