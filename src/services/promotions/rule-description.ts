/*
 * Turns the stored rule of an activity into one line of localized text. The type of the activity
 * picks an entry from a table, and that entry reads its numbers from the rule and fills them into
 * a template. An entry that is null and an activity without a rule both end as an empty string.
 */
import { S } from '../../l10n/localization-service';
import type { ByActivityType, MarketingActivity } from '../../models/marketing-activity';
import type { JsonRecord } from '../../models/read-json';
import { Money } from '../../utils/money';
import { countNames, reductionSteps, ruleNumber, ruleRate } from './activity';

/**
 * One decimal is kept even for whole rates, so 9 is shown as "9.0" and 8.8 as "8.8".
 */
const rate = (rule: JsonRecord, otherwise?: number): string => ruleRate(rule, otherwise).toFixed(1);

/** Null where an offer's name has to say it. */
const descriptions: ByActivityType<((rule: JsonRecord) => string) | null> = {
  // A rule that names no scope counts as one for the whole store; a scope other than 'all' gets
  // the text for chosen goods.
  discount: (rule) => S((rule.productScope ?? 'all') === 'all' ? 'marketing.dialog.store_discount_desc' : 'marketing.dialog.goods_discount_desc', { rate: rate(rule) }),
  member_only: null,
  member_exclusive: (rule) => S('marketing.dialog.member_exclusive_desc', { rate: rate(rule) }),
  full_discount: (rule) => S('marketing.dialog.full_discount_desc', { threshold: ruleNumber(rule, ['threshold'], 0), rate: rate(rule) }),
  full_reduction(rule) {
    const steps = reductionSteps(rule);
    // Without a step the sentence is still shown, with 0 for both numbers, since joining an empty
    // list would give no text. Two steps give two sentences with a full-width comma between them.
    const shown = steps.length ? steps : [{ threshold: 0, reduction: 0 }];
    return shown.map(({ threshold, reduction }) => S('marketing.dialog.full_reduction_desc', { threshold: Money.short(threshold), reduction: Money.short(reduction) })).join('，');
  },
  buy_gift: null,
  seckill: null,
  combo: null,
  n_yuan_n_items: (rule) => S('marketing.dialog.nth_item_desc', { n: ruleNumber(rule, ['nthItem', 'items'], 2), price: ruleNumber(rule, ['price', 'nthPrice'], 0) }),
  n_items_m_yuan: (rule) => S('marketing.dialog.n_items_m_yuan_desc', { n: ruleNumber(rule, countNames, 3), m: ruleNumber(rule, ['totalPrice'], 10) }),
  n_items_discount: (rule) => S('marketing.dialog.n_items_discount_desc', { n: ruleNumber(rule, countNames, 3), rate: rate(rule, 8.8) }),
  qty_wholesale: (rule) => S('marketing.dialog.qty_wholesale_desc', { n: ruleNumber(rule, ['minQuantity'], 10) }),
};

/** What an activity gives, in one line; empty where there is nothing to say. */
export const getRuleDescription = ({ type, promotionRule }: MarketingActivity): string => (promotionRule && descriptions[type]?.(promotionRule)) ?? '';
