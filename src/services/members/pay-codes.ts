/*
 * Turns a scanned string into the member who pays with it. The string is first sorted and checked
 * on the till, so a malformed or outdated code is refused before a request is sent. What passes
 * goes to the server just as it was scanned, and a member is answered only where the server
 * accepts it.
 */
import { database } from '../../database/database-helper';
import { S } from '../../l10n/localization-service';
import { Member } from '../../models/member';
import { integer } from '../../models/read-json';
import { objectOf } from '../../utils/json';
import { isMemberPayCode } from '../cart/scanned-code';
import { getMemberById } from './member-lookups';
import { askMembers } from './server-member';

/** Seconds for which an old code is good. */
const oldCodeLasts = 300;

type ParsedCode =
  | { format: 'new'; pay_code: string }
  | { format: 'old'; merchant_id: number; member_id: number; timestamp: number; sign: string }
  | { error: 'invalid_format' | 'expired'; message: string };

export type VerifiedPayCode = { success: true; member: Member } | { success: false; message: string };

function parseMemberPayCode(code: string): ParsedCode | null {
  if (!isMemberPayCode(code)) return null;
  if (!code.startsWith('MEMBER_')) return { format: 'new', pay_code: code };
  // `MEMBER_7_42_1700000000_ab` gives merchant 7, member 42, that time and the sign `ab`;
  // `MEMBER_7_42` leaves time and sign undefined and ends as malformed.
  const [, merchant, member, time, sign] = code.split('_');
  const [merchant_id, member_id, timestamp] = [merchant, member, time].map((part) => (part ? integer(part) : null));
  if (merchant_id == null || member_id == null || timestamp == null || sign === undefined) return { error: 'invalid_format', message: S('members.pay_code_malformed') };
  // Counted in whole seconds: a code aged exactly 300 still passes, one aged 301 does not.
  if (Math.floor(Date.now() / 1000) - timestamp > oldCodeLasts) return { error: 'expired', message: S('members.pay_code_old') };
  return { format: 'old', merchant_id, member_id, timestamp, sign };
}

/** Whose code it is, as the server says; it lets the member pay without a password, and is never logged. */
export async function verifyMemberPayCode(code: string): Promise<VerifiedPayCode> {
  const parsed = parseMemberPayCode(code);
  if (!parsed) return { success: false, message: S('members.pay_code_invalid') };
  if ('error' in parsed) return { success: false, message: parsed.message };
  const merchantId = database().currentMerchantIdStr;
  if (merchantId === null) return { success: false, message: S('members.shop_unknown') };
  const { verdict, body, message } = await askMembers({
    method: 'POST',
    path: '/backend/miniprogram/api/member_join.php',
    query: { merchant_id: merchantId, action: 'verifyPayCode' },
    multipart: [{ name: 'pay_code', text: code }],
    timeouts: { connect: 5000, send: 5000, receive: 5000 },
  });
  if (verdict === 'refused') return { success: false, message: message || S('members.pay_code_refused') };
  // Only an old code carries a member id to look up here. A new code, or an id that the till does
  // not know, takes the member from the server's answer.
  const known = parsed.format === 'old' ? await getMemberById(parsed.member_id) : null;
  const member = known ?? Member.fromJson(objectOf(body.data) ?? {});
  // Without both, nothing can be taken from the card.
  const isNamed = member.id !== null && !!member.memberNo?.trim();
  // A request without a clear verdict ends here too, even where the till has found the member
  // itself.
  return verdict === 'accepted' && isNamed ? { success: true, member } : { success: false, message: S('members.try_again') };
}
