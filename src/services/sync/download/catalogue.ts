import { type Executor, places, type Row } from '../../../database/executor';
import { isAddress, isWeighedType, Product, productFields } from '../../../models/product';
import { real } from '../../../models/read-json';
import { supplierFields } from '../../../models/supplier';
import { followBarcodes, links } from '../../products/change-product';
import { isOwnBarcode } from '../../products/codes/own-codes';
import { separateOwnCodes } from '../../products/codes/separate-own-codes';
import { roundStock, unclearStocks, unsentMovements } from '../unsent-stock';
import type { Draft, SaveRule, SaveRules, Slice } from './save-rule';

const missing = (value: unknown): boolean => value === undefined || value === null || value === '';

/** What was deleted here, and the server has all the same, is there: it was kept, or somebody has made it anew. */
function bringBack(row: Draft): void {
  row.is_deleted ??= 0;
}

/** A category that the server sends with status 0 is in use all the same. */
function categoryFields(row: Draft): void {
  bringBack(row);
  const status = typeof row.status === 'string' ? Math.trunc(Number(row.status)) : row.status;
  row.status = status || 1;
}

function unitFields(row: Draft): void {
  bringBack(row);
  row.unit_name ??= row.name;
}

function productFieldsOf(row: Draft): void {
  if ('unit' in row || 'unit_name' in row) {
    const unit = String([row.unit, row.unit_name, '件'].find((name) => !missing(name)));
    Object.assign(row, { unit, unit_name: unit });
  }
  if ('current_stock' in row || 'stock' in row) row.current_stock = Number(row.current_stock ?? row.stock) || 0;
  // Most servers tell only the type: what another till has changed from pieces to weight is weighed here too.
  if (!missing(row.product_type) && missing(row.is_weighed ?? row.is_weight_product)) row.is_weighed = isWeighedType(row.product_type);
  // The address is enough: a picture is fetched when it is first shown.
  const image = [row.product_image, row.image, row.image_url].find((address) => !missing(address));
  for (const name of ['product_image', 'image', 'image_url']) delete row[name];
  if (isAddress(image)) Object.assign(row, { product_image: image, cloud_image_url: image });
}

/** Goods whose price can't be read keep the one that they have: they would be given away. */
function keepPrices({ drafts }: Slice): void {
  for (const draft of drafts.values()) if ('retail_price' in draft && !((real(draft.retail_price) ?? -1) >= 0)) delete draft.retail_price;
}

const isWeighed = (row: Row | Draft): boolean => Product.fromJson(row).isWeighed === 1;

/** Some of what the server says depends on what the till knows of these goods. Answers their new barcodes, by the old ones. */
async function compareWithTill({ drafts }: Slice, txn: Executor): Promise<Map<string, string>> {
  const newBarcodes = new Map<string, string>();
  const ids = [...drafts.keys()];
  const rows = await txn.query(`SELECT id, barcode, unit, unit_type, product_type, is_weighed, is_absent FROM products WHERE id IN (${places(ids)})`, ids);
  for (const row of rows) {
    const draft = drafts.get(Number(row.id))!;
    // Whoever knows no unit says 件: no price of weighed goods is meant for that.
    if (draft.unit === '件' && row.unit !== '件' && isWeighed(row) && isWeighed({ ...row, ...draft })) for (const column of ['unit', 'unit_name']) delete draft[column];
    // What the server had no more is on sale again as soon as it is there, unless it says otherwise.
    if (row.is_absent === 1 && draft.is_absent === 0 && !('status' in draft)) draft.status = 1;
    if (row.barcode && draft.barcode && row.barcode !== String(draft.barcode)) newBarcodes.set(String(row.barcode), String(draft.barcode));
  }
  return newBarcodes;
}

/**
 * Where a second code or a package is linked anew to a barcode that nobody has, the link stays as it was here: another till
 * wanted to give its goods that barcode, and the server has refused them that alone. Their stock would no longer move.
 */
async function keepLinks({ drafts, list }: Slice, txn: Executor): Promise<void> {
  const linked = [...drafts].filter(([, draft]) => links.some((link) => draft[link])).map(([id]) => id);
  if (!linked.length) return;
  const rows = await txn.query(`SELECT id, ${links.join(', ')} FROM products WHERE id IN (${places(linked)})`, linked);
  const changed = rows.flatMap((row) => {
    const draft = drafts.get(Number(row.id))!;
    return links.filter((link) => draft[link] && row[link] && String(draft[link]) !== String(row[link])).map((link) => ({ draft, link, barcode: String(draft[link]) }));
  });
  if (!changed.length) return;
  const barcodes = changed.map(({ barcode }) => barcode);
  const goods = list ?? [...drafts.values(), ...(await txn.query(`SELECT barcode FROM products WHERE barcode IN (${places(barcodes)}) AND is_absent = 0`, barcodes))];
  const held = new Set(goods.map(({ barcode }) => String(barcode)));
  for (const { draft, link, barcode } of changed) if (!held.has(barcode)) delete draft[link];
}

/**
 * The server knows nothing yet of what moved here since: its figure is put right by each movement once. Where it may know
 * of one, and nobody can tell, the stock here is the better one.
 */
async function addUnsentMovements({ drafts }: Slice, txn: Executor): Promise<void> {
  for (const id of await unclearStocks(txn, [...drafts.keys()])) delete drafts.get(id)!.current_stock;
  for (const [id, quantity] of await unsentMovements(txn, [...drafts.keys()])) {
    const draft = drafts.get(id);
    if (draft && 'current_stock' in draft) draft.current_stock = roundStock(Number(draft.current_stock) + quantity);
  }
}

const hasLetters = /[\dA-Za-z\u4e00-\u9fff]/;

/**
 * Cashiers find goods by the first letters of their names. Where the server sends none, as for those that a spreadsheet brought,
 * the till keeps what it has for that name, or makes them: only then is the large table of readings fetched.
 */
async function completeMnemonics({ drafts }: Slice, txn: Executor): Promise<void> {
  const silent = [...drafts].filter(([, draft]) => missing(draft.mnemonic_code) && hasLetters.test(String(draft.product_name ?? '')));
  if (!silent.length) return;
  const rows = await txn.query(`SELECT id, product_name FROM products WHERE mnemonic_code <> '' AND id IN (${places(silent)})`, silent.map(([id]) => id));
  const named = new Map(rows.map(({ id, product_name: name }) => [Number(id), name]));
  const lacking: Draft[] = [];
  for (const [id, draft] of silent) {
    if (named.get(id) === draft.product_name) delete draft.mnemonic_code;
    else lacking.push(draft);
  }
  if (!lacking.length) return;
  const { generateMnemonicCode } = await import('../../products/codes/mnemonic-code');
  for (const draft of lacking) draft.mnemonic_code = generateMnemonicCode(String(draft.product_name));
}

/** A batch belongs to the product with its barcode, whatever number that product has here. */
async function findProducts({ drafts, sources, merchantId }: Slice, txn: Executor): Promise<void> {
  const barcodes = [...sources.values()].map(({ barcode }) => barcode).filter((barcode) => !missing(barcode)).map(String);
  if (!barcodes.length) return;
  const products = await txn.query<{ id: number; barcode: string }>(
    `SELECT id, barcode FROM products WHERE barcode IN (${places(barcodes)}) AND (merchant_id = ? OR CAST(merchant_id AS INTEGER) = ?)`,
    [...barcodes, String(merchantId), merchantId],
  );
  const byBarcode = new Map(products.map(({ id, barcode }) => [String(barcode), id]));
  for (const [id, draft] of drafts) {
    const product = byBarcode.get(String(sources.get(id)?.barcode));
    if (product) draft.product_id = product;
  }
}

/** What a batch lost here, the server is not told of: a batch that was sold from, used up or taken off sale stays so. */
async function keepUse({ drafts }: Slice, txn: Executor): Promise<void> {
  const ids = [...drafts.keys()];
  const batches = await txn.query<{ id: number; status: number; remaining_quantity: number }>(
    `SELECT id, status, remaining_quantity FROM product_batches WHERE id IN (${places(ids)})`,
    ids,
  );
  for (const { id, status, remaining_quantity: remaining } of batches) {
    const draft = drafts.get(id)!;
    if (Number(draft.remaining_quantity) > remaining) delete draft.remaining_quantity;
    if (status !== 1) for (const column of ['status', 'remark']) delete draft[column];
  }
}

async function mergeBatches(slice: Slice, txn: Executor): Promise<void> {
  await findProducts(slice, txn);
  await keepUse(slice, txn);
}

const products: SaveRule = {
  fields: productFieldsOf,
  record: productFields,
  sameBy: ['barcode'],
  name: 'product_name',
  figures: ['current_stock'],
  isAlive: ({ barcode }) => !isOwnBarcode(barcode),
  async merge(slice, txn) {
    keepPrices(slice);
    await keepLinks(slice, txn);
    const newBarcodes = await compareWithTill(slice, txn);
    await addUnsentMovements(slice, txn);
    await completeMnemonics(slice, txn);
    return () => followBarcodes(txn, newBarcodes);
  },
  absent: 'off-sale',
  absentMark: 'is_absent',
  neverEmpty: true,
  afterwards: ({ connection }) => separateOwnCodes(connection),
};

export const catalogueRules: SaveRules = {
  productCategories: { fields: categoryFields, sameBy: ['category_name'] },
  products,
  productUnits: { fields: unitFields, defaults: { status: 1, sort_order: 0 }, sameBy: ['unit_name'] },
  suppliers: { record: supplierFields, sameBy: ['supplier_name'] },
  productBatches: { sameBy: ['batch_no'], merge: mergeBatches },
};
