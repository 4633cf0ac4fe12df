import { MemberCoupon } from './member-coupon';
import { filledText, given, integer, type JsonRecord, readList, real, text } from './read-json';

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

/** A member's card; a wholesale customer has one too. Amounts are in yuan. */
export interface Member extends GroupPrice {
  id: number | null;
  name: string;
  phone: string | null;
  avatar: string | null;
  gender: string | null;
  birthday: string | null;
  idCard: string | null;
  email: string | null;
  address: string | null;
  merchantId: number | null;
  levelId: number | null;
  levelName: string | null;
  /** The level's discount as a fraction: 0.85 takes 15 % off; null without one. */
  discountRate: number | null;
  /** Whether the level has member prices. */
  enableMemberPrice: number | null;
  /** Principal and gift together. */
  balance: number;
  principalBalance: number;
  giftBalance: number;
  /** What can be spent. */
  points: number;
  /** The card's number, by which its money moves. */
  memberNo: string | null;
  cardType: string | null;
  cardStatus: string | null;
  cardExpiryDate: string | null;
  totalConsumption: number;
  consumptionCount: number;
  averageConsumption: number;
  debt: number;
  creditLimit: number;
  payPassword: string | null;
  payPasswordEnabled: boolean;
  wechatOpenid: string | null;
  alipayUserid: string | null;
  wechatUnionid: string | null;
  serviceOpenid: string | null;
  tags: string | null;
  cards: readonly MemberCard[] | null;
  /** Those not yet used. */
  coupons: readonly MemberCoupon[] | null;
  /** 1 = active. */
  status: number;
  remarks: string | null;
  createdAt: string | null;
  updatedAt: string | null;
  lastConsumeAt: string | null;
}

const genders: Readonly<Record<string, string>> = { male: 'male', 男: 'male', m: 'male', '1': 'male', female: 'female', 女: 'female', f: 'female', '2': 'female' };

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

/** Servers send a percentage, tables a fraction. */
function fraction(rate: number | null): number | null {
  return rate !== null && rate > 1 ? rate / 100 : rate;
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

function read(map: JsonRecord): Member {
  const group = readGroupPrice(map.group_price);
  const withheld = group.groupPriceState !== 'NONE' && !group.groupPriceCanEnjoy;
  return {
    ...group,
    id: integer(map.id),
    name: text(map.member_name ?? map.name) ?? '',
    phone: filledText(map.phone),
    avatar: text(map.avatar),
    gender: text(map.gender),
    birthday: text(map.birthday),
    idCard: text(map.id_card ?? map.idCard),
    email: text(map.email),
    address: text(map.address),
    merchantId: integer(map.merchant_id ?? map.merchantId),
    levelId: integer(map.level_id ?? map.levelId),
    levelName: text(map.level_name ?? map.levelName),
    discountRate: withheld ? null : fraction(real(map.discount_rate ?? map.discountRate)),
    enableMemberPrice: withheld ? 0 : integer(map.enable_member_price ?? map.enableMemberPrice),
    balance: real(map.total_balance ?? map.balance) ?? 0,
    principalBalance: real(map.principal_balance ?? map.principalBalance) ?? 0,
    giftBalance: real(map.gift_balance ?? map.giftBalance) ?? 0,
    points: real(map.available_points ?? map.points) ?? 0,
    memberNo: text(map.member_no ?? map.card_no ?? map.cardNo),
    cardType: text(map.member_level ?? map.card_type ?? map.cardType),
    cardStatus: text(map.card_status ?? map.cardStatus),
    cardExpiryDate: text(map.card_expiry_date ?? map.cardExpiryDate),
    totalConsumption: real(map.total_amount ?? map.total_consumption ?? map.totalConsumption) ?? 0,
    consumptionCount: integer(map.total_times ?? map.consumption_count ?? map.consumptionCount) ?? 0,
    averageConsumption: real(map.average_consumption ?? map.averageConsumption) ?? 0,
    debt: real(map.debt ?? map.arrears) ?? 0,
    creditLimit: real(map.credit_limit ?? map.creditLimit) ?? 0,
    payPassword: text(map.pay_password ?? map.payPassword),
    payPasswordEnabled: integer(map.pay_password_enabled ?? map.payPasswordEnabled) === 1,
    wechatOpenid: text(map.wechat_openid ?? map.wechatOpenid),
    alipayUserid: text(map.alipay_userid ?? map.alipayUserid),
    wechatUnionid: text(map.wechat_unionid ?? map.wechatUnionid),
    serviceOpenid: text(map.service_openid ?? map.serviceOpenid),
    tags: text(map.tags),
    cards: Array.isArray(map.cards) ? readList(map.cards, readCard, '会员卡') : null,
    coupons: Array.isArray(map.coupons) ? readList(map.coupons, MemberCoupon.fromJson, '会员优惠券') : null,
    status: integer(map.status) ?? 1,
    remarks: text(map.remarks),
    createdAt: text(map.created_at ?? map.createdAt),
    updatedAt: text(map.updated_at ?? map.updatedAt),
    lastConsumeAt: text(map.last_consume_at ?? map.lastConsumeAt),
  };
}

const blank = read({});

export const Member = {
  create: (values: Partial<Member> & Pick<Member, 'name' | 'memberNo' | 'levelId' | 'phone'>): Member => ({ ...blank, ...values }),

  /** From a row of `members`, or from the server. */
  fromJson: read,

  /** A row of `members`. What belongs to the level, to the server or to other tables is not written. */
  toJson: (member: Member): Record<string, unknown> => ({
    ...given({ id: member.id }),
    merchant_id: member.merchantId ?? 0,
    member_no: member.memberNo ?? '',
    member_name: member.name,
    phone: member.phone ?? '',
    gender: genders[member.gender?.toLowerCase() ?? ''] ?? 'unknown',
    ...(member.birthday && member.birthday !== '0000-00-00' && { birthday: member.birthday }),
    ...given({ id_card: member.idCard, address: member.address, avatar: member.avatar }),
    member_level: member.cardType ?? 'ordinary',
    ...given({ level_id: member.levelId }),
    total_points: member.points,
    available_points: member.points,
    principal_balance: member.principalBalance,
    gift_balance: member.giftBalance,
    total_balance: member.balance,
    total_amount: member.totalConsumption,
    total_times: member.consumptionCount,
    ...(member.debt > 0 && { debt: member.debt }),
    ...(member.creditLimit > 0 && { credit_limit: member.creditLimit }),
    ...given({ last_consume_at: member.lastConsumeAt, pay_password: member.payPassword }),
    pay_password_enabled: Number(member.payPasswordEnabled),
    ...given({ wechat_openid: member.wechatOpenid, alipay_userid: member.alipayUserid, wechat_unionid: member.wechatUnionid, service_openid: member.serviceOpenid, tags: member.tags }),
    status: member.status,
    ...given({ remarks: member.remarks, card_expiry_date: member.cardExpiryDate, email: member.email, created_at: member.createdAt, updated_at: member.updatedAt }),
    source: 'pos',
  }),

  /** What is null or left out stays as it was. */
  copyWith: (member: Member, { clearMemberDiscount = false, ...changes }: Partial<Member> & { clearMemberDiscount?: boolean }): Member => ({
    ...member,
    ...given(changes),
    ...(clearMemberDiscount && { discountRate: null, enableMemberPrice: 0 }),
  }),

  hasGroupPrice: ({ groupPriceState }: Member): boolean => groupPriceState !== 'NONE',
};
