import { S } from '../../l10n/localization-service';
import type { Product } from '../../models/product';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { searchAndRankProducts } from '../../services/products/search/product-search-ranker';
import { shared } from '../../utils/registry';
import { pickSome } from '../kit/pick-dialog';

interface ProductQuestion {
  title: string;
  ticked?: readonly Product[];
  /** Those that are not on offer. */
  without?: ReadonlySet<number>;
}

const alike = (): number => 0;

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
    note: ({ barcode }) => barcode,
    end: ({ price }) => <b dir="ltr">¥{price.toFixed(2)}</b>,
  });
}
