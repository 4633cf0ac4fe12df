/*
 * Holds the form for adding a scale, prefilled with the first three address parts of the till's
 * own network. The scale is not kept in state but built on each render from the defaults, the
 * network and the user's changes, in rising order of weight. Saving appends it to the stored
 * scales, clears the changes and passes it to onSaved.
 */
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { BarcodeScaleConfig } from '../../models/label-scale';
import { platform } from '../../platform';
import { isMisread } from '../../services/label-scales/scale-brands';
import { changeScales } from '../../services/label-scales/stored-scales';
import { errorText } from '../../utils/error-text';
import { TapShield } from '../kit/tap-shield';
import { TouchButton } from '../kit/touch-button';
import { LastTapShield } from '../shell/layers/last-tap';
import { MessageBar } from '../shell/messages/message-bar';
import styles from './label-scales.module.css';
import { ScaleFields } from './scale-fields';

const inShop = /^(192\.168|10\.\d+|172\.\d+)\.\d+\.\d+$/;

/** The network that this till itself is in: its scales are there too. */
async function ownNetwork(): Promise<Partial<BarcodeScaleConfig>> {
  const { addresses } = await platform.device.network();
  const [ip1, ip2, ip3] = addresses.find((address) => inShop.test(address))?.split('.') ?? [];
  return ip1 ? { ip1, ip2, ip3 } : {};
}

/** A new label scale. */
export function ScaleForm({ onSaved }: { onSaved: (scale: BarcodeScaleConfig) => void }) {
  // Kept apart from the changes, so that a network answer that comes late cannot overwrite what
  // was typed, and a reset keeps the prefilled parts.
  const [network, setNetwork] = useState<Partial<BarcodeScaleConfig>>({});
  const [changes, setChanges] = useState<Partial<BarcodeScaleConfig>>({});
  const [saves, setSaves] = useState(0);
  useEffect(() => {
    // A failure is swallowed on purpose: the prefill is only a help, and the address can be typed
    // by hand.
    void ownNetwork().then(setNetwork, () => undefined);
  }, []);
  const scale = BarcodeScaleConfig.create({ ...network, ...changes });
  const save = async (): Promise<void> => {
    const saved = BarcodeScaleConfig.trimmed(scale);
    try {
      await changeScales((scales) => [...scales, saved]);
    } catch (error) {
      // Returns before the changes are cleared, so the entries survive a failed save.
      return MessageBar.show(`${S('common.operation_failed')}: ${errorText(error)}`, { kind: 'error' });
    }
    MessageBar.show(S('settings.barcode_scale_save_success'), { kind: 'success', seconds: 2 });
    setChanges({});
    // Counts successful saves only; both shields beside the buttons take it as their signal.
    setSaves((count) => count + 1);
    onSaved(saved);
  };
  return (
    <>
      <div className={styles.fields}>
        <ScaleFields scale={scale} onChange={(more) => setChanges({ ...changes, ...more })} />
      </div>
      <div className={styles.actions}>
        <TouchButton onClick={() => setChanges({})}>{S('settings.barcode_scale_reset')}</TouchButton>
        <TouchButton kind="primary" disabled={isMisread(scale)} onClick={save}>
          {S('settings.barcode_scale_save')}
        </TouchButton>
        <TapShield of={saves} />
        <LastTapShield of={saves} within={1000} />
      </div>
    </>
  );
}
