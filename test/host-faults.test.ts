import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished } from 'vitest';
import { browserTest, openContext } from './browser';
import { machinePage, openMachinePage } from './machine-page';
import { programFolder } from './program-folder';
import { temporaryFolder } from './till';

browserTest('every sale that was confirmed is there whole, however often the host is killed', async () => {
  const data = temporaryFolder();
  let host: ChildProcess | undefined;
  let address = '';
  const start = async (port: string): Promise<void> => {
    host = spawn(process.execPath, ['--import', 'tsx', join(programFolder, 'test/host-process.ts'), data, machinePage, port], { stdio: ['ignore', 'pipe', 'inherit'] });
    address = String((await once(host.stdout!, 'data'))[0]).trim();
  };
  const kill = async (): Promise<void> => {
    const ended = once(host!, 'exit');
    host!.kill('SIGKILL');
    await ended;
  };
  await start('0');
  onTestFinished(() => void host!.kill('SIGKILL'));
  const till = await (await openContext()).newPage();
  await till.goto(address);

  const sales = till.evaluate(async () => {
    const { DatabaseConnection, links } = await window.machine;
    let connection = await DatabaseConnection.open('sales.db');
    await connection.batch([{ sql: 'CREATE TABLE orders (id INTEGER PRIMARY KEY)' }, { sql: 'CREATE TABLE items (order_id INTEGER, product TEXT)' }]);

    /** Asks until the host is there again. */
    async function lastStored(): Promise<number> {
      try {
        connection = await DatabaseConnection.open('sales.db');
        const [order] = await connection.query<{ last: number | null }>('SELECT max(id) AS last FROM orders');
        return order!.last ?? 0;
      } catch {
        await new Promise((resolve) => setTimeout(resolve, 20));
        return lastStored();
      }
    }

    let broken = 0;
    let lost = 0;
    for (let id = 1; id <= 1000; id++) {
      try {
        await connection.transaction('sale', async (txn) => {
          await txn.insert('items', { order_id: id, product: '苹果' });
          await txn.insert('orders', { id });
          await txn.insert('items', { order_id: id, product: '梨' });
        });
      } catch {
        broken++;
        // This sale may be stored all the same, with only its confirmation lost; every one before it must be.
        const last = await lastStored();
        if (last < id - 1) lost++;
        id = last;
      }
    }
    return { broken, lost, links };
  });
  let kills = 0;
  while (await Promise.race([sales.then(() => false), pause(200 + Math.random() * 500, true)])) {
    await kill();
    await start(new URL(address).port);
    kills++;
  }
  const { broken, lost, links } = await sales;
  expect(kills).toBeGreaterThan(2);
  expect(broken).toBeGreaterThan(0);
  expect(lost).toBe(0);
  expect(links.at(-1)).toBe('connected');

  // The last kill can fall on the very end of the sales.
  const count = () => till.evaluate(async () => {
    const connection = await (await window.machine).DatabaseConnection.open('sales.db');
    return connection.query(`SELECT count(*) orders, (SELECT count(*) FROM items) items,
      (SELECT count(*) FROM orders WHERE (SELECT count(*) FROM items WHERE order_id = orders.id) <> 2) halves FROM orders`);
  }).catch(() => null);
  await expect.poll(count, { timeout: 20_000 }).toEqual([{ orders: 1000, items: 2000, halves: 0 }]);
}, 180_000);

browserTest('a page that is loaded again in the middle of a transaction gets in at once and finds nothing of it', async () => {
  const till = await openMachinePage();
  await till.evaluate(async () => {
    const connection = await (await window.machine).DatabaseConnection.open('sales.db');
    await connection.execute('CREATE TABLE orders (id INTEGER PRIMARY KEY)');
  });
  for (let round = 0; round < 5; round++) {
    await till.evaluate(async () => {
      const connection = await (await window.machine).DatabaseConnection.open('sales.db');
      await connection.execute('BEGIN IMMEDIATE');
      await connection.insert('orders', { id: null });
    });
    await till.reload();
    const orders = await till.evaluate(async () => {
      const connection = await (await window.machine).DatabaseConnection.open('sales.db');
      await connection.transaction('sale', (txn) => txn.insert('orders', { id: null }));
      return connection.query('SELECT id FROM orders');
    });
    expect(orders).toHaveLength(round + 1);
  }

  const second = await till.context().newPage();
  const refused = second.waitForEvent('pageerror');
  await second.goto(till.url());
  expect((await refused).message).toContain('another window');
  await till.close();
  // The host hears of the closed window a moment later.
  const getsIn = async () => {
    await second.reload();
    return second.evaluate(() => window.machine.then(() => true, () => false));
  };
  await expect.poll(getsIn, { timeout: 10_000 }).toBe(true);
});
