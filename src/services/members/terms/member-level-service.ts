import { currentId, database } from '../../../database/database-helper';
import type { Bindable, Executor } from '../../../database/executor';
import { storeChange } from '../../../database/store-change';
import { S } from '../../../l10n/localization-service';
import { MemberLevel } from '../../../models/member-level';
import { integer, readList } from '../../../models/read-json';
import { debugLog } from '../../../utils/debug-logger';
import { objectOf } from '../../../utils/json';
import { localTimeText } from '../../../utils/local-time';
import { shared } from '../../../utils/registry';
import { NotAllowed } from '../../session/not-allowed';
import { PermissionService } from '../../session/permission-service';
import { askMembers, memberScript } from '../server-member';

const table = 'member_levels';

/** All of them in their order, those no longer given out too. Throws where they cannot be read. */
export async function readMemberLevels(): Promise<MemberLevel[]> {
  return readList(await database().query(`SELECT * FROM ${table} WHERE ${database().getMerchantIdWhereClause()} ORDER BY sort_order, id`, database().getMerchantIdWhereArgs()), MemberLevel.fromJson, '会员等级');
}

/** The shop's levels of members. What cannot be read is answered with none; what cannot be changed throws. */
export class MemberLevelService {
  getMemberLevelById(id: number): Promise<MemberLevel | null> {
    return first(`SELECT * FROM ${table} WHERE id = ? LIMIT 1`, [currentId(table, id)]);
  }

  getMemberLevels(): Promise<MemberLevel[]> {
    return orNone([], readMemberLevels);
  }

  async getActiveMemberLevels(): Promise<MemberLevel[]> {
    return (await this.getMemberLevels()).filter(({ status }) => status === 1);
  }

  /** That of a new member: the one marked so, else the first. */
  getDefaultLevel(): Promise<MemberLevel | null> {
    return first(`SELECT * FROM ${table} WHERE ${database().getMerchantIdWhereClause()} AND status = 1 ORDER BY is_default DESC, sort_order, id LIMIT 1`, database().getMerchantIdWhereArgs());
  }

  /** Answers its number. What is left out gets the usual value; a level without a code gets one. */
  addMemberLevel(values: Partial<MemberLevel> & Pick<MemberLevel, 'levelName'>): Promise<number> {
    return change('add member level', async (txn) => {
      const levelCode = values.levelCode || newCode();
      await refuseTakenCode(txn, levelCode, 0);
      const now = localTimeText();
      const level = MemberLevel.toJson({ ...MemberLevel.fromJson({}), ...values, id: null, levelCode, merchantId: database().currentMerchantIdInt!, createdAt: now, updatedAt: now });
      return (await storeChange(txn, table, 'INSERT', level as Record<string, Bindable>)).id;
    });
  }

  /** Writes these values and leaves the others, which somebody else may have changed since. */
  updateMemberLevel(givenId: number, changes: Partial<MemberLevel>): Promise<void> {
    return change('change member level', async (txn) => {
      const id = currentId(table, givenId);
      const columns = MemberLevel.columnsFor(changes.levelCode === undefined ? changes : { ...changes, levelCode: changes.levelCode || newCode() });
      if (columns.level_code) await refuseTakenCode(txn, String(columns.level_code), id);
      await update(txn, id, columns);
    });
  }

  /** The server, too, has to know that the former one no longer is. */
  setDefaultLevel(givenId: number): Promise<void> {
    return change('default member level', async (txn) => {
      const id = currentId(table, givenId);
      const former = await txn.query<{ id: number }>(`SELECT id FROM ${table} WHERE is_default = 1 AND id != ? AND ${database().getMerchantIdWhereClause()}`, [id, ...database().getMerchantIdWhereArgs()]);
      for (const level of former) await update(txn, level.id, { is_default: 0 });
      await update(txn, id, { is_default: 1 });
    });
  }

  /** How many members have the level, here or at the server; one that does not answer knows none. */
  async getMemberCountByLevel(level: Pick<MemberLevel, 'id' | 'levelCode'>): Promise<number> {
    const [here, there] = await Promise.all([countHere(database(), level), countOnServer(level)]);
    return Math.max(here, there);
  }

  /** Only a level that nobody has: answers how many members this till finds to have it after all. */
  deleteMemberLevel(givenId: number): Promise<number> {
    return change('delete member level', async (txn) => {
      const id = currentId(table, givenId);
      const [row] = await txn.query<{ level_code: string }>(`SELECT level_code FROM ${table} WHERE id = ?`, [id]);
      if (!row) return 0;
      const inUse = await countHere(txn, { id, levelCode: row.level_code });
      if (!inUse) await storeChange(txn, table, 'DELETE', { id }, { level_code: row.level_code });
      return inUse;
    });
  }
}

function change<T>(what: string, work: (txn: Executor) => Promise<T>): Promise<T> {
  const permissions = shared(PermissionService);
  if (!permissions.canEditMember && !permissions.hasPosPermission('settings', 'member_level')) return Promise.reject(new NotAllowed('rights.edit_members'));
  return database().transaction(what, work);
}

async function update(txn: Executor, id: number, columns: Record<string, Bindable>): Promise<void> {
  if (!(await storeChange(txn, table, 'UPDATE', { id, ...columns, updated_at: localTimeText() }))) throw new Error(S('member_management.level_gone'));
}

const newCode = (): string => `LV${Date.now()}`;

/** The server tells levels apart by their codes: two of one code would become one. */
async function refuseTakenCode(txn: Executor, code: string, id: number): Promise<void> {
  const [other] = await txn.query<{ name: string }>(`SELECT level_name AS name FROM ${table} WHERE lower(trim(level_code)) = lower(trim(?)) AND id != ?`, [code, id]);
  if (other) throw new Error(S('member_management.level_code_taken', { code, name: other.name }));
}

/** By the code only where a member has no number of a level. */
async function countHere(executor: Executor, { id, levelCode }: Pick<MemberLevel, 'id' | 'levelCode'>): Promise<number> {
  const [row] = await executor.query<{ count: number }>(
    `SELECT COUNT(*) AS count FROM members WHERE (level_id = ? OR (COALESCE(level_id, 0) = 0 AND member_level = ?)) AND ${database().getMerchantIdWhereClause()}`,
    [currentId(table, id), levelCode || null, ...database().getMerchantIdWhereArgs()],
  );
  return row!.count;
}

async function countOnServer({ id, levelCode }: Pick<MemberLevel, 'id' | 'levelCode'>): Promise<number> {
  const query = { action: 'check_level_members', merchant_id: database().currentMerchantIdInt ?? undefined, id: currentId(table, id) ?? 0, level_code: levelCode ?? '' };
  const { verdict, body } = await askMembers({ path: memberScript, query, timeouts: { connect: 5000, receive: 10_000 } });
  return verdict === 'accepted' ? (integer(objectOf(body.data)?.member_count) ?? 0) : 0;
}

const first = (sql: string, args: readonly Bindable[]): Promise<MemberLevel | null> =>
  orNone(null, async () => {
    const [row] = await database().query(sql, args);
    return row ? MemberLevel.fromJson(row) : null;
  });

async function orNone<T>(none: T, read: () => Promise<T>): Promise<T> {
  try {
    return await read();
  } catch (error) {
    debugLog(`⚠️ 加载会员等级失败: ${String(error)}`);
    return none;
  }
}
