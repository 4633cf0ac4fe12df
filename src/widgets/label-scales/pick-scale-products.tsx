/*
 * Lets the user pick products for label scales from a searchable dialog. It first loads the
 * products, the scale categories and the product catalogue together, then gives the dialog the
 * functions that search and describe an item. The plu identifies a product throughout.
 */
import { S } from '../../l10n/localization-service';
import type { ScalePluItem } from '../../models/label-scale';
import { readScaleCatalogue } from '../../services/label-scales/scale-catalogue';
import { getProductsForSync } from '../../services/label-scales/scale-products';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { shared } from '../../utils/registry';
import { Badge } from '../kit/badge';
import { pickSome } from '../kit/pick-dialog';

/** Some of the products that label scales can hold; nothing where it is dismissed. */
export async function pickScaleProducts(ticked: readonly ScalePluItem[]): Promise<readonly ScalePluItem[] | undefined> {
  // The catalogue's own answer is not taken, but lettersOf looks products up in it, so it is
  // awaited too. If one of the three fails, no dialog opens and the caller gets the error.
  const [items, { categories }] = await Promise.all([getProductsForSync(), readScaleCatalogue(), shared(ProductCatalogue).load()]);
  const lettersOf = ({ productId }: ScalePluItem): string => shared(ProductCatalogue).findById(productId)?.mnemonic ?? '';
  // Earlier ticks are matched by number to the items just loaded; one whose plu is no longer among
  // them drops out.
  const numbers = new Set(ticked.map(({ plu }) => plu));
  return pickSome<ScalePluItem>({
    title: S('label_scales.picker_title'),
    searchHint: S('label_scales.picker_search'),
    ticksAll: true,
    hint: S('label_scales.picker_hint'),
    empty: (
      <>
        {S('label_scales.nothing_to_send')}
        <br />
        {S('label_scales.picker_empty')}
      </>
    ),
    confirmLabel: S('label_scales.picker_confirm'),
    ticked: items.filter(({ plu }) => numbers.has(plu)),
    groups: [{ value: '', label: S('label_scales.all_categories') }, ...categories.filter(({ isOn }) => isOn).map(({ id, name }) => ({ value: String(id), label: name }))],
    // An empty category lets all items through. The text may stand anywhere in a field: 12 finds
    // plu 112 as well as a barcode that holds 12.
    find(text, category) {
      const searched = text.toLowerCase();
      return items.filter((item) => (!category || item.categoryCode === category) && [item.commodityName, lettersOf(item), item.barcode, String(item.plu)].some((words) => words.toLowerCase().includes(searched)));
    },
    keyOf: ({ plu }) => plu,
    name: ({ commodityName }) => commodityName,
    note: ({ plu, barcode }) => S('label_scales.picker_note', { plu, barcode }),
    // A type of 0 is shown as weighed; a price of 3.5 reads ¥3.50.
    end: ({ price, type }) => (
      <>
        <Badge color={type ? 'info' : 'success'}>{S(type ? 'label_scales.counted' : 'label_scales.weighed')}</Badge>
        <b dir="ltr">¥{price.toFixed(2)}</b>
      </>
    ),
  });
}
