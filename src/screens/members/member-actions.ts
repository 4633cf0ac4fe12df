/*
 * Carries out what a user can do to a member from a list: open, add, switch on or off, delete and
 * register a face. Apart from opening, each action first checks a right and stops with a message
 * when it is lacking. Saving and deleting answer with null on success or with the reason for a
 * refusal, which is put into the message. Deletion also asks the server for current balances
 * beforehand, so its warning rests on more than the row in view.
 */
import { S } from '../../l10n/localization-service';
import { Member } from '../../models/member';
import { integer } from '../../models/read-json';
import { deleteMember } from '../../services/members/delete-member';
import { saveMember } from '../../services/members/save-member';
import { findOnServer, memberOnServer, refreshMembersFromCloud } from '../../services/members/server-member';
import { PermissionService } from '../../services/session/permission-service';
import { setting } from '../../services/shell/stored-settings';
import { errorText } from '../../utils/error-text';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { tillMessages } from '../../widgets/cart/till-messages';
import { showFaceRegisterDialog } from '../../widgets/members/faces/face-register-dialog';
import { showMemberDetail } from '../../widgets/members/member-detail/show-member-detail';
import { confirm } from '../../widgets/shell/layers/confirm';
import { ask } from '../../widgets/shell/layers/navigator';
import { MessageBar } from '../../widgets/shell/messages/message-bar';

/** What can be done to the members of a list. Each asks for its right, and tells what came of it; lists follow by themselves. */

export async function openMember(member: Member): Promise<void> {
  await showMemberDetail(member);
  // Runs once the detail view has finished, as money or points may have changed there. The refresh
  // goes by member number, so a member without one is skipped.
  if (member.memberNo) await refreshMembersFromCloud(member.memberNo);
}

export async function addMember(): Promise<void> {
  if (!shared(PermissionService).canAddMember) return tillMessages.noPermission('rights.add_members');
  // Loaded when first wanted, and after the check of the right, so the dialog's code costs nothing
  // until then.
  const { AddMemberDialog } = await import('../../widgets/members/add-member-dialog');
  await ask(AddMemberDialog, {}, { dismissible: false, name: 'AddMemberDialog' });
}

export async function switchMember(member: Member): Promise<void> {
  if (!shared(PermissionService).canEditMember) return tillMessages.noPermission('member_management.edit');
  const { name } = member;
  // Anything other than 1 counts as off, so the action then offers to switch the member on.
  const isOn = member.status === 1;
  const isSure = await confirm({
    title: S(isOn ? 'member_management.confirm_disable' : 'member_management.confirm_enable'),
    content: S(isOn ? 'member_management.confirm_disable_msg' : 'member_management.confirm_enable_msg', { name }),
    yes: S(isOn ? 'member_management.disable_btn' : 'member_management.enable_btn'),
  });
  if (!isSure || member.id === null) return;
  // Sends a copy with the status flipped, 1 to 0 or otherwise to 1, beside the untouched member.
  // The row itself is not altered here, so a refusal leaves nothing to undo.
  const refused = await saveMember({ ...member, status: isOn ? 0 : 1 }, member);
  if (refused !== null) return MessageBar.show(`${S(isOn ? 'member_management.disable_failed' : 'member_management.enable_failed')}: ${refused}`, { kind: 'error' });
  MessageBar.show(S(isOn ? 'member_management.member_disabled' : 'member_management.member_enabled', { name }), { kind: isOn ? 'warning' : 'success' });
}

/** Names what would be lost with the account. */
export async function removeMember(member: Member): Promise<void> {
  if (!shared(PermissionService).canDeleteMember) return tillMessages.noPermission('member_management.delete');
  if (member.id === null) return;
  // An empty reason drops the colon as well, leaving the bare sentence.
  const failed = (reason: string): void => MessageBar.show(`${S('member_management.delete_failed')}${reason && `: ${reason}`}`, { kind: 'error' });
  let left: string[];
  try {
    // Comes before the question, since the answer decides its wording. If the server fails to
    // answer, the deletion ends here: the user would otherwise confirm without knowing what is
    // lost.
    left = holdingsOf(await asKnownByServer(member));
  } catch (error) {
    return failed(errorText(error));
  }
  // Skips an empty name or phone, so no stray space is left.
  const owner = [member.name, member.phone].filter(Boolean).join(' ');
  const warning = [owner, S('member_management.delete_warning'), ...left.map((line) => `• ${line}`), '', S('member_management.delete_for_ever')].join('\n');
  // With money, points or debt left, the warning lists them one by one; with none, the short
  // question is enough.
  const question = left.length
    ? { title: `⚠️ ${S('member_management.warning_title')}`, content: warning }
    : { title: S('member_management.confirm_delete'), content: S('member_management.confirm_delete_member', { name: owner }) };
  if (!(await confirm({ ...question, yes: S('member_management.delete'), danger: true }))) return;
  // Uses the id of the member passed in, whatever record the server gave for the warning.
  const refused = await deleteMember(member.id);
  if (refused === null) MessageBar.show(S('member_management.delete_success'), { kind: 'success' });
  else failed(refused);
}

export async function registerFace(member: Member): Promise<void> {
  if (!shared(PermissionService).canEditMember) return tillMessages.noPermission('member_management.edit');
  // Checked after the right, so a user without it hears about the right first.
  if (!setting('face_recognition_enabled')) return MessageBar.show(S('member_management.face_feature_off'), { kind: 'warning' });
  // Says something only on success; a dialog that ends otherwise leaves no message here.
  if (await showFaceRegisterDialog(member)) MessageBar.show(S('member_management.face_registered', { name: member.name }), { kind: 'success' });
}

/** Other tills move money too. Whom the server no longer knows is what this till remembers. Throws where it does not answer. */
async function asKnownByServer(member: Member): Promise<Member> {
  const { id, memberNo, phone } = member;
  // The member number is the direct way. Without it the phone is searched, in up to 50 results,
  // and the match is made by id because a search can return other people. With neither, no request
  // is made and the member passed in is used.
  const record = memberNo ? await memberOnServer(memberNo) : phone && (await findOnServer('list', { search: phone, pageSize: '50' }, (found) => integer(found.id) === id));
  return record ? Member.fromJson(record) : member;
}

/** What would be lost with an account. */
function holdingsOf({ principalBalance, giftBalance, points, debt }: Member): string[] {
  // Added in whole cents, because fractions of yuan drift: 0.1 + 0.2 gives 0.30000000000000004,
  // while 10 + 20 cents gives exactly 30.
  const balance = Money.centsToYuan(Money.yuanToCents(principalBalance) + Money.yuanToCents(giftBalance));
  // Amounts of zero or below add no line, so an empty list means there is nothing to warn about.
  return [
    ...(balance > 0 ? [S('member_management.delete_balance', { amount: Money.format(balance) })] : []),
    ...(points > 0 ? [S('member_management.delete_points', { points: points.toFixed(0) })] : []),
    ...(debt > 0 ? [S('member_management.delete_debt', { amount: Money.format(debt) })] : []),
  ];
}
