/*
 * Runs two tills in processes of their own against one demo server, lets faults, outages and kills
 * befall them, and then compares the books. `Till` starts a process, sends it orders and collects
 * its `Books`; `trouble` does the damage for a set time. Afterwards both tills close, then send
 * what they have, then report, and `check` works out from their deeds what the server and each
 * till must hold. The seed decides the draws, but not how the processes interleave.
 */
import { type ChildProcess, fork } from 'node:child_process';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { Shop } from '../../demo/backend';
import type { Control, Fault } from '../../demo/control';
import { startDemoServer } from '../../demo/server';
import { between, pick, type Random, seeded } from '../../demo/shop/random';
import { temporaryFolder } from '../till';
import type { Deed } from './changes';
import type { Books, TillOrders } from './till';

/** `SEED=… MINUTES=… npx vitest run two-tills` runs a failure again, or longer. */
const seed = Number(process.env.SEED ?? Date.now() % 1_000_000);
const duration = process.env.MINUTES ? Number(process.env.MINUTES) * 60_000 : 5000;

const merchants = [
  { phone: '13700000001', password: 'secret1', name: '大桥生鲜' },
  { phone: '13700000002', password: 'secret2', name: '二道桥干果' },
];

class Till {
  /**
   * By merchant; a later report replaces the earlier one.
   */
  readonly books = new Map<string, Books>();
  private process!: ChildProcess;

  constructor(private readonly orders: TillOrders) {}

  async open(): Promise<void> {
    // `silent` gives the parent the output as streams, which the two listeners below need.
    this.process = fork(join(import.meta.dirname, 'till.ts'), [JSON.stringify(this.orders)], { execArgv: ['--import', 'tsx'], silent: true });
    this.process.stderr!.on('data', (text) => console.log(`${this.orders.name}: ${text}`));
    this.process.stdout!.on('data', (text) => process.env.TALK && console.log(`${this.orders.name}: ${text}`));
    await this.told('open');
  }

  /** The power fails, and comes back. */
  async kill(): Promise<void> {
    this.process.kill('SIGKILL');
    // The folder stays and the seed moves on, so the new process finds the old data but does not
    // repeat the old draws.
    this.orders.seed++;
    await this.open();
  }

  async order(order: 'close' | 'settle' | 'report'): Promise<void> {
    this.process.send(order);
    // The till answers `done` last, after its books, so these are in the map when this returns.
    await this.told('done');
  }

  end(): void {
    this.process.kill('SIGKILL');
  }

  private told(word: string): Promise<void> {
    return new Promise((resolve, reject) => {
      // Holds on to the process of this call, as `kill` puts another in the field.
      const { process } = this;
      process.on('message', (message: string | { books: Books }) => {
        if (typeof message === 'object') this.books.set(message.books.merchantId, message.books);
        if (message === word) resolve();
      });
      // A killed process ends with null for a code, so a kill from here is not taken for a
      // failure; an error in the till gives a code other than 0 and ends the wait.
      process.once('exit', (code) => code && reject(new Error(`the till ended with ${code}`)));
    });
  }
}

/** Nothing is done; a lost answer to an earlier attempt is not taken back by it. */
const busy: Fault = { status: 200, body: { success: false, message: '系统繁忙' } };

/**
 * What stands here twice is drawn twice as often: a lost answer is 2 of 10.
 */
const faults: readonly Fault[] = ['drop', 'lose-answer', 'lose-answer', 'break-off', 'cut-json', 'html', { status: 503 }, busy, busy, { delay: 40 }];

/** Everything that befalls a shop, as long as it lasts. */
async function trouble(control: Control, tills: readonly Till[], random: Random): Promise<void> {
  const end = Date.now() + duration;
  while (Date.now() < end) {
    await new Promise((resolve) => setTimeout(resolve, between(random, 20, 200)));
    const chance = random();
    // The fault stays until it is healed but strikes about one request in five, so that some work
    // gets through meanwhile.
    if (chance < 0.6) control.fail(pick(random, faults), { path: '.php', when: () => random() < 0.2 });
    else if (chance < 0.85) control.heal();
    else if (chance < 0.93) {
      await control.goOffline();
      await new Promise((resolve) => setTimeout(resolve, between(random, 20, 300)));
      await control.comeBack();
    } else if (chance < 0.96) control.expireTokens();
    else await pick(random, tills).kill();
  }
  // Without this the tills might not get their queues empty afterwards.
  control.heal();
}

test(`two tills, two merchants and every trouble: all is there once, and the same everywhere (SEED=${seed})`, { timeout: duration * 3 + 240_000 }, async () => {
  const random = seeded(seed);
  const server = await startDemoServer();
  onTestFinished(() => server.close());
  const shops = merchants.map((merchant) => server.control.openShop(merchant));
  // Before the tills open, so that both find the same goods and members at their first login.
  const began = new Map(shops.map((shop) => [shop, openShelves(shop)]));

  // Each kill adds 1 to a till's seed; with 1000 between them, one till does not run into the
  // draws of the other.
  const tills = ['A', 'B'].map((name, index) => new Till({ data: temporaryFolder(), server: server.url, name, seed: seed + index * 1000, merchants }));
  onTestFinished(() => tills.forEach((till) => till.end()));
  await Promise.all(tills.map((till) => till.open()));
  await trouble(server.control, tills, random);
  // Both tills finish a step before either begins the next. Only when both have sent everything
  // can a report bring down all that the other did.
  for (const order of ['close', 'settle', 'report'] as const) await Promise.all(tills.map((till) => till.order(order)));

  // With no deeds at all, the comparisons below would prove little.
  for (const { books } of tills) expect([...books.values()].flatMap(({ deeds }) => deeds)).not.toEqual([]);
  for (const shop of shops) {
    const books = tills.map((till) => till.books.get(shop.id)!);
    check(shop, began.get(shop)!, books, server.control);
  }
});

/**
 * Stock by specifications and balances by card number, in one map; the `-M` in a card number tells
 * them apart.
 */
type Start = ReadonlyMap<string, number>;

/** A few products and members, so that the tills meet often. */
function openShelves(shop: Shop): Start {
  const start = new Map<string, number>();
  for (let number = 1; number <= 12; number++) {
    const specifications = `${shop.id}-${number}`;
    shop.records('products').add({ product_name: '老货', specifications, barcode: number % 2 ? `69${shop.id}${number}` : null, retail_price: 1, current_stock: 1000, status: 1 });
    start.set(specifications, 1000);
    const member_no = `${shop.id}-M${number}`;
    shop.records('members').add({ member_no, phone: `137${shop.id}${number}`, total_balance: 0, principal_balance: 0, gift_balance: 0, status: 1 });
    start.set(member_no, 0);
  }
  return start;
}

function check(shop: Shop, start: Start, books: readonly Books[], control: Control): void {
  const products = shop.records('products').all();
  const members = shop.records('members').all();
  const deeds = books.flatMap(({ deeds }) => deeds);
  const did = (what: Deed['what']) => deeds.filter((deed) => deed.what === what);
  console.log(`SEED=${seed} ${shop.id}: ${deeds.length} changes`);

  // One empty queue for each till: whatever is missing below is not just waiting to be sent.
  expect(books.map(({ waiting }) => waiting)).toEqual([[], []]);

  // Nothing is lost, nothing is there twice, and nothing of it is another merchant's.
  const deleted = new Set(did('deletion').map(({ whom }) => whom));
  // Deleted goods must be gone from the server too, so they are not expected there.
  const made = did('new product').map(({ whom }) => whom).filter((whom) => !deleted.has(whom));
  const names = [...start.keys()];
  const isProduct = (name: string): boolean => !name.includes('-M');
  // Compared as sorted lists, not as sets, which would hide a product that is there twice.
  expect(products.map(({ specifications }) => specifications).sort()).toEqual([...names.filter(isProduct), ...made].sort());
  expect(members.map(({ member_no }) => member_no).sort()).toEqual([...names.filter((name) => !isProduct(name)), ...did('new member').map(({ whom }) => whom)].sort());
  expect(shop.records('orders').size).toBe(did('sale').length);
  expect(shop.records('refunds').size).toBe(did('refund').length);
  expect(shop.records('member_recharge_records').size).toBe(did('recharge').length);

  // The product is looked up by the id that the server has for it; a batch whose product does not
  // exist yields undefined and fails.
  const delivered = shop.records('product_batches').all().map(({ batch_no, product_id }) => [batch_no, shop.records('products').get(product_id)?.specifications]);
  expect(delivered.sort()).toEqual(did('delivery').map(({ whom, value }) => [`${whom} ${value}`, whom]).sort());

  const stock = stockAfter(start, books);
  // The name is on both sides so that a failure says which product it was.
  for (const { specifications, current_stock } of products) expect([specifications, current_stock]).toEqual([specifications, stock.get(String(specifications))]);
  for (const { member_no, total_balance } of members) {
    expect([member_no, total_balance ?? 0]).toEqual([member_no, did('recharge').reduce((sum, { whom, value }) => sum + (whom === member_no ? value : 0), 0)]);
  }

  // The last word of each till has been heard, and both tills show what the server heard last.
  const heard = new Set(control.requests.flatMap(({ answer, body }) => ((answer as { success?: boolean } | undefined)?.success ? [body.retail_price, Number(body.tags)] : [])));
  for (const { deeds } of books) {
    // The deeds are in the order they were done and a map keeps the later value, so what remains
    // is the last price of each product and the last tag of each member. Earlier ones may have
    // been overtaken before they were sent.
    const last = new Map(deeds.filter(({ what }) => what === 'price' || what === 'tag').map((deed) => [deed.what + deed.whom, deed.value]));
    for (const [whom, value] of last) expect([whom, heard.has(value)]).toEqual([whom, true]);
  }
  for (const till of books) {
    // A field that the server's record lacks is null in the till's database, hence the defaults.
    // The order counts as well: the till lists its rows by id.
    expect(till.products).toEqual(products.map(({ id, specifications, retail_price, current_stock, barcode = null }) => ({ id, specifications, retail_price, current_stock, barcode })));
    expect(till.members).toEqual(members.map(({ id, member_no, total_balance = 0, tags = null }) => ({ id, member_no, total_balance, tags })));
  }
}

/** Movements of both tills add up; a count is the last word about the stock of a product that only one till touches. */
function stockAfter(start: Start, books: readonly Books[]): Map<string, number> {
  // A copy, so that the opening figures stay as they were.
  const stock = new Map(start);
  const directions: Partial<Record<Deed['what'], number>> = { sale: -1, refund: 1, unpacking: 1 };
  for (const { deeds } of books) {
    for (const { what, whom, value } of deeds) {
      // Sets the stock, where the others add to it: made with 50, less a sale of 1.5 is 48.5; a
      // count of 20 makes it 20, and a refund of 0.5 then 20.5. Going through one till after the
      // other is enough, since goods that both touch are only added to and taken from.
      if (what === 'new product' || what === 'count') stock.set(whom, value);
      else if (directions[what]) stock.set(whom, (stock.get(whom) ?? 0) + directions[what] * value);
    }
  }
  return stock;
}
