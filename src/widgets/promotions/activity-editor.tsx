/*
 * Lays out one draft as a form in three columns and reports how saving went. The draft comes from
 * the caller; the parts read from it and write back through its methods, and the observer
 * components draw again when what they read changes. Saving asks the draft for a fault first and
 * stores only where there is none, then tells the caller. The pickers for goods, categories,
 * levels and members take a list of ids and answer with a whole new one, keeping ids for which
 * nothing was found.
 */
import { DateTimePicker, type DateTimePickerProps } from '@mantine/dates';
import dayjs from 'dayjs';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useState } from 'react';
import { places } from '../../database/executor';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { type EditedType, editedTypes, MarketingActivity } from '../../models/marketing-activity';
import type { Member } from '../../models/member';
import { membersWhere } from '../../services/members/member-lookups';
import { MemberLevelService } from '../../services/members/terms/member-level-service';
import { readCategories } from '../../services/products/categories-and-units';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { MarketingActivityService } from '../../services/promotions/marketing-activity-service';
import { shared } from '../../utils/registry';
import { Chips } from '../kit/chips';
import { calendarWords, cursorBack } from '../kit/day-picker';
import { Dropdown } from '../kit/dropdown';
import { Field, TextField } from '../kit/fields';
import { IconButton } from '../kit/icon-button';
import { pickSome } from '../kit/pick-dialog';
import { SwitchRow } from '../kit/setting-card';
import { Segments } from '../kit/tabs';
import { TouchButton } from '../kit/touch-button';
import { pickMembers } from '../members/pick-members';
import { pickProducts } from '../products/pick-products';
import { CloseIcon, PlusIcon } from '../shell/icons';
import { goToField } from '../shell/keys/text-field';
import { MessageBar } from '../shell/messages/message-bar';
import { type ActivityDraft, type ActivityFault, fieldLabel, isEdited, isPaired, type NumberField, type TimePreset, typeFields } from './activity-draft';
import styles from './activity-editor.module.css';

/** What types are called where one is made, and the name of their list would say too much or too little. */
const ownNames: Partial<Record<EditedType, TextKey>> = { discount: 'marketing.dialog.discount_activity', seckill: 'marketing.n_yuan_n_items', combo: 'marketing.dialog.combo_activity' };
const nameOf = (type: EditedType): string => (ownNames[type] ? S(ownNames[type]) : MarketingActivity.typeName(type));

/** What a type gives, and what else it needs. */
const notes: Readonly<Record<EditedType, readonly TextKey[]>> = {
  discount: ['marketing.dialog.discount_rate_hint'],
  member_only: ['marketing.dialog.discount_rate_hint', 'marketing.dialog.member_only_warning'],
  full_reduction: [],
  buy_gift: [],
  seckill: ['marketing.dialog.nth_item_info'],
  combo: ['marketing.dialog.combo_product_hint'],
  n_items_m_yuan: ['marketing.dialog.n_items_m_yuan_hint', 'marketing.dialog.select_product_hint'],
  n_items_discount: ['marketing.dialog.n_items_discount_hint', 'marketing.dialog.discount_rate_hint'],
  qty_wholesale: ['marketing.dialog.qty_wholesale_hint', 'marketing.dialog.wholesale_product_hint'],
};

const units: Partial<Record<NumberField, string>> = { minAmount: '¥', maxDiscount: '¥', fullAmount: '¥', price: '¥', threshold: '¥', reduction: '¥', nthPrice: '¥' };
const suffixes: Partial<Record<NumberField, TextKey>> = { discountRate: 'marketing.dialog.discount_suffix', itemCount: 'common.piece', nth: 'common.piece' };

interface ActivityEditorProps {
  draft: ActivityDraft;
  /**
   * Runs without a look at isTouched, so asking before changes are dropped is up to the caller.
   */
  onCancel: () => void;
  onSaved: () => void;
}

/**
 * A fault without a field, such as missing days, only shows its message; the others also move the
 * cursor, by the name the input carries.
 */
function tellFault({ field, message }: ActivityFault): void {
  if (field) goToField(field);
  MessageBar.show(message, { kind: 'warning', seconds: 2 });
}

/** Makes or changes an offer; it takes the place of the list. */
export const ActivityEditor = observer(function ActivityEditor({ draft, onCancel, onSaved }: ActivityEditorProps) {
  const save = async (): Promise<void> => {
    // Must come before draft.save, which builds the activity with type and numbers taken as
    // checked.
    if (draft.fault) return tellFault(draft.fault);
    const isSaved = await draft.save();
    // Saving does not change what the draft was opened with, so isNew still tells a creation from
    // an update here, after success as well.
    const what = draft.isNew ? 'create' : 'update';
    // onSaved is not called, so the draft keeps what was typed and saving can be tried again.
    // filter drops an empty refusal, and the colon with it.
    if (!isSaved) return MessageBar.show([S(`marketing.dialog.${what}_failed`), shared(MarketingActivityService).refusal].filter(Boolean).join(': '), { kind: 'error' });
    MessageBar.show(S(`marketing.dialog.${what}_success`), { kind: 'success', seconds: 2 });
    onSaved();
  };
  // Given to Column as end and so drawn outside its fieldset; each button therefore takes isSaving
  // itself, as disabled or as busy.
  const buttons = (
    <div className={styles.pair}>
      <TouchButton disabled={draft.isSaving} onClick={onCancel}>
        {S('marketing.dialog.cancel')}
      </TouchButton>
      <TouchButton kind="go" busy={draft.isSaving} onClick={save}>
        {S('marketing.dialog.save')}
      </TouchButton>
    </div>
  );
  return (
    <div className={styles.editor}>
      <Column isResting={draft.isSaving}>
        <Section title="marketing.dialog.basic_info">
          <TextField label={S('marketing.dialog.activity_name')} name="name" isRequired placeholder={S('marketing.dialog.activity_name_hint')} value={draft.name} onChange={draft.setName} />
          <Field label={S('marketing.dialog.activity_type')} isRequired>
            <Dropdown label={S('marketing.dialog.activity_type')} hint={S('marketing.dialog.activity_type_hint')} choices={editedTypes.map((type) => ({ value: type as string, label: nameOf(type) }))} value={draft.type ?? ''} onChange={draft.setType} />
          </Field>
          <Rule draft={draft} />
        </Section>
        <Section title="marketing.dialog.product_scope">
          <Goods draft={draft} />
        </Section>
      </Column>
      <Column isResting={draft.isSaving} end={buttons}>
        <Section title="marketing.dialog.time_settings">
          <Times draft={draft} />
        </Section>
        <Section title="marketing.dialog.limit_settings">
          <div className={styles.pair}>
            {(['minAmount', 'maxDiscount', 'usageLimit', 'priority'] as const).map((field) => (
              <NumberInput key={field} draft={draft} field={field} />
            ))}
          </div>
          <small>{S('marketing.dialog.priority_hint')}</small>
        </Section>
      </Column>
      <Column isResting={draft.isSaving}>
        <Section title="marketing.dialog.member_scope">
          <Customers draft={draft} />
        </Section>
        <Section title="marketing.dialog.shared_discounts">
          <Stacking draft={draft} />
        </Section>
      </Column>
    </div>
  );
});

/** What would be changed while it is saved would be lost. */
const Column = ({ isResting, end, children }: { isResting: boolean; end?: ReactNode; children: ReactNode }) => (
  <div>
    <fieldset disabled={isResting}>{children}</fieldset>
    {end}
  </div>
);

const Section = ({ title, children }: { title: TextKey; children: ReactNode }) => (
  <section className={styles.section}>
    <h3>{S(title)}</h3>
    {children}
  </section>
);

const NumberInput = observer(function NumberInput({ draft, field }: { draft: ActivityDraft; field: NumberField }) {
  // For these two an empty field has a meaning of its own and is stored as null, so the
  // placeholder says it. Other empty numbers take what is usual or are asked for.
  const isOpen = field === 'maxDiscount' || field === 'usageLimit';
  const suffix = suffixes[field];
  return (
    <TextField
      label={fieldLabel(field, draft.type)}
      name={field}
      isFigure
      unit={units[field]}
      suffix={suffix && S(suffix)}
      placeholder={isOpen ? S('marketing.dialog.no_limit') : undefined}
      value={draft.texts[field]}
      onChange={(text) => draft.setText(field, text)}
    />
  );
});

const Rule = observer(function Rule({ draft }: { draft: ActivityDraft }) {
  const { type, steps, nthPrices } = draft;
  // A stored type outside editedTypes gets no rule fields. The check also narrows type, by which
  // typeFields and notes are indexed below.
  if (!isEdited(type)) return null;
  const addPair = (): void => {
    // Checked first because the draft empties the fields even when half a pair could not be
    // listed.
    if (draft.pairFault) return tellFault(draft.pairFault);
    draft.addPair();
    // Back to the first field, threshold or nth, so that several pairs can be typed in a row.
    goToField(typeFields[type][0]!);
  };
  return (
    <div className={styles.rule}>
      <b>{S('marketing.dialog.rule_config')}</b>
      <div className={styles.pair}>
        {typeFields[type].map((field) => (
          <NumberInput key={field} draft={draft} field={field} />
        ))}
      </div>
      {isPaired(type) && (
        <TouchButton size="small" kind="soft" icon={<PlusIcon size={20} />} onClick={addPair}>
          {S('marketing.dialog.add_pair')}
        </TouchButton>
      )}
      {type === 'full_reduction' && (
        <Chosen rows={steps} keyOf={({ threshold, reduction }) => `${threshold} ${reduction}`} name={({ threshold, reduction }) => S('marketing.dialog.step', { threshold, reduction })} onRemove={draft.removeStep} />
      )}
      {type === 'seckill' && <Chosen rows={nthPrices} keyOf={({ nth, price }) => `${nth} ${price}`} name={({ nth, price }) => S('marketing.dialog.nth_item_desc', { n: nth, price })} onRemove={draft.removeNthPrice} />}
      {type === 'buy_gift' && <Products ids={draft.gifts} title={S('marketing.dialog.select_gift')} onChange={draft.setGifts} />}
      {notes[type].map((note) => (
        <small key={note} className={note === 'marketing.dialog.member_only_warning' ? styles.warning : undefined}>
          {S(note)}
        </small>
      ))}
    </div>
  );
});

interface ChosenProps<Row> {
  rows: readonly Row[];
  /**
   * Becomes the React key and so has to differ between rows. Pairs added in the form differ by
   * their threshold or nth.
   */
  keyOf: (row: Row) => number | string;
  name: (row: Row) => ReactNode;
  /**
   * Gets the row itself and not its key, because the draft removes a pair by comparing objects.
   */
  onRemove: (row: Row) => void;
}

/**
 * The comma after Row keeps the type parameter from being read as a JSX tag. An empty list draws
 * nothing, not even the ul.
 */
const Chosen = <Row,>({ rows, keyOf, name, onRemove }: ChosenProps<Row>) =>
  rows.length > 0 && (
    <ul className={styles.chosen}>
      {rows.map((row) => (
        <li key={keyOf(row)}>
          <span>{name(row)}</span>
          <IconButton aria-label={S('common.delete')} onClick={() => onRemove(row)}>
            <CloseIcon size={20} />
          </IconButton>
        </li>
      ))}
    </ul>
  );

/**
 * The ids belong to the caller. onChange gets the whole new list and not the difference, and the
 * rows change once that list comes back as ids.
 */
interface IdsProps {
  ids: readonly number[];
  title: string;
  onChange: (ids: readonly number[]) => void;
}

/** What the catalogue does not know any more stays chosen, under its number. */
const Products = observer(function Products({ ids, title, onChange }: IdsProps) {
  const catalogue = shared(ProductCatalogue);
  // Only products that were found can be ticked in the dialog; the other ids are put back after
  // it.
  const known = ids.map((id) => catalogue.findById(id)).filter((product) => product !== null);
  const choose = async (): Promise<void> => {
    const chosen = await pickProducts({ title, ticked: known });
    // No answer leaves the ids alone, whereas an empty answer takes out all that were found.
    if (!chosen) return;
    // With ids 3 and 9, where 9 is not found, choosing 3 and 5 gives 9, 3, 5. Without this step 9
    // would vanish, since the dialog had no product to tick for it.
    const missing = ids.filter((id) => !catalogue.findById(id));
    onChange([...missing, ...chosen.map(({ id }) => id!)]);
  };
  return (
    <>
      <ChooseButton label={title} onClick={choose} />
      <Chosen rows={ids} keyOf={(id) => id} name={productName} onRemove={(id) => onChange(ids.filter((other) => other !== id))} />
    </>
  );
});

function productName(id: number): ReactNode {
  const product = shared(ProductCatalogue).findById(id);
  // The number stands in for a product that is not found, so its row can still be told apart and
  // removed. For the others, bdi keeps the sign before the digits in right-to-left text, and 12.5
  // reads ¥12.50.
  if (!product) return `#${id}`;
  return (
    <>
      {product.name} <bdi dir="ltr">¥{product.price.toFixed(2)}</bdi> <small>{product.barcode}</small>
    </>
  );
}

/**
 * onClick may answer anything, so the async choose functions fit as they are.
 */
const ChooseButton = ({ label, onClick }: { label: string; onClick: () => unknown }) => (
  <TouchButton size="small" kind="soft" icon={<PlusIcon size={20} />} onClick={onClick}>
    {label}
  </TouchButton>
);

interface Named {
  id: number;
  name: string;
}

/** Some of a short list, whose names are read once; a stored number without a name stays too. */
function NamedOnes({ ids, title, read, onChange }: IdsProps & { read: () => Promise<readonly Named[]> }) {
  // Serves for names only; the rows come from ids. Before the first answer, or after a failed one,
  // a row reads #7 and can still be removed.
  const [all, setAll] = useState<readonly Named[]>([]);
  // void keeps the promise from being taken for a clean-up function. read has to be the same
  // function from one render to the next, as the module-level readers are; one written inline
  // would be called again whenever the parent renders.
  useEffect(() => void read().then(setAll, () => undefined), [read]);
  const choose = async (): Promise<void> => {
    // Read afresh, so the dialog offers what there is now. If reading fails, the dialog does not
    // open and the ids stay as they are.
    const offered = await read();
    setAll(offered);
    const isOffered = (id: number): boolean => offered.some((one) => one.id === id);
    const chosen = await pickSome<Named>({
      title,
      searchHint: S('common.search'),
      // Upper and lower case count as the same, and an empty search finds every name.
      find: (text) => offered.filter(({ name }) => name.toLowerCase().includes(text.toLowerCase())),
      keyOf: ({ id }) => id,
      name: ({ name }) => name,
      ticked: offered.filter(({ id }) => ids.includes(id)),
    });
    // Keeps what the dialog could not show: ids 2 and 7, with 1, 2 and 3 on offer and only 1
    // ticked at the end, give 7, 1. Without an answer nothing changes.
    if (chosen) onChange([...ids.filter((id) => !isOffered(id)), ...chosen.map(({ id }) => id)]);
  };
  return (
    <>
      <ChooseButton label={title} onClick={choose} />
      <Chosen rows={ids} keyOf={(id) => id} name={(id) => all.find((one) => one.id === id)?.name ?? `#${id}`} onRemove={(id) => onChange(ids.filter((other) => other !== id))} />
    </>
  );
}

/**
 * An entry without an id could not be kept in a scope, so flatMap drops it while mapping. Standing
 * at module level makes this one lasting function, as the effect in NamedOnes needs.
 */
const namedCategories = async (): Promise<Named[]> => (await readCategories()).flatMap(({ id, name }) => (id === null ? [] : [{ id, name }]));
/**
 * Brings levels into the shape NamedOnes works with. A chosen level missing from this answer is
 * shown by its number and stays chosen.
 */
const namedLevels = async (): Promise<Named[]> => (await shared(MemberLevelService).getActiveMemberLevels()).flatMap(({ id, levelName }) => (id === null ? [] : [{ id, name: levelName }]));

const Goods = observer(function Goods({ draft }: { draft: ActivityDraft }) {
  // Switching changes productScope alone, so chosen categories and products both survive and are
  // there again on switching back. The draft only insists on a choice for the scope that is set.
  const { productScope, selectedCategories, selectedProducts } = draft.scope;
  // The literal values are what lets the chosen one go into productScope without a cast.
  const scopes = [
    { value: 'all', label: S('marketing.dialog.all_products') },
    { value: 'category', label: S('marketing.dialog.specific_category') },
    { value: 'specific', label: S('marketing.dialog.specific_product') },
  ] as const;
  return (
    <>
      <Segments choices={scopes} value={productScope} onChange={(scope) => draft.setScope({ productScope: scope })} />
      {productScope === 'category' && <NamedOnes ids={selectedCategories} title={S('marketing.dialog.select_category')} read={namedCategories} onChange={(ids) => draft.setScope({ selectedCategories: ids })} />}
      {productScope === 'specific' && <Products ids={selectedProducts} title={S('marketing.dialog.select_product')} onChange={(ids) => draft.setScope({ selectedProducts: ids })} />}
    </>
  );
});

/**
 * Monday is drawn first although Sunday is 0: the numbers are those of Date.getDay and of the
 * draft, and the order here is only for display.
 */
const weekdays: readonly [number, TextKey][] = [
  [1, 'marketing.dialog.monday'], [2, 'marketing.dialog.tuesday'], [3, 'marketing.dialog.wednesday'], [4, 'marketing.dialog.thursday'],
  [5, 'marketing.dialog.friday'], [6, 'marketing.dialog.saturday'], [0, 'marketing.dialog.sunday'],
];

/** Within the calendar, which a tap elsewhere closes. */
const hours: DateTimePickerProps['timePickerProps'] = { withDropdown: true, maxDropdownContentHeight: 264, popoverProps: { withinPortal: false }, styles: { control: { width: 56, height: 44 } } };

/**
 * A time picked by hand goes through setTime, which turns the preset to custom, so the segments
 * follow. An emptied picker is ignored, so a start or end once set cannot be taken away here.
 * dayjs turns the picked value into the Date that the draft keeps.
 */
const Times = observer(function Times({ draft }: { draft: ActivityDraft }) {
  const presets: readonly { value: TimePreset; label: string }[] = [
    { value: '1week', label: S('marketing.dialog.one_week') },
    { value: '1month', label: S('marketing.dialog.one_month') },
    { value: '1year', label: S('marketing.dialog.one_year') },
    { value: 'custom', label: S('marketing.dialog.custom') },
  ];
  return (
    <>
      <Segments label={S('marketing.dialog.quick_time')} choices={presets} value={draft.preset} onChange={draft.setPreset} />
      <Field label={S('marketing.dialog.select_effective_days')}>
        <Chips choices={weekdays.map(([value, name]) => ({ value, label: S(name) }))} chosen={draft.days} onToggle={draft.toggleDay} />
      </Field>
      {(['start', 'end'] as const).map((which) => (
        <Field key={which} label={S(`marketing.dialog.${which}_time`)} isRequired>
          <DateTimePicker
            {...calendarWords()}
            size="md"
            styles={{ input: { unicodeBidi: 'plaintext', textAlign: '-webkit-match-parent' } }}
            valueFormat="YYYY/MM/DD HH:mm"
            minDate="2020-01-01"
            placeholder={S('marketing.dialog.select_time')}
            timePickerProps={hours}
            popoverProps={cursorBack}
            value={draft[which]}
            onChange={(time) => time && draft.setTime(which, dayjs(time).toDate())}
          />
        </Field>
      ))}
      <SwitchRow label={S('marketing.dialog.enable_recurring')} isOn={draft.scope.isRecurring} onSwitch={(isRecurring) => draft.setScope({ isRecurring })} />
      <small>{S('marketing.dialog.recurring_hint')}</small>
    </>
  );
});

/**
 * These words go into memberScope as they stand, and the draft compares them by spelling in
 * toggleMembers and scopeFault, so a change here has to be made there too.
 */
const memberGroups: readonly [string, TextKey][] = [
  ['all', 'marketing.dialog.all_members'], ['level', 'marketing.dialog.specific_level'], ['specific', 'marketing.dialog.specific_member'], ['non_member', 'marketing.dialog.non_member'],
];

const Customers = observer(function Customers({ draft }: { draft: ActivityDraft }) {
  // A picker shows only while its group is chosen, but its ids stay in the draft when the group is
  // taken out.
  const { memberScope, selectedMemberLevels, selectedMembers } = draft.scope;
  return (
    <>
      <Chips choices={memberGroups.map(([value, name]) => ({ value, label: S(name) }))} chosen={memberScope} onToggle={draft.toggleMembers} />
      {memberScope.includes('level') && <NamedOnes ids={selectedMemberLevels} title={S('marketing.dialog.select_level')} read={namedLevels} onChange={(ids) => draft.setScope({ selectedMemberLevels: ids })} />}
      {memberScope.includes('specific') && <Members ids={selectedMembers} title={S('marketing.dialog.select_member')} onChange={(ids) => draft.setScope({ selectedMembers: ids })} />}
    </>
  );
});

/**
 * The ids travel as values beside the condition. The answer can be shorter than ids, which the
 * callers below reckon with.
 */
const membersOf = (ids: readonly number[]): Promise<readonly Member[]> => membersWhere(`id IN (${places(ids)})`, ids, 0, ids.length);

/** Those that this till does not know stay chosen, under their numbers. */
function Members({ ids, title, onChange }: IdsProps) {
  // While names load after a change, the earlier members are still here, so rows that remain keep
  // their names.
  const [known, setKnown] = useState<readonly Member[]>([]);
  // Runs again when the array is another one, as after a change of the chosen members; changes
  // elsewhere in the scope keep this array and cause no reading. A failed read leaves the names as
  // they were.
  useEffect(() => void membersOf(ids).then(setKnown, () => undefined), [ids]);
  const choose = async (): Promise<void> => {
    // Asked again and not taken from known, which may still be loading or have failed; whoever was
    // missing there would open unticked.
    const ticked = await membersOf(ids);
    const chosen = await pickMembers(title, ticked);
    // Members not found could not be ticked, so they are kept by number: ids 4 and 8 with 8
    // unknown, and 4 and 5 chosen, give 8, 4, 5. No answer changes nothing.
    if (chosen) onChange([...ids.filter((id) => !ticked.some((member) => member.id === id)), ...chosen.map(({ id }) => id!)]);
  };
  const memberName = (id: number): string => {
    const member = known.find((one) => one.id === id);
    // filter leaves out an empty name or phone, so no stray space is drawn. An id not found, or
    // not yet, reads #8.
    return member ? [member.name, member.phone].filter(Boolean).join(' ') : `#${id}`;
  };
  return (
    <>
      <ChooseButton label={title} onClick={choose} />
      <Chosen rows={ids} keyOf={(id) => id} name={memberName} onRemove={(id) => onChange(ids.filter((other) => other !== id))} />
    </>
  );
}

/** What an offer may be given together with, besides other offers. */
const stacks: readonly [TextKey, readonly (readonly [string, TextKey])[]][] = [
  ['marketing.dialog.member_discount_group', [['member_discount', 'marketing.dialog.member_level_discount'], ['member_price', 'marketing.dialog.member_price']]],
  ['marketing.dialog.coupon_group', [['coupon_cash', 'marketing.dialog.cash_coupon'], ['coupon_discount', 'marketing.dialog.discount_coupon'], ['coupon_gift', 'marketing.dialog.gift_coupon']]],
  ['marketing.dialog.manual_discount', [['order_modify', 'marketing.dialog.order_price_change'], ['order_discount', 'marketing.dialog.order_discount']]],
];

/**
 * Types of offers and the kinds in stacks share one list, sharedDiscounts, so no kind may be
 * spelled like a type, or one tap would switch both chips.
 */
const Stacking = observer(function Stacking({ draft }: { draft: ActivityDraft }) {
  // A combo gets no chip. Were it in a stored list, toggling the others would leave it there.
  const offers = editedTypes.filter((type) => type !== 'combo').map((type) => ({ value: type as string, label: nameOf(type) }));
  // Offers and stacks are brought into one shape to be drawn alike. The title doubles as the React
  // key below, so the groups need different words.
  const groups = [{ title: S('marketing.dialog.marketing_activity'), choices: offers }, ...stacks.map(([title, kinds]) => ({ title: S(title), choices: kinds.map(([value, name]) => ({ value, label: S(name) })) }))];
  return (
    <>
      <small>{S('marketing.dialog.stackable_hint')}</small>
      {groups.map(({ title, choices }) => (
        <div key={title} className={styles.stack}>
          <b>{title}</b>
          <Chips choices={choices} chosen={draft.scope.sharedDiscounts} onToggle={draft.toggleShared} />
        </div>
      ))}
      <small>ⓘ {S('marketing.dialog.exclusive_hint')}</small>
      <small className={styles.warning}>⚠ {S('marketing.dialog.no_discount_warning')}</small>
    </>
  );
});
