/*
 * Saves and deletes member levels, answering with a boolean that tells the calling editor how it
 * went. Both ways end in attemptChange, which gets the work as a function together with the texts
 * for success and failure. Saving checks the name before that; deleting does its checks and its
 * question inside.
 */
import { S } from '../../../l10n/localization-service';
import type { MemberLevel } from '../../../models/member-level';
import { MemberLevelService } from '../../../services/members/terms/member-level-service';
import { shared } from '../../../utils/registry';
import { confirm } from '../../shell/layers/confirm';
import { CenteredToast } from '../../shell/messages/centered-toast';
import { attemptChange } from './attempt-change';
import type { LevelForm } from './level-form';

const levels = (): MemberLevelService => shared(MemberLevelService);

/** Stores what an editor holds; answers whether it may close. */
export function saveLevel(form: LevelForm, level: MemberLevel | null): Promise<boolean> {
  const levelName = form.entry.levelName.trim();
  // A name of blanks alone trims to nothing and stops here, before anything is stored.
  if (!levelName) return Promise.resolve(form.refuse('levelName', S('member_management.level_name_required')));
  // Must come before form.save, so that the trimmed name is what gets saved: " Gold " becomes
  // "Gold".
  if (levelName !== form.entry.levelName) form.set({ levelName });
  const store = () => form.save((changes) => (level ? levels().updateMemberLevel(level.id!, changes) : levels().addMemberLevel({ ...changes, levelName })));
  return attemptChange(store, level ? { done: S('member_management.level_save_success'), failed: S('member_management.level_save_failed') } : { done: S('member_management.level_add_success'), failed: S('member_management.level_add_failed') });
}

/** Asks first, and never deletes a level that members have. Answers whether it is gone. */
export async function deleteLevel(level: MemberLevel): Promise<boolean> {
  const texts = { done: S('member_management.delete_success'), failed: S('member_management.delete_failed') };
  const tellInUse = (count: number): boolean => {
    if (count) CenteredToast.error(S('member_management.cannot_delete_in_use', { count }));
    return count === 0;
  };
  return attemptChange(async () => {
    // Counting comes before the question, so nobody is asked to confirm a deletion that cannot
    // happen. With 3 members the error names the 3 and the answer is false.
    if (!tellInUse(await levels().getMemberCountByLevel(level))) return false;
    const question = { title: S('member_management.confirm_delete'), content: S('member_management.confirm_delete_level', { name: level.levelName }), yes: S('member_management.delete'), danger: true };
    // The deletion answers with a count as well, so members who got the level while the question
    // stood open still lead to the error.
    return (await confirm(question)) && tellInUse(await levels().deleteMemberLevel(level.id!));
  }, texts);
}
