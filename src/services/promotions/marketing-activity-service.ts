import { compareStructural } from 'mobx';
import { currentId, database } from '../../database/database-helper';
import type { DatabaseConnection } from '../../database/connection';
import type { Values } from '../../database/executor';
import { S } from '../../l10n/localization-service';
import { activityFields, MarketingActivity } from '../../models/marketing-activity';
import { integer, type JsonRecord, readList } from '../../models/read-json';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { objectOf } from '../../utils/json';
import { localTimeText } from '../../utils/local-time';
import { isKnownToServer } from '../sync/known-to-server';
import { callServer, type ServerRequest } from '../sync/server-client';
import { readActivity } from './activity';
import { withEdit } from './activity-rule';

const script = '/backend/merchant-backend/api/marketing.php';

/** The lists of a rule that name records. */
const namedInRules = { selectedProducts: 'products', comboProducts: 'products', giftProducts: 'products', selectedCategories: 'product_categories', selectedMemberLevels: 'member_levels', selectedMembers: 'members' } as const;

/** The shop's marketing activities: changed on the server first, then here. The till prices by them at once. */
export class MarketingActivityService {
  /** The activity whose making got no answer, and which ones this till knew before: by now it may have been fetched. */
  private unanswered: { books: DatabaseConnection; facts: Facts; known: ReadonlySet<unknown> } | null = null;
  /** Why the last change was not made, in the server's words. */
  refusal = '';

  /** The most important first, also those that do not run. Throws where they cannot be read. */
  async readActivities(): Promise<MarketingActivity[]> {
    const rows = await database().query(`SELECT * FROM promotions WHERE ${database().getMerchantIdWhereClause()} ORDER BY priority DESC, id DESC`, database().getMerchantIdWhereArgs());
    return readList(rows, MarketingActivity.fromJson, '营销活动');
  }

  async createActivity(wanted: MarketingActivity): Promise<boolean> {
    const books = await database().database();
    const activity = await this.uploaded(wanted);
    if (!activity) return false;
    const listed = await this.listed('创建');
    if (!listed) return false;
    // An earlier attempt may have made it without an answer; a second one would be taken off every order again.
    const facts = factsOf(MarketingActivity.toJson(activity));
    const { unanswered } = this;
    const isAgain = unanswered?.books === books && compareStructural(unanswered.facts, facts);
    const known = isAgain ? unanswered.known : new Set((await books.query('SELECT id FROM promotions')).map(({ id }) => id));
    this.unanswered = { books, facts, known };
    const made = listed.find((row) => !known.has(integer(row.id)) && compareStructural(factsOf(row), facts));
    const answer = made ? { data: made } : await this.accepted('创建', { method: 'POST', query: { action: 'add' }, body: MarketingActivity.toJson({ ...activity, id: null }) });
    if (!answer) return false;
    this.unanswered = null;
    const id = integer(objectOf(answer.data)?.id);
    const now = localTimeText();
    const row = { ...(id !== null && { id }), merchant_id: database().currentMerchantIdStr, ...ownColumns(activity), ...columnsFrom(activity.promotionRule, null), used_times: 0, created_at: now, updated_at: now };
    await mirrored(books, '保存', () => books.insert('promotions', row, 'replace'));
    return true;
  }

  /**
   * Takes it as its editor had it untouched, and at each attempt to save it: one without an answer may have been heeded. What
   * was never changed there stays as the office has it at this moment. What was cleared is sent as an empty text, or the
   * server would keep it.
   */
  async updateActivity(opened: MarketingActivity, ...attempts: readonly MarketingActivity[]): Promise<boolean> {
    const books = await database().database();
    const listed = await this.listed('更新');
    if (!listed) return false;
    const row = listed.find(({ id }) => integer(id) === opened.id);
    const now = row ? MarketingActivity.fromJson(row) : opened;
    const activity = await this.uploaded(attempts.reduce((merged, attempt, index) => withEdit(merged, attempts[index - 1] ?? opened, attempt), now));
    if (!activity) return false;
    const changed = columnsFrom(activity.promotionRule, now.promotionRule ?? {});
    const body = { time_preset: '', recurring_config: '', ...MarketingActivity.toJson(activity), status: row?.status, description: row?.description, ...changed };
    if (!(await this.accepted('更新', { method: 'PUT', query: { action: 'update' }, body }))) return false;
    await mirrored(books, '更新', async () => {
      // It can lag behind the server's rule, which an attempt without an answer has changed already.
      const [own] = await books.query('SELECT promotion_rule FROM promotions WHERE id = ?', [activity.id]);
      const columns = columnsFrom(activity.promotionRule, MarketingActivity.fromJson(own ?? {}).promotionRule ?? {});
      await books.update('promotions', { ...ownColumns(activity), ...columns, updated_at: localTimeText() }, 'id = ?', [activity.id]);
    });
    return true;
  }

  async deleteActivity(id: number): Promise<boolean> {
    const books = await database().database();
    if (!(await this.accepted('删除', { method: 'DELETE', query: { action: 'delete', id: String(id) } }))) return false;
    return mirrored(books, '删除', () => books.delete('promotions', 'id = ?', [id]));
  }

  /** The server's activities as they are now; null where it does not tell. */
  private async listed(what: string): Promise<JsonRecord[] | null> {
    const answer = await this.accepted(what, { query: { action: 'get_list', page: 1, page_size: 500, pageSize: 500, size: 500 } });
    return answer && readList(objectOf(answer.data)?.list ?? answer.data, (row) => row, '营销活动');
  }

  /** The same with the server's numbers of what its rule names; null where the server does not know all of it yet. */
  private async uploaded(activity: MarketingActivity): Promise<MarketingActivity | null> {
    const rule = activity.promotionRule ?? {};
    const lists = Object.entries(namedInRules).flatMap(([name, table]) => (Array.isArray(rule[name]) ? { name, table, entries: rule[name] as unknown[] } : []));
    const records = lists.flatMap(({ table, entries }) => entries.flatMap((id) => (typeof id === 'number' ? { table, id } : [])));
    if (!(await isKnownToServer(records))) return (this.refusal = S('marketing.dialog.not_uploaded')), null;
    const numbered = lists.map(({ name, table, entries }) => [name, entries.map((id) => (typeof id === 'number' ? currentId(table, id) : id))]);
    return { ...activity, promotionRule: activity.promotionRule && { ...rule, ...Object.fromEntries(numbered) } };
  }

  /** What the server said it has done; null where it has not, or where nobody knows. */
  private async accepted(what: string, request: Omit<ServerRequest, 'path'>): Promise<JsonRecord | null> {
    const { verdict, body, message } = await callServer({ path: script, ...request });
    if (verdict === 'accepted') return body;
    this.refusal = message;
    debugLog(`❌ [营销活动] ${what}失败: ${message || '未知错误'}`);
    return null;
  }
}

/** What two activities that say the same have in common. */
function factsOf(row: JsonRecord) {
  const { name, type, rule, start, end } = readActivity(row) ?? {};
  return { name, type, rule, start, end };
}

type Facts = ReturnType<typeof factsOf>;

/** What the server has done stands; where it cannot be stored here, the next download brings it. */
async function mirrored(books: DatabaseConnection, what: string, write: () => Promise<unknown>): Promise<boolean> {
  // By the time of the answer another merchant's file can be open.
  if (!books.isOpen) return false;
  try {
    await write();
    return true;
  } catch (error) {
    debugLog(`⚠️ [营销活动] 本地${what}失败（不影响云端）: ${errorText(error)}`);
    return false;
  }
}

function ownColumns(activity: MarketingActivity): Values {
  const { timePreset, promotionRule } = activity;
  const isWeekly = timePreset === '1week';
  return {
    ...activityFields.toRow(activity),
    priority: integer(promotionRule?.priority) ?? 0,
    is_recurring: Number(isWeekly || promotionRule?.isRecurring === true),
    recurring_type: isWeekly ? 'weekly' : 'none',
  };
}

/** Columns that say again what stands in the rule, and are read before it: those whose part of the rule has changed. */
function columnsFrom(rule: JsonRecord | null, before: JsonRecord | null): Values {
  const has = (...names: string[]): boolean => !before || names.some((name) => !compareStructural(rule?.[name] ?? null, before[name] ?? null));
  const members = rule?.memberScope;
  return {
    ...(has('minAmount') && { min_amount: Number(rule?.minAmount ?? 0) }),
    ...(has('maxDiscount') && { max_discount: rule?.maxDiscount == null ? null : Number(rule.maxDiscount) }),
    ...(has('productScope', 'selectedProducts', 'selectedCategories') && { product_scope: String(rule?.productScope ?? 'all'), applicable_products: null }),
    ...(has('memberScope') && { member_scope: Array.isArray(members) && members.length ? members.join(',') : 'all' }),
  };
}
