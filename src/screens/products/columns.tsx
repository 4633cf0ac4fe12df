/*
 * Describes the columns of the product table: how wide each is and how a product becomes a cell.
 * `productColumns` is given the `Goods` and its cells close over it, so that a press can pass list
 * and product on to the functions of `product-actions`. Prices and category are buttons over the
 * whole cell, built on `Change`; the last column holds the buttons for editing, stock movements
 * and deleting. The cells store nothing themselves: they show what the product holds.
 */
import type { ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import type { Product } from '../../models/product';
import { Money } from '../../utils/money';
import { Badge } from '../../widgets/kit/badge';
import { TouchButton } from '../../widgets/kit/touch-button';
import type { TableColumn } from '../../widgets/kit/virtual-table';
import { SmartImage } from '../../widgets/pictures/smart-image';
import type { Goods } from './goods';
import { changeCategory, changePrice, deleteProduct, editProduct, type PriceKind } from './product-actions';
import styles from './products.module.css';
import { showMovements } from './show-movements';
import { stockText } from './stock-text';

/** The whole cell is the button. */
const Change = ({ look, onClick, children }: { look: PriceKind | 'category'; onClick: () => unknown; children: ReactNode }) => (
  <button type="button" className={styles.change} data-look={look} onClick={() => void onClick()}>
    <b>{children}</b>
    <small>{S('product_management.edit_btn')}</small>
  </button>
);

/**
 * `kind` does three jobs: it is the column key, the name of the product field to read and the
 * price that `changePrice` will change. A new price column therefore needs a field of the same
 * name.
 */
const priceColumn = (goods: Goods, kind: PriceKind, title: string): TableColumn<Product> => ({
  key: kind,
  title,
  width: 'minmax(88px, 120px)',
  align: 'end',
  // Only null shows a dash; a price of 0 is formatted as an amount.
  cell: (product) => (
    <Change look={kind} onClick={() => changePrice(goods, product, kind)}>
      {product[kind] === null ? '-' : `¥${Money.format(product[kind])}`}
    </Change>
  ),
});

/**
 * A stock of -2 gets the danger colour and 0 the warning colour; 5 gives undefined, which sets no
 * colour and leaves the one from the style sheet.
 */
const stockColor = (stock: number): string | undefined => (stock < 0 ? 'var(--danger)' : stock === 0 ? 'var(--warning)' : undefined);

function Stock({ product }: { product: Product }) {
  // The length of the finished text decides on `data-long`, not the size of the number: four
  // characters are still short, five are long. `|| undefined` makes React leave the attribute out,
  // where false would be written as the text "false" and still match a selector for its presence.
  const text = stockText(product);
  return (
    <b className={styles.stock} data-long={text.length > 4 || undefined} style={{ color: stockColor(product.stock) }}>
      {text}
    </b>
  );
}

/**
 * The order here is the order on screen. Product flags are compared with 1, so a null or any other
 * value falls to the second wording: not weighed, or offline. A missing unit is shown as 件 without
 * being stored.
 */
export const productColumns = (goods: Goods): readonly TableColumn<Product>[] => [
  {
    key: 'info',
    title: <span className={styles.infoHead}>{S('product_management.product_info')}</span>,
    width: 'minmax(179px, 2fr)',
    // An empty barcode counts as none, just like null, and gives way to the short notice.
    cell: ({ image, name, barcode }) => (
      <div className={styles.info}>
        <SmartImage image={image} width={50} height={50} radius={8} />
        <span>
          <b data-goods-name>{name}</b>
          <small>{barcode || S('product_management.no_barcode_short')}</small>
        </span>
      </div>
    ),
  },
  { key: 'unit', title: S('product_management.unit'), width: 'minmax(50px, 80px)', cell: ({ unit }) => unit || '件' },
  { key: 'type', title: S('product_management.type'), width: 'minmax(62px, 80px)', cell: ({ isWeighed }) => S(isWeighed === 1 ? 'product_management.weight' : 'product_management.normal') },
  priceColumn(goods, 'price', S('product_management.price')),
  priceColumn(goods, 'memberPrice', S('product_management.member_price')),
  priceColumn(goods, 'wholesalePrice', S('product_management.wholesale_price')),
  { key: 'stock', title: S('product_management.stock'), width: 'minmax(58px, 80px)', align: 'end', cell: (product) => <Stock product={product} /> },
  {
    key: 'category',
    title: <span className={styles.gap}>{S('product_management.category')}</span>,
    width: 'minmax(84px, 120px)',
    // A product without a category name shows the default wording, but the button still opens the
    // choice for it.
    cell: (product) => (
      <Change look="category" onClick={() => changeCategory(goods, product)}>
        {product.categoryName || S('product_management.default_category')}
      </Change>
    ),
  },
  {
    key: 'status',
    title: S('product_management.status'),
    width: 'minmax(72px, 100px)',
    cell: ({ status }) => <span className={styles.status}><Badge color={status === 1 ? 'success' : 'grey'}>{S(status === 1 ? 'product_management.online' : 'product_management.offline')}</Badge></span>,
  },
  {
    key: 'actions',
    title: S('product_management.operation'),
    width: 'minmax(158px, 1fr)',
    // The actions answer promises that nobody here waits for, hence `void`. `showMovements` gets
    // no `goods`, unlike the other two, which refresh the list after a change.
    cell: (product) => (
      <div className={styles.actions}>
        <TouchButton size="small" kind="soft" onClick={() => void editProduct(goods, product)}>
          {S('product_management.edit')}
        </TouchButton>
        <TouchButton size="small" kind="soft" onClick={() => void showMovements(product)}>
          {S('product_management.inventory')}
        </TouchButton>
        <TouchButton size="small" kind="softDanger" onClick={() => void deleteProduct(goods, product)}>
          {S('product_management.delete')}
        </TouchButton>
      </div>
    ),
  },
];
