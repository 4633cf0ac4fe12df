/*
 * Draws the filter buttons above the product list and lets the user choose a category, a kind or a
 * supplier. The state lives in `list.filter`: each button shows the value found there, and each
 * choice goes back through `list.ask` with just the one field that changes. Category and supplier
 * open a choice dialog whose data is loaded on demand; kind uses a small menu. Null means no
 * filter for category and supplier, while kind has 'all' for that.
 */
import { Menu } from '@mantine/core';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { currentId } from '../../database/database-helper';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { Category } from '../../models/category';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { shared } from '../../utils/registry';
import { chooseOne } from '../../widgets/kit/choice-dialog';
import { FilterButton } from '../../widgets/kit/section-bar';
import { TruckIcon } from '../../widgets/shell/icons';
import type { Goods, GoodsFilter } from './goods';

/**
 * The menu lists the kinds in the order of these keys. The `Record` type demands an entry for
 * every kind of `GoodsFilter`.
 */
export const kindNames: Readonly<Record<GoodsFilter['kind'], TextKey>> = {
  all: 'product_management.all_products',
  normal: 'product_management.normal_products',
  weight: 'product_management.weight_products',
};

/**
 * Null and the empty string differ: null gives the text for all suppliers, '' the one for goods
 * without a supplier, and any other string is shown as it is.
 */
export const supplierName = (supplier: string | null): string => (supplier === null ? S('product_management.all_suppliers') : supplier || S('product_management.no_supplier'));

/**
 * The chosen number is first passed through `currentId`, as a category's id can change while the
 * filter still holds the former one. If nothing is chosen or the category isn't in the list, the
 * text for all categories is shown.
 */
export const categoryName = (categories: readonly Category[], chosen: number | null): string => (chosen !== null && categories.find(({ id }) => id === currentId('product_categories', chosen))?.name) || S('product_management.all_categories');

interface FiltersProps {
  goods: Goods;
  categories: readonly Category[];
}

export const Filters = observer(function Filters({ goods: { list }, categories }: FiltersProps) {
  const { category, supplier } = list.filter;
  return (
    <>
      <FilterButton isOn={category !== null} onClick={() => chooseCategory(list, categories)}>
        {categoryName(categories, category)}
      </FilterButton>
      <KindFilter list={list} />
      <FilterButton icon={<TruckIcon size={18} />} isOn={supplier !== null} onClick={() => chooseSupplier(list)}>
        {supplierName(supplier)}
      </FilterButton>
    </>
  );
});

/** Its menu is made once it is wanted: it is the dearest part of the strip. */
const KindFilter = observer(function KindFilter({ list }: Pick<Goods, 'list'>) {
  // Goes from false to true on the first press and never back, so the menu stays mounted from then
  // on.
  const [isMade, setMade] = useState(false);
  const { kind } = list.filter;
  // Serves both as the lone button and as the menu's target; setting `isMade` to true again on
  // later presses changes nothing.
  const button = (
    <FilterButton isOn={kind !== 'all'} onClick={() => setMade(true)}>
      {S(kindNames[kind])}
    </FilterButton>
  );
  if (!isMade) return button;
  // `defaultOpened` makes the first press count: the menu is mounted by that press and has to
  // appear at once. The span gives `Menu.Target` a plain element that can take its ref.
  return (
    <Menu defaultOpened position="bottom-end">
      <Menu.Target>
        <span style={{ display: 'flex' }}>{button}</span>
      </Menu.Target>
      <Menu.Dropdown>
        {(Object.keys(kindNames) as GoodsFilter['kind'][]).map((name) => (
          <Menu.Item key={name} h={48} fz={16} fw={name === kind ? 700 : undefined} onClick={() => void list.ask({ kind: name })}>
            {S(kindNames[name])}
          </Menu.Item>
        ))}
      </Menu.Dropdown>
    </Menu>
  );
});

async function chooseCategory(list: Goods['list'], categories: readonly Category[]): Promise<void> {
  // Imported only when the dialog is wanted, so the module isn't loaded along with the filter
  // strip.
  const { readChoices } = await import('../../services/products/product-choices');
  const all = { id: null, name: S('product_management.all_categories'), mnemonic: '' };
  const choice = await chooseOne<{ id: number | null; name: string; mnemonic: string }>({
    title: S('product_management.select_category'),
    searchHint: S('product_edit_form.search_category'),
    nothingFound: S('product_edit_form.no_category'),
    fixed: [all],
    choices: await readChoices('category'),
    chosen: categoryName(categories, list.filter.category),
  });
  // Tests the choice itself and not its id: "all categories" has the id null and must clear the
  // filter, whereas no choice leaves it alone.
  if (choice) await list.ask({ category: choice.id });
}

async function chooseSupplier(list: Goods['list']): Promise<void> {
  const { readSupplierNames } = await import('./supplier-names');
  // The names come from the products in the catalogue, so a supplier without goods there isn't
  // offered.
  const choices = await readSupplierNames(shared(ProductCatalogue).products);
  // Null and '' become the two fixed entries, for all suppliers and for none; `supplierName` words
  // them just as on the button, which lets `chosen` match by name.
  const fixed = [null, ''].map((value) => ({ value, name: supplierName(value), mnemonic: '' }));
  const choice = await chooseOne<{ value: string | null; name: string; mnemonic: string }>({
    title: S('product_management.choose_supplier'),
    searchHint: S('product_management.supplier_hint'),
    nothingFound: S('product_management.supplier_none'),
    count: (found, isSearched) => S(isSearched ? 'product_management.supplier_found' : 'product_management.supplier_count', { count: found }),
    searchesFirst: true,
    fixed,
    choices: choices.map((supplier) => ({ ...supplier, value: supplier.name })),
    chosen: supplierName(list.filter.supplier),
  });
  // Again the object is tested, since both null and '' are valid values.
  if (choice) await list.ask({ supplier: choice.value });
}
