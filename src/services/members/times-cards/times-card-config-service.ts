/*
 * Reads and changes the shop's times card templates in the local database. Reading is a plain
 * query within the current merchant; adding, updating and deleting all pass through one function
 * that checks the right to edit members and opens the transaction. Inside it, storeChange writes
 * the row, with field names turned into column names first. Deleting is an update of the status,
 * so no row is removed here.
 */
import { currentId, database } from '../../../database/database-helper';
import type { Executor, Values } from '../../../database/executor';
import { storeChange } from '../../../database/store-change';
import { S } from '../../../l10n/localization-service';
import { readList } from '../../../models/read-json';
import { TimesCardTemplate } from '../../../models/times-card-template';
import { localTimeText } from '../../../utils/local-time';
import { shared } from '../../../utils/registry';
import { NotAllowed } from '../../session/not-allowed';
import { PermissionService } from '../../session/permission-service';

const table = 'member_times_card_config';

/** What can be said of a template; what is left out stays as it is. */
export type TemplateChanges = Partial<Omit<TimesCardTemplate, 'id' | 'bonusTimes'>>;

/** The kinds of times cards that the shop sells. Throws where they cannot be read or changed. */
export class TimesCardConfigService {
  async getActiveTimesCardTemplates(): Promise<TimesCardTemplate[]> {
    // The status may be stored as a number or as a word, and both count as on sale. The merchant
    // clause and its arguments belong together in the query.
    const condition = `status IN (1, 'active') AND ${database().getMerchantIdWhereClause()}`;
    return readList(await database().query(`SELECT * FROM ${table} WHERE ${condition} ORDER BY sort_order, id`, database().getMerchantIdWhereArgs()), TimesCardTemplate.fromJson, '次卡模板');
  }

  /** Answers its number. */
  addTimesCardTemplate(changes: TemplateChanges): Promise<number> {
    return change('add times card', async (txn) => {
      const now = localTimeText();
      // Columns that callers cannot set: TemplateChanges has no field that leads to them.
      const usual = { single_value: 0, total_value: 0, transfer_allowed: 0, refund_allowed: 0, partial_refund_rate: 100, bonus_times: 0, bonus_points: 0, stock_enabled: 0, sold_count: 0, sort_order: 0 };
      return (await storeChange(txn, table, 'INSERT', { merchant_id: database().currentMerchantIdInt, ...usual, ...columnsOf(changes), created_at: now, updated_at: now })).id;
    });
  }

  updateTimesCardTemplate(id: number, changes: TemplateChanges): Promise<void> {
    return change('change times card', async (txn) => {
      const stored = await storeChange(txn, table, 'UPDATE', { id: currentId(table, id), ...columnsOf(changes), updated_at: localTimeText() });
      // An update that found no row must not pass for a success, so the promise rejects.
      if (!stored) throw new Error(S('times_cards.template_gone'));
    });
  }

  /** It is only taken off sale: cards that were sold take their name and products from it. */
  deleteTimesCardTemplate(id: number): Promise<void> {
    // Zero matches neither status that getActiveTimesCardTemplates asks for, so the template
    // leaves the list.
    return this.updateTimesCardTemplate(id, { status: 0 });
  }
}

/**
 * The right is checked before a transaction is opened. Its lack comes back as a rejected promise,
 * not as a synchronous throw, so callers handle it like a failed write.
 */
function change<T>(what: string, work: (txn: Executor) => Promise<T>): Promise<T> {
  return shared(PermissionService).canEditMember ? database().transaction(what, work) : Promise.reject(new NotAllowed('rights.edit_members'));
}

function columnsOf(changes: TemplateChanges): Values {
  const columns = {
    card_name: changes.cardName,
    total_times: changes.totalTimes,
    sale_price: changes.salePrice,
    card_type: changes.cardType,
    validity_days: changes.validityDays,
    validity_type: changes.validityType,
    auto_clear_on_expire: changes.autoClearOnExpire,
    daily_use_limit: changes.dailyUseLimit,
    applicable_products: changes.applicableProducts,
    status: changes.status,
  };
  // Only undefined means "leave it"; null and zero are written. For example, { salePrice: 0 }
  // becomes { sale_price: 0 }, with no other column touched.
  return Object.fromEntries(Object.entries(columns).filter(([, value]) => value !== undefined)) as Values;
}
