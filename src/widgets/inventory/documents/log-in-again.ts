/*
 * Carries a typed document across a new login. It asks first, then shows the login page, waits,
 * and hands the same data to `reopenDocument`.
 */
import { when } from 'mobx';
import { S } from '../../../l10n/localization-service';
import type { DocumentData } from '../../../services/inventory/document-changes';
import { calledOf, documentKinds } from '../../../services/inventory/document-kinds';
import { AuthService } from '../../../services/session/auth-service';
import { PermissionService } from '../../../services/session/permission-service';
import { shared } from '../../../utils/registry';
import { confirm } from '../../shell/layers/confirm';
import { awaitsLogin, navigator } from '../../shell/layers/navigator';
import { reopenDocument } from './reopen-document';

/** The server no longer knows who writes: offers the login, and opens the document again once somebody works here who may write it. */
export async function logInAgain(typed: DocumentData): Promise<void> {
  const auth = shared(AuthService);
  // Read before the login, as the wait below compares the shop that is then current with this one.
  const { currentMerchantIdStr: shop } = auth;
  if (!(await confirm({ title: S('inventory.login_ended'), content: S('inventory.login_question', { name: calledOf(typed.type) }), yes: S('login.again_now') }))) return;
  navigator().replaceAll('/login', { isLockScreen: true });
  // All three must hold at once: another shop, or somebody without the right for this type, keeps
  // it waiting, and no timeout ends that.
  await when(() => !awaitsLogin() && auth.currentMerchantIdStr === shop && shared(PermissionService).hasPosPermission(...documentKinds[typed.type].right.right));
  await reopenDocument({ data: typed });
}
