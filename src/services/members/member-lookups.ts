import { database } from '../../database/database-helper';
import type { Bindable, Row } from '../../database/executor';
import { containing } from '../../database/like';
import { Member } from '../../models/member';
import { MemberCoupon } from '../../models/member-coupon';
import { readList } from '../../models/read-json';
import { debugLog } from '../../utils/debug-logger';
import { localTimeText } from '../../utils/local-time';

export interface MemberPage {
  members: readonly Member[];
  totalCount: number;
  currentPage: number;
  pageSize: number;
  totalPages: number;
}

const joined = `SELECT m.*, level.level_name, level.discount_rate, level.points_ratio, level.enable_member_price
  FROM members m LEFT JOIN member_levels level ON level.id = m.level_id`;

/** One damaged row costs only itself. */
const read = (rows: readonly Row[]): Member[] => readList(rows, Member.fromJson, '会员');

async function attempt<T>(what: string, otherwise: T, work: () => Promise<T>): Promise<T> {
  try {
    return await work();
  } catch (error) {
    debugLog(`❌ ${what}: ${String(error)}`);
    return otherwise;
  }
}

export function getMembers(page = 1, pageSize = 20): Promise<MemberPage> {
  const nobody = { members: [], totalCount: 0, currentPage: 1, pageSize, totalPages: 0 };
  return attempt('获取会员列表失败', nobody, async () => {
    const [counted] = await database().query<{ count: number }>('SELECT COUNT(*) AS count FROM members WHERE status = 1');
    const rows = await database().query(`${joined} WHERE m.status = 1 ORDER BY m.created_at DESC, m.id DESC LIMIT ? OFFSET ?`, [pageSize, (page - 1) * pageSize]);
    const totalCount = counted?.count ?? 0;
    return { members: read(rows), totalCount, currentPage: page, pageSize, totalPages: Math.ceil(totalCount / pageSize) };
  });
}

/** By a part of name, phone or card number; the newest first. */
export function searchMembers(keyword: string): Promise<Member[]> {
  const part = containing(keyword);
  const condition = `m.status = 1 AND (m.member_name LIKE ? ESCAPE '\\' OR m.phone LIKE ? ESCAPE '\\' OR m.member_no LIKE ? ESCAPE '\\')`;
  return attempt('搜索会员失败', [], async () => read(await database().query(`${joined} WHERE ${condition} ORDER BY m.created_at DESC LIMIT 100`, [part, part, part])));
}

export function searchMembersByPhoneSuffix(digits: string): Promise<Member[]> {
  return attempt('按手机尾号查询会员失败', [], async () => {
    const ending = containing(digits).slice(0, -1);
    return read(await database().query(`${joined} WHERE m.status = 1 AND m.phone LIKE ? ESCAPE '\\' ORDER BY m.created_at DESC LIMIT 10`, [ending]));
  });
}

export const getMemberByCardNo = (cardNo: string): Promise<Member | null> => findOne('m.member_no = ?', cardNo);
export const getMemberByPhone = (phone: string): Promise<Member | null> => findOne('m.phone = ?', phone);
export const getMemberById = (id: number): Promise<Member | null> => findOne('m.id = ?', id);

/** With the coupons that can be used. */
function findOne(condition: string, key: Bindable): Promise<Member | null> {
  if (key === '') return Promise.resolve(null);
  return attempt('获取会员失败', null, async () => {
    const where = `${condition} AND m.status = 1 AND ${database().getMerchantIdWhereClause({ tableAlias: 'm' })}`;
    const [row] = await database().query(`${joined} WHERE ${where} LIMIT 1`, [key, ...database().getMerchantIdWhereArgs()]);
    if (!row) return null;
    return { ...Member.fromJson(row), coupons: await usableCoupons(Number(row.id)) };
  });
}

/** Those that a member holds and has not used. One without a time of day lasts to the end of its day. */
export function usableCoupons(memberId: number): Promise<MemberCoupon[]> {
  return attempt('加载会员优惠券失败', [], async () => {
    const rows = await database().query(
      `SELECT id, member_id, template_id AS coupon_id, COALESCE(coupon_name, coupon_code, '') AS name, coupon_type AS type, discount_value, min_amount, max_discount,
         end_time AS expiry_date, 1 AS status, used_at, issue_date AS created_at
       FROM coupons WHERE member_id = ? AND status = 'unused'
         AND (COALESCE(end_time, '') = '' OR (CASE WHEN length(end_time) = 10 THEN end_time || ' 23:59:59' ELSE replace(end_time, 'T', ' ') END) > ?)
       ORDER BY issue_date DESC`,
      [memberId, localTimeText().replace('T', ' ')],
    );
    return readList(rows, MemberCoupon.fromJson, '会员优惠券');
  });
}
