/*
 * Makes random changes to a till's database, as a cashier would, and keeps a list of them to check
 * the books against. `doSomething` draws a change and runs it in a transaction, where it picks a
 * row, alters it, queues the upload and returns a `Deed`, which is stored in the same transaction.
 * Numbers come from one counter for the whole process, and the merchant is whoever is logged in at
 * that moment. A login has to come first, and the table `deeds` must exist.
 */
import type { Random } from '../../demo/shop/random';
import { between, pick } from '../../demo/shop/random';
import { database } from '../../src/database/database-helper';
import type { Executor, Row, Values } from '../../src/database/executor';
import type { QueuedTable } from '../../src/models/sync-task';

/** What a cashier did, written down together with what it changed: the list outlives whatever ends the till. */
export interface Deed {
  what: 'sale' | 'refund' | 'unpacking' | 'recharge' | 'price' | 'new product' | 'count' | 'delivery' | 'deletion' | 'new member' | 'tag';
  /** The product by its specifications, the member by the card: both keep them for good. */
  whom: string;
  /**
   * What it means depends on `what`: the amount moved for a sale, refund, unpacking or recharge,
   * the new figure for a price, count or tag, the first stock for a new product, and a number of
   * its own for a delivery.
   */
  value: number;
}

export interface Cashier {
  /** Of this till alone. */
  name: string;
  /**
   * Each choice of goods, members and amounts is drawn from here, so a seed brings back the same
   * draws.
   */
  random: Random;
}

/**
 * Gives null if there is nothing to do it to, and then must not have written anything. All writing
 * goes through `txn`, or it would outlive a rollback.
 */
type Change = (txn: Executor, cashier: Cashier) => Promise<Deed | null>;

/**
 * Starts from the clock, a hundred numbers to the millisecond, so a till that is started again
 * goes on above its earlier ones. The other till counts for itself and may reach the same number,
 * hence the till's name beside it in order numbers, specifications and cards.
 */
let lastNumber = Date.now() * 100;
const nextNumber = (): number => ++lastNumber;

/**
 * Asked anew each time, because the till changes merchants while it runs.
 */
const merchant = (): number => database().currentMerchantIdInt!;

/**
 * Hands `txn` on, so that the entry in the queue belongs to the same transaction as the change it
 * reports.
 */
const queue = (txn: Executor, table: QueuedTable, id: number, operation: 'INSERT' | 'UPDATE' | 'DELETE', data: Values): Promise<number> =>
  database().addToSyncQueue(table, id, operation, data, { executor: txn });

/** Both tills move the old stock. That of a new product belongs to the till that made it, which also counts it; a brief one is only deleted. */
const products = {
  all: "specifications NOT LIKE '%-brief'",
  old: "product_name = '老货'",
  own: "specifications LIKE '%-' || ? || '-%' AND specifications NOT LIKE '%-brief'",
  brief: "specifications LIKE '%-' || ? || '-%-brief'",
} as const;

/**
 * The order makes the draw depend on the rows and the seed alone. For till A, `own` finds
 * specifications with `-A-` in them; the kinds without a `?` must get no parameter.
 */
async function anyProduct(txn: Executor, { name, random }: Cashier, kind: keyof typeof products): Promise<Row | undefined> {
  const found = await txn.query(`SELECT * FROM products WHERE status = 1 AND ${products[kind]} ORDER BY specifications`, products[kind].includes('?') ? [name] : []);
  return found.length ? pick(random, found) : undefined;
}

const sellable = (txn: Executor, cashier: Cashier): Promise<Row | undefined> => anyProduct(txn, cashier, cashier.random() < 0.5 ? 'old' : 'own');

const sell: Change = async (txn, cashier) => {
  const product = await sellable(txn, cashier);
  if (!product) return null;
  // Halves are exact in floating point, so the sums agree in whatever order the sales are added: a
  // draw of 3 sells 1.5.
  const quantity = between(cashier.random, 1, 9) / 2;
  const order_no = `${cashier.name}${nextNumber()}`;
  const id = await txn.insert('orders', { order_no, merchant_id: merchant(), payment_status: 'paid', created_at: Math.floor(Date.now() / 1000), final_amount: quantity, sync_status: 0 });
  const item = { product_id: product.id!, barcode: product.barcode!, quantity };
  await txn.insert('order_items', { order_id: id, merchant_id: merchant(), ...item });
  await move(txn, product, -quantity);
  // The stock goes up as part of the order; no entry for the product itself is queued.
  await database().addToSyncQueue('orders', id, 'INSERT', { order_no, final_amount: quantity, items: [item] }, { executor: txn });
  return { what: 'sale', whom: String(product.specifications), value: quantity };
};

const refund: Change = async (txn, cashier) => {
  const product = await sellable(txn, cashier);
  if (!product) return null;
  await move(txn, product, 0.5);
  await database().addToSyncQueue('refunds', 0, 'INSERT', { items: [{ product_id: product.id, quantity: 0.5 }] }, { executor: txn });
  return { what: 'refund', whom: String(product.specifications), value: 0.5 };
};

const unpack: Change = async (txn, cashier) => {
  const product = await sellable(txn, cashier);
  if (!product) return null;
  await move(txn, product, 12);
  const { id, barcode } = product as { id: number; barcode: string };
  // Queued under a fresh number, so that two unpackings of one product do not share a record id;
  // the product is named in the data. `product` was read before the move, so the 12 are added here
  // again: 1000 becomes 1012 in both places.
  await queue(txn, 'products', nextNumber() % 2 ** 31, 'UPDATE', { id, barcode, current_stock: Number(product.current_stock) + 12, stock_change_type: 'auto_unpack_in', stock_change_quantity: 12 });
  return { what: 'unpacking', whom: String(product.specifications), value: 12 };
};

/**
 * Adds in SQL instead of writing back a sum, and so does not depend on how old the row in hand is.
 */
const move = (txn: Executor, { id }: Row, quantity: number) => txn.execute('UPDATE products SET current_stock = current_stock + ? WHERE id = ?', [quantity, id]);

const price: Change = async (txn, cashier) => {
  const product = await anyProduct(txn, cashier, 'all');
  if (!product) return null;
  // Each price is new to this till, which lets the check recognise it among the requests.
  const retail_price = nextNumber() / 100;
  await txn.update('products', { retail_price }, 'id = ?', [product.id!]);
  // Sends the price without the rest of the row, whose stock may lack what the other till has
  // sold.
  await queue(txn, 'products', Number(product.id), 'UPDATE', { id: product.id!, retail_price });
  return { what: 'price', whom: String(product.specifications), value: retail_price };
};

const create: Change = async (txn, { name, random }) => {
  const number = nextNumber();
  const specifications = `${merchant()}-${name}-${number}${random() < 0.3 ? '-brief' : ''}`;
  const row = { merchant_id: merchant(), product_name: '新品', specifications, barcode: random() < 0.5 ? name + number : null, retail_price: 1, current_stock: 50, status: 1 };
  const id = await txn.insert('products', row);
  await queue(txn, 'products', id, 'INSERT', { id, ...row });
  return { what: 'new product', whom: specifications, value: 50 };
};

/**
 * Writes a figure, not a difference, so it keeps to `own`: with goods that both tills sell, the
 * result would hang on whose change came first.
 */
const count: Change = async (txn, cashier) => {
  const product = await anyProduct(txn, cashier, 'own');
  if (!product) return null;
  const current_stock = between(cashier.random, 10, 99);
  await txn.update('products', { current_stock }, 'id = ?', [product.id!]);
  await queue(txn, 'products', Number(product.id), 'UPDATE', { id: product.id!, current_stock });
  return { what: 'count', whom: String(product.specifications), value: current_stock };
};

/** Most often of goods that the server has yet to hear of. */
const deliver: Change = async (txn, cashier) => {
  const product = await anyProduct(txn, cashier, 'own');
  if (!product) return null;
  const value = nextNumber();
  // The batch number repeats the specifications, so a batch that ends up with the wrong product
  // gives itself away.
  const batch = { merchant_id: merchant(), product_id: product.id!, batch_no: `${String(product.specifications)} ${value}`, production_date: '2026-03-01', expiry_date: '2026-09-01', quantity: 5 };
  const id = await txn.insert('product_batches', batch);
  await queue(txn, 'product_batches', id, 'INSERT', { id, ...batch });
  return { what: 'delivery', whom: String(product.specifications), value };
};

/**
 * No other change picks these goods once they are made, so no sale or batch is left without its
 * product.
 */
const remove: Change = async (txn, cashier) => {
  const product = await anyProduct(txn, cashier, 'brief');
  if (!product) return null;
  await txn.delete('products', 'id = ?', [product.id!]);
  await queue(txn, 'products', Number(product.id), 'DELETE', { id: product.id! });
  return { what: 'deletion', whom: String(product.specifications), value: 0 };
};

const enrol: Change = async (txn, { name }) => {
  const number = nextNumber();
  const row = { merchant_id: merchant(), member_no: `${merchant()}-${name}-${number}`, phone: name + number, member_name: '新会员', status: 1 };
  const id = await txn.insert('members', row);
  await queue(txn, 'members', id, 'INSERT', { id, ...row });
  return { what: 'new member', whom: row.member_no, value: 0 };
};

async function anyMember(txn: Executor, { random }: Cashier): Promise<Row> {
  return pick(random, await txn.query('SELECT * FROM members WHERE status = 1 ORDER BY member_no LIMIT 40'));
}

const recharge: Change = async (txn, cashier) => {
  const member = await anyMember(txn, cashier);
  if (!member) return null;
  const id = await txn.insert('member_recharge_records', { merchant_id: merchant(), member_id: member.id!, recharge_no: '', recharge_amount: 10, payment_method: 'cash' });
  await txn.execute('UPDATE members SET total_balance = total_balance + 10, principal_balance = principal_balance + 10 WHERE id = ?', [member.id!]);
  // Sends the amount, not the new balance, so that recharges at both tills add up.
  await queue(txn, 'member_recharge_records', id, 'INSERT', { member_id: member.id!, recharge_amount: 10 });
  return { what: 'recharge', whom: String(member.member_no), value: 10 };
};

const tag: Change = async (txn, cashier) => {
  const member = await anyMember(txn, cashier);
  if (!member) return null;
  const value = nextNumber();
  await txn.update('members', { tags: String(value) }, 'id = ?', [member.id!]);
  await queue(txn, 'members', Number(member.id), 'UPDATE', { id: member.id!, tags: String(value) });
  return { what: 'tag', whom: String(member.member_no), value };
};

/**
 * Drawn evenly, so repeats are weights: a sale is 5 of 18.
 */
const changes = [sell, sell, sell, sell, sell, price, price, refund, unpack, create, count, deliver, remove, enrol, recharge, recharge, tag, tag];

/** One thing that a cashier does, stored in one piece as the till's own services do it. */
export async function doSomething(cashier: Cashier): Promise<void> {
  const change = pick(cashier.random, changes);
  await database().transaction('deed', async (txn) => {
    const deed = await change(txn, cashier);
    // Change and deed are committed together. A till killed before that has neither, one killed
    // after it has both, and the list can be held against the books.
    if (deed) await txn.execute('INSERT INTO deeds (deed) VALUES (?)', [JSON.stringify(deed)]);
  });
}
