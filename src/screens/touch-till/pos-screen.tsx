/*
 * The selling screen joins cart, functions and products, and routes the keys of keyboard and
 * scanner. The cart panel and the product section share one TouchTillState, which also collects
 * the typed code. Until that state is loaded, a wheel is shown and no key is taken.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { SaleService } from '../../services/cart/sale-service';
import { SettingsService } from '../../services/shell/settings-service';
import { VoiceQueryService } from '../../services/voice/voice-query-service';
import { Responsive } from '../../theme/responsive';
import { shared } from '../../utils/registry';
import { holdCart } from '../../widgets/cart/held-sales';
import { lookUpsOf } from '../../widgets/cart/look-ups';
import { takeCode } from '../../widgets/cart/take-code';
import { isOpening, noteMethodKey } from '../../widgets/checkout/check-out';
import { Wheel } from '../../widgets/kit/wheel';
import { addMemberToSale } from '../../widgets/members/choose-member';
import { useKeys } from '../../widgets/shell/keys/keyboard';
import { usePageShown } from '../../widgets/shell/layers/page-shown';
import { VoiceQueryFloatingButton } from '../../widgets/voice/voice-query-button';
import { CartPanel } from './cart/cart-panel';
import { FunctionBar } from './functions/function-bar';
import { FunctionColumn } from './functions/function-column';
import { openCheckout, touchCounter } from './open-checkout';
import styles from './pos-screen.module.css';
import { ProductSection } from './products/product-section';
import { TouchTillState } from './touch-till-state';

/** The selling screen for fingers and scanner. */
export const POSScreen = observer(function POSScreen() {
  // The initializer makes one state for the life of the screen; a plain argument would build a new
  // one at each render.
  const [state] = useState(() => new TouchTillState());
  // What attach returns is handed to React as the cleanup, so it runs when the screen goes.
  useEffect(() => state.attach(), [state]);
  usePageShown(lookUpsOf(shared(SaleService)).showPage);
  const take = (event: KeyboardEvent): boolean => {
    const { scan } = state;
    // The sale of before the start comes back first.
    if (!state.isLoaded) return false;
    if (event.key === 'Enter') {
      // Enter ends a scan as well as calling for the checkout: characters collected before it make
      // a code, and with none the checkout opens.
      const code = scan.take();
      if (code) void takeCode(touchCounter(), code);
      else void openCheckout();
      return true;
    }
    noteMethodKey(event);
    // Whoever has called for the checkout means its keys.
    if ((event.key === 'F1' || event.key === 'F2') && isOpening(shared(SaleService))) return true;
    // The comma gives the answer true whatever the action returns, and void drops its promise, so
    // the key counts as taken without waiting.
    if (event.key === 'F1') return void addMemberToSale(shared(SaleService)), true;
    if (event.key === 'F2') return void holdCart(shared(SaleService)), true;
    // In the middle of a code F12 falls through to scan.type and does not wake the voice query.
    if (event.key === 'F12' && !scan.text) return void shared(VoiceQueryService).triggerWakeup(), true;
    return scan.type(event);
  };
  useKeys(take, { takesEnter: true, remember: state.scan.remember });

  // This return has to stay below the hooks, which React needs in the same order at each render.
  if (!state.isLoaded) {
    return (
      <div className={styles.loading}>
        <Wheel size={48} />
        {S('cashier.loading')}
      </div>
    );
  }
  const { arrangement } = Responsive;
  // Either way of searching hides the floating voice button and marks the screen for its styles.
  // An undefined data attribute is left out altogether, so the styles can test for its presence.
  const isSearching = state.isSearchShown || state.pan.isOffering;
  return (
    <>
      <div className={styles.screen} data-arrangement={arrangement} data-handheld={Responsive.isHandheld || undefined} data-searching={isSearching || undefined} data-cart={arrangement !== 'row' ? 'below' : shared(SettingsService).cartOnLeft ? 'left' : 'right'}>
        <CartPanel state={state} />
        {arrangement === 'row' && <FunctionColumn />}
        {arrangement === 'tablet' && <FunctionBar />}
        <ProductSection state={state} />
      </div>
      {/* It would lie on the keys of a search. */}
      {!isSearching && <VoiceQueryFloatingButton />}
    </>
  );
});
