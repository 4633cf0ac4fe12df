/*
 * Puts the keyboard till together and connects its keys. One state and one dispatcher live as long
 * as the screen: a key goes from useKeys through take to the dispatcher, which calls the enter,
 * run or select that keysOf gave it. Enter and run read what was typed at once but act only after
 * state.ready, so early keys wait for the sale to be restored without mixing with later ones.
 */
import { observer } from 'mobx-react-lite';
import { useContext, useEffect, useState } from 'react';
import { SettingsService } from '../../services/shell/settings-service';
import { ScreenSize } from '../../theme/responsive';
import { shared } from '../../utils/registry';
import { takeCode } from '../../widgets/cart/take-code';
import { isOpening, noteMethodKey } from '../../widgets/checkout/check-out';
import { LayerContext, useKeys } from '../../widgets/shell/keys/keyboard';
import { navigator } from '../../widgets/shell/layers/navigator';
import { usePageShown } from '../../widgets/shell/layers/page-shown';
import { NoticePlace } from '../../widgets/shell/messages/notice-place';
import { CartTable } from './cart-table';
import { Footer } from './footer';
import { Header } from './header';
import { KeyDispatch } from './key-dispatch';
import styles from './keyboard-pos-screen.module.css';
import { KeyboardTillState } from './keyboard-till-state';
import { takeNumber } from './line-actions';
import { counterOf, openCheckout } from './open-checkout';
import { runAction, told } from './till-actions';

/** The till for whoever has both hands on scanner and keys. */
export const KeyboardPOSScreen = observer(function KeyboardPOSScreen() {
  // The function form matters: a state passed directly would be built again at each drawing and
  // thrown away.
  const [state] = useState(() => new KeyboardTillState());
  const [keys] = useState(() => keysOf(state));
  useEffect(() => {
    const detach = state.attach();
    return () => {
      detach();
      // Stops the timer of a letter that still waits; otherwise its action would run after the
      // screen has gone.
      keys.dispose();
    };
  }, [state, keys]);
  usePageShown(state.show);
  const take = (event: KeyboardEvent): boolean => {
    noteMethodKey(event);
    return keys.handle(event);
  };
  useKeys(take, { takesEnter: true, remember: state.scan.remember });

  const { isKeyboardLightSkin, cartFontSize } = shared(SettingsService);
  const { width, height } = shared(ScreenSize);
  // Compact takes 4 off the font size of the cart, which is then held between 12 and 40: a setting
  // of 14 becomes 10 and is drawn at 12, one of 50 becomes 46 and is drawn at 40.
  const isCompact = height < 800 || width < 1280;
  const layer = useContext(LayerContext);
  // Looks up the layer that this screen is in, not the top one, so a dialog opened above does not
  // change the answer.
  const isOnItsOwn = navigator().layers.find(({ id }) => id === layer)?.name === '/keyboard_pos';
  return (
    <div className={styles.screen} data-skin={isKeyboardLightSkin ? 'light' : 'dark'} data-compact={isCompact || undefined}>
      <Header state={state} isOnItsOwn={isOnItsOwn} />
      <CartTable state={state} fontSize={Math.min(40, Math.max(12, isCompact ? cartFontSize - 4 : cartFontSize))} />
      <Footer state={state} />
      <NoticePlace className={styles.notices} />
    </div>
  );
});

function keysOf(state: KeyboardTillState): KeyDispatch {
  // Both can be taken out of the state, since select is bound to it. ready must not be: attach
  // replaces that promise after this function has run, so it is read from the state at each key.
  const { scan, select } = state;
  const enter = (): void => {
    // Taken before the wait, which also empties the field for the next code. With a code, Enter
    // only looks that up; without one, it asks for the checkout.
    const code = scan.take();
    if (code) return void told(() => state.ready.then(() => takeCode(counterOf(state), code)));
    const { top } = navigator();
    // On a busy page this Enter comes before the dialog that it was meant for.
    void told(() => state.ready.then(() => (navigator().top === top ? openCheckout(state) : undefined)));
  };
  const run = async (action: string): Promise<void> => {
    // At once: the next key can begin a code.
    const typed = takeNumber(state, action);
    // Ends even when starting has failed, because attach catches that error. The keys are then not
    // blocked for good.
    await state.ready;
    // Whoever has called for the checkout means its keys.
    if (!isOpening(state.service)) await runAction(state, action, typed);
  };
  return new KeyDispatch({ scan, select, enter, run });
}
