/*
 * Puts a member on the sale, shows who it is and takes them off again. The sale's member is held
 * by the service, while the one on display comes from the state and may be someone who only paid,
 * so clearing has to deal with both.
 */
import { S } from '../../l10n/localization-service';
import { PermissionService } from '../../services/session/permission-service';
import { shared } from '../../utils/registry';
import { tillMessages } from '../../widgets/cart/till-messages';
import { MemberInfoDialog } from '../../widgets/keyboard-till/member-info-dialog';
import { MemberSearchDialog } from '../../widgets/keyboard-till/member-search-dialog';
import { leaveMember, takeMember } from '../../widgets/members/choose-member';
import { ask } from '../../widgets/shell/layers/navigator';
import type { KeyboardTillState } from './keyboard-till-state';

/** One key for both: finds a member, or takes off the one who is on the sale. Whoever paid the last one is nobody's here. */
export async function toggleMember(state: KeyboardTillState): Promise<void> {
  if (state.service.sale.member) return clearMember(state);
  if (!shared(PermissionService).hasPosPermission('cashier', 'member_sale')) return tillMessages.noPermission('rights.member_sale');
  // Closing the search without a choice, or a false from takeMember, ends this without the green
  // message.
  const member = await ask(MemberSearchDialog, {});
  if (member && (await takeMember(state.service, member))) tillMessages.center(S('keyboard.member_in', { name: member.name }), 'green');
}

export async function showMember(state: KeyboardTillState): Promise<void> {
  const { member } = state;
  if (member && (await ask(MemberInfoDialog, { member })) === 'clear') await clearMember(state);
}

async function clearMember(state: KeyboardTillState): Promise<void> {
  // The payer goes first and in any case, since a sale without a member skips leaveMember below
  // and that person would stay on display.
  state.showPayer(null);
  if (!state.service.sale.member || (await leaveMember(state.service))) tillMessages.center(S('keyboard.member_cleared'), 'green');
}
