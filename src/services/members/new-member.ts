import { database } from '../../database/database-helper';
import { Member } from '../../models/member';
import type { MemberLevel } from '../../models/member-level';
import { shared } from '../../utils/registry';
import { MemberLevelService } from './terms/member-level-service';
import { getMemberByCardNo, getMemberByPhone } from './member-lookups';
import { saveMember } from './save-member';
import { memberOnServer } from './server-member';

const attempts = 20;

type Person = Partial<Member> & Pick<Member, 'name' | 'phone' | 'memberNo'>;

/** Adds a member on a level's terms, or the default one's. Answers why not, in words for the cashier, or null. */
export async function addMember(who: Person, chosen?: MemberLevel | null): Promise<string | null> {
  const level = chosen === undefined ? await shared(MemberLevelService).getDefaultLevel() : chosen;
  const terms = level && { levelName: level.levelName, discountRate: level.discountRate / 100, enableMemberPrice: level.enableMemberPrice };
  return saveMember(Member.create({ ...who, levelId: level?.id ?? null, merchantId: database().currentMerchantIdInt ?? 0, status: 1, ...terms }));
}

/**
 * Makes a member of what is known: without a card number there is a new one, without a name the card gives it. Answers why
 * not, in words for the cashier, or the member; null where only the server has it so far.
 */
export async function createMember({ name, phone, memberNo, ...rest }: Partial<Member>, level?: MemberLevel | null): Promise<Member | string | null> {
  const cardNo = memberNo || (await freeCardNo());
  const refused = await addMember({ ...rest, name: name || `会员${cardNo}`, phone: phone || '', memberNo: cardNo }, level);
  if (refused !== null) return refused;
  return (phone && (await getMemberByPhone(phone))) || getMemberByCardNo(cardNo);
}

/** Whether anybody has this card, here or at the server; a server that does not answer knows nobody. */
export const isCardTaken = async (cardNo: string): Promise<boolean> => Boolean((await getMemberByCardNo(cardNo)) ?? (await memberOnServer(cardNo).catch(() => null)));

/** Balances go by these numbers: none may have two owners. */
async function freeCardNo(): Promise<string> {
  for (let attempt = 1; ; attempt++) {
    const cardNo = String(Date.now() % 1_000_000).padStart(6, '0');
    if (attempt === attempts || !(await isCardTaken(cardNo))) return cardNo;
  }
}
