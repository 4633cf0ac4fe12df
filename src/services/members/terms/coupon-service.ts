/*
 * Maintains a shop's coupon templates and gives members coupons made from them. Template changes
 * pass through one helper that checks the right to edit members and opens a transaction. Giving
 * out first checks the template, the members and the stock as a whole, then hands the members to a
 * shared long job that works in batches. Each batch reads the template and checks the stock again
 * inside its own transaction, because the first check can be outdated by then. What the job
 * counted is finally turned into a result with a message for the user.
 */
import { currentId, database } from '../../../database/database-helper';
import { type Bindable, type Executor, places } from '../../../database/executor';
import { storeChange } from '../../../database/store-change';
import { S } from '../../../l10n/localization-service';
import { CouponTemplate, couponTemplateFields } from '../../../models/coupon-template';
import { readList } from '../../../models/read-json';
import { debugLog } from '../../../utils/debug-logger';
import { errorText } from '../../../utils/error-text';
import { epochSeconds, localTimeText } from '../../../utils/local-time';
import { shared } from '../../../utils/registry';
import { NotAllowed } from '../../session/not-allowed';
import { PermissionService } from '../../session/permission-service';
import { LongJob } from '../../shell/long-job';

const table = 'coupon_templates';

/** Whom coupons are given to. */
export type Recipients = { type: 'allMembers' } | { type: 'byLevel'; levelIds: readonly number[] } | { type: 'specifiedMembers'; memberIds: readonly number[] };

/**
 * Coupons are issued by id; the name is for telling the user who got none.
 */
export interface Recipient {
  id: number;
  name: string;
}

export interface DistributionResult {
  /**
   * True as soon as one member got coupons, so failCount has to be read as well.
   */
  success: boolean;
  /** For the user. */
  message: string;
  /** Members. */
  successCount: number;
  failCount: number;
}

const refused = (message: string): DistributionResult => ({ success: false, message, successCount: 0, failCount: 0 });

/** So many members in one transaction: a sale never waits long for it. */
const together = 25;
const namedAtMost = 10;

/** The coupons that are being given out now. */
export const distribution = (): LongJob<Recipient> => shared(LongJob<Recipient>, 'coupons');

/**
 * The shop's kinds of coupons, and the coupons that members get of them. All of it is written here and uploaded later.
 * What can be neither read nor changed throws.
 */
export class CouponService {
  /** The newest first. */
  async getCouponTemplates(): Promise<CouponTemplate[]> {
    // Status 0 marks a deleted template. One with a status other than 0 and 1 stays in the list,
    // though distributeCoupons refuses it.
    const rows = await database().query(`SELECT * FROM ${table} WHERE status != 0 AND ${database().getMerchantIdWhereClause()}`, database().getMerchantIdWhereArgs());
    // The time is stored in more than one way.
    return readList(rows, CouponTemplate.fromJson, '优惠券模板').sort((one, other) => (other.createdAt ?? 0) - (one.createdAt ?? 0) || other.id! - one.id!);
  }

  /** Answers its number. */
  addCouponTemplate(values: Partial<CouponTemplate>): Promise<number> {
    return change('add coupon template', async (txn) => {
      // The empty record supplies defaults for what the caller leaves out. The id and the shop are
      // set after the caller's values, so neither can be passed in.
      const template = { ...CouponTemplate.fromJson({}), ...values, id: null, merchantId: database().currentMerchantIdInt! };
      const { id } = await storeChange(txn, table, 'INSERT', { ...couponTemplateFields.toNewRow(template), created_at: epochSeconds(), updated_at: epochSeconds() });
      return id;
    });
  }

  /** Writes these values and leaves the others. */
  updateCouponTemplate(id: number, changes: Partial<CouponTemplate>): Promise<void> {
    return change('update coupon template', async (txn) => {
      // A falsy answer means that no row took the change; throwing keeps an edit of a vanished
      // template from looking like a success.
      if (!(await storeChange(txn, table, 'UPDATE', { id: currentId(table, id), ...couponTemplateFields.columnsFor(changes), updated_at: epochSeconds() }))) throw new Error(S('member_management.coupon_gone'));
    });
  }

  /** It stays, marked as deleted: coupons that were given out refer to it. */
  deleteCouponTemplate(id: number): Promise<void> {
    // Status 0 is what getCouponTemplates filters out. The answer of storeChange is dropped, so
    // this method itself does not report a template that is missing.
    return change('delete coupon template', async (txn) => void (await storeChange(txn, table, 'DELETE', { id: currentId(table, id), status: 0, updated_at: epochSeconds() })));
  }

  /** Gives each of them so many coupons, or nobody any where there are too few. */
  async distributeCoupons(templateId: number, quantity: number, recipients: Recipients): Promise<DistributionResult> {
    // Stands before the try, so a missing right reaches the caller as NotAllowed, while the
    // obstacles below come back as a refused result.
    if (!shared(PermissionService).canEditMember) throw new NotAllowed('rights.edit_members');
    if (quantity <= 0) return refused(S('member_management.coupon_quantity_needed'));
    if (database().currentMerchantIdInt === null) return refused(S('member_management.coupon_no_shop'));
    if (distribution().isRunning) return refused(S('member_management.coupon_busy'));
    try {
      const template = await findTemplate(database(), templateId);
      if (!template) return refused(S('member_management.coupon_gone'));
      if (template.status !== 1) return refused(S('member_management.coupon_off'));
      const members = await membersOf(recipients);
      if (!members.length) return refused(S('member_management.coupon_nobody'));
      // Counted over all members before a batch starts: 2 coupons for 30 members need 60, and with
      // 100 in total and 50 issued only 50 are left, so the whole request is refused.
      const [needed, left] = [quantity * members.length, template.totalQuantity - template.issuedQuantity];
      if (needed > left) return refused(S('member_management.coupon_too_few', { needed, left }));
      const job = distribution();
      // 30 members make one batch of 25 and one of 5. Each has its own transaction, so a batch
      // that fails does not take back what an earlier one stored.
      await job.start(members, (part, { connection }) => connection.transaction('issue coupons', (txn) => issue(txn, templateId, part, quantity)), { together });
      return outcomeOf(job, quantity);
    } catch (error) {
      debugLog(`❌ 批量发放优惠券失败: ${String(error)}`);
      return refused(`${S('member_management.distribute_failed')}: ${errorText(error)}`);
    }
  }
}

/**
 * Rejects instead of throwing at once, so callers meet a missing right the same way as a failed
 * write. No transaction is opened in that case.
 */
function change<T>(what: string, work: (txn: Executor) => Promise<T>): Promise<T> {
  return shared(PermissionService).canEditMember ? database().transaction(what, work) : Promise.reject(new NotAllowed('rights.edit_members'));
}

function outcomeOf({ succeeded, failures }: LongJob<Recipient>, quantity: number): DistributionResult {
  const named = failures.slice(0, namedAtMost).map(({ item }) => item.name).join('、');
  // The count is that of all failures, not of the unnamed rest: 12 failures list ten names and
  // pass on 12.
  const more = failures.length > namedAtMost ? S('member_management.and_others', { count: failures.length }) : '';
  const message = S('member_management.coupon_given', { count: succeeded, quantity }) + (named && S('member_management.coupon_not_given', { names: named + more }));
  return { success: succeeded > 0, message, successCount: succeeded, failCount: failures.length };
}

/**
 * Takes an executor so that the same read serves the early check and the one inside a batch. It
 * does not filter by status: a deleted template is found and then refused as not being active.
 */
async function findTemplate(executor: Executor, id: number): Promise<CouponTemplate | null> {
  const [row] = await executor.query(`SELECT * FROM ${table} WHERE id = ?`, [currentId(table, id)]);
  return row ? CouponTemplate.fromJson(row) : null;
}

async function membersOf(recipients: Recipients): Promise<Recipient[]> {
  const [condition, chosen]: [string, readonly Bindable[]] =
    recipients.type === 'allMembers' ? ['1', []] : recipients.type === 'byLevel' ? [`level_id IN (${places(recipients.levelIds)})`, recipients.levelIds] : [`id IN (${places(recipients.memberIds)})`, recipients.memberIds];
  // The shop's arguments go before the chosen ids because its placeholders come first in the text.
  // A member without a name is shown by number.
  return database().query(`SELECT id, COALESCE(member_name, member_no) AS name FROM members WHERE status = 1 AND ${database().getMerchantIdWhereClause()} AND ${condition}`, [...database().getMerchantIdWhereArgs(), ...chosen]);
}

async function issue(txn: Executor, templateId: number, members: readonly Recipient[], quantity: number): Promise<void> {
  // Read anew because earlier batches have raised the issued quantity since the first check. With
  // 50 of 100 issued, 25 members at 2 each reach exactly 100 and pass; one more member would make
  // 102 and throw before a coupon is written.
  const template = await findTemplate(txn, templateId);
  const issuedQuantity = (template?.issuedQuantity ?? 0) + members.length * quantity;
  if (!template || issuedQuantity > template.totalQuantity) throw new Error(S('member_management.coupon_too_few', { needed: members.length * quantity, left: template ? template.totalQuantity - template.issuedQuantity : 0 }));
  for (const { id } of members) for (let index = 0; index < quantity; index++) await issueOne(txn, template, id, index);
  // Writes the total worked out above, not an increment, so it must stay in the transaction that
  // read the template.
  await storeChange(txn, table, 'UPDATE', { id: template.id!, issued_quantity: issuedQuantity, updated_at: epochSeconds() });
}

async function issueOne(txn: Executor, template: CouponTemplate, memberId: number, index: number): Promise<void> {
  const now = new Date();
  // The index tells apart the coupons one member gets within the same millisecond: member 17 at
  // index 2 ends in 17002. Name, value and limits are copied from the template, so the coupon
  // carries its own terms. With validDays 30 it ends 30 times 24 hours after this moment.
  const coupon = {
    merchant_id: database().currentMerchantIdInt,
    template_id: template.id,
    member_id: memberId,
    coupon_code: `C${now.getTime()}${memberId}${String(index).padStart(3, '0')}`,
    coupon_name: template.templateName,
    coupon_type: template.couponType,
    discount_value: template.discountValue,
    min_amount: template.minAmount,
    max_discount: template.maxDiscount,
    issue_date: localTimeText(now),
    start_time: localTimeText(now),
    end_time: localTimeText(new Date(now.getTime() + template.validDays * 86_400_000)),
    status: 'unused',
  };
  await storeChange(txn, 'coupons', 'INSERT', coupon);
}
