import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import { showNumberInputDialog } from '../../kit/number-input-dialog';
import { TouchButton } from '../../kit/touch-button';
import { type ChoiceKind, type ProductChoice, readChoices } from '../../../services/products/product-choices';
import { chooseOne } from '../../kit/choice-dialog';
import { FieldRow } from '../../kit/fields';
import type { ProductDraft } from './product-draft';
import type { ProductText } from './product-entry';
import styles from '../../kit/fields.module.css';
import { quickAdd } from './product-quick-add-dialog';

interface NumberRowProps {
  draft: ProductDraft;
  field: ProductText;
  label: TextKey;
  /** Of the dialog that takes the number. */
  title: TextKey;
  unit: TextKey;
  /** Stands behind the number. */
  suffix?: TextKey;
  allowDecimal?: boolean;
  disabled?: boolean;
}

export const NumberRow = observer(function NumberRow({ draft, field, label, title, unit, suffix, allowDecimal = false, disabled }: NumberRowProps) {
  const edit = async (): Promise<void> => {
    const product = `${S('product_edit_form.product_name_prefix')}${draft.entry.name || S('product_edit_form.new_product')}`;
    const text = await showNumberInputDialog({ title: S(title), label: product, fieldName: S(label), unit: S(unit), allowDecimal });
    if (text) draft.set({ [field]: text });
  };
  return (
    <FieldRow label={label}>
      <button type="button" className={styles.box} disabled={disabled} aria-label={`${S(label)} ${draft.entry[field]}`} onClick={edit}>
        <bdi dir="ltr">{draft.entry[field]}</bdi>
      </button>
      {suffix && <small>{S(suffix)}</small>}
    </FieldRow>
  );
});

interface ChoiceLook {
  label: TextKey;
  title: string;
  searchHint: string;
  nothingFound: string;
  /** Shown while nothing is chosen. */
  request: string;
  chosen: (draft: ProductDraft) => string | null;
  choose: (draft: ProductDraft, choice: ProductChoice) => unknown;
}

const choiceLooks: Readonly<Record<ChoiceKind, ChoiceLook>> = {
  category: {
    label: 'product_edit_form.product_category',
    title: '选择分类',
    searchHint: '搜索分类名称/助记码',
    nothingFound: '没有找到匹配的分类',
    request: '请选择分类',
    chosen: ({ entry }) => entry.category?.name ?? null,
    choose: (draft, category) => draft.set({ category }),
  },
  unit: {
    label: 'product_edit_form.product_unit',
    title: '选择单位',
    searchHint: '搜索单位名称/助记码',
    nothingFound: '没有找到匹配的单位',
    request: '',
    chosen: ({ entry }) => entry.unit,
    choose: (draft, { name }) => draft.chooseUnit(name),
  },
  supplier: {
    label: 'product_edit_form.supplier',
    title: '选择供应商',
    searchHint: '输入供应商名称搜索...',
    nothingFound: '未找到匹配的供应商',
    request: '请选择供应商',
    chosen: ({ entry }) => entry.supplier,
    choose: (draft, { name }) => draft.set({ supplier: name }),
  },
};

export const ChoiceRow = observer(function ChoiceRow({ draft, kind }: { draft: ProductDraft; kind: ChoiceKind }) {
  const { label, request, chosen, choose, ...texts } = choiceLooks[kind];
  const name = chosen(draft);
  const change = async (): Promise<void> => {
    const choice = await chooseOne({ ...texts, choices: await readChoices(kind), chosen: name });
    if (choice) choose(draft, choice);
  };
  const add = async (): Promise<void> => {
    const added = await quickAdd(kind);
    if (added && kind === 'supplier') draft.set({ supplier: added });
  };
  return (
    <FieldRow label={label}>
      <button type="button" className={styles.box} data-empty={!name || undefined} aria-label={`${S(label)} ${name || request}`} onClick={change}>
        {name || request}
      </button>
      <TouchButton size="small" onClick={() => void add()}>
        新增
      </TouchButton>
    </FieldRow>
  );
});
