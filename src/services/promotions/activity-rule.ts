import { compareStructural } from 'mobx';
import type { EditedType, MarketingActivity } from '../../models/marketing-activity';
import { integer, type JsonRecord, text } from '../../models/read-json';
import type { JsonObject } from '../../utils/json';
import { countNames, productId, reductionSteps, ruleCount, ruleList, ruleNumber, ruleRate } from './activity';

/** The numbers of a rule, as its type needs them. */
export interface RuleNumbers {
  minAmount: number;
  maxDiscount: number | null;
  usageLimit: number | null;
  priority: number;
  /** In tenths of the price: 8.5 leaves 85 %. */
  discountRate: number;
  fullAmount: number;
  itemCount: number;
  price: number;
}

export interface ReductionStep {
  threshold: number;
  reduction: number;
}

/** The price of the nth of some pieces. */
export interface NthPrice {
  nth: number;
  price: number;
}

/** To what and to whom it applies. What is chosen stays so while another scope is on. */
export interface ActivityScope {
  productScope: 'all' | 'category' | 'specific';
  selectedCategories: readonly number[];
  selectedProducts: readonly number[];
  memberScope: readonly string[];
  selectedMemberLevels: readonly number[];
  selectedMembers: readonly number[];
  isRecurring: boolean;
  sharedDiscounts: readonly string[];
}

export interface ActivityRule {
  numbers: RuleNumbers;
  steps: readonly ReductionStep[];
  nthPrices: readonly NthPrice[];
  gifts: readonly number[];
  scope: ActivityScope;
}

/** What each type starts with. */
export const usualNumbers: Readonly<Record<EditedType, Partial<RuleNumbers>>> = {
  discount: { discountRate: 8.5 },
  full_reduction: {},
  buy_gift: { fullAmount: 100 },
  member_only: { discountRate: 9 },
  seckill: {},
  combo: { itemCount: 3 },
  n_items_m_yuan: { itemCount: 3, price: 10 },
  n_items_discount: { itemCount: 3, discountRate: 8.8 },
  qty_wholesale: { itemCount: 10 },
};

/** The pieces of a rule stand under other names in each type. */
const countKeys: Partial<Record<EditedType, string>> = { combo: 'comboCount', n_items_m_yuan: 'itemCount', n_items_discount: 'itemCount', qty_wholesale: 'minQuantity' };
const priceKeys: Partial<Record<EditedType, string>> = { combo: 'comboPrice', n_items_m_yuan: 'totalPrice' };

/** What a rule of any type has, each by itself. All else says what its type gives, and counts as one. */
const sharedNames: readonly string[] = [
  'minAmount', 'maxDiscount', 'usageLimit', 'priority', 'productScope', 'selectedCategories', 'selectedProducts', 'memberScope', 'selectedMemberLevels', 'selectedMembers', 'isRecurring', 'sharedDiscounts',
] satisfies (keyof RuleNumbers | keyof ActivityScope)[];

const numbersIn = (rule: JsonRecord, name: string): number[] => ruleList(rule, [name]).map(productId).filter((id) => id > 0);

/** A stored rule, older spellings too, as `activity.ts` prices by it. */
export function readRule(type: string, rule: JsonRecord): ActivityRule {
  const usual = usualNumbers[type as EditedType] ?? {};
  const countKey = countKeys[type as EditedType];
  const priceKey = priceKeys[type as EditedType];
  const scope = text(rule.productScope) ?? 'all';
  const members = ruleList(rule, ['memberScope']).map(String);
  return {
    numbers: {
      minAmount: ruleNumber(rule, ['minAmount'], 0),
      maxDiscount: ruleNumber(rule, ['maxDiscount'], 0) || null,
      usageLimit: integer(rule.usageLimit) || null,
      priority: integer(rule.priority) ?? 0,
      discountRate: ruleRate(rule, usual.discountRate ?? 8.5),
      fullAmount: ruleNumber(rule, ['fullAmount', 'full_amount', 'threshold'], usual.fullAmount ?? 100),
      itemCount: ruleCount(rule, countKey ? [countKey, ...countNames] : countNames, usual.itemCount ?? 3) ?? 3,
      price: priceKey ? ruleNumber(rule, [priceKey, 'price'], usual.price ?? 0) : 0,
    },
    steps: type === 'full_reduction' ? reductionSteps(rule) : [],
    nthPrices: type === 'seckill' ? nthPrices(rule) : [],
    gifts: numbersIn(rule, 'giftProducts'),
    scope: {
      productScope: scope === 'specific' || scope === 'products' ? 'specific' : scope === 'category' || scope === 'categories' ? 'category' : 'all',
      selectedCategories: numbersIn(rule, 'selectedCategories'),
      selectedProducts: numbersIn(rule, 'selectedProducts'),
      memberScope: members.length || Array.isArray(rule.memberScope) ? members : ['all'],
      selectedMemberLevels: numbersIn(rule, 'selectedMemberLevels'),
      selectedMembers: numbersIn(rule, 'selectedMembers'),
      isRecurring: rule.isRecurring === true,
      sharedDiscounts: ruleList(rule, ['sharedDiscounts']).map(String),
    },
  };
}

const nthNames = ['nth', 'nthItem', 'nth_item', 'itemIndex', 'items'];
const nthPriceNames = ['price', 'nthPrice', 'nth_price'];

function nthPrices(rule: JsonRecord): NthPrice[] {
  const listed = ruleList(rule, ['rules']).map((entry) => {
    const map = (entry ?? {}) as JsonRecord;
    return { nth: ruleNumber(map, nthNames, 0), price: ruleNumber(map, nthPriceNames, -1) };
  });
  const single = { nth: ruleNumber(rule, nthNames, 2), price: ruleNumber(rule, nthPriceNames, -1) };
  return (listed.length ? listed : [single]).filter(({ nth, price }) => nth >= 1 && price >= 0);
}

/**
 * The rule as it is stored. What the editor does not know of a former one of the same type stays, as the products of a set
 * do until others are chosen.
 */
export function writeRule(type: string, { numbers, steps, nthPrices: prices, gifts, scope }: ActivityRule, former: JsonRecord | null): JsonObject {
  const { minAmount, maxDiscount, usageLimit, priority } = numbers;
  const chosen = former && String(ruleList(former, ['selectedProducts'])) !== String(scope.selectedProducts);
  // An older spelling of the nth price would be read before this one.
  const { comboProducts, price: _price, ...kept } = former ?? {};
  return {
    ...kept,
    ...(comboProducts !== undefined && !chosen && { comboProducts }),
    activityType: type,
    ...ownKeys(type as EditedType, numbers, steps, prices, gifts),
    minAmount, maxDiscount, usageLimit, priority,
    ...scope,
  };
}

function ownKeys(type: EditedType, { discountRate, fullAmount, itemCount, price }: RuleNumbers, steps: readonly ReductionStep[], prices: readonly NthPrice[], gifts: readonly number[]): JsonObject {
  const countKey = countKeys[type];
  const priceKey = priceKeys[type];
  const pieces = { ...(countKey && { [countKey]: itemCount }), ...(priceKey && { [priceKey]: price }) };
  switch (type) {
    case 'discount':
    case 'member_only':
      return { discountRate };
    case 'n_items_discount':
      return { ...pieces, discountRate };
    case 'buy_gift':
      return { fullAmount, giftProducts: gifts };
    case 'full_reduction': {
      const sorted = steps.toSorted((one, other) => one.threshold - other.threshold);
      const { threshold, reduction } = sorted[0]!;
      return { fullAmount: threshold, reduceAmount: reduction, threshold, reduction, levels: sorted, rules: sorted.map((step) => ({ full: step.threshold, reduce: step.reduction })) };
    }
    case 'seckill':
      // One price alone is stored as older tills read it.
      return prices.length === 1 ? { nthItem: prices[0]!.nth, nthPrice: prices[0]!.price, rules: [] } : { rules: prices };
    case 'combo':
    case 'n_items_m_yuan':
    case 'qty_wholesale':
      return pieces;
  }
}

/** The activity as it is by now, with what somebody has changed of it from one state to the next. */
export function withEdit(now: MarketingActivity, before: MarketingActivity, after: MarketingActivity): MarketingActivity {
  const [is, was, wanted] = [partsOf(now), partsOf(before), partsOf(after)];
  const { type, rule } = compareStructural(was.offer, wanted.offer) ? is.offer : wanted.offer;
  return { ...is.others, ...changes(was.others, wanted.others), type, promotionRule: { ...rule, ...is.shared, ...changes(was.shared, wanted.shared) } };
}

function partsOf({ type, promotionRule, ...others }: MarketingActivity) {
  const part = (isShared: boolean): JsonRecord => Object.fromEntries(Object.entries(promotionRule ?? {}).filter(([name]) => sharedNames.includes(name) === isShared));
  return { others, offer: { type, rule: part(false) }, shared: part(true) };
}

const changes = <Part extends object>(before: Part, after: Part): Partial<Part> =>
  Object.fromEntries(Object.entries(after).filter(([name, value]) => !compareStructural(value, before[name as keyof Part]))) as Partial<Part>;
