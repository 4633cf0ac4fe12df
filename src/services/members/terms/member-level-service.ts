import { database } from '../../../database/database-helper';
import { MemberLevel } from '../../../models/member-level';
import { debugLog } from '../../../utils/debug-logger';

/** The shop's levels of members. What cannot be read is answered with none. */
export class MemberLevelService {
  getMemberLevelById(id: number): Promise<MemberLevel | null> {
    return first('SELECT * FROM member_levels WHERE id = ? LIMIT 1', [id]);
  }

  /** That of a new member: the one marked so, else the first. */
  getDefaultLevel(): Promise<MemberLevel | null> {
    return first(`SELECT * FROM member_levels WHERE ${database().getMerchantIdWhereClause()} AND status = 1 ORDER BY is_default DESC, sort_order, id LIMIT 1`, database().getMerchantIdWhereArgs());
  }
}

async function first(sql: string, args: readonly (string | number | null)[]): Promise<MemberLevel | null> {
  try {
    const [row] = await database().query(sql, args);
    return row ? MemberLevel.fromJson(row) : null;
  } catch (error) {
    debugLog(`⚠️ 加载会员等级失败: ${String(error)}`);
    return null;
  }
}
