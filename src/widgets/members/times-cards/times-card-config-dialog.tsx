/*
 * Lets staff set up a kind of times card: its name, type, number of uses, price, validity and the
 * products it covers. A TypedForm holds all that is entered, with numbers as text and the covered
 * products as one JSON text. The product buttons are worked out from that text at each rendering,
 * and the helpers at the end take such a text and return a new one, which is then set on the form.
 * Saving checks the name and the products, then adds or updates through the service and closes the
 * dialog only on success.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import type { Product } from '../../../models/product';
import { coveredProducts, type TimesCardTemplate } from '../../../models/times-card-template';
import { type TemplateChanges, TimesCardConfigService } from '../../../services/members/times-cards/times-card-config-service';
import { ProductCatalogue } from '../../../services/products/search/product-catalogue';
import { parseJson } from '../../../utils/json';
import { shared } from '../../../utils/registry';
import { Dropdown } from '../../kit/dropdown';
import { Card, Field } from '../../kit/fields';
import { FormDialog, FormRow } from '../../kit/form-dialog';
import { SwitchRow } from '../../kit/setting-card';
import { TouchButton } from '../../kit/touch-button';
import { TypedField } from '../../kit/typed-field';
import { TypedForm, type TypedNumber } from '../../kit/typed-form';
import { pickProducts } from '../../products/pick-products';
import { CloseIcon, PlusIcon } from '../../shell/icons';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { MessageBar } from '../../shell/messages/message-bar';
import { attemptChange } from '../terms/attempt-change';
import styles from './times-cards.module.css';

/** Validity days that are left empty stay as they were; a new card has none. */
const numbersFor = (template: TimesCardTemplate | null) =>
  ({
    totalTimes: { label: 'member_management.total_times_label', decimals: 0, least: 1 },
    salePrice: { label: 'member_management.sale_price', decimals: 2 },
    validityDays: { label: 'member_management.validity_days_label', decimals: 0, otherwise: template?.validityDays ?? 0 },
    dailyUseLimit: { label: 'member_management.daily_limit', decimals: 0, otherwise: 0 },
  }) as const satisfies Record<string, TypedNumber>;

/** The last two are made at the server alone. */
const cardTypes: Readonly<Record<string, TextKey>> = {
  times_card: 'member_management.times_card_type_times',
  monthly_card: 'member_management.times_card_type_monthly',
  quarterly_card: 'member_management.times_card_type_quarterly',
  yearly_card: 'member_management.times_card_type_yearly',
};

/**
 * The keys are the values stored in the form, in the order in which the dropdown shows them.
 */
const validityTypes = { from_purchase: 'member_management.from_purchase', from_first_use: 'member_management.from_first_use' } as const satisfies Record<string, TextKey>;

/** Edits a kind of times card, or makes a new one. Answers true when it was saved. */
export const editTimesCard = (template: TimesCardTemplate | null): Promise<true | undefined> => ask(TimesCardConfigDialog, { template }, { dismissible: false, name: 'TimesCardConfigDialog' });

/**
 * Fills the form from a template, or with the defaults for a new card. The number of uses starts
 * empty and has to be typed, while price and daily limit start at 0. Validity days that are
 * missing become an empty text, but a stored 0 is shown as "0", because `??` replaces only null
 * and undefined.
 */
const entryOf = (template: TimesCardTemplate | null) => ({
  cardName: template?.cardName ?? '',
  cardType: template?.cardType ?? 'times_card',
  status: template?.status ?? 1,
  totalTimes: template ? String(template.totalTimes) : '',
  applicableProducts: template?.applicableProducts ?? '[]',
  validityDays: String(template?.validityDays ?? ''),
  validityType: template?.validityType ?? 'from_purchase',
  dailyUseLimit: String(template?.dailyUseLimit ?? 0),
  autoClearOnExpire: template?.autoClearOnExpire ?? true,
  salePrice: String(template?.salePrice ?? 0),
});

const TimesCardConfigDialog = observer(function TimesCardConfigDialog({ template, close }: { template: TimesCardTemplate | null } & DialogProps<true>) {
  // The form is made at the first rendering and kept from then on, so later renderings do not
  // overwrite what has been typed.
  const [form] = useState(() => new TypedForm(entryOf(template), numbersFor(template), !template));
  const { entry, set } = form;
  const covered = listed(entry.applicableProducts);
  const save = async (): Promise<void> => {
    const cardName = entry.cardName.trim();
    if (!cardName) return void form.refuse('cardName', S('common.please_enter') + S('member_management.times_card_name'));
    // Counts the products that can be read from the list, not its raw entries, so a list with no
    // readable product is turned away too.
    if (!covered.length) return MessageBar.show(S('member_management.select_at_least_one_product'), { kind: 'warning' });
    set({ cardName });
    const service = shared(TimesCardConfigService);
    // An empty validity field counts as 0 in numbersFor when the card is new, and the changes
    // alone could not tell that from a typed 0. So the raw text is looked at: empty sends
    // undefined, "0" sends 0.
    const add = (changes: TemplateChanges) => service.addTimesCardTemplate(entry.validityDays.trim() ? changes : { ...changes, validityDays: undefined });
    const store = () => form.save((changes) => (template ? service.updateTimesCardTemplate(template.id!, changes) : add(changes)));
    const texts = { done: S(template ? 'member_management.times_card_updated' : 'member_management.times_card_added'), failed: S('member_management.times_card_save_failed') };
    // After a failure the dialog stays open with its entries, so saving can be tried again.
    if (await attemptChange(store, texts)) close(true);
  };
  const choose = async (): Promise<void> => {
    const applicableProducts = await chooseCovered(entry.applicableProducts);
    // Null means that the choice was dismissed and the list stays as it is. An emptied list is the
    // text "[]", which is not null and does get set.
    if (applicableProducts !== null) set({ applicableProducts });
  };
  // A new card can be a times card or a monthly card. Any other known type is offered only if the
  // template being edited already has it: a quarterly card gets three choices, so its own type can
  // be shown and kept, but no other card can be turned into one.
  const types = Object.entries(cardTypes).filter(([type]) => type === 'times_card' || type === 'monthly_card' || type === template?.cardType);
  return (
    <FormDialog title={S(template ? 'member_management.times_card_edit_title' : 'member_management.times_card_add_title')} width={1000} isSaving={form.isSaving} onSave={save} onClose={() => close()}>
      <Card title="member_management.basic_info">
        <TypedField form={form} name="cardName" label="member_management.times_card_name" placeholder={S('member_management.times_card_name_hint')} isRequired />
        <FormRow>
          <Field label={S('member_management.times_card_type')}>
            <Dropdown choices={types.map(([value, text]) => ({ value, label: S(text) }))} value={entry.cardType} label={S('member_management.times_card_type')} onChange={(cardType) => set({ cardType })} />
          </Field>
          <Field label={S('common.status')}>
            <Dropdown choices={[{ value: '1', label: S('member_management.enabled') }, { value: '0', label: S('member_management.disabled') }]} value={String(entry.status)} label={S('common.status')} onChange={(status) => set({ status: Number(status) })} />
          </Field>
        </FormRow>
        <FormRow>
          <TypedField form={form} name="totalTimes" isRequired />
          <TypedField form={form} name="salePrice" unit="¥" isRequired />
        </FormRow>
      </Card>
      <Card
        title="member_management.applicable_products_label"
        sum={
          <TouchButton kind="soft" size="small" icon={<PlusIcon size={20} />} onClick={() => void choose()}>
            {S('member_management.select_products')}
          </TouchButton>
        }
      >
        {covered.length > 0 && (
          <div className={styles.products}>
            {covered.map(({ entry: one, name }) => (
              <button type="button" key={JSON.stringify(one)} tabIndex={-1} aria-label={`${S('common.delete')} ${name}`} onClick={() => set({ applicableProducts: without(entry.applicableProducts, one) })}>
                {name}
                <CloseIcon size={18} />
              </button>
            ))}
          </div>
        )}
      </Card>
      <Card title="member_management.validity_settings">
        <FormRow>
          <TypedField form={form} name="validityDays" placeholder={template?.validityDays ? String(template.validityDays) : S('member_management.validity_days_hint')} suffix={S('member_management.days')} />
          <Field label={S('member_management.validity_calc_method')}>
            <Dropdown choices={Object.entries(validityTypes).map(([value, text]) => ({ value, label: S(text) }))} value={entry.validityType} label={S('member_management.validity_calc_method')} onChange={(validityType) => set({ validityType })} />
          </Field>
          <TypedField form={form} name="dailyUseLimit" placeholder={S('member_management.daily_limit_hint')} />
        </FormRow>
        <SwitchRow label={S('member_management.auto_clear_on_expire')} isOn={entry.autoClearOnExpire} onSwitch={(autoClearOnExpire) => set({ autoClearOnExpire })} />
      </Card>
    </FormDialog>
  );
});

// What a card covers is changed entry by entry: quantities, and whatever else stands in one, stay as stored.

const entriesOf = (list: string): unknown[] => {
  // Valid JSON that is not an array, such as an object or null, counts as an empty list, so the
  // callers can filter and map without checks.
  const entries = parseJson(list);
  return Array.isArray(entries) ? entries : [];
};

/** Those that can be read, as they are called. */
const listed = (list: string) =>
  entriesOf(list).flatMap((entry) => coveredProducts([entry]).map(({ id, name }) => ({ entry, id, name: name || shared(ProductCatalogue).products.find((product) => product.id === id)?.name || `#${id}` })));

/**
 * Entries are compared by their JSON text because each call parses the list anew, and the same
 * entry is then a different object. Identical entries go together: taking {"id":1} out of
 * [{"id":1},{"id":1},{"id":2}] leaves [{"id":2}].
 */
const without = (list: string, gone: unknown): string => JSON.stringify(entriesOf(list).filter((entry) => JSON.stringify(entry) !== JSON.stringify(gone)));

/** Null where the choice is dismissed. What is not on offer stays. */
async function chooseCovered(list: string): Promise<string | null> {
  const catalogue = shared(ProductCatalogue);
  // Has to finish first: the ticks below are found among the catalogue's products, and a covered
  // product that is not loaded yet would pass for one not on offer.
  await catalogue.load();
  const known = listed(list);
  // Covered products that the catalogue does not have cannot be ticked. That is why a product
  // absent from the choice need not have been removed by the user, and why the next steps compare
  // with what was ticked.
  const ticked = catalogue.products.filter(({ id }) => known.some((product) => product.id === id));
  const chosen = await pickProducts({ title: S('member_management.select_product_title'), ticked });
  if (!chosen) return null;
  const has = (products: readonly Product[], wanted: number | null): boolean => products.some(({ id }) => id === wanted);
  // An entry goes only if its product was ticked before and is not chosen now. Say the card covers
  // 1, 2 and 9, the catalogue lacks 9, and the user ends with 2 and 3: 1 goes, while 2 and 9 keep
  // their stored entries.
  const kept = known.filter(({ id }) => !has(ticked, id) || has(chosen, id)).map(({ entry }) => entry);
  // Only products that were not ticked before get a new entry, so 2 is not written twice and 3 is
  // added. The result lists 2, 9, 3.
  const added = chosen.filter((product) => !has(ticked, product.id)).map(({ id, name }) => ({ id, product_name: name }));
  return JSON.stringify([...kept, ...added]);
}
