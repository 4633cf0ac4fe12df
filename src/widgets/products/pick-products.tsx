import type { ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import type { Product } from '../../models/product';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { searchAndRankProducts } from '../../services/products/search/product-search-ranker';
import { shortNumber } from '../../utils/real-text';
import { shared } from '../../utils/registry';
import { pickSome } from '../kit/pick-dialog';

interface ProductQuestion {
  title: string;
  ticked?: readonly Product[];
  /** Those that are not on offer. */
  without?: ReadonlySet<number>;
}

const alike = (): number => 0;

/** What tells goods of one name apart, and what a choice among them may depend on. */
function detailsOf({ barcode, categoryName, unit, stock, memberPrice }: Product): ReactNode {
  const left = `${S('product_management.stock')} ${shortNumber(stock)}${unit ?? ''}`;
  const details = [barcode, categoryName, left].filter(Boolean).join(' · ');
  if (memberPrice === null) return details;
  return (
    <>
      {details} · {S('product_management.member_price')} <bdi dir="ltr">¥{memberPrice.toFixed(2)}</bdi>
    </>
  );
}

/** Some of all the goods on sale, by name, barcode or mnemonic code; nothing where it is dismissed. */
export async function pickProducts({ title, ticked, without }: ProductQuestion): Promise<readonly Product[] | undefined> {
  const catalogue = shared(ProductCatalogue);
  await catalogue.load();
  return pickSome<Product>({
    title,
    ticked,
    searchHint: S('member_management.search_product_hint'),
    find(text) {
      const found = text ? searchAndRankProducts(catalogue.products, text, alike) : catalogue.products;
      return without?.size ? found.filter(({ id }) => !without.has(id!)) : found;
    },
    keyOf: ({ id }) => id!,
    name: ({ name }) => name,
    note: detailsOf,
    end: ({ price }) => <b dir="ltr">¥{price.toFixed(2)}</b>,
  });
}
