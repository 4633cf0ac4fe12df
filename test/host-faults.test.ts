/*
 * Breaks the link between page and host in several ways and checks what is left of the data and
 * where the till goes on. Two tests run the host as a process of its own, which can be killed
 * outright and started again on the same port and folder; the other two keep a living host and cut
 * the line or reload the page. The demo back-end runs outside the killed process and so outlives
 * it.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import Database from 'better-sqlite3';
import type { Page } from 'playwright-core';
import { expect, onTestFinished } from 'vitest';
import { WebSocketServer } from 'ws';
import { demoMerchant, type DemoServer, startDemoServer } from '../demo/server';
import { browserTest, logIn, openContext, openTill, scanCode } from './browser';
import { machinePage, openMachinePage } from './machine-page';
import { programFolder } from './program-folder';
import { temporaryFolder } from './till';

/** A host that can be killed, and started anew at the same port and on the same folder. */
class MortalHost {
  /**
   * The system picks a free port for the first start; later starts ask for that same one, so that
   * pages left open find the new host at the old address.
   */
  port = '0';
  private process: ChildProcess | undefined;

  constructor(private readonly page: string, private readonly server = 'http://127.0.0.1:9', readonly data = temporaryFolder()) {
    // Whichever process was started last is ended with the test, even when the test fails halfway.
    onTestFinished(() => void this.process?.kill('SIGKILL'));
  }

  /** Answers the address that opens the till. */
  async start(): Promise<string> {
    const program = ['--import', 'tsx', join(programFolder, 'test/host-process.ts'), this.data, this.page, this.port, this.server];
    this.process = spawn(process.execPath, program, { stdio: ['ignore', 'pipe', 'inherit'] });
    // The first thing that the process prints is taken whole as its address, so it must print
    // nothing before that.
    const address = String((await once(this.process.stdout!, 'data'))[0]).trim();
    this.port = new URL(address).port;
    return address;
  }

  async kill(): Promise<void> {
    // The listener comes before the signal, or the exit could be missed. Waiting for it keeps the
    // next start from meeting the old process on its port and files.
    const ended = once(this.process!, 'exit');
    this.process!.kill('SIGKILL');
    await ended;
  }
}

/** Puts a product into the cart; returns once the sale is stored. */
async function sell(page: Page, data: string, { control }: DemoServer): Promise<void> {
  const { barcode, product_name } = control.shop().records('products').find({ product_name: '砧板' })!;
  await page.locator('[data-product]').first().waitFor();
  await scanCode(page, barcode);
  // Looks into the till's own file, because a line on the screen does not yet show that the sale
  // is stored.
  const file = new Database(join(data, 'databases', `merchant_${demoMerchant.merchantId}.db`));
  await expect.poll(() => file.prepare('SELECT sale FROM open_sales').pluck().get()).toContain(product_name);
  file.close();
}

const line = (page: Page) => page.locator('ol li', { hasText: '砧板' });

browserTest('every sale that was confirmed is there whole, however often the host is killed', async () => {
  const host = new MortalHost(machinePage);
  const context = await openContext();
  let confirmed = 0;
  for (let kills = 0; kills < 6; kills++) {
    const till = await context.newPage();
    await till.goto(await host.start());
    // The connection stays in the page behind a handle, so that both evaluations below work on the
    // same one.
    const connection = await till.evaluateHandle(async () => (await window.machine).DatabaseConnection.open('sales.db'));
    const stored = await connection.evaluate(async (connection) => {
      await connection.batch([{ sql: 'CREATE TABLE IF NOT EXISTS orders (id INTEGER PRIMARY KEY)' }, { sql: 'CREATE TABLE IF NOT EXISTS items (order_id INTEGER, product TEXT)' }]);
      const [found] = await connection.query<{ last: number; halves: number }>(`SELECT coalesce(max(id), 0) AS last,
        (SELECT count(*) FROM items) - 2 * count(*) + (SELECT count(*) FROM orders WHERE (SELECT count(*) FROM items WHERE order_id = orders.id) <> 2) AS halves FROM orders`);
      return found!;
    });
    expect(stored.halves).toBe(0);
    // The last one may be stored all the same, with only its confirmation lost.
    expect([confirmed, confirmed + 1]).toContain(stored.last);
    // Not awaited here: it sells without a break while the test waits and then kills the host
    // under it.
    const selling = connection.evaluate(async (connection, last) => {
      for (;;) {
        const id = last + 1;
        try {
          await connection.transaction('sale', async (txn) => {
            await txn.insert('items', { order_id: id, product: '苹果' });
            await txn.insert('orders', { id });
            await txn.insert('items', { order_id: id, product: '梨' });
          });
        } catch {
          // The host's death arrives as a failed transaction, which is the only way out of the
          // loop. If sale 42 fails, 41 is the answer, and the next start may find 41 or 42.
          return last;
        }
        last = id;
      }
    }, stored.last);
    // Between 200 and 700 milliseconds, so that the kills fall on different moments of a
    // transaction.
    await pause(200 + Math.random() * 500);
    await host.kill();
    confirmed = await selling;
  }
  // Without this the test would also pass if no sale had ever been confirmed.
  expect(confirmed).toBeGreaterThan(0);
});

browserTest('a page ends with its host: the sale goes on in the window of the next start, and nowhere else', async () => {
  const demo = await startDemoServer({ port: 0 });
  onTestFinished(() => demo.close());
  const host = new MortalHost(process.env.TILL_PAGE ?? join(programFolder, 'dist/page'), demo.url);
  const context = await openContext();
  const open = async (): Promise<Page> => {
    // Each start gets a new page in the same context, so the windows share their cookies and the
    // older ones stay open.
    const page = await context.newPage();
    await page.goto(await host.start());
    return page;
  };
  const endsFor = (page: Page) => page.getByText('请在它新打开的窗口中继续').waitFor();
  const first = await open();
  await logIn(first);
  await sell(first, host.data, demo);
  await host.kill();
  await first.getByText('主机程序没有响应').waitFor();
  // The abandoned page no longer shows the sale, so nobody can go on selling in it.
  expect(await line(first).count()).toBe(0);

  const second = await open();
  await endsFor(first);
  await line(second).waitFor();
  await host.kill();

  // Another user's program takes the port meanwhile, and says what it has heard from the first page.
  const pages: string[] = [];
  const impostor = createServer((request, response) => void response.end(pages.push(request.url!)));
  // Closes every socket as soon as it opens, with code 4002 and, as the reason, the value from the
  // cookie that came with the request.
  new WebSocketServer({ server: impostor }).on('connection', (socket, { headers }) => socket.close(4002, headers.cookie!.split('=')[1]));
  await new Promise<void>((resolve) => impostor.listen(Number(host.port), '127.0.0.1', resolve));
  await endsFor(second);
  impostor.closeAllConnections();
  // The port has to be free again, since the next start of the host asks for the same one. Closing
  // is complete only when the server's connections have ended.
  await new Promise((resolve) => impostor.close(resolve));
  // The second page ended without asking the other program for any document.
  expect(pages).toEqual([]);
  await line(await open()).waitFor();
});

browserTest('a line that breaks under a living host has its page loaded anew, with the sale as it was stored', async () => {
  const { page, host, data, demo } = await openTill();
  await logIn(page);
  await sell(page, data, demo);
  const loaded = page.waitForEvent('load');
  // Cuts the socket without a closing handshake, as a broken line would, while the host itself
  // runs on.
  host['window']!.socket.terminate();
  await loaded;
  await line(page).waitFor();
});

browserTest('a page that is loaded again in the middle of a transaction gets in at once and finds nothing of it', async () => {
  const till = await openMachinePage();
  await till.evaluate(async () => {
    const connection = await (await window.machine).DatabaseConnection.open('sales.db');
    await connection.execute('CREATE TABLE orders (id INTEGER PRIMARY KEY)');
  });
  for (let round = 0; round < 5; round++) {
    await till.evaluate(async () => {
      const connection = await (await window.machine).DatabaseConnection.open('sales.db');
      // Takes the write lock at once and is left open on purpose: unless the host ends it on the
      // reload, the next transaction cannot get in.
      await connection.execute('BEGIN IMMEDIATE');
      await connection.insert('orders', { id: null });
    });
    await till.reload();
    const orders = await till.evaluate(async () => {
      const connection = await (await window.machine).DatabaseConnection.open('sales.db');
      await connection.transaction('sale', (txn) => txn.insert('orders', { id: null }));
      return connection.query('SELECT id FROM orders');
    });
    // Each round adds just the one order made after the reload. In the first round a leftover from
    // before it would make two instead of one.
    expect(orders).toHaveLength(round + 1);
  }

  const second = await till.context().newPage();
  // Waited for before the page is opened, since the refusal comes while it loads.
  const refused = second.waitForEvent('pageerror');
  await second.goto(till.url());
  expect((await refused).message).toContain('another window');
  await till.close();
  // The host hears of the closed window a moment later.
  const getsIn = async () => {
    // A refused promise stays refused, so every attempt needs a fresh load. The refusal is turned
    // into false to let the poll go on.
    await second.reload();
    return second.evaluate(() => window.machine.then(() => true, () => false));
  };
  await expect.poll(getsIn).toBe(true);
});
