/*
 * Measures the round trip of a query by primary key from the page, on a table with a single row,
 * so that the way to the database and back outweighs the search.
 */
import { openMachinePage } from '../machine-page';
import { measure } from '../measure';

measure('a query and its answer, in the median', '1 ms', async () => {
  const page = await openMachinePage();
  return page.evaluate(async () => {
    const connection = await (await window.machine).DatabaseConnection.open('shop.db');
    await connection.execute('CREATE TABLE products (id INTEGER PRIMARY KEY, name TEXT, price REAL)');
    await connection.insert('products', { id: 1, name: '苹果', price: 4.5 });
    const times: number[] = [];
    for (let round = 0; round < 2000; round++) {
      const start = performance.now();
      await connection.query('SELECT * FROM products WHERE id = ?', [1]);
      times.push(performance.now() - start);
    }
    // Of 2000 sorted times, index 1000 is the upper of the two middle ones.
    return times.sort((one, other) => one - other)[1000]!;
  });
});
