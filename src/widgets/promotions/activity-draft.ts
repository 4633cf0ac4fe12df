/*
 * Holds an offer as the form edits it: numbers stay typed text and become numbers only when
 * checked or written. A draft is filled from a stored activity through readRule, or from the usual
 * numbers of its type, and goes back through writeRule into a MarketingActivity. Setters replace
 * whole arrays and objects, since only references are observed. Whoever saves must see fault
 * answer null first, because building the activity takes type and numbers as checked. A pair still
 * in the fields counts beside those already listed, and replaces a listed one with the same
 * beginning.
 */
import { makeAutoObservable, runInAction } from 'mobx';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { type EditedType, editedTypes, MarketingActivity } from '../../models/marketing-activity';
import { dateTime, integer } from '../../models/read-json';
import { type ActivityScope, type NthPrice, readRule, type ReductionStep, usualNumbers, writeRule } from '../../services/promotions/activity-rule';
import { MarketingActivityService } from '../../services/promotions/marketing-activity-service';
import { AuthService } from '../../services/session/auth-service';
import { localTimeText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { type NumberRule, typedNumber } from '../kit/typed-number';

const whole = { decimals: 0 } as const;

/** Every number that is typed, with what it may be; empty ones take what is usual. */
const numberRules = {
  minAmount: {}, maxDiscount: {}, usageLimit: whole, priority: whole,
  discountRate: { least: 0.1, most: 10 }, fullAmount: {}, itemCount: { ...whole, least: 1 }, price: {},
  threshold: {}, reduction: { least: 0.01 }, nth: { ...whole, least: 1 }, nthPrice: {},
} satisfies Record<string, NumberRule>;

/**
 * Taken from the keys of numberRules, so a number added there also needs a label and a blank text
 * before the records below compile.
 */
export type NumberField = keyof typeof numberRules;

const labels: Readonly<Record<NumberField, TextKey>> = {
  minAmount: 'marketing.dialog.min_consume', maxDiscount: 'marketing.dialog.max_discount', usageLimit: 'marketing.dialog.usage_limit', priority: 'marketing.dialog.priority',
  discountRate: 'marketing.dialog.discount_rate', fullAmount: 'marketing.dialog.full_amount', itemCount: 'marketing.dialog.n_items', price: 'marketing.dialog.total_price',
  threshold: 'marketing.dialog.full_amount', reduction: 'marketing.dialog.reduce_amount', nth: 'marketing.dialog.item_count', nthPrice: 'marketing.dialog.item_price',
};

/** What a field is called where its type says it more closely. */
const ownLabels: Partial<Record<string, Partial<Record<NumberField, TextKey>>>> = {
  member_only: { discountRate: 'marketing.dialog.member_discount' },
  combo: { price: 'marketing.dialog.combo_price', itemCount: 'marketing.dialog.combo_count' },
  qty_wholesale: { itemCount: 'marketing.dialog.min_quantity' },
};

/** The fields of each type's own, in the order of the form. */
export const typeFields: Readonly<Record<EditedType, readonly NumberField[]>> = {
  discount: ['discountRate'], member_only: ['discountRate'], full_reduction: ['threshold', 'reduction'], buy_gift: ['fullAmount'], seckill: ['nth', 'nthPrice'],
  combo: ['price', 'itemCount'], n_items_m_yuan: ['itemCount', 'price'], n_items_discount: ['itemCount', 'discountRate'], qty_wholesale: ['itemCount'],
};
/** Whether a type can have several pairs of them. */
export const isPaired = (type: string | null): boolean => type === 'full_reduction' || type === 'seckill';
const sharedFields = ['minAmount', 'maxDiscount', 'usageLimit', 'priority'] as const;

export type TimePreset = '1week' | '1month' | '1year' | 'custom';
const presetDays: Readonly<Record<Exclude<TimePreset, 'custom'>, number>> = { '1week': 7, '1month': 30, '1year': 365 };
/**
 * Sunday is 0. The length matters too: fewer than seven chosen days are stored as a list, all
 * seven as null.
 */
const everyDay: readonly number[] = [0, 1, 2, 3, 4, 5, 6];
const daysLater = (time: Date, days: number): Date => new Date(time.getTime() + days * 86_400_000);

/**
 * An empty maxDiscount or usageLimit becomes null, which the form shows as no limit. An empty
 * price is held back by fault for the types that need one.
 */
const blankTexts: Readonly<Record<NumberField, string>> = {
  minAmount: '0', maxDiscount: '', usageLimit: '', priority: '0', discountRate: '8.5', fullAmount: '100', itemCount: '3', price: '', threshold: '100', reduction: '10', nth: '2', nthPrice: '0',
};

/** Why an activity cannot be saved, for people, and the field that is asked for. */
export interface ActivityFault {
  /**
   * The same word as the name of the input, by which the editor moves the cursor. Left out where
   * no text field is to blame, such as for missing days.
   */
  field?: NumberField | 'name';
  message: string;
}

const textOf = (value: number | null | undefined): string => (value === null || value === undefined ? '' : String(value));

/** A marketing activity while it is written. What was stored and is not shown stays. */
export class ActivityDraft {
  name = '';
  type: string | null;
  texts: Readonly<Record<NumberField, string>> = blankTexts;
  steps: readonly ReductionStep[] = [];
  nthPrices: readonly NthPrice[] = [];
  gifts: readonly number[] = [];
  scope: ActivityScope = { productScope: 'all', selectedCategories: [], selectedProducts: [], memberScope: ['all'], selectedMemberLevels: [], selectedMembers: [], isRecurring: false, sharedDiscounts: [] };
  preset: TimePreset = '1week';
  start: Date | null = new Date();
  end: Date | null = daysLater(new Date(), presetDays['1week']);
  days: readonly number[] = everyDay;
  isSaving = false;
  private readonly begun: string;
  /** What this form makes of the stored one while nobody has touched it. */
  private readonly opened: MarketingActivity | null;
  /**
   * Grows with each call of save and is never emptied, so a later update hands the service the
   * earlier attempts too, oldest first.
   */
  private readonly attempts: MarketingActivity[] = [];

  constructor(
    initialType: string | null,
    private readonly stored: MarketingActivity | null = null,
  ) {
    this.type = initialType;
    if (stored) this.read(stored);
    else if (initialType) this.texts = this.usualTexts(initialType);
    // Both snapshots need the finished fields, so they come after the filling. opened is built by
    // the same getter as the later attempts, so whatever merely passing through the form changes
    // is alike on both sides.
    this.begun = this.content;
    this.opened = stored && this.activity;
    // With deep off, lists keep their own objects, which removeStep needs to compare by identity.
    // autoBind lets the editor pass methods such as setName as bare callbacks. stored stays as
    // given, so isNew does not change after saving.
    makeAutoObservable<this, 'stored' | 'begun' | 'opened' | 'attempts'>(this, { stored: false, begun: false, opened: false, attempts: false }, { deep: false, autoBind: true });
  }

  get isNew(): boolean {
    return this.stored === null;
  }

  /** Whether anything would be lost with it. */
  get isTouched(): boolean {
    return this.content !== this.begun;
  }

  private get content(): string {
    const { name, type, texts, steps, nthPrices, gifts, scope, start, end, days } = this;
    // Order counts: a day taken from the middle and put back at the end is a change. preset is
    // left out, but choosing one also moves start, which is seen here.
    return JSON.stringify([name, type, texts, steps, nthPrices, gifts, scope, start, end, days]);
  }

  setName(name: string): void {
    this.name = name;
  }

  setText(field: NumberField, text: string): void {
    this.texts = { ...this.texts, [field]: text };
  }

  setType(type: string): void {
    this.type = type;
    // A new draft takes the usual numbers of the new type over what was typed, and fields without
    // a usual one keep their text. A stored one keeps all its texts.
    if (!this.stored) this.texts = { ...this.texts, ...this.usualTexts(type) };
  }

  setScope(changes: Partial<ActivityScope>): void {
    this.scope = { ...this.scope, ...changes };
  }

  setGifts(gifts: readonly number[]): void {
    this.gifts = gifts;
  }

  /** Lists the pair that is typed, and makes room for the next one. */
  addPair(): void {
    // The lists must be taken before the fields are emptied, since both getters read the pair out
    // of them. Call this only while pairFault is null: half a pair would not be listed, yet its
    // field would be emptied all the same.
    if (this.type === 'seckill') this.nthPrices = this.allNthPrices;
    else this.steps = this.allSteps;
    this.texts = { ...this.texts, ...Object.fromEntries(this.ownFields.map((field) => [field, ''])) };
  }

  removeStep(step: ReductionStep): void {
    // Compares the objects themselves, so the caller has to pass an entry of this very list and
    // not a copy.
    this.steps = this.steps.filter((other) => other !== step);
  }

  removeNthPrice(price: NthPrice): void {
    this.nthPrices = this.nthPrices.filter((other) => other !== price);
  }

  setPreset(preset: TimePreset): void {
    this.preset = preset;
    // Every choice starts from now, custom included, which then leaves the end as it was.
    this.start = new Date();
    if (preset === 'custom') return;
    this.end = daysLater(this.start, presetDays[preset]);
    // Only a week goes back to running daily; a month or a year keeps the chosen days.
    if (preset === '1week') this.days = everyDay;
  }

  /** Chosen days stay: an offer from Monday to Friday does not begin to run daily by another end. */
  setTime(which: 'start' | 'end', time: Date): void {
    this[which] = time;
    this.preset = 'custom';
  }

  toggleDay(day: number): void {
    this.days = toggled(this.days, day);
  }

  /** Some members are not all of them. */
  toggleMembers(group: string): void {
    const { memberScope } = this.scope;
    // Non-members go with any group, while all excludes level and specific. With all and
    // non_member chosen, tapping level leaves non_member and level; tapping all over level and
    // specific leaves all alone.
    const isCompatible = (other: string): boolean => group === 'non_member' || other === 'non_member' || (group === 'all') === (other === 'all');
    // A group already chosen is just taken out, so the scope can become empty; scopeFault then
    // asks for one.
    this.setScope({ memberScope: toggled(memberScope.includes(group) ? memberScope : memberScope.filter(isCompatible), group) });
  }

  toggleShared(kind: string): void {
    this.setScope({ sharedDiscounts: toggled(this.scope.sharedDiscounts, kind) });
  }

  /** What keeps it from being saved; null where nothing does. */
  get fault(): ActivityFault | null {
    // The order decides which fault is told first, and later checks lean on earlier ones: the
    // dates are compared once both are there, and the price check can take NaN as dealt with.
    if (!this.name.trim()) return { field: 'name', message: S('marketing.dialog.name_required') };
    if (!this.type) return { message: S('marketing.dialog.type_required') };
    if (!this.start || !this.end) return { message: S('marketing.dialog.time_required') };
    if (this.end < this.start) return { message: S('marketing.dialog.end_before_start') };
    // What is stored without days runs daily.
    if (!this.days.length) return { message: S('marketing.dialog.days_required') };
    // NaN stands for text that cannot be taken. Null, for an empty field, passes here because
    // activity fills in what is usual.
    const wrong = [...this.ownFields, ...sharedFields].find((field) => Number.isNaN(this.number(field)));
    if (wrong) return this.wrongNumber(wrong);
    const needsPrice = this.type === 'combo' || this.type === 'n_items_m_yuan';
    // Null and 0 both count as missing, since activity would otherwise fill in an empty price
    // without asking.
    if (needsPrice && !this.number('price')) return this.wrongNumber('price');
    // With pairs listed the fields may stay empty, but one filled field asks for the other: a
    // threshold of 200 without a reduction is a fault and not silently dropped. With nothing
    // listed the pair itself is required. For types without pairs pairFault answers null anyway.
    const isPairNeeded = !this.listed.length || this.ownFields.some((field) => this.number(field) !== null);
    return (isPairNeeded ? this.pairFault : null) ?? this.scopeFault;
  }

  /** What keeps the pair in the fields from being listed. */
  get pairFault(): ActivityFault | null {
    // isFinite is false for null as well as NaN, so an empty field counts as missing here.
    const missing = isPaired(this.type) && this.ownFields.find((field) => !Number.isFinite(this.number(field)));
    return missing ? this.wrongNumber(missing) : null;
  }

  /** What would be for all, or for nobody, because it was never chosen. */
  private get scopeFault(): ActivityFault | null {
    const { productScope, selectedCategories, selectedProducts, memberScope, selectedMemberLevels, selectedMembers } = this.scope;
    if (!memberScope.length) return { message: S('marketing.dialog.members_required') };
    const choices: readonly (readonly [isAsked: boolean, chosen: readonly number[], what: TextKey])[] = [
      [this.type === 'buy_gift', this.gifts, 'marketing.dialog.select_gift'],
      [productScope === 'category', selectedCategories, 'marketing.dialog.select_category'],
      [productScope === 'specific', selectedProducts, 'marketing.dialog.select_product'],
      [memberScope.includes('level'), selectedMemberLevels, 'marketing.dialog.select_level'],
      [memberScope.includes('specific'), selectedMembers, 'marketing.dialog.select_member'],
    ];
    // Only the first open choice is told. Lists that are not asked for are passed over, whether
    // empty or still filled from an earlier choice.
    const open = choices.find(([isAsked, chosen]) => isAsked && !chosen.length);
    return open ? { message: S('marketing.dialog.choice_required', { what: S(open[2]) }) } : null;
  }

  private wrongNumber(field: NumberField): ActivityFault {
    return { field, message: S('common.number_unreadable', { name: fieldLabel(field, this.type) }) };
  }

  /** Answers whether it is stored, there and here. */
  async save(): Promise<boolean> {
    this.isSaving = true;
    try {
      const service = shared(MarketingActivityService);
      this.attempts.push(this.activity);
      // Without the await, finally would run at once and isSaving would end while the request is
      // still under way.
      return await (this.opened ? service.updateActivity(this.opened, ...this.attempts) : service.createActivity(this.activity));
    } finally {
      // Code after an await is outside the action that save began in, hence runInAction.
      runInAction(() => (this.isSaving = false));
    }
  }

  private get ownFields(): readonly NumberField[] {
    return typeFields[this.type as EditedType] ?? [];
  }

  private number(field: NumberField): number | null {
    return typedNumber(this.texts[field], numberRules[field]);
  }

  private get activity(): MarketingActivity {
    const type = this.type!;
    const usual = usualNumbers[type as EditedType] ?? {};
    // An empty field takes the usual number of the type, then the fixed one: an empty itemCount
    // becomes usual.itemCount, or 3 where the type has none. NaN passes through ??, so fault has
    // to come first.
    const amount = (field: NumberField, otherwise: number): number => this.number(field) ?? otherwise;
    // An empty maxDiscount or usageLimit stays null. A usageLimit of 0 becomes null too, while a
    // maxDiscount of 0 stays 0.
    const numbers = {
      minAmount: amount('minAmount', 0), maxDiscount: this.number('maxDiscount'), usageLimit: this.number('usageLimit') || null, priority: amount('priority', 0),
      discountRate: amount('discountRate', usual.discountRate ?? 8.5), fullAmount: amount('fullAmount', usual.fullAmount ?? 100),
      itemCount: amount('itemCount', usual.itemCount ?? 3), price: amount('price', usual.price ?? 0),
    };
    // The stored rule is handed on only while the type is unchanged, so a new type does not start
    // from another type's rule.
    const former = this.stored?.type === type ? this.stored.promotionRule : null;
    const rule = { numbers, steps: this.allSteps, nthPrices: this.allNthPrices, gifts: this.gifts, scope: this.scope };
    // Stored fields are spread first, so those the form does not show survive under what it edits.
    return {
      ...(this.stored ?? MarketingActivity.fromJson({ merchant_id: integer(shared(AuthService).currentMerchantIdStr) ?? 0 })),
      name: this.name.trim(),
      type,
      startTime: this.start && localTimeText(this.start),
      endTime: this.end && localTimeText(this.end),
      timePreset: this.preset,
      recurringConfig: this.days.length < everyDay.length ? { days_of_week: this.days } : null,
      promotionRule: writeRule(type, rule, former),
    };
  }

  /** The pairs that are listed, where its type has any. */
  private get listed(): readonly object[] {
    return this.type === 'seckill' ? this.nthPrices : this.steps;
  }

  /** With the pair in the fields, in the place of an earlier one that begins as it does. */
  private get allSteps(): readonly ReductionStep[] {
    // Half a pair changes nothing. With a threshold of 100 and a reduction of 10 listed, typing
    // 100 and 15 leaves one step for 100, with 15, at the end of the list.
    const [threshold, reduction] = [this.number('threshold'), this.number('reduction')];
    return threshold === null || reduction === null ? this.steps : [...this.steps.filter((step) => step.threshold !== threshold), { threshold, reduction }];
  }

  private get allNthPrices(): readonly NthPrice[] {
    const [nth, price] = [this.number('nth'), this.number('nthPrice')];
    return nth === null || price === null ? this.nthPrices : [...this.nthPrices.filter((other) => other.nth !== nth), { nth, price }];
  }

  private usualTexts(type: string): Readonly<Record<NumberField, string>> {
    const { discountRate, fullAmount, itemCount, price } = usualNumbers[type as EditedType] ?? {};
    const usual = { discountRate, fullAmount, itemCount, price };
    // Undefined must not be laid over a text, so only numbers the type really has are passed on.
    const given = Object.entries(usual).filter(([, value]) => value !== undefined);
    return { ...this.texts, ...Object.fromEntries(given.map(([field, value]) => [field, String(value)])) };
  }

  private read({ name, type, startTime, endTime, timePreset, recurringConfig, promotionRule }: MarketingActivity): void {
    const { numbers, steps, nthPrices, gifts, scope } = readRule(type, promotionRule ?? {});
    this.name = name;
    this.type = type;
    this.start = dateTime(startTime);
    this.end = dateTime(endTime);
    // custom is no key of presetDays, so it ends up as custom just like a missing or unknown
    // preset.
    this.preset = timePreset && timePreset in presetDays ? (timePreset as TimePreset) : 'custom';
    // Entries that are no integers are dropped. None left means daily, the counterpart of writing
    // null for seven days.
    const days = Array.isArray(recurringConfig?.days_of_week) ? recurringConfig.days_of_week.map(integer).filter((day) => day !== null) : [];
    this.days = days.length ? days : everyDay;
    this.gifts = gifts;
    this.scope = scope;
    // One step alone is shown in the fields themselves.
    const [step, ...moreSteps] = steps;
    const [nthPrice, ...morePrices] = nthPrices;
    // A single step stays out of the list, so changing its threshold from 100 to 200 replaces it
    // and does not add a second. Several are listed, and their fields start empty.
    this.steps = moreSteps.length ? steps : [];
    this.nthPrices = morePrices.length ? nthPrices : [];
    this.texts = {
      ...blankTexts,
      ...Object.fromEntries(Object.entries(numbers).map(([field, value]) => [field, textOf(value)])),
      ...(step && (moreSteps.length ? { threshold: '', reduction: '' } : { threshold: textOf(step.threshold), reduction: textOf(step.reduction) })),
      ...(nthPrice && (morePrices.length ? { nth: '', nthPrice: '' } : { nth: textOf(nthPrice.nth), nthPrice: textOf(nthPrice.price) })),
    };
  }
}

/**
 * Answers a new array and leaves the given one alone, as observed references need; an added entry
 * goes to the end.
 */
const toggled = <Entry,>(entries: readonly Entry[], entry: Entry): readonly Entry[] => (entries.includes(entry) ? entries.filter((other) => other !== entry) : [...entries, entry]);

export const isEdited = (type: string | null): type is EditedType => editedTypes.includes(type as EditedType);
/**
 * The type's own word comes first: price in a combo takes the combo_price text, while in
 * n_items_m_yuan it falls back to total_price.
 */
export const fieldLabel = (field: NumberField, type: string | null): string => S(ownLabels[type ?? '']?.[field] ?? labels[field]);
