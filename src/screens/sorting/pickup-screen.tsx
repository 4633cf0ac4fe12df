/*
 * Keeps one PickupState while the screen is up, passes scanned codes to its find and disposes of
 * it on leaving.
 */
import { useEffect, useState } from 'react';
import { PickupPanel } from '../../widgets/cloud-orders/pickup-panel';
import { PickupState } from '../../widgets/cloud-orders/pickup-state';
import { useLayerRules } from '../../widgets/shell/keys/keyboard';
import styles from './pickup-screen.module.css';

/** Hands over what customers have ordered in the shop's mini-program. */
export function PickupScreen() {
  // Given as a function, so that redraws do not build another state.
  const [state] = useState(() => new PickupState('wholesale'));
  useEffect(() => () => state.dispose(), [state]);
  useLayerRules({ scans: (code) => void state.find(code) });
  return (
    <div className={styles.screen}>
      <PickupPanel state={state} />
    </div>
  );
}
