import { integer, type JsonRecord, real, text } from '../../models/read-json';
import type { CartItem } from '../../models/cart-item';
import type { Member } from '../../models/member';
import { objectOf, parseJson } from '../../utils/json';

/** A marketing activity as its row tells it, read once. */
export interface Activity {
  id: string;
  name: string;
  type: string;
  rule: JsonRecord;
  start: number;
  end: number;
  /** 0 is Sunday; empty for every day. */
  weekdays: readonly number[];
  minAmount: number;
  /** Yuan; null without one. */
  maxDiscount: number | null;
  products: ProductScope;
  members: MemberScope;
}

type ProductScope = { kind: 'all' } | { kind: 'products' | 'categories'; ids: ReadonlySet<number> };
type MemberScope = (member: Member | null) => boolean;

/** Null for one that has no time to run in. */
export function readActivity(row: JsonRecord): Activity | null {
  const rule = record(row.promotion_rule);
  const [start, end] = [time(row.start_time), time(row.end_time)];
  if (start === null || end === null) return null;
  const cap = real(row.max_discount) ?? real(rule.maxDiscount);
  return {
    id: text(row.id) ?? '',
    name: text(row.promotion_name) ?? '',
    type: text(row.promotion_type) || text(rule.activityType) || '',
    rule,
    start,
    end,
    weekdays: list(record(row.recurring_config).days_of_week).map(integer).filter((day) => day !== null),
    minAmount: [row.min_amount, rule.minAmount].map(real).find((amount) => amount !== null && amount > 0) ?? 0,
    maxDiscount: cap !== null && cap > 0 ? cap : null,
    products: productScope(row, rule),
    members: memberScope(row, rule),
  };
}

export function isRunning({ start, end, weekdays }: Activity, now: Date): boolean {
  const moment = now.getTime();
  return start < moment && moment < end && (!weekdays.length || weekdays.includes(now.getDay()));
}

/** The lines that an activity is about. What takes no discount takes part in none. */
export function scopedLines({ products }: Activity, lines: readonly CartItem[]): readonly CartItem[] {
  return lines.filter(({ isGift, product }) => {
    if (isGift || product.allowDiscount === 0) return false;
    return products.kind === 'all' || products.ids.has((products.kind === 'products' ? product.id : product.categoryId) ?? 0);
  });
}

/** The first of the names under which a rule can hold a number. */
export function ruleNumber(rule: JsonRecord, names: readonly string[], otherwise: number): number {
  return names.map((name) => real(rule[name])).find((value) => value !== null) ?? otherwise;
}

/** A whole number of pieces; null where it makes no sense. */
export function ruleCount(rule: JsonRecord, names: readonly string[], otherwise: number): number | null {
  const count = Math.trunc(ruleNumber(rule, names, otherwise));
  return count >= 1 ? count : null;
}

/** What is left to pay, in tenths: 8.5 is 85 %, and so is 0.85. Nobody gives everything away by leaving it at 0. */
export function ruleRate(rule: JsonRecord, otherwise = 10): number {
  const rate = ruleNumber(rule, ['discountRate', 'discount_rate', 'discount'], otherwise);
  if (rate <= 0) return 10;
  return rate < 1 ? rate * 10 : rate;
}

export const countNames = ['itemCount', 'item_count', 'quantity'];

export function ruleList(rule: JsonRecord, names: readonly string[]): readonly unknown[] {
  return names.map((name) => list(rule[name])).find(({ length }) => length > 0) ?? [];
}

/** What is taken off the order from which amount on, the lowest first. A rule without steps is one itself. */
export function reductionSteps(rule: JsonRecord): { threshold: number; reduction: number }[] {
  const steps = ruleList(rule, ['levels', 'rules', 'tiers'])
    .map((entry) => {
      const map = objectOf(entry) ?? {};
      return {
        threshold: ruleNumber(map, ['threshold', 'full', 'fullAmount', 'full_amount', 'amount'], -1),
        reduction: ruleNumber(map, ['reduction', 'reduce', 'discount', 'reduceAmount', 'reduce_amount'], -1),
      };
    })
    .filter(({ threshold, reduction }) => threshold >= 0 && reduction > 0)
    .sort((a, b) => a.threshold - b.threshold);
  if (steps.length) return steps;
  const single = { threshold: ruleNumber(rule, ['threshold', 'fullAmount', 'full_amount', 'minAmount'], 0), reduction: ruleNumber(rule, ['reduction', 'reduceAmount', 'reduce_amount', 'discount'], 0) };
  return single.reduction > 0 ? [single] : [];
}

/** A product by its number, or by a record that holds it. */
export function productId(entry: unknown): number {
  const map = objectOf(entry);
  return integer(map ? (map.productId ?? map.product_id ?? map.id) : entry) ?? 0;
}

const record = (value: unknown): JsonRecord => objectOf(typeof value === 'string' ? parseJson(value) : value) ?? {};

const list = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

/** "2025-1-31 8:00" is written by hand too. */
function time(value: unknown): number | null {
  const [, year, month, day, hour, minute, second] = /^(\d{4})-(\d{1,2})-(\d{1,2})(?:[T ](\d{1,2}):(\d{1,2})(?::(\d{1,2}))?)?/.exec(text(value)?.trim() ?? '') ?? [];
  return year ? new Date(Number(year), Number(month) - 1, Number(day), Number(hour ?? 0), Number(minute ?? 0), Number(second ?? 0)).getTime() : null;
}

const ids = (entries: readonly unknown[]): ReadonlySet<number> => new Set(entries.map(productId).filter((id) => id > 0));

function productScope(row: JsonRecord, rule: JsonRecord): ProductScope {
  const own = record(row.applicable_products);
  if (own.type === 'all') return { kind: 'all' };
  if (own.type === 'specific') return { kind: 'products', ids: ids(list(own.products)) };
  const scope = text(rule.productScope) || text(row.product_scope) || 'all';
  if (scope === 'specific' || scope === 'products') return { kind: 'products', ids: ids(ruleList(rule, ['selectedProducts', 'selected_products', 'productIds', 'product_ids', 'products'])) };
  if (scope === 'categories' || scope === 'category') return { kind: 'categories', ids: ids(ruleList(rule, ['selectedCategories', 'selected_categories', 'categoryIds', 'category_ids', 'categories'])) };
  return { kind: 'all' };
}

/** "all" means all members. Whoever is none is reached by "non_member" only. */
function memberScope(row: JsonRecord, rule: JsonRecord): MemberScope {
  const scope = list(rule.memberScope).map(String);
  if (!scope.length) return olderMemberScope(row);
  const includes = (name: string, value: number | null | undefined): boolean => {
    const chosen = list(rule[name]).map(integer);
    return !chosen.length || chosen.includes(value ?? null);
  };
  return (member) =>
    member
      ? scope.includes('all') || scope.includes('member_only') || (scope.includes('level') && includes('selectedMemberLevels', member.levelId)) || (scope.includes('specific') && includes('selectedMembers', member.id))
      : scope.includes('non_member');
}

function olderMemberScope(row: JsonRecord): MemberScope {
  const scope = text(row.member_scope) ?? 'all';
  const { levels } = record(row.member_scope_data);
  return (member) => {
    if (!member) return scope.includes('non_member');
    if (scope.includes('all') || !scope.includes('level') || !Array.isArray(levels) || !member.levelId) return true;
    return levels.map(integer).includes(member.levelId);
  };
}
