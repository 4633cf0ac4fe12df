/*
 * Shows on two counter pages the prices that a label scale and the shelf labels hold, each page
 * fetching its list anew every second. Shelf labels arrive through the POST route, which keeps one
 * record per sku and stamps it with the time; the GET route reads the same records back. The
 * scale's goods come from the backend's own scale instead. The till finds the POST route through a
 * preference that is written when the shelf labels are connected.
 */
import type { PreferencesPlatform } from '../../src/platform/preferences';
import type { Routes } from '../call';
import type { Fields } from '../records';
import type { CounterPanel } from './counter-page';

/** Draws a list of prices anew every second. */
const priceList = (id: string, from: string, row: string): string => `
    setInterval(async () => {
      const { goods } = await (await fetch('${from}')).json();
      const cells = (texts) => {
        const row = document.createElement('tr');
        for (const text of texts) row.insertCell().textContent = text;
        return row;
      };
      document.getElementById('${id}').replaceChildren(...goods.map((one) => cells(${row})));
    }, 1000);`;

export const labelScalePanel: CounterPanel = {
  title: '条码秤里的价格',
  html: '<table id="scale-goods"></table>',
  script: priceList('scale-goods', '/counter/label-scale', "[one.plu, one.name, '¥' + one.price.toFixed(2) + (one.isCounted ? '/份' : '/kg')]"),
};

export const shelfLabelPanel: CounterPanel = {
  title: '货架上的电子价签',
  html: '<table id="shelf-labels"></table>',
  script: priceList('shelf-labels', '/counter/shelf-labels', "[one.itemName, '¥' + one.price1, one.unit ?? '']"),
};

/** The newest changes first: the shop has more goods than a page has room for. */
const newest = 30;

export const pricePanelRoutes: Routes = {
  'GET /counter/label-scale': { open: true, answer: ({ backend }) => ({ goods: [...(backend.labelScale?.goods.values() ?? [])].sort((one, other) => one.plu - other.plu) }) },

  'GET /counter/shelf-labels': {
    open: true,
    // Sorted by the time of the last post, not of the last new price: a label sent again unchanged
    // moves up too.
    answer: ({ backend }) => ({ goods: backend.records('shelf_labels').all().toSorted((one, other) => Number(other.changed) - Number(one.changed)).slice(0, newest) }),
  },

  /** The vendor's server, which the till sends names and prices. */
  'POST /esl/demo/*': {
    open: true,
    answer({ backend, body }) {
      const labels = backend.records('shelf_labels');
      for (const item of (body.items ?? []) as Fields[]) {
        const known = labels.find({ sku: item.sku });
        // The stamp comes after the spread, so a field of that name in the item cannot replace it.
        const label = { ...item, changed: Date.now() };
        if (known) labels.change(known, label);
        else labels.add(label);
      }
      return { resultCode: 1001, result: 'succeed' };
    },
  },
};

/** Gives the till the shelf labels of this shop, unless somebody has set up others. */
export async function connectShelfLabels(server: string, preferences: PreferencesPlatform): Promise<void> {
  const { electronic_price_tags: known } = await preferences.load();
  // This compares text, so it holds only while id stays the first member of the entry written
  // below. With another member first, the demo would take its own entry for somebody else's and
  // leave an old address in place.
  if (known && !String(known.value).startsWith('[{"id":"demo"')) return;
  const extra = { baseUrl: `${server}/esl`, customerStoreCode: 'demo', storeCode: '001' };
  await preferences.write({ electronic_price_tags: { type: 'string', value: JSON.stringify([{ id: 'demo', name: '演示电子价签', brand: '汉朔(Prismart)', extra }]) } });
}
