import { database } from '../../../database/database-helper';
import { MemberLevel } from '../../../models/member-level';
import { debugLog } from '../../../utils/debug-logger';

/** The shop's levels of members. What cannot be read is answered with none. */
export class MemberLevelService {
  getMemberLevelById(id: number): Promise<MemberLevel | null> {
    return first('SELECT * FROM member_levels WHERE id = ? LIMIT 1', [id]);
  }

  /** All of them, those no longer given out too. */
  async getMemberLevels(): Promise<MemberLevel[]> {
    return (await read(`SELECT * FROM member_levels WHERE ${database().getMerchantIdWhereClause()} ORDER BY sort_order, id`, database().getMerchantIdWhereArgs())) ?? [];
  }

  /** That of a new member: the one marked so, else the first. */
  getDefaultLevel(): Promise<MemberLevel | null> {
    return first(`SELECT * FROM member_levels WHERE ${database().getMerchantIdWhereClause()} AND status = 1 ORDER BY is_default DESC, sort_order, id LIMIT 1`, database().getMerchantIdWhereArgs());
  }
}

const first = async (sql: string, args: readonly (string | number | null)[]): Promise<MemberLevel | null> => (await read(sql, args))?.[0] ?? null;

async function read(sql: string, args: readonly (string | number | null)[]): Promise<MemberLevel[] | null> {
  try {
    return (await database().query(sql, args)).map(MemberLevel.fromJson);
  } catch (error) {
    debugLog(`⚠️ 加载会员等级失败: ${String(error)}`);
    return null;
  }
}
