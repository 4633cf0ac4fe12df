/*
 * Reads members, their usable coupons and their pictures out of the till's database. Lists of
 * whole pages and keyword searches go through membersWhere, which picks the rows in `members`
 * alone and then adds the level to them, while the lookups of one member go through findOne, which
 * also asks for the merchant and fetches the coupons. Most exported functions run inside attempt,
 * so a failed read is logged and looks like an empty result. membersWhere and readMembers throw
 * instead, for callers that must tell the two apart.
 */
import { currentId, database } from '../../database/database-helper';
import { type Bindable, places, type Row } from '../../database/executor';
import { containing, endingIn } from '../../database/like';
import { Member } from '../../models/member';
import { MemberCoupon } from '../../models/member-coupon';
import { readList } from '../../models/read-json';
import { debugLog } from '../../utils/debug-logger';
import { localTimeText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { SaleStore } from '../cart/sale-store';
import { meantOrder } from './meant-first';

export interface MemberPage {
  members: readonly Member[];
  totalCount: number;
  currentPage: number;
  pageSize: number;
  totalPages: number;
}

/**
 * The LEFT JOIN keeps a member whose level does not exist; the level's columns are then null.
 * Conditions put behind this text must name the table as `m`.
 */
const joined = `SELECT m.*, level.level_name, level.discount_rate, level.points_ratio, level.enable_member_price
  FROM members m LEFT JOIN member_levels level ON level.id = m.level_id`;

/** One damaged row costs only itself. */
const read = (rows: readonly Row[]): Member[] => readList(rows, Member.fromJson, '会员');

async function attempt<T>(what: string, otherwise: T, work: () => Promise<T>): Promise<T> {
  try {
    // The await has to stay: without it a rejected promise would leave the try before the catch
    // could see it.
    return await work();
  } catch (error) {
    debugLog(`❌ ${what}: ${String(error)}`);
    return otherwise;
  }
}

/** What a condition on `members` alone finds: whom the searched text means, then the newest. Throws where it cannot be read. */
export async function membersWhere(condition: string, args: readonly Bindable[], offset: number, limit: number, searched = ''): Promise<Member[]> {
  // The order carries its own placeholders whenever a text is searched, so its values have to be
  // bound wherever it is written.
  const { order, args: meant } = meantOrder(searched);
  // They are found in the table alone: what lies before them is not read.
  const found = `SELECT m.id FROM members m WHERE ${condition} ORDER BY ${order} LIMIT ? OFFSET ?`;
  // IN keeps no order, so the outer query sorts again by the same text. The values follow the
  // placeholders: the condition, the inner order, limit, offset, then the outer order once more.
  return read(await database().query(`${joined} WHERE m.id IN (${found}) ORDER BY ${order}`, [...args, ...meant, limit, offset, ...meant]));
}

/** A page of them, the newest first. Throws where it cannot be read. */
export async function readMembers(page: number, pageSize: number): Promise<Pick<MemberPage, 'members' | 'totalCount'>> {
  // Both reads run at once, and if either fails the whole page fails. Pages count from 1: page 3
  // of 20 skips 40 rows.
  const [[counted], members] = await Promise.all([
    database().query<{ count: number }>('SELECT COUNT(*) AS count FROM members WHERE status = 1'),
    membersWhere('status = 1', [], (page - 1) * pageSize, pageSize),
  ]);
  return { members, totalCount: counted?.count ?? 0 };
}

/**
 * The total covers all members in use, not just this page: 45 of them at 20 a page make 3 pages,
 * the last one holding 5.
 */
export function getMembers(page = 1, pageSize = 20): Promise<MemberPage> {
  // The answer after a failure names page 1, whichever page was asked for.
  const nobody = { members: [], totalCount: 0, currentPage: 1, pageSize, totalPages: 0 };
  return attempt('获取会员列表失败', nobody, async () => {
    const { members, totalCount } = await readMembers(page, pageSize);
    return { members, totalCount, currentPage: page, pageSize, totalPages: Math.ceil(totalCount / pageSize) };
  });
}

/** By a part of name, phone or card number. */
export function searchMembers(keyword: string): Promise<Member[]> {
  const part = containing(keyword);
  // The brackets matter: AND binds tighter than OR, so without them a phone or card number would
  // also find members out of use.
  const condition = `status = 1 AND (member_name LIKE ? ESCAPE '\\' OR phone LIKE ? ESCAPE '\\' OR member_no LIKE ? ESCAPE '\\')`;
  return attempt('搜索会员失败', [], () => membersWhere(condition, [part, part, part], 0, 100, keyword));
}

/**
 * At most ten, the newest first.
 */
export function searchMembersByPhoneSuffix(digits: string): Promise<Member[]> {
  return attempt('按手机尾号查询会员失败', [], async () => read(await database().query(`${joined} WHERE m.status = 1 AND m.phone LIKE ? ESCAPE '\\' ORDER BY m.created_at DESC LIMIT 10`, [endingIn(digits)])));
}

export const getMemberByCardNo = (cardNo: string): Promise<Member | null> => findOne('m.member_no = ?', cardNo);
export const getMemberByPhone = (phone: string): Promise<Member | null> => findOne('m.phone = ?', phone);
export const getMemberById = (id: number): Promise<Member | null> => findOne('m.id = ?', id);

/** With the coupons that can be used. */
function findOne(condition: string, key: Bindable): Promise<Member | null> {
  // An empty text could match a member whose card number or phone is stored empty, so it finds
  // nobody and no query is made.
  if (key === '') return Promise.resolve(null);
  return attempt('获取会员失败', null, async () => {
    const where = `${condition} AND m.status = 1 AND ${database().getMerchantIdWhereClause({ tableAlias: 'm' })}`;
    // The key's placeholder comes before those of the merchant condition, and the values must keep
    // that order.
    const [row] = await database().query(`${joined} WHERE ${where} LIMIT 1`, [key, ...database().getMerchantIdWhereArgs()]);
    if (!row) return null;
    // A failure while reading coupons ends as an empty list in usableCoupons, so it does not cost
    // the member found here.
    return { ...Member.fromJson(row), coupons: await usableCoupons(Number(row.id)) };
  });
}

/** Those that a member holds, and that no order and no sale set aside has used. One without a time of day lasts to the end of its day. */
export function usableCoupons(memberId: number): Promise<MemberCoupon[]> {
  return attempt('加载会员优惠券失败', [], async () => {
    // Times are compared as text, so both sides must be written alike. T sorts after a space: a
    // coupon that ended at 09:00 today, left with its T, would still pass at 18:30. A missing or
    // empty end time never expires.
    const rows = await database().query(
      `SELECT id, member_id, template_id AS coupon_id, COALESCE(coupon_name, coupon_code, '') AS name, coupon_type AS type, discount_value, min_amount, max_discount,
         end_time AS expiry_date, 1 AS status, used_at, issue_date AS created_at
       FROM coupons WHERE member_id = ? AND status = 'unused'
         AND (COALESCE(end_time, '') = '' OR (CASE WHEN length(end_time) = 10 THEN end_time || ' 23:59:59' ELSE replace(end_time, 'T', ' ') END) > ?)
       ORDER BY issue_date DESC`,
      [memberId, localTimeText().replace('T', ' ')],
    );
    // If this fails, no coupon is offered at all, rather than one that a sale set aside may hold.
    const promised = await shared(SaleStore).promisedCoupons();
    return readList(rows, MemberCoupon.fromJson, '会员优惠券').filter(({ id }) => !promised.has(id!));
  });
}

/** The picture by which a member is known: an address, or a file of the till. */
export function getMemberFace({ id, memberNo }: Pick<Member, 'id' | 'memberNo'>): Promise<string | null> {
  return attempt('获取会员人脸数据失败', null, async () => {
    // A row with the member's card number wins over one that only has the id. Empty card numbers
    // are kept out, or members without a card would share a picture.
    const rows = await database().query<{ face_image: string | null }>(
      `SELECT face_image FROM member_faces WHERE (member_no = ? AND member_no <> '' OR member_id = ?) AND ${database().getMerchantIdWhereClause()} ORDER BY member_no = ? DESC LIMIT 1`,
      [memberNo, currentId('members', id), ...database().getMerchantIdWhereArgs(), memberNo],
    );
    return rows[0]?.face_image || null;
  });
}

/** Those of several members, by the members' ids; empty for who has none. */
export function getMemberFaces(members: readonly Member[]): Promise<ReadonlyMap<number, string>> {
  return attempt('获取会员人脸数据失败', new Map(), async () => {
    const cards = members.map(({ memberNo }) => memberNo).filter(Boolean);
    const ids = members.map(({ id }) => currentId('members', id));
    const rows = await database().query<{ member_no: string | null; member_id: number; face_image: string }>(
      `SELECT member_no, member_id, face_image FROM member_faces WHERE face_image <> '' AND (member_no IN (${places(cards)}) OR member_id IN (${places(ids)})) AND ${database().getMerchantIdWhereClause()}`,
      [...cards, ...ids, ...database().getMerchantIdWhereArgs()],
    );
    // The same preference as for a single face: the card number first, the id only if no row has
    // that card.
    const find = ({ id, memberNo }: Member) => rows.find(({ member_no }) => member_no && member_no === memberNo) ?? rows.find(({ member_id }) => member_id === currentId('members', id));
    // Members without an id are left out, and the key is the id as the caller holds it, not what
    // currentId gives. After a failure the map has no entries, so a lookup can give undefined as
    // well as an empty text.
    return new Map(members.flatMap((member) => (member.id === null ? [] : [[member.id, find(member)?.face_image ?? ''] as const])));
  });
}
