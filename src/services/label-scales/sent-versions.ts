import { database } from '../../database/database-helper';
import { insertStatement, places } from '../../database/executor';
import type { ScalePluItem } from '../../models/label-scale';
import { localTimeText } from '../../utils/local-time';
import { saveSettings, setting } from '../shell/stored-settings';

/** All that a scale is told of a product. */
export const versionOf = ({ productId, price, commodityName, type }: Pick<ScalePluItem, 'productId' | 'price' | 'commodityName' | 'type'>): string => JSON.stringify([productId, price, commodityName, type]);

interface Version {
  product_id: number;
  plu_code: number;
  price: number;
  name: string;
  is_counted: 0 | 1;
}

/** Whether no other merchant has filled the scales since: their goods would lie there under the same numbers. */
const areOurs = (): boolean => setting('barcode_scale_merchant') === database().currentMerchantIdStr;

/** Those that not every scale has as they are now. */
export async function changedSince(items: readonly ScalePluItem[]): Promise<readonly ScalePluItem[]> {
  if (!areOurs()) return items;
  const rows = await database().query<Version>('SELECT product_id, plu_code, price, name, is_counted FROM barcode_scale_product_versions');
  const sent = new Map(rows.map(({ product_id: productId, plu_code, price, name: commodityName, is_counted: type }) => [plu_code, versionOf({ productId, price, commodityName, type })]));
  return items.filter((item) => sent.get(item.plu) !== versionOf(item));
}

/** From the first scale that is told of a change until the last, nobody can say what all of them have. */
export async function forgetChanged(items: readonly ScalePluItem[]): Promise<void> {
  if (!areOurs()) {
    await database().delete('barcode_scale_product_versions', '1 = 1');
    await saveSettings({ barcode_scale_merchant: database().currentMerchantIdStr ?? '' });
    return;
  }
  const numbers = (await changedSince(items)).map(({ plu }) => plu);
  if (numbers.length) await database().delete('barcode_scale_product_versions', `plu_code IN (${places(numbers)})`, numbers);
}

/** A number belongs to the product that the scales were told of last. */
export async function noteSent(items: readonly ScalePluItem[]): Promise<void> {
  if (!items.length) return;
  const numbers = items.map(({ plu }) => plu);
  const last_sync_time = localTimeText();
  await database().transaction('scale versions', (txn) =>
    txn.batch([
      { sql: `DELETE FROM barcode_scale_product_versions WHERE plu_code IN (${places(numbers)})`, args: numbers },
      ...items.map(({ productId, plu, price, commodityName, type }) =>
        insertStatement('barcode_scale_product_versions', { product_id: productId, plu_code: plu, price, name: commodityName, is_counted: type, last_sync_time }, 'replace'),
      ),
    ]),
  );
}
