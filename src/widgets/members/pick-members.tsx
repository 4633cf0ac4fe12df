import { S } from '../../l10n/localization-service';
import type { Member } from '../../models/member';
import { getMembers, searchMembers } from '../../services/members/member-lookups';
import { pickSome } from '../kit/pick-dialog';

/** The newest members, or those that a search finds: a shop can have a hundred thousand. */
export const listMembers = async (text: string): Promise<readonly Member[]> => (text ? searchMembers(text) : (await getMembers(1, 100)).members);

export const phoneOf = ({ phone }: Member) => <bdi dir="ltr">{phone}</bdi>;

/** Some of the shop's members; nothing where it is dismissed. */
export const pickMembers = (title: string, ticked: readonly Member[]): Promise<readonly Member[] | undefined> =>
  pickSome<Member>({
    title,
    ticked,
    searchHint: S('checkout.search_member_hint'),
    find: listMembers,
    keyOf: ({ id }) => id!,
    name: ({ name }) => name,
    note: ({ memberNo }) => <bdi dir="ltr">{memberNo}</bdi>,
    end: phoneOf,
    empty: S('member_management.no_matching_members'),
  });
