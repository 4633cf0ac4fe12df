import { database } from '../../database/database-helper';
import { Member } from '../../models/member';
import { shared } from '../../utils/registry';
import { MemberLevelService } from './terms/member-level-service';
import { getMemberByCardNo, getMemberByPhone } from './member-lookups';
import { saveMember } from './save-member';
import { memberOnServer } from './server-member';

const attempts = 20;

/** Adds a member on the default level's terms. Answers why not, in words for the cashier, or null. */
export async function addMember(who: Pick<Member, 'name' | 'phone' | 'memberNo'>): Promise<string | null> {
  const level = await shared(MemberLevelService).getDefaultLevel();
  const terms = level && { levelName: level.levelName, discountRate: level.discountRate / 100, enableMemberPrice: level.enableMemberPrice };
  return saveMember(Member.create({ ...who, levelId: level?.id ?? null, merchantId: database().currentMerchantIdInt ?? 0, status: 1, ...terms }));
}

/** Makes a member of whom only the phone is known. Answers why not, in words for the cashier, or the member; null where only the server has it so far. */
export async function createMemberByPhone(phone: string): Promise<Member | string | null> {
  const cardNo = await freeCardNo();
  const refused = await addMember({ name: `会员${cardNo}`, phone, memberNo: cardNo });
  if (refused !== null) return refused;
  return (await getMemberByPhone(phone)) ?? getMemberByCardNo(cardNo);
}

/** Balances go by these numbers: none may have two owners. */
async function freeCardNo(): Promise<string> {
  for (let attempt = 1; ; attempt++) {
    const cardNo = String(Date.now() % 1_000_000).padStart(6, '0');
    const isTaken = (await getMemberByCardNo(cardNo)) ?? (await memberOnServer(cardNo).catch(() => null));
    if (!isTaken || attempt === attempts) return cardNo;
  }
}
