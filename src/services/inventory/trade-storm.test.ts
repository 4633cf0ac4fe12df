import { expect, test } from 'vitest';
import type { Control, Fault } from '../../../demo/control';
import type { ShopRecords } from '../../../demo/records';
import { between, pick, type Random, seeded } from '../../../demo/shop/random';
import { download, openShop, upload } from '../../../test/shop';
import { database } from '../../database/database-helper';
import type { JsonRecord } from '../../models/read-json';
import { shared } from '../../utils/registry';
import { handOut } from '../orders/hand-out';
import { SessionSteps } from '../session/session-steps';
import { changeRules } from '../sync/change-rules';
import { type ChangeOutcome, decideChange, settleChanges } from '../sync/send-change';
import { isStockAwaited, roundStock } from '../sync/unsent-stock';
import { approveDocument, saveDocument } from './document-changes';
import { documentKinds, facts } from './document-kinds';
import { owed, payBills, readBills } from './pay-bills';
import { ServerStock } from './server-stock';

/** `SEED=… ROUNDS=1000 npx vitest run trade-storm` plays it again, or longer. */
const seed = Number(process.env.SEED ?? Date.now() % 1_000_000);
const rounds = Number(process.env.ROUNDS ?? 25);

const faults: readonly Fault[] = ['drop', 'lose-answer', 'lose-answer', 'break-off', 'cut-json', 'html', { status: 503 }, { status: 200, body: { success: false, message: '系统繁忙' } }];
const goods = [1, 2, 3, 4];

/** What the person at the till was told of each document: true where it is there, false where it is not. */
const told = new Map<string, boolean>();
let last = 0;

async function attempt(work: Promise<ChangeOutcome>, name: string): Promise<JsonRecord | null> {
  // What fails before it is sent has not been sent.
  const outcome = await work.catch((): ChangeOutcome => ({ state: 'refused', message: '' }));
  if (outcome.state !== 'unknown') told.set(name, outcome.state === 'done');
  return outcome.state === 'done' ? outcome.data : null;
}

async function receive(random: Random, ids = goods.filter(() => random() < 0.6), isDraft = random() < 0.4): Promise<void> {
  const note = `R${++last}`;
  const products = ids.map((id) => ({ id, product_id: id, product_name: 'x', barcode: '', quantity: between(random, 1, 999) / 10, unit_price: between(random, 1, 99), total_price: 25 }));
  if (!products.length) return;
  const bodyOf = (audit_status: string, id = {}) => ({ ...id, supplier_id: between(random, 1, 2), supplier_name: '绿源', inbound_date: '2026-12-23', note, audit_status, status: audit_status, remark: '', products });
  const saved = await attempt(saveDocument(note, 'purchase_inbound', null, bodyOf(isDraft ? 'draft' : 'approved')), note);
  const id = Number(saved?.id);
  if (isDraft && id) await saveDocument(`${note}a`, 'purchase_inbound', { id, number: String(saved!.inbound_no) }, bodyOf('approved', { id })).catch(() => undefined);
}

/** Documents whose goods the server moves: the field that says how many, and whether they come or go. */
const moves = {
  inventory_loss: { records: 'inventory_losses', quantity: 'loss_quantity', sign: -1 },
  purchase_return: { records: 'purchase_returns', quantity: 'return_quantity', sign: -1 },
  wholesale_order: { records: 'wholesale_orders', quantity: 'quantity', sign: -1 },
  wholesale_return: { records: 'wholesale_returns', quantity: 'return_quantity', sign: 1 },
} as const;

async function move(random: Random): Promise<void> {
  const note = `M${++last}`;
  const type = pick(random, Object.keys(moves) as (keyof typeof moves)[]);
  const line = { product_id: pick(random, goods), product_name: 'x', [moves[type].quantity]: between(random, 1, 99) / 10, unit_price: 5, retail_price: 5, total_price: 25 };
  // An order is approved by saving it.
  const isOrder = type === 'wholesale_order';
  const body = { supplier_id: 1, customer_id: between(random, 1, 2), note, audit_status: isOrder ? 'approved' : 'draft', remark: '', products: [line] };
  await upload().catch(() => undefined);
  const saved = await attempt(saveDocument(note, type, null, body), note);
  if (saved && !isOrder) await approveDocument(`${note}a`, type, { id: Number(saved.id), number: facts(documentKinds[type], saved).number }).catch(() => undefined);
}

async function pay(side: 'purchase' | 'wholesale', party: number): Promise<void> {
  const bills = (await readBills(side, party).catch(() => [])).filter((bill) => owed(bill) > 0).slice(0, 3);
  if (bills.length) await payBills({ side, party, bills, amount: bills.reduce((sum, bill) => sum + owed(bill), 0) / 100, method: 'cash', remark: '' }).catch(() => undefined);
}

const documentsOf = (server: Control): JsonRecord[] => (['purchase_inbounds', ...Object.values(moves).map(({ records }) => records)] as const).flatMap((records) => server.shop().records(records).all());

/** Somebody looks at the server's own lists. */
async function decide(server: Control): Promise<void> {
  for (const { no, kind, data } of await settleChanges()) {
    if (kind !== 'addDocument') throw new Error(`nobody can say how ${kind} ${no} ended`);
    const { note } = data.body as JsonRecord;
    await decideChange(no, documentsOf(server).some((row) => row.note === note));
  }
}

test(`goods, documents and payments stand once on both sides, whatever fails meanwhile (SEED=${seed})`, async () => {
  const random = seeded(seed);
  const start = Date.now();
  const server = await openShop();
  // Nothing is pushed: what a till was told would outlive its end here, in the same process.
  await shared(SessionSteps).end();
  const products = server.shop().records('products');
  for (const id of goods) products.change(products.get(id)!, { current_stock: 1000 });
  await download();
  // Something is always there to be paid.
  await receive(random, goods, false);
  // Nobody waits for what may still be on its way: nothing is, here.
  for (const rule of Object.values(changeRules)) rule.lostAfter = 0;

  /** What left the shelves otherwise. */
  const gifts = new Map<number, number>();
  const synced = new Set(['getSuppliers', 'getWholesaleCustomers']);
  for (const fault of faults) server.fail(fault, { path: 'inventory-api.php', when: ({ action }) => !synced.has(action) && random() < 0.015 });
  for (let round = 0; round < rounds; round++) {
    const chance = random();
    // Goods are approved only once the till knows what was moved at the server; an earlier delivery without an answer is settled first.
    if (chance < 0.45 && !(await shared(ServerStock).learnStocks(goods))) {
      await settleChanges();
      continue;
    }
    const work = chance < 0.45 ? receive(random) : chance < 0.6 ? move(random) : chance < 0.8 ? pay(pick(random, ['purchase', 'wholesale']), between(random, 1, 2)) : undefined;
    // A till that ends, and one that is started anew.
    if (random() < 0.15) await database().close();
    await work;
    if (chance >= 0.8 && chance < 0.9) {
      const productId = pick(random, goods);
      await database().transaction('gift', (txn) => handOut(txn, { productId, quantity: 1, changeType: 'gift_claim', reason: '', referenceNo: `G${round}` }));
      gifts.set(productId, (gifts.get(productId) ?? 0) + 1);
    } else if (chance >= 0.9) await settleChanges();
    // Another till sells too. What it sells before the server has heard of a delivery, the figure of that takes back.
    if (random() < 0.3 && !(await isStockAwaited(await database().database(), goods))) {
      const product = products.get(pick(random, goods))!;
      products.change(product, { current_stock: roundStock(Number(product.current_stock) - 1) });
      gifts.set(product.id, (gifts.get(product.id) ?? 0) + 1);
    }
  }
  server.heal();
  await decide(server);
  for (const supplier of [1, 2]) await pay('purchase', supplier);
  await expect.poll(() => shared(ServerStock).learnStocks(goods)).toBe(true);

  const documents = documentsOf(server);
  const names = documents.map(({ note }) => String(note));
  expect(names.length).toBe(new Set(names).size);
  for (const [name, isThere] of told) expect([name, names.includes(name)]).toEqual([name, isThere]);
  const moved = (records: ShopRecords, id: number, quantity: string): number =>
    server.shop().records(records).all().filter(({ audit_status }) => audit_status === 'approved').flatMap(({ details }) => details as JsonRecord[]).reduce((sum, line) => sum + (line.product_id === id ? Number(line[quantity]) : 0), 0);
  for (const id of goods) {
    const others = Object.values(moves).reduce((sum, { records, quantity, sign }) => sum + sign * moved(records, id, quantity), 0);
    const stock = roundStock(1000 + moved('purchase_inbounds', id, 'quantity') + others - (gifts.get(id) ?? 0));
    const [here] = await database().query('SELECT current_stock FROM products WHERE id = ?', [id]);
    expect([id, products.get(id)!.current_stock, here!.current_stock]).toEqual([id, stock, stock]);
  }
  // Each payment settled what was owed, and nothing is paid twice.
  expect(documents.some(({ paid_amount }) => Number(paid_amount) > 0)).toBe(true);
  for (const { id, total_amount, paid_amount } of documents) expect([id, Number(paid_amount) <= Number(total_amount) + 0.001]).toEqual([id, true]);
  expect(await database().query('SELECT change_no FROM server_changes')).toEqual([]);
  console.log(`${Date.now() - start} ms, ${documents.length} documents`);
}, 60_000 + rounds * 2000);
