import type { Bindable } from '../../database/executor';
import { endingIn } from '../../database/like';
import type { Member } from '../../models/member';

/**
 * Whom a search means: the owner of that card, then of that name, then of a phone that ends so, and after these their cards
 * that are no longer in use. Whoever has the text somewhere else comes last: the first one found is the one whom Enter takes.
 */
export function meantFirst(members: readonly Member[], text: string): Member[] {
  const rank = ({ memberNo, name, phone, status }: Member): number => {
    const meant = [memberNo === text, name === text, phone?.endsWith(text)].indexOf(true);
    if (meant < 0) return 4;
    return status === 0 ? 3 : meant;
  };
  return members.toSorted((one, other) => rank(one) - rank(other));
}

/** The same for a query of `members m` that are in use, the newest first: its order, and what that binds. */
export function meantOrder(text: string): { order: string; args: readonly Bindable[] } {
  const newest = 'm.created_at DESC, m.id DESC';
  if (!text) return { order: newest, args: [] };
  return { order: `m.member_no IS ? DESC, m.member_name IS ? DESC, (m.phone LIKE ? ESCAPE '\\') IS TRUE DESC, ${newest}`, args: [text, text, endingIn(text)] };
}
