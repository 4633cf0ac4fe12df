/*
 * Opens a dialog in which the server's products are searched page by page and ticked, and resolves
 * to the ticked ones in one fixed shape. The list asks readPage with the current filter; get sends
 * the question and pickedOf turns each record into a row. Ticks live in the list, apart from the
 * rows of the page in view. Goods that the document holds already enter as ticks without a
 * product, and such ticks are left out of the result. The categories load beside the first page,
 * and their failure does not stop it.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { filledText, integer, type JsonRecord, real, text } from '../../models/read-json';
import { listedStock } from '../../services/inventory/fetch-stocks';
import { countedSoFar } from '../../services/inventory/inventory-service';
import { callServer } from '../../services/sync/server-client';
import { objectOf } from '../../utils/json';
import { Money } from '../../utils/money';
import { shortNumber } from '../../utils/real-text';
import { Dropdown } from '../kit/dropdown';
import { ListFrame } from '../kit/list-frame';
import { ListPage, type PageAnswer, type PageQuestion } from '../kit/list-page';
import { SearchField } from '../kit/section-bar';
import { TouchButton } from '../kit/touch-button';
import type { TableColumn } from '../kit/virtual-table';
import { SearchIcon } from '../shell/icons';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../shell/layers/navigator';
import { Words } from './inventory-list';
import styles from './product-select-dialog.module.css';

/** A product as the server knows it, for a line of a document. */
export interface PickedProduct {
  /**
   * pickedOf puts 0 here where the record has no readable id, and readPage drops such rows.
   */
  productId: number;
  name: string;
  barcode: string;
  code: string;
  unit: string;
  /** The wholesale price where there is one, else the retail price. */
  price: number;
  wholesalePrice: number;
  retailPrice: number;
  costPrice: number;
  stock: number;
}

interface ProductQuestion {
  title: string;
  /** Products that the document holds already. */
  chosen: readonly number[];
  /** What is searched for when it opens. */
  search?: string;
}

/** Any number of the goods that the server lists; nothing where it is dismissed. */
export const selectProducts = (question: ProductQuestion): Promise<readonly PickedProduct[] | undefined> => ask(ProductSelectDialog, question);

interface Filter {
  search: string;
  category: string;
}

/** Those that were ticked before are known by their id alone until they come into sight. */
interface Row {
  id: number | null;
  /**
   * Null just for ticks made from `chosen`. Rows out of readPage carry a product, which is why the
   * cells may use `product!`.
   */
  product: PickedProduct | null;
}

const path = '/backend/merchant-backend/api/products.php';

/**
 * Throws with the server's message unless the answer was accepted. readPage lets that error
 * through to the list, while readCategories turns it into an empty answer.
 */
async function get(query: Record<string, string>): Promise<unknown> {
  const { verdict, body, message } = await callServer({ path, query });
  if (verdict !== 'accepted') throw new Error(message);
  return body.data;
}

async function readPage({ filter: { search, category }, page, size }: PageQuestion<Filter>): Promise<PageAnswer<Row>> {
  // An empty search or category is left out of the query: spreading '' adds no key.
  const data = await get({ action: 'list', page: String(page), size: String(size), ...(search && { search }), ...(category && { category }) });
  const { list, products, total, pagination } = objectOf(data) ?? { list: data };
  // The rows may come as `list`, as `products` or as the bare data. The first that is an array
  // counts, and with none of them the page is empty.
  const found = [list, products].find(Array.isArray) ?? [];
  const rows = found.map(objectOf).filter((record) => record !== null).map(pickedOf);
  // Pages count from 1, so page 3 of 50 starts after 100 rows. Where no total is sent it is worked
  // out from that offset and the rows received, counted before those without an id are dropped, so
  // a full page still counts as full.
  return { rows: rows.filter(({ id }) => id), total: integer(total ?? objectOf(pagination)?.total) ?? countedSoFar((page - 1) * size, rows.length, size) };
}

function pickedOf(record: JsonRecord): Row {
  // Unreadable prices become 0, and a wholesale price of 0 means there is none: with 0 and 8.5 the
  // price below is 8.5, with 7 and 8.5 it is 7.
  const [wholesalePrice, retailPrice] = [real(record.wholesale_price) ?? 0, real(record.retail_price ?? record.price) ?? 0];
  const id = integer(record.id) ?? 0;
  return {
    id,
    product: {
      productId: id,
      name: text(record.product_name ?? record.name) ?? '',
      barcode: text(record.barcode) ?? '',
      code: text(record.product_code ?? record.plu_code ?? record.plu) ?? '',
      unit: filledText(record.unit) ?? filledText(record.unit_name) ?? '件',
      price: wholesalePrice > 0 ? wholesalePrice : retailPrice,
      wholesalePrice,
      retailPrice,
      costPrice: real(record.purchase_price ?? record.cost_price) ?? 0,
      stock: listedStock(record) ?? 0,
    },
  };
}

const yuan = (amount: number): string => `¥${Money.format(amount)}`;
/**
 * The plain cell shows a dash for anything empty, and for 0 too. Columns where 0 is a real figure
 * therefore bring their own cell in `more`, which is spread last and wins.
 */
const column = (key: keyof PickedProduct, title: string, width: string, more: Partial<TableColumn<Row>> = {}): TableColumn<Row> => ({ key, title, width, cell: ({ product }) => product![key] || '-', ...more });

/**
 * A function, so that the titles are looked up when the dialog renders and not once when the
 * module loads.
 */
const columnsOf = (): readonly TableColumn<Row>[] => [
  column('code', 'PLU', '80px'),
  column('name', S('inventory.product_name'), '3fr', { cell: ({ product }) => <Words>{product!.name || '-'}</Words> }),
  column('barcode', S('inventory.barcode'), '152px'),
  column('stock', S('inventory.stock'), '88px', { align: 'end', cell: ({ product }) => shortNumber(product!.stock) }),
  column('unit', S('inventory.unit'), '64px'),
  column('costPrice', S('inventory.cost_price'), '96px', { align: 'end', cell: ({ product }) => <span className={styles.cost}>{yuan(product!.costPrice)}</span> }),
  column('retailPrice', S('inventory.retail_price'), '96px', { align: 'end', cell: ({ product }) => yuan(product!.retailPrice) }),
];

const ProductSelectDialog = observer(function ProductSelectDialog({ title, chosen, search: wanted = '', close }: ProductQuestion & DialogProps<readonly PickedProduct[]>) {
  // One list for the life of the dialog: a new one on each render would lose the ticks and the
  // page.
  const [list] = useState(() => {
    const page = new ListPage<Row, Filter>(readPage, { search: wanted, category: '' }, 50, true);
    page.tick(chosen.map((id) => ({ id, product: null })), true);
    return page;
  });
  // What is being typed. It reaches the filter only through `search`, so typing alone asks
  // nothing. In this component the name hides the imported `text` reader.
  const [text, setText] = useState(wanted);
  const [categories, setCategories] = useState<readonly { value: string; label: string }[]>([]);
  useEffect(() => {
    void list.reload();
    void readCategories().then(setCategories);
    return () => list.dispose();
  }, [list]);
  const search = (text: string): unknown => list.ask({ search: text.trim() });
  // Ticks known by id alone count as well, so this can be higher than the number of products
  // handed back.
  const count = list.ticked.size;
  // Cancelling closes without a value, which the caller sees as undefined. The other button gives
  // an array and drops the ticks that have no product.
  const actions = (
    <>
      <span className={styles.count}>{S('inventory.ticked', { count })}</span>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="go" disabled={count === 0} onClick={() => close([...list.ticked.values()].flatMap(({ product }) => product ?? []))}>
        {S('inventory.add_ticked', { count })}
      </TouchButton>
    </>
  );
  // Confirming the frame starts a search. Goods are added by their own button alone.
  return (
    <DialogFrame title={title} icon={<SearchIcon />} width={960} height={680} actions={actions} onConfirm={() => search(text)}>
      <div className={styles.body}>
        <div className={styles.search}>
          <SearchField autoFocus value={text} placeholder={S('inventory.search_products')} onChange={setText} onSearch={search} />
          <TouchButton kind="primary" size="small" onClick={() => search(text)}>
            {S('common.search')}
          </TouchButton>
          <Dropdown label={S('inventory.all_categories')} width={180} choices={[{ value: '', label: S('inventory.all_categories') }, ...categories]} value={list.filter.category} onChange={(category) => void list.ask({ category })} />
        </div>
        <ListFrame list={list} columns={columnsOf()} hasTicks rowHeight={48} onRowClick={(row) => list.tick([row], !list.isTicked(row))} />
      </div>
    </DialogFrame>
  );
});

/** Without them the list still serves. */
async function readCategories(): Promise<{ value: string; label: string }[]> {
  const data = await get({ action: 'categories' }).catch(() => null);
  const records = Array.isArray(data) ? data.map(objectOf).filter((record) => record !== null) : [];
  // A category without a readable id could not be asked for and is skipped. The empty value stays
  // free for the choice of all categories.
  return records.flatMap(({ id, category_name, name }) => (integer(id) === null ? [] : [{ value: String(id), label: text(category_name ?? name) ?? '' }]));
}
