import { MemberCoupon } from './member-coupon';
import { filledText, given, integer, type JsonRecord, readList, real, text } from './read-json';
import { field, RecordFields, type RecordOf } from './record-fields';

/** A card with a number of visits. */
export interface MemberCard {
  id: number | null;
  memberId: number | null;
  cardConfigId: number | null;
  name: string;
  totalTimes: number;
  remainingTimes: number;
  expiryDate: string | null;
  status: number;
  createdAt: string | null;
}

/** Whether the member gets the price for members of the shop's customer groups, as the server last said. */
interface GroupPrice {
  /** "NONE" without a record of the member, "PENDING" while it is decided. */
  groupPriceState: string;
  groupPriceCanEnjoy: boolean;
  groupPriceNeedVerify: boolean;
  groupPriceAlias: string | null;
  groupPriceExpiry: string | null;
  groupPriceDaysLeft: number;
  groupPriceMessage: string | null;
  groupPriceIsOfficial: boolean;
  groupPriceInOfficialGroup: boolean;
  groupPriceOfficialGroupAlias: string | null;
}

const yes = (value: unknown): boolean => value === true || (typeof value === 'number' && value !== 0) || ['true', '1'].includes(String(value).toLowerCase());

function readGroupPrice(value: unknown): GroupPrice {
  const group = value && typeof value === 'object' && !Array.isArray(value) ? (value as JsonRecord) : {};
  const official = yes(group.is_official);
  return {
    groupPriceState: filledText(group.state) ?? 'NONE',
    groupPriceCanEnjoy: yes(group.can_enjoy),
    groupPriceNeedVerify: yes(group.need_verify),
    groupPriceAlias: filledText(group.group_alias),
    groupPriceExpiry: filledText(group.expiry),
    groupPriceDaysLeft: integer(group.days_left) ?? 0,
    groupPriceMessage: filledText(group.message),
    groupPriceIsOfficial: official,
    groupPriceInOfficialGroup: 'in_official_group' in group ? yes(group.in_official_group) : official,
    groupPriceOfficialGroupAlias: filledText(group.official_group_alias),
  };
}

const readCard = (map: JsonRecord): MemberCard => ({
  id: integer(map.id),
  memberId: integer(map.member_id ?? map.memberId),
  cardConfigId: integer(map.card_config_id ?? map.cardConfigId),
  name: text(map.name) ?? '',
  totalTimes: integer(map.total_times ?? map.totalTimes) ?? 0,
  remainingTimes: integer(map.remaining_times ?? map.remainingTimes) ?? 0,
  expiryDate: text(map.expiry_date ?? map.expiryDate),
  status: integer(map.status) ?? 1,
  createdAt: text(map.created_at ?? map.createdAt),
});

const genders: Readonly<Record<string, string>> = { male: 'male', 男: 'male', m: 'male', 1: 'male', female: 'female', 女: 'female', f: 'female', 2: 'female' };

export const normalizeGender = (gender: unknown): string => genders[String(gender ?? '').toLowerCase()] ?? 'unknown';

/** Servers send a percentage, tables a fraction. */
function fraction(value: unknown): number | null {
  const rate = real(value);
  return rate !== null && rate > 1 ? rate / 100 : rate;
}

/** A database that knows no empty date writes zeros. */
const date = (value: unknown): string | null => (text(value)?.startsWith('0000') ? null : text(value));

/** A member's card; a wholesale customer has one too. Amounts are in yuan. */
const list = {
  id: field(integer, { sent: 'id' }),
  name: field(text, { column: 'member_name', otherwise: '', edited: true }),
  phone: field(filledText, { edited: true }),
  avatar: field(text, { sent: 'avatar' }),
  gender: field(text, { edited: true }),
  birthday: field((value) => date(value) || null, { edited: true }),
  idCard: field(text),
  email: field(text),
  address: field(text, { edited: true }),
  merchantId: field(integer, { sent: 'merchant_id' }),
  levelId: field(integer, { edited: true }),
  levelName: field(text, { column: [] }),
  /** The level's discount as a fraction: 0.85 takes 15 % off; null without one. */
  discountRate: field(fraction, { column: [] }),
  /** Whether the level has member prices. */
  enableMemberPrice: field(integer, { column: [] }),
  /** Principal and gift together. */
  balance: field(real, { column: 'total_balance', otherwise: 0, sent: 'total_balance' }),
  principalBalance: field(real, { otherwise: 0, sent: 'principal_balance' }),
  giftBalance: field(real, { otherwise: 0, sent: 'gift_balance' }),
  /** What can be spent. */
  points: field(real, { column: 'available_points', otherwise: 0, sent: 'available_points' }),
  /** The card's number, by which its money moves. */
  memberNo: field(text, { names: ['member_no', 'card_no', 'cardNo'], edited: true }),
  cardType: field(text, { column: 'member_level', edited: true }),
  cardStatus: field(text, { column: [] }),
  cardExpiryDate: field(date, { edited: true }),
  totalConsumption: field(real, { column: 'total_amount', otherwise: 0, sent: 'total_amount' }),
  consumptionCount: field(integer, { column: 'total_times', otherwise: 0, sent: 'total_times' }),
  averageConsumption: field(real, { column: [], otherwise: 0 }),
  debt: field(real, { names: ['debt', 'arrears'], otherwise: 0, sent: 'debt' }),
  creditLimit: field(real, { otherwise: 0, edited: true }),
  payPassword: field(text, { edited: true }),
  payPasswordEnabled: field((value) => integer(value) === 1, { otherwise: false, edited: true }),
  wechatOpenid: field(text, { sent: 'wechat_openid' }),
  alipayUserid: field(text, { sent: 'alipay_userid' }),
  wechatUnionid: field(text, { sent: 'wechat_unionid' }),
  serviceOpenid: field(text, { sent: 'service_openid' }),
  tags: field(text, { edited: true }),
  cards: field((value) => (Array.isArray(value) ? readList(value, readCard, '会员卡') : null), { column: [] }),
  /** Those not yet used. */
  coupons: field((value) => (Array.isArray(value) ? readList(value, MemberCoupon.fromJson, '会员优惠券') : null), { column: [] }),
  /** 1 = active. */
  status: field(integer, { otherwise: 1, edited: true }),
  remarks: field(text, { edited: true }),
  createdAt: field(text),
  updatedAt: field(text),
  lastConsumeAt: field(text, { sent: 'last_consume_at' }),
};

export const memberFields = new RecordFields(list);

export interface Member extends RecordOf<typeof list>, GroupPrice {}

function read(map: JsonRecord): Member {
  const member = memberFields.fromJson(map);
  const group = readGroupPrice(map.group_price);
  const isWithheld = group.groupPriceState !== 'NONE' && !group.groupPriceCanEnjoy;
  return { ...group, ...member, ...(isWithheld && noTerms) };
}

const noTerms = { discountRate: null, enableMemberPrice: 0 };

const groupPriceKeys = Object.keys(readGroupPrice(null)) as readonly (keyof GroupPrice)[];

const blank = read({});

export const Member = {
  create: (values: Partial<Member> & Pick<Member, 'name' | 'memberNo' | 'levelId' | 'phone'>): Member => ({ ...blank, ...values }),

  /** From a row of `members`, or from the server. */
  fromJson: read,

  /** A row for a member who is new to the table. What belongs to the level, to the server or to other tables is not in it. */
  toJson: (member: Member): Record<string, string | number> => ({
    ...given(memberFields.toNewRow(member)),
    gender: normalizeGender(member.gender),
    total_points: member.points,
    source: 'pos',
  }),

  /** What is null or left out stays as it was. */
  copyWith: (member: Member, { clearMemberDiscount = false, ...changes }: Partial<Member> & { clearMemberDiscount?: boolean }): Member => ({
    ...member,
    ...given(changes),
    ...(clearMemberDiscount && noTerms),
  }),

  /** The member, with what the server has said of the group's price to another copy. */
  judgedLike: (member: Member, judged: Member): Member =>
    judged.groupPriceState === 'NONE' ? member : { ...member, ...Object.fromEntries(groupPriceKeys.map((key) => [key, judged[key]])), ...(!judged.groupPriceCanEnjoy && noTerms) },

  hasGroupPrice: ({ groupPriceState }: Member): boolean => groupPriceState !== 'NONE',
};
