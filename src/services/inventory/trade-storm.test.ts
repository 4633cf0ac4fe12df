import { expect, test } from 'vitest';
import type { Control, Fault } from '../../../demo/control';
import { between, pick, type Random, seeded } from '../../../demo/shop/random';
import { download, openShop, upload } from '../../../test/shop';
import { database } from '../../database/database-helper';
import type { JsonRecord } from '../../models/read-json';
import { handOut } from '../orders/hand-out';
import { changeRules } from '../sync/change-rules';
import { type ChangeOutcome, decideChange, settleChanges } from '../sync/send-change';
import { approveDocument, saveDocument } from './document-changes';
import { owed, payBills, readBills } from './pay-bills';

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

async function receive(random: Random): Promise<void> {
  const name = `R${++last}`;
  const products = goods.filter(() => random() < 0.6).map((id) => ({ id, product_id: id, product_name: 'x', barcode: '', quantity: between(random, 1, 999) / 10, unit_price: between(random, 1, 99) }));
  if (!products.length) return;
  const bodyOf = (audit_status: string, id = {}) => ({ ...id, supplier_id: between(random, 1, 2), supplier_name: '绿源', inbound_date: '2026-12-23', operator_name: name, audit_status, status: audit_status, remark: '', products });
  const isDraft = random() < 0.4;
  const saved = await attempt(saveDocument(name, 'purchase_inbound', null, bodyOf(isDraft ? 'draft' : 'approved')), name);
  const id = Number(saved?.id);
  if (isDraft && id) await saveDocument(`${name}a`, 'purchase_inbound', { id, number: String(saved!.inbound_no) }, bodyOf('approved', { id })).catch(() => undefined);
}

async function lose(random: Random): Promise<void> {
  const name = `L${++last}`;
  const body = { loss_date: '2026-12-23', loss_reason: name, audit_status: 'draft', remark: '', products: [{ product_id: pick(random, goods), product_name: 'x', loss_quantity: between(random, 1, 99) / 10, retail_price: 5 }] };
  await upload().catch(() => undefined);
  const saved = await attempt(saveDocument(name, 'inventory_loss', null, body), name);
  if (saved?.loss_no) await approveDocument(`${name}a`, 'inventory_loss', { id: Number(saved.id), number: String(saved.loss_no) }).catch(() => undefined);
}

async function pay(random: Random): Promise<void> {
  const party = between(random, 1, 2);
  const bills = (await readBills('purchase', party).catch(() => [])).filter((bill) => owed(bill) > 0).slice(0, 3);
  if (bills.length) await payBills({ side: 'purchase', party, bills, amount: bills.reduce((sum, bill) => sum + owed(bill), 0) / 100, method: 'cash', remark: '' }).catch(() => undefined);
}

/** Somebody looks at the server's own lists. */
async function decide(server: Control): Promise<void> {
  for (const { no, kind, data } of await settleChanges()) {
    const { operator_name, loss_reason } = data.body as JsonRecord;
    const name = operator_name ?? loss_reason;
    if (kind !== 'addDocument') throw new Error(`nobody can say how ${kind} ${no} ended`);
    const rows = [...server.shop().records('purchase_inbounds').all(), ...server.shop().records('inventory_losses').all()];
    await decideChange(no, rows.some((row) => row.operator_name === name || row.loss_reason === name));
  }
}

test(`goods, losses and payments stand once on both sides, whatever fails meanwhile (SEED=${seed})`, async () => {
  const random = seeded(seed);
  const start = Date.now();
  const server = await openShop();
  const products = server.shop().records('products');
  for (const id of goods) products.change(products.get(id)!, { current_stock: 1000 });
  await download();
  // Nobody waits for what may still be on its way: nothing is, here.
  for (const rule of Object.values(changeRules)) rule.lostAfter = 0;

  const gifts = new Map<number, number>();
  const synced = new Set(['getSuppliers', 'getWholesaleCustomers']);
  for (const fault of faults) server.fail(fault, { path: 'inventory-api.php', when: ({ action }) => !synced.has(action) && random() < 0.015 });
  let isBehind = false;
  for (let round = 0; round < rounds; round++) {
    const chance = random();
    // What the documents moved at the server is fetched before the next inbound, as the form sees to.
    if (chance < 0.45 && isBehind) {
      await upload();
      await download();
      isBehind = false;
    }
    const work = chance < 0.45 ? receive(random) : chance < 0.6 ? lose(random) : chance < 0.8 ? pay(random) : undefined;
    // A till that ends, and one that is started anew.
    if (random() < 0.15) await database().close();
    await work;
    if (chance >= 0.8 && chance < 0.9) {
      const productId = pick(random, goods);
      await database().transaction('gift', (txn) => handOut(txn, { productId, quantity: 1, changeType: 'gift_claim', reason: '', referenceNo: `G${round}` }));
      gifts.set(productId, (gifts.get(productId) ?? 0) + 1);
    } else if (chance >= 0.9) await settleChanges();
    isBehind ||= chance >= 0.45 && chance < 0.6;
  }
  server.heal();
  await decide(server);
  await upload();
  await download();

  const inbounds = server.shop().records('purchase_inbounds').all();
  const losses = server.shop().records('inventory_losses').all();
  const names = [...inbounds.map(({ operator_name }) => String(operator_name)), ...losses.map(({ loss_reason }) => String(loss_reason))];
  expect(names.length).toBe(new Set(names).size);
  for (const [name, isThere] of told) expect([name, names.includes(name)]).toEqual([name, isThere]);
  const moved = (rows: readonly JsonRecord[], id: number, quantity: string): number =>
    rows.filter(({ audit_status }) => audit_status === 'approved').flatMap(({ details }) => details as JsonRecord[]).reduce((sum, line) => sum + (line.product_id === id ? Number(line[quantity]) : 0), 0);
  for (const id of goods) {
    const stock = Math.round((1000 + moved(inbounds, id, 'quantity') - moved(losses, id, 'loss_quantity') - (gifts.get(id) ?? 0)) * 1000) / 1000;
    const [here] = await database().query('SELECT current_stock FROM products WHERE id = ?', [id]);
    expect([id, products.get(id)!.current_stock, here!.current_stock]).toEqual([id, stock, stock]);
  }
  // Each payment settled what was owed, and nothing is paid twice.
  for (const { id, total_amount, paid_amount } of inbounds) expect([id, Number(paid_amount) <= Number(total_amount) + 0.001]).toEqual([id, true]);
  expect(await database().query('SELECT change_no FROM server_changes')).toEqual([]);
  console.log(`${Date.now() - start} ms, ${inbounds.length} inbounds, ${losses.length} losses`);
}, 60_000 + rounds * 2000);
