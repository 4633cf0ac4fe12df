/*
 * Walks through a level's limits, the single amount before the number of purchases, and logs each
 * value just before it is judged. The first limit exceeded ends the walk with a warning; the
 * caller gets no result, so nothing here stops a payment.
 */
import type { Member } from '../../../models/member';
import type { MemberLevel } from '../../../models/member-level';
import { Money } from '../../../utils/money';
import { realText } from '../../../utils/real-text';
import { shared } from '../../../utils/registry';
import { CheckoutLogger } from '../../logs/checkout-logger';

/** Writes down what a level allows its members to pay from the card, so that a payment refused or allowed can be followed afterwards. */
export function traceLimits({ id, levelId }: Member, level: MemberLevel | null, cents: number, purchases: number): void {
  const log = shared(CheckoutLogger);
  log.step('[checkConsumptionLimit] 开始检查');
  log.data('参数', `member.id=${id}, member.levelId=${levelId}, amount=${realText(Money.centsToYuan(cents))}`);
  if (!levelId) return log.step('会员无等级，跳过检查');
  log.step('获取会员等级', `id=${levelId}`);
  log.data('等级信息', `level=${level?.levelName ?? null}, consumptionLimitEnabled=${level?.consumptionLimitEnabled ?? null}`);
  // A level that is null ends here too, so the lines below can rely on having one.
  if (level?.consumptionLimitEnabled !== 1) return log.step('等级不存在或未启用消费限制，跳过检查');
  const { singleLimitAmount, dailyFreeTimes, limitPeriod } = level;
  log.data('单次限额', `singleLimitAmount=${realText(singleLimitAmount)}`);
  // Zero means no limit. The limit is in yuan, the amount in cents: at 100 yuan, 10,000 passes and
  // 10,001 warns.
  if (singleLimitAmount > 0 && cents > Money.yuanToCents(singleLimitAmount)) return log.warning('超出单次限额');
  log.data('周期消费次数限制', `dailyFreeTimes=${dailyFreeTimes}, limitPeriod=${limitPeriod}`);
  if (dailyFreeTimes > 0) {
    log.step('查询周期消费次数...');
    log.data('周期消费次数', String(purchases));
    // With three allowed, two purchases pass and three warn.
    if (purchases >= dailyFreeTimes) return log.warning('超出周期消费次数限制');
  }
  log.step('[checkConsumptionLimit] 检查通过');
}
