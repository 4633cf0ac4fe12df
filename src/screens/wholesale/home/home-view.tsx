/*
 * Puts the cart, the goods and the payment side by side on one HomeState and feeds it the
 * keyboard. Keys collect in state.scan until Enter, which takes them as a code and passes it to
 * takeCode with the state's counter.
 */
import { when } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { lookUpsOf } from '../../../widgets/cart/look-ups';
import { takeCode } from '../../../widgets/cart/take-code';
import { useKeys } from '../../../widgets/shell/keys/keyboard';
import { usePageShown } from '../../../widgets/shell/layers/page-shown';
import { CartPanel } from './cart-panel';
import { HomeState } from './home-state';
import styles from './home-view.module.css';
import { PaymentPanel } from './payment-panel';
import { ProductPanel } from './product-panel';

/** The till of a wholesale trader: the cart, the goods, and the money. */
export const HomeView = observer(function HomeView() {
  const [state] = useState(() => new HomeState());
  useEffect(() => state.attach(), [state]);
  usePageShown(lookUpsOf(state.service).showPage);
  usePageShown(state.pan.showPage);
  const take = (event: KeyboardEvent): boolean => {
    if (event.key !== 'Enter') return state.scan.type(event);
    // The code is taken at Enter itself and only its handling waits for isReady, so a scan during
    // the start is answered later and not lost. Enter counts as handled even without a code.
    const code = state.scan.take();
    if (code) void when(() => state.isReady).then(() => takeCode(state.counter, code));
    return true;
  };
  useKeys(take, { takesEnter: true, remember: state.scan.remember });
  return (
    <div className={styles.home} aria-busy={!state.isReady || undefined}>
      <CartPanel state={state} />
      <ProductPanel state={state} />
      <PaymentPanel state={state} />
    </div>
  );
});
