/*
 * Fills a page's database with generated products, reads them all back joined with their
 * categories and turns them into records, while a loop of animation frames notes the longest gap.
 * Each of the two measurements makes a complete run of its own and takes one figure from it.
 */
import { openMachinePage } from '../machine-page';
import { measure } from '../measure';

/** Reads a catalogue of 50,000 products into records; the whole time, and the longest that a frame had to wait. */
async function readCatalogue(): Promise<{ time: number; longestFrame: number }> {
  const page = await openMachinePage();
  return page.evaluate(async () => {
    const { database, Product } = await window.machine;
    await database().switchToMerchant(7);
    // Rows are derived from their number: 41 gets barcode 6900000000041, category 1 and a stock of
    // 4.1.
    await database().execute(`INSERT INTO products (merchant_id, product_name, barcode, plu_code, category_id, retail_price, cost_price, member_price, current_stock, unit, mnemonic_code)
      WITH RECURSIVE numbers(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < 50000)
      SELECT 7, '有机红富士苹果 ' || n, 6900000000000 + n, n, n % 40, 12.8, 9.5, 11.9, n / 10.0, '千克', 'YJHFSPG' FROM numbers`);

    const products: unknown[] = [];
    // The frame loop asks for its next frame only while this holds; without clearing it the loop
    // would go on after the reading.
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
    // Rows arrive in slices and become records slice by slice, so the time covers both query and
    // conversion.
    for await (const rows of (await database().database()).slices(catalogue)) products.push(...Product.fromRows(rows));
    const time = performance.now() - start;
    reading = false;
    if (products.length !== 50_000) throw new Error(`${products.length} products were read`);
    return { time, longestFrame };
  });
}

measure('50,000 products read into records', '1200 ms', async () => (await readCatalogue()).time);
measure('the longest frame meanwhile', '50 ms', async () => (await readCatalogue()).longestFrame);
