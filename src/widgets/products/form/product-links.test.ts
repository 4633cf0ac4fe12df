/*
 * Saves product drafts against the till's database and checks how goods are tied together: a case
 * to what it holds, weighed goods to their sub codes, packed goods to further barcodes. A test
 * stores what the shop has through the service, opens a draft, fills and saves it, then reads the
 * goods back by barcode. The two dialogs that a draft may call are replaced by functions. Tests
 * reuse barcodes such as 690 and expect exact lists of names, so each needs the fresh start that
 * `beforeEach` makes.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { startTill } from '../../../../test/till';
import { database } from '../../../database/database-helper';
import { LocalizationService } from '../../../l10n/localization-service';
import { Product } from '../../../models/product';
import { ProductService } from '../../../services/products/product-service';
import { PermissionService } from '../../../services/session/permission-service';
import { registerShared, shared } from '../../../utils/registry';
import { ProductDraft } from './product-draft';
import type { ProductEntry, ProductText } from './product-entry';

const service = new ProductService();
/**
 * Says no to whatever is asked, so a save that needs consent ends as refused.
 */
const confirmLink = vi.fn(async () => false);

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  // Forgets the calls of the test before but keeps the answer.
  confirmLink.mockClear();
  await startTill();
  // The expected messages are Chinese texts, so these have to be loaded first.
  await shared(LocalizationService).initialize();
  await database().switchToMerchant(12);
});

/**
 * Goes straight to the service, past the checks of a draft, so a test can store links to goods
 * that do not exist. `values` come last and override the defaults.
 */
const create = async (values: Partial<Product>): Promise<number> => (await service.createProduct(Product.create({ name: '可乐', price: 3, unit: '瓶', ...values })))!;
/**
 * Finds goods by a further barcode, too: '702' in the last test leads to the product 700.
 */
const stored = async (barcode: string): Promise<Product> => (await service.getProductByBarcode(barcode))!;
const names = async (): Promise<string[]> => (await service.getProducts()).products.map(({ name }) => name).toSorted();

/** Types as somebody does who saves at once. */
async function open(product: Product | null, typed: Partial<Record<ProductText, string>>, changes: Partial<ProductEntry> = {}): Promise<ProductDraft> {
  const draft = new ProductDraft(product, { tellKnown: () => undefined, confirmLink });
  // Registered before `start`, so the draft is disposed of even if starting fails.
  onTestFinished(draft.dispose);
  await draft.start();
  // Set before anything is typed, so that the texts meet the unit they belong to. They are then
  // typed in the order in which a test lists them.
  draft.set(changes);
  for (const [field, text] of Object.entries(typed)) draft.type(field as ProductText, text);
  return draft;
}

const newCase = { name: '可乐整箱', barcode: '700', price: '30', costPrice: '25', packageQuantity: '12' };

test('a case and the new goods that it holds are stored together, or not at all', async () => {
  const draft = await open(null, { ...newCase, smallBarcode: '690' });
  expect(await draft.save()).toMatchObject({ kind: 'refused', message: '请输入小包装名称' });
  // Takes the name from the case: 可乐整箱 becomes 可乐, as the stored goods show below.
  expect(draft.small.takeName()).toBe(true);
  expect(await draft.save()).toMatchObject({ kind: 'refused', message: '请输入有效的小包装单价' });
  draft.set({ smallPrice: '3' });
  // Somebody else takes 700 while the draft is open. The save must then leave neither the case nor
  // its bottle behind.
  await create({ name: '别的', barcode: '700' });
  expect(await draft.save()).toMatchObject({ kind: 'taken' });
  expect(await names()).toEqual(['别的']);
  draft.type('barcode', '701');
  expect(await draft.save()).toMatchObject({ kind: 'saved' });
  // The cost is the case's share: 25 / 12 = 2.083, stored as 2.08. The member price equals the
  // price, and the stock starts at 0.
  expect(await stored('690')).toMatchObject({ name: '可乐', price: 3, memberPrice: 3, costPrice: 2.08, stock: 0 });
  expect(await stored('701')).toMatchObject({ smallPackageBarcode: '690', smallPackageName: '可乐', smallPackagePrice: 3, packagingQuantity: 12 });
});

test('a further barcode names the goods by their first; a second case of them is asked about', async () => {
  await create({ barcode: '690', extraBarcodes: ['691'] });
  expect(await (await open(null, { ...newCase, smallBarcode: '691' })).save()).toMatchObject({ kind: 'saved' });
  expect((await stored('700')).smallPackageBarcode).toBe('690');
  const other = await open(null, { ...newCase, barcode: '710', smallBarcode: '690' });
  // No message comes with it: the question has been answered with no, and there is nothing more to
  // tell.
  expect(await other.save()).toEqual({ kind: 'refused' });
  expect(confirmLink).toHaveBeenCalledWith(expect.stringContaining('已被「可乐整箱」（条码 700）绑定为小包装'));
  // 700 already holds 690, so 690 holding 700 would close the ring 690, 700, 690.
  const circle = await open(await stored('690'), { smallBarcode: '700' });
  expect(await circle.save()).toMatchObject({ kind: 'refused', message: expect.stringContaining('循环包装关系') });
});

test('a link that nobody touches stays, also where its goods are gone; one that is emptied or cut ends', async () => {
  const id = await create({ barcode: '690' });
  await create({ name: '整箱', barcode: '700', smallPackageBarcode: '690', smallPackageName: '可乐', packagingQuantity: 12 });
  const single = await open(await stored('690'), {});
  expect(single.large).toMatchObject({ barcode: '700' });
  await service.deleteProduct(id);
  const before = await stored('700');
  // Only the price changes. The save must neither ask for the missing goods 690 nor make them
  // again.
  expect(await (await open(before, {}, { price: '31' })).save()).toMatchObject({ kind: 'saved' });
  expect(await stored('700')).toMatchObject({ price: 31, smallPackageBarcode: '690', smallPackageName: '可乐', packagingQuantity: 12 });
  expect(await names()).toEqual(['整箱']);

  // Cut and entered again, it is a link of now.
  const again = await open(await stored('700'), {});
  expect(await again.unbindSmallPackage()).toBe(true);
  // Cutting is stored at once, without a save.
  expect((await stored('700')).smallPackageBarcode).toBeNull();
  again.type('smallBarcode', '690');
  expect(await again.save()).toMatchObject({ kind: 'refused', message: '请输入小包装名称' });
  again.type('smallBarcode', '');
  expect(await again.save()).toMatchObject({ kind: 'saved' });
});

test('a further code of weighed goods is a product of its own, with a number of its own', async () => {
  const draft = await open(null, { name: '苹果', price: '5', subName: '苹果(大)', subBarcode: '6901' }, { unit: '斤', subPrice: '6', tab: 'package' } as Partial<ProductEntry>);
  // The number arrives some time after the barcode is typed. Saving waits for it, as the main
  // product is then expected to get the next one, 2001, and from it the barcode 02001.
  await vi.waitFor(() => expect(draft.entry.subPlu).toBe('2000'));
  expect(await draft.save()).toMatchObject({ kind: 'saved', subCode: 'created', product: { pluCode: '2001', barcode: '02001' } });
  const sub = await stored('6901');
  expect(sub).toMatchObject({ name: '苹果(大)', price: 6, pluCode: '2000', masterProductBarcode: '02001', productType: 'weight' });

  const shown = await open(await stored('02001'), {});
  expect([shown.tab, shown.subCode.bound?.id, shown.entry.subPlu]).toEqual(['package', sub.id, '2000']);
  // It is linked as the product is called by now.
  shown.set({ barcode: '02002' });
  // `subCode` is null because nothing was made or newly bound, yet the sub code must follow its
  // product to 02002.
  expect(await shown.save()).toMatchObject({ kind: 'saved', subCode: null });
  expect((await stored('6901')).masterProductBarcode).toBe('02002');

  const emptied = await open(await stored('02002'), { subBarcode: '' });
  expect(await emptied.save()).toMatchObject({ kind: 'saved', subCode: null });
  // Only the link ends; the goods 6901 stay in the shop.
  expect((await stored('6901')).masterProductBarcode).toBeNull();
  const bound = await open(await stored('02002'), { subPlu: '2000', subBarcode: '6901' });
  // 6901 exists, so it is bound and keeps its name, although none was typed.
  expect(await bound.save()).toMatchObject({ kind: 'saved', subCode: 'bound' });
  expect(await stored('6901')).toMatchObject({ name: '苹果(大)', masterProductBarcode: '02002' });
  // Another one joins it.
  const joined = await open(await stored('02002'), { subBarcode: '6902', subName: '苹果(小)' }, { subPrice: '4' });
  expect(await joined.save()).toMatchObject({ kind: 'saved', subCode: 'created' });
  expect([await stored('6901'), await stored('6902')]).toMatchObject([{ masterProductBarcode: '02002' }, { masterProductBarcode: '02002' }]);
});

test('whoever may not edit goods links none that the shop has', async () => {
  registerShared(PermissionService, { canEditProduct: false } as PermissionService);
  await create({ barcode: '690' });
  const draft = await open(null, { name: '苹果', barcode: '02001', price: '5', subBarcode: '690' }, { unit: '公斤', subPrice: '6' });
  // Linking 690 would write to goods of the shop, which takes the right to edit. 691 is not there
  // yet, so making it is allowed.
  expect(await draft.save()).toMatchObject({ kind: 'refused', message: expect.stringContaining('编辑商品') });
  draft.type('subBarcode', '691');
  draft.type('subName', '苹果(大)');
  expect(await draft.save()).toMatchObject({ kind: 'saved', subCode: 'created' });
  expect((await stored('690')).masterProductBarcode).toBeNull();
});

// The codes in turn: the product's own, an unknown one without a name, one whose PLU other goods
// have, and one that already belongs to 601.
test.each([
  [{ subBarcode: '02001' }, '不能是本商品自己'],
  [{ subBarcode: '555' }, '请输入副码名称'],
  [{ subBarcode: '555', subName: '梨', subPlu: '77' }, 'PLU 77 已被「桃」占用'],
  [{ subBarcode: '600' }, '「杏」已经是条码 601 的副码'],
])('a further code %o is refused: %s', async (typed, message) => {
  await create({ name: '桃', barcode: '00077', pluCode: '77', unit: '斤' });
  await create({ name: '杏', barcode: '600', masterProductBarcode: '601' });
  const draft = await open(null, { name: '苹果', barcode: '02001', price: '5', ...typed }, { unit: '斤', subPrice: '6' });
  expect(await draft.save()).toMatchObject({ kind: 'refused', message: expect.stringContaining(message) });
  // A refusal stores nothing, not even the main product.
  expect(await names()).toEqual(['杏', '桃']);
});

test('packed goods have as many barcodes as somebody adds, each for themselves', async () => {
  await create({ name: '雪碧', barcode: '690', extraBarcodes: ['691'] });
  const draft = await open(null, { name: '可乐', barcode: '700', price: '3' });
  const add = async (code: string) => (draft.type('extraBarcode', code), draft.addExtraBarcode());
  // The calls run one after the other, so the second 701 meets the first, which was trimmed and
  // added. null means that the code was taken.
  expect([await add(' '), await add('700'), await add('691'), await add(' 701 '), await add('701')]).toEqual(['请输入条码', '副码不能与主条码相同', '该条码已被商品"雪碧"使用', null, '该条码已添加']);
  draft.type('extraBarcode', '690');
  // A code left in the field is checked on saving just as if it had been added.
  expect(await draft.save()).toMatchObject({ kind: 'refused', message: '该条码已被商品"雪碧"使用' });
  // What stands in the field still is meant as well.
  draft.type('extraBarcode', '702');
  expect(await draft.save()).toMatchObject({ kind: 'saved' });
  expect(await stored('702')).toMatchObject({ name: '可乐', extraBarcodes: ['701', '702'] });
});
