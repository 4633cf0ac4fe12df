import { reaction } from 'mobx';
import { S } from '../../l10n/localization-service';
import { AuthService } from '../../services/session/auth-service';
import { StorageService } from '../../services/session/storage-service';
import { Interruption } from '../../services/shell/interruption';
import { Notices, tell } from '../../services/shell/notices';
import { shared } from '../../utils/registry';
import { navigator } from '../../widgets/shell/layers/navigator';

const topic = 'login';

/** Asks whoever works with a login that the server no longer takes to log in again: for a moment after each sale, never within one. */
export function watchLogin(): () => void {
  const isDue = (): boolean => {
    const { top } = navigator();
    return shared(AuthService).isLoggedIn && shared(StorageService).needsLogin && !shared(Interruption).occupation && top?.kind === 'page' && top.name !== '/login';
  };
  return reaction(isDue, (due) => {
    if (!due) return shared(Notices).takeBack(topic);
    const logIn = (): void => navigator().replaceAll('/login', { isLockScreen: true });
    tell(S('login.again'), { kind: 'warning', topic, seconds: 20, action: { text: S('login.again_now'), run: logIn } });
  });
}
