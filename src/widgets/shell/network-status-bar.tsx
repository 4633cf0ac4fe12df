/*
 * Turns the observed network status into a coloured pill. A table gives colour, text key and icon
 * for each status, and the component redraws when the status changes. A tap starts a connection
 * check without waiting for it; the outcome comes back through the same status.
 */
import { observer } from 'mobx-react-lite';
import type { ComponentProps } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { NetworkManager, type NetworkStatus } from '../../services/sync/network-manager';
import { shared } from '../../utils/registry';
import { type IconProps, WifiIcon, WifiOffIcon } from './icons';
import { StatusPill } from './status-pill';

interface Look {
  color: ComponentProps<typeof StatusPill>['color'];
  text: TextKey;
  /**
   * Left out for a check under way: the pill then draws its turning ring.
   */
  Icon?: (props: IconProps) => React.ReactNode;
}

const looks: Readonly<Record<NetworkStatus, Look>> = {
  online: { color: 'green', text: 'login.online', Icon: WifiIcon },
  offline: { color: 'red', text: 'login.offline_mode', Icon: WifiOffIcon },
  checking: { color: 'orange', text: 'login.checking_network' },
};

/** Whether the till reaches the server; a tap asks at once. */
export const NetworkStatusBar = observer(function NetworkStatusBar({ showText = true, iconSize = 18 }: { showText?: boolean; iconSize?: number }) {
  const network = shared(NetworkManager);
  const { color, text, Icon } = looks[network.status];
  // Handed over even when `showText` is off, since the pill still needs it as its spoken label.
  const label = S(text);
  return (
    <StatusPill color={color} icon={Icon && <Icon size={iconSize} />} iconSize={iconSize} text={showText ? label : undefined} label={label} onClick={() => void network.checkConnection()} />
  );
});
