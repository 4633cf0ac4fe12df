/*
 * Opens the pickup panel as a dialog that owns its state: scans go to find, which selects a listed
 * order or asks the server.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { InboxIcon } from '../shell/icons';
import { DialogFrame } from '../shell/layers/dialog-frame';
import type { DialogProps } from '../shell/layers/navigator';
import { PickupPanel } from './pickup-panel';
import { PickupState } from './pickup-state';

/** Hands over what customers have bought in the shop's mini-program, above whatever the cashier is doing. */
export const MiniprogramOrderVerifyDialog = observer(function MiniprogramOrderVerifyDialog({ close }: DialogProps<void>) {
  // The function form creates one state per opening; a plain argument would start a load on each
  // render.
  const [state] = useState(() => new PickupState('touch'));
  // A collect still running then reports by toast.
  useEffect(() => () => state.dispose(), [state]);
  return (
    <DialogFrame title={S('pickup.title')} icon={<InboxIcon size={26} />} width={1180} height={720} onClose={() => close()} scans={(scanned) => void state.find(scanned)}>
      <PickupPanel state={state} />
    </DialogFrame>
  );
});
