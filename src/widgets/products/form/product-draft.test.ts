/*
 * Tests `ProductDraft` against a real till database, partly alone and partly with the demo server:
 * what a save refuses, what an edit leaves alone, how numbers for the scales are held and given
 * back, and how scanned barcodes fill a draft. Tests that count the server's requests read them
 * from the `control` that `openOnline` returns. The last tests cover choices, keypad and profit
 * rate, which the form uses beside the draft.
 */
import { expect, test, vi } from 'vitest';
import { demoNewBarcode } from '../../../../demo/server';
import { barcode } from '../../../../demo/shop/goods';
import { openShop, upload } from '../../../../test/shop';
import { startTill } from '../../../../test/till';
import { database } from '../../../database/database-helper';
import { LocalizationService } from '../../../l10n/localization-service';
import { Product } from '../../../models/product';
import { ProductCodeService } from '../../../services/products/codes/product-code-service';
import { ProductService } from '../../../services/products/product-service';
import { NetworkManager } from '../../../services/sync/network-manager';
import { shared } from '../../../utils/registry';
import { findOrAddChoice, readChoices } from '../../../services/products/product-choices';
import { ProductDraft } from './product-draft';
import { typedText } from '../../kit/field-keypad';
import { grossProfitRate } from '../../../services/products/product-prices';

/**
 * One pair for all drafts of this file: a call that is found in `tellKnown` may come from any
 * draft that `open` made.
 */
const [tellKnown, confirmLink] = [vi.fn(), vi.fn<(message: string) => Promise<boolean>>()];
const open = (product: Product | null = null): ProductDraft => new ProductDraft(product, { tellKnown, confirmLink });
/**
 * The product must be stored already; the `!` only quiets the compiler and would let a null
 * through.
 */
const stored = async (barcode: string): Promise<Product> => (await new ProductService().getProductByBarcode(barcode))!;
const count = async (): Promise<number> => (await new ProductService().getProducts()).total;

/**
 * For tests that need no server.
 */
async function openAlone(): Promise<void> {
  vi.spyOn(console, 'log').mockReturnValue();
  await startTill();
  await shared(LocalizationService).initialize();
  await database().switchToMerchant(12);
}

async function openOnline() {
  vi.spyOn(console, 'log').mockReturnValue();
  const control = await openShop();
  await shared(LocalizationService).initialize();
  // The numbers expected from 3000 on come from the server. A draft that asks before the till is
  // online may get one of the till's own instead.
  await vi.waitFor(() => expect(shared(NetworkManager).isOnline).toBe(true));
  return control;
}

test('a product needs a name and prices that can be one', async () => {
  await openAlone();
  const draft = open();
  // The cases build on each other, as `set` merges each into the same entry: the name 梨 stays from
  // the third one on, and the price has to become 3 before a fault in the member price can show.
  // An empty member price then clears the way to the wholesale price.
  const cases = [
    [{}, '请输入商品名称'],
    [{ name: '  ' }, '请输入商品名称'],
    [{ name: '梨' }, '请输入有效的零售价'],
    [{ price: '.' }, '请输入有效的零售价'],
    [{ price: '6990009000016' }, '零售价超出范围：6990009000016\n最大只能填 99999999.99，请检查是否误把条码或数量填进了价格'],
    [{ price: '3', memberPrice: '-1' }, '会员价不能为负数'],
    [{ memberPrice: '', wholesalePrice: '1.2.3' }, '批发价不是有效数字：1.2.3'],
    [{ wholesalePrice: '0.004' }, '不足一分，请改用更大的单位（如 斤、百个）'],
  ] as const;
  for (const [changes, message] of cases) {
    draft.set(changes);
    // A refusal for a fault comes before the draft counts as saving, so the same draft can be
    // saved again at once.
    expect(await draft.save()).toMatchObject({ kind: 'refused', message });
  }
  expect(await count()).toBe(0);
});

test('an edit leaves alone what nobody has touched, and the next product is another one', async () => {
  await openAlone();
  const id = await new ProductService().createProduct(Product.create({ name: '梨', price: 3, barcode: '690000000001', costPrice: 1.2345, unit: '袋', mnemonic: 'BEST', description: '甜' }));
  // Values that the form would not produce itself. A wholesale price of 0.004 is refused above
  // when it is entered; here it is stored already and untouched, and must not stand in the way of
  // the save.
  await database().execute('UPDATE products SET safety_stock = NULL, wholesale_price = 0.004');
  const before = await stored('690000000001');
  const draft = open(before);
  expect(draft.entry).toMatchObject({ costPrice: '1.2345', shelfLife: '', safetyStock: '' });
  draft.type('name', '雪梨');
  const extraBarcode = '690000000002';
  // It was scanned a second time.
  draft.set({ price: '4', safetyStock: '10', extraBarcodes: [extraBarcode], extraBarcode });
  // The stock changes behind the open draft. The 8 has to survive the save, though the draft was
  // opened before it.
  await database().execute('UPDATE products SET current_stock = 8');
  expect(await draft.save()).toMatchObject({ kind: 'saved', product: { id } });
  const after = await stored('690000000001');
  // The name changed but the mnemonic BEST stays, since it counts as chosen and not as derived
  // from the name. The product had no category, so the save gave it the default one.
  expect(after).toEqual({ ...before, name: '雪梨', price: 4, safetyStock: 10, extraBarcodes: [extraBarcode], stock: 8, categoryId: after.categoryId, categoryName: '默认分类', updatedAt: after.updatedAt });

  draft.clear();
  // Unit and category carry over to the next product; name and price do not.
  expect(draft.entry).toMatchObject({ name: '', price: '0.00', unit: '袋', category: { name: '默认分类' } });
  draft.type('name', '苹果');
  draft.set({ price: '5' });
  // After `clear` the mnemonic follows the name again, and a product without a barcode gets one of
  // six digits.
  expect(await draft.save()).toMatchObject({ kind: 'saved', product: { name: '苹果', description: null, barcode: expect.stringMatching(/^\d{6}$/), mnemonic: 'PG' } });
  expect([await count(), (await readChoices('category')).length]).toEqual([2, 1]);
});

test('a number for the scales is held while its unit needs one, and kept with the product', async () => {
  const control = await openOnline();
  // The requests about numbers in the order they came, such as "release-plu 3000".
  const told = () => control.requests.filter(({ action }) => /^(confirm|release)-plu$/.test(action ?? '')).map(({ action, body }) => `${action} ${(body as { plu: number }).plu}`);
  const draft = open();
  draft.type('name', '桃');
  draft.set({ barcode: '6901', price: '3' });
  // Two choices at once ask for two numbers. The later one wins with 3001, whose barcode is filled
  // up to five digits as 03001; 3000 goes back.
  await Promise.all([draft.chooseUnit('斤'), draft.chooseUnit('公斤')]);
  expect(draft.entry).toMatchObject({ unit: '公斤', plu: '3001', barcode: '03001' });
  await draft.chooseUnit('个');
  // The barcode typed before returns once the number is dropped.
  expect(draft.entry).toMatchObject({ plu: '', barcode: '6901' });
  await vi.waitFor(() => expect(told()).toEqual(['release-plu 3000', 'release-plu 3001']));

  await draft.chooseUnit('斤');
  const { plu, barcode } = draft.entry;
  const saving = draft.save();
  // `save` marks the draft as saving before its first wait, so `dispose` leaves the number alone.
  // Otherwise it would be released while the product is stored under it.
  draft.dispose();
  expect(await saving).toMatchObject({ kind: 'saved', product: { pluCode: plu, barcode, productType: 'weight', isWeighed: 1 } });
  // The first two entries are the releases from above; after them only the confirmation may
  // follow.
  expect(told().slice(2)).toEqual([`confirm-plu ${plu}`]);

  await new ProductService().createProduct(Product.create({ name: '核桃', price: 9, barcode: '6907', unit: '个' }));
  const weighed = open(await stored('6907'));
  await weighed.chooseUnit('斤');
  // Stored goods get a number but keep their barcode, unlike the new product above.
  expect(weighed.entry).toMatchObject({ plu: expect.stringMatching(/^3\d{3}$/), barcode: '6907' });
  const edited = open(await stored(barcode));
  await edited.chooseUnit('个');
  await edited.chooseUnit('公斤');
  // The stored number comes back instead of a new one, as `chooseUnit` prefers it.
  expect(edited.entry).toMatchObject({ plu, barcode });
  const other = open();
  // Set directly, so this number was never proposed to the draft; the save has to notice that 桃
  // has it.
  other.set({ name: '杏', price: '2', unit: '斤', plu });
  expect(await other.save()).toMatchObject({ kind: 'refused', message: expect.stringContaining(`PLU ${plu} 已被「桃」占用`) });
});

test('a proposed product gets the codes that it lacks, and gives its number back when it is dropped', async () => {
  const control = await openOnline();
  const { id } = await findOrAddChoice('category', { name: '水果' });
  // Without an id this is a proposal, and its category is known by name only: `start` looks up the
  // id.
  const draft = open(Product.create({ name: '李子', price: 2, unit: '斤', barcode: '6902', categoryName: '水果' }));
  await draft.start();
  expect(draft.entry).toMatchObject({ mnemonic: 'LZ', plu: '3000', barcode: '6902', category: { id } });
  draft.dispose();
  await vi.waitFor(() => expect(control.requests.filter(({ action }) => action === 'release-plu')).toMatchObject([{ body: { plu: 3000 } }]));
  const stranger = open(Product.create({ name: '李干', price: 2, unit: '袋', categoryId: 0, categoryName: '蜜饯' }));
  await stranger.start();
  // The shop has no category of that name and the proposal brings no id, so the draft drops it and
  // does not add it.
  expect(stranger.entry.category).toBeNull();
});

test('a number that the server has given away is replaced; without the server the till gives out its own', async () => {
  const control = await openOnline();
  const draft = open();
  draft.set({ name: '桃', price: '3' });
  await draft.chooseUnit('斤');
  // Stands for a server that no longer grants the number.
  const confirm = vi.spyOn(shared(ProductCodeService), 'confirmPlu').mockResolvedValue(false);
  expect(await draft.save()).toEqual({ kind: 'refused', message: 'PLU码确认失败，请重试' });
  // The draft has moved on to another number, with the barcode following, and nothing was stored.
  expect([draft.entry.plu, draft.entry.barcode, await count()]).toEqual(['3003', '03003', 0]);
  confirm.mockRestore();
  control.fail('drop');
  // With the connection gone the number comes from the till's own range, here 2000.
  expect(await draft.save()).toMatchObject({ kind: 'saved', product: { pluCode: '2000', barcode: '02000' } });
});

test('a scanned barcode is looked up once it is whole, and fills only what is empty', async () => {
  const control = await openOnline();
  // A look-up picks only categories that the shop has; without this one the category would stay as
  // it was.
  await database().insert('product_categories', { merchant_id: database().currentMerchantIdStr, category_name: '饮料' });
  const asked = () => control.requests.filter(({ action }) => action === 'query').length;
  // Types the code as a scanner does, one character more each time. Each call cancels the look-up
  // before it, so only the whole code is asked for, once.
  const scan = (draft: ProductDraft, code: string) => [...code].forEach((_, index) => draft.type('barcode', code.slice(0, index + 1)));
  const draft = open();
  // A price other than the blank one counts as entered, so the price from the look-up must not
  // replace it.
  draft.set({ price: '9' });
  scan(draft, demoNewBarcode);
  await vi.waitFor(() => expect(draft.entry).toMatchObject({ name: '杏汁300ml', mnemonic: 'XZ300ML', price: '9', unit: '瓶', category: { name: '饮料' } }));
  expect(asked()).toBe(1);
  expect(await draft.save()).toMatchObject({ kind: 'saved' });

  const next = open();
  scan(next, demoNewBarcode);
  await vi.waitFor(() => expect(tellKnown).toHaveBeenCalledWith(expect.objectContaining({ name: '杏汁300ml' })));
  next.set({ name: '别的', price: '1' });
  // Being told of the known product does not block the draft; it is the save that answers `taken`.
  expect(await next.save()).toMatchObject({ kind: 'taken', by: { productName: '杏汁300ml' } });

  // What is sold here already stays as it is.
  const [known, fresh] = [open(await stored(demoNewBarcode)), open()];
  known.set({ unit: '盒' });
  for (const entered of [known, fresh]) scan(entered, barcode(900_001));
  // Both drafts scanned the same code, so the new one being filled shows that the look-up had time
  // to answer.
  await vi.waitFor(() => expect(fresh.entry.name).not.toBe(''));
  const saving = known.save();
  // The save took its entry before its first wait, so neither code reaches the stored product.
  // `type` changes only the entry, which `goOn` clears; `scan` during a save keeps the code for
  // the next product, hence 6990002 below.
  scan(known, '6990001');
  known.scan('6990002');
  expect(await saving).toMatchObject({ kind: 'saved', product: { barcode: barcode(900_001), unit: '盒' } });
  known.goOn();
  expect(known.entry).toMatchObject({ name: '', barcode: '6990002' });
});

test('what is added on the way reaches the server, and is there once', async () => {
  const control = await openOnline();
  expect((await readChoices('unit')).map(({ name }) => name).slice(0, 3)).toEqual(['斤', '公斤', 'KG']);
  expect(await findOrAddChoice('unit', { name: '斤' })).toMatchObject({ isNew: false });
  for (const kind of ['unit', 'category', 'supplier'] as const) {
    const { id } = await findOrAddChoice(kind, { name: '新的', isShown: kind === 'unit' });
    // Asking again for the same name gives the same id and adds nothing.
    expect(await findOrAddChoice(kind, { name: '新的' })).toEqual({ id, isNew: false });
  }
  // The unit was added with `isShown` and now stands before 斤.
  expect((await readChoices('unit')).map(({ name }) => name).slice(0, 2)).toEqual(['新的', '斤']);
  await upload();
  for (const [records, name] of [['product_units', 'unit_name'], ['product_categories', 'category_name'], ['suppliers', 'supplier_name']] as const) {
    expect(control.shop().records(records).all().filter((record) => record[name] === '新的')).toHaveLength(1);
  }
});

test('a key of the keypad takes the place of what is selected, or comes last', () => {
  const typed = (value: string, from: number, to: number, key: string) => typedText({ value, selectionStart: from, selectionEnd: to }, key);
  // Without a selection the key goes to the end, even with the caret after the 1: 1234. With the 2
  // selected it takes its place: 143. A second point is ignored, also where it would replace the 5
  // of 12.5; a first one may replace a digit: 1.3.
  expect([typed('123', 1, 1, '4'), typed('123', 1, 2, '4'), typed('12.5', 4, 4, '.'), typed('12.5', 3, 4, '.'), typed('123', 1, 2, '.')]).toEqual(['1234', '143', '12.5', '12.5', '1.3']);
});

// The rate is a share of the selling price: (12.5 − 15) / 12.5 gives −20. An empty cost counts as
// nothing paid, so 100 is left; a price of 0 or one that is no number has no rate.
test.each([
  ['12.5', '15', -20],
  ['10', '', 100],
  ['0', '3', null],
  ['abc', '3', null],
])('of a price of %s bought for %s, %s per cent are left', (price, costPrice, rate) => expect(grossProfitRate({ price, costPrice })).toBe(rate));
