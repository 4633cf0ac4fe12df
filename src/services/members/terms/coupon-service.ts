import { currentId, database } from '../../../database/database-helper';
import { type Bindable, type Executor, places, type Row } from '../../../database/executor';
import { storeChange } from '../../../database/store-change';
import { CouponTemplate, couponTemplateFields } from '../../../models/coupon-template';
import { readList } from '../../../models/read-json';
import { debugLog } from '../../../utils/debug-logger';
import { errorText } from '../../../utils/error-text';
import { epochSeconds, localTimeText } from '../../../utils/local-time';

/** Whom coupons are given to. */
export type Recipients = { type: 'allMembers' } | { type: 'byLevel'; levelIds: readonly number[] } | { type: 'specifiedMembers'; memberIds: readonly number[] };

export interface DistributionResult {
  success: boolean;
  /** For the user. */
  message: string;
  /** Members. */
  successCount: number;
  failCount: number;
}

const refused = (message: string): DistributionResult => ({ success: false, message, successCount: 0, failCount: 0 });

/** The shop's kinds of coupons, and the coupons that members get of them. All of it is written here and uploaded later. */
export class CouponService {
  getCouponTemplates(): Promise<CouponTemplate[]> {
    return attempt('获取优惠券模板失败', [], async () => {
      const rows = await database().query(`SELECT * FROM coupon_templates WHERE status != 0 AND ${database().getMerchantIdWhereClause()} ORDER BY created_at DESC`, database().getMerchantIdWhereArgs());
      return readList(rows, CouponTemplate.fromJson, '优惠券模板');
    });
  }

  getCouponTemplateById(id: number): Promise<CouponTemplate | null> {
    return attempt('获取优惠券模板失败', null, () => findTemplate(database(), id));
  }

  addCouponTemplate(template: CouponTemplate): Promise<number | null> {
    return attempt('添加优惠券模板失败', null, () =>
      database().transaction('add coupon template', async (txn) => {
        const row = { ...couponTemplateFields.toNewRow({ ...template, id: null }), created_at: epochSeconds(), updated_at: epochSeconds() };
        const { id } = await storeChange(txn, 'coupon_templates', 'INSERT', row);
        return id;
      }),
    );
  }

  updateCouponTemplate(template: CouponTemplate): Promise<boolean> {
    const { id } = template;
    if (id === null) return Promise.resolve(false);
    return attempt('更新优惠券模板失败', false, () =>
      database().transaction('update coupon template', async (txn) => (await storeChange(txn, 'coupon_templates', 'UPDATE', { id, ...couponTemplateFields.toRow(template), updated_at: epochSeconds() })) !== null),
    );
  }

  /** It stays, marked as deleted: coupons that were given out refer to it. */
  deleteCouponTemplate(id: number): Promise<boolean> {
    return attempt('删除优惠券模板失败', false, () =>
      database().transaction('delete coupon template', async (txn) => (await storeChange(txn, 'coupon_templates', 'DELETE', { id, status: 0, updated_at: epochSeconds() })) !== null),
    );
  }

  getMemberLevels(): Promise<Row[]> {
    return attempt('获取会员等级失败', [], () =>
      database().query(`SELECT * FROM member_levels WHERE status = 1 AND ${database().getMerchantIdWhereClause()} ORDER BY sort_order, id`, database().getMerchantIdWhereArgs()),
    );
  }

  /** Gives each of them so many coupons, or nobody any where there are too few. */
  async distributeCoupons(templateId: number, quantity: number, recipients: Recipients): Promise<DistributionResult> {
    if (quantity <= 0) return refused('发放数量必须大于0');
    if (database().currentMerchantIdInt === null) return refused('未登录或商户ID无效');
    try {
      const template = await findTemplate(database(), templateId);
      if (!template) return refused('模板不存在');
      if (template.status !== 1) return refused('模板已停用');
      const members = await membersOf(recipients);
      if (!members.length) return refused('没有找到符合条件的会员');
      const [needed, left] = [quantity * members.length, template.totalQuantity - template.issuedQuantity];
      if (needed > left) return refused(`剩余优惠券不足，需要 ${needed} 张，剩余 ${left} 张`);
      const failed: string[] = [];
      for (const { id, name } of members) if (!(await this.issueCouponToMember(id, quantity, templateId))) failed.push(name);
      const successCount = members.length - failed.length;
      const failures = failed.length ? `；发放失败: ${failed.join('、')}` : '';
      return { success: successCount > 0, message: `成功发放给 ${successCount} 位会员，每人 ${quantity} 张${failures}`, successCount, failCount: failed.length };
    } catch (error) {
      debugLog(`❌ 批量发放优惠券失败: ${String(error)}`);
      return refused(`发放失败: ${errorText(error)}`);
    }
  }

  /** All of a member's coupons, or none. */
  issueCouponToMember(memberId: number, quantity: number, templateId: number): Promise<boolean> {
    return attempt('发放优惠券失败', false, () =>
      database().transaction('issue coupons', async (txn) => {
        const template = await findTemplate(txn, templateId);
        if (!template || template.issuedQuantity + quantity > template.totalQuantity) return false;
        for (let index = 0; index < quantity; index++) await issue(txn, template, memberId, index);
        await storeChange(txn, 'coupon_templates', 'UPDATE', { id: template.id!, issued_quantity: template.issuedQuantity + quantity, updated_at: epochSeconds() });
        return true;
      }),
    );
  }
}

async function attempt<T>(failure: string, otherwise: T, work: () => Promise<T>): Promise<T> {
  try {
    return await work();
  } catch (error) {
    debugLog(`❌ ${failure}: ${String(error)}`);
    return otherwise;
  }
}

async function findTemplate(executor: Executor, id: number): Promise<CouponTemplate | null> {
  const [row] = await executor.query('SELECT * FROM coupon_templates WHERE id = ?', [currentId('coupon_templates', id)]);
  return row ? CouponTemplate.fromJson(row) : null;
}

async function membersOf(recipients: Recipients): Promise<{ id: number; name: string }[]> {
  const [condition, chosen]: [string, readonly Bindable[]] =
    recipients.type === 'allMembers' ? ['1', []] : recipients.type === 'byLevel' ? [`level_id IN (${places(recipients.levelIds)})`, recipients.levelIds] : [`id IN (${places(recipients.memberIds)})`, recipients.memberIds];
  return database().query(`SELECT id, COALESCE(member_name, member_no) AS name FROM members WHERE status = 1 AND ${database().getMerchantIdWhereClause()} AND ${condition}`, [...database().getMerchantIdWhereArgs(), ...chosen]);
}

async function issue(txn: Executor, template: CouponTemplate, memberId: number, index: number): Promise<void> {
  const now = new Date();
  const coupon = {
    merchant_id: database().currentMerchantIdInt,
    template_id: template.id,
    member_id: memberId,
    coupon_code: `C${now.getTime()}${memberId}${index}`,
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
