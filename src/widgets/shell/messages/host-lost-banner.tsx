import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { HostLine } from '../../../services/shell/host-line';
import { shared } from '../../../utils/registry';
import { Wheel } from '../../kit/wheel';
import styles from './host-lost-banner.module.css';

/** Says why the screen is empty: without its host program the till can do nothing. */
export const HostLostBanner = observer(function HostLostBanner() {
  if (!shared(HostLine).isLost) return null;
  return (
    <div className={styles.banner} role="alert">
      <Wheel size={20} />
      {S('shell.host_lost')}
    </div>
  );
});
