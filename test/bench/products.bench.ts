import { openMachinePage } from '../machine-page';
import { measure } from '../measure';

/** Reads a catalogue of 50,000 products into records; the whole time, and the longest that a frame had to wait. */
async function readCatalogue(): Promise<{ time: number; longestFrame: number }> {
  const page = await openMachinePage();
  return page.evaluate(async () => {
    const { database, Product } = await window.machine;
    await database().switchToMerchant(7);
    const rows = Array.from({ length: 50_000 }, (_, index) => ({
      merchant_id: 7,
      product_name: `有机红富士苹果 ${index}`,
      barcode: String(6_900_000_000_000 + index),
      plu_code: String(index),
      category_id: index % 40,
      retail_price: 12.8,
      cost_price: 9.5,
      member_price: 11.9,
      current_stock: index / 10,
      unit: '千克',
      mnemonic_code: 'YJHFSPG',
    }));
    await database().transaction('catalogue', async (txn) => {
      for (const row of rows) void txn.insert('products', row);
    });

    const products: unknown[] = [];
    let reading = true;
    let longestFrame = 0;
    let last = performance.now();
    requestAnimationFrame(function frame(now) {
      longestFrame = Math.max(longestFrame, now - last);
      last = now;
      if (reading) requestAnimationFrame(frame);
    });
    const start = performance.now();
    const catalogue = 'SELECT p.*, c.category_name FROM products p LEFT JOIN product_categories c ON c.id = p.category_id';
    for await (const rows of (await database().database()).slices(catalogue)) for (const row of rows) products.push(Product.fromJson(row));
    const time = performance.now() - start;
    reading = false;
    if (products.length !== 50_000) throw new Error(`${products.length} products were read`);
    return { time, longestFrame };
  });
}

measure('50,000 products read into records', '1200 ms', async () => (await readCatalogue()).time);
measure('the longest frame meanwhile', '50 ms', async () => (await readCatalogue()).longestFrame);
