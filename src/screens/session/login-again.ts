import { reaction } from 'mobx';
import { S } from '../../l10n/localization-service';
import { AuthService } from '../../services/session/auth-service';
import { StorageService } from '../../services/session/storage-service';
import { Interruption } from '../../services/shell/interruption';
import { Notices, tell } from '../../services/shell/notices';
import { shared } from '../../utils/registry';
import { awaitsLogin, navigator } from '../../widgets/shell/layers/navigator';

const topic = 'login';

const isBetweenSales = (): boolean => !shared(Interruption).occupation && !awaitsLogin();

const lock = (): void => navigator().replaceAll('/login', { isLockScreen: true });

/**
 * Asks whoever works with a login that the server no longer takes to log in again: for a moment after each sale, never
 * within one. Whom the server has refused the till is locked for, as soon as their sale has ended.
 */
export function watchLogin(): () => void {
  const isDue = (): boolean => shared(AuthService).isLoggedIn && shared(StorageService).needsLogin && isBetweenSales() && navigator().top?.kind === 'page';
  const stopAsking = reaction(isDue, (due) => {
    if (!due) return shared(Notices).takeBack(topic);
    tell(S('login.again'), { kind: 'warning', topic, seconds: 20, action: { text: S('login.again_now'), run: lock } });
  });
  const stopLocking = reaction(
    () => shared(AuthService).isRefused && isBetweenSales(),
    (due) => {
      if (!due) return;
      lock();
      tell(S('login.refused_late'), { kind: 'warning', seconds: 20 });
    },
  );
  return () => {
    stopAsking();
    stopLocking();
  };
}
