/*
 * Checks the relation rules and the package stock sum on plain values, without a database. The
 * tables each start from one base set of facts and override what a case needs, so a row shows just
 * what makes the difference. The longer chains are read from small in-memory maps through the same
 * kind of lookup callback that the real callers pass.
 */
import { beforeEach, expect, test } from 'vitest';
import { speakChinese } from '../../../test/chinese';
import { type PackageParent, PackageStockCalculator } from './shelf/package-stock-calculator';
import { type PluFacts, ProductRelationValidator, type SmallPackageFacts, type SubCodeFacts } from './product-relation-validator';

const validator = new ProductRelationValidator();

// The expected messages are Chinese, so the language has to be set before a verdict is asked for.
beforeEach(speakChinese);

/**
 * The spaces around 15 prove the trimming: the message has to name the PLU without them. A null
 * `selfId` stands for a product that is not stored yet.
 */
const plu: PluFacts = { newPlu: ' 15 ', currentPlu: '', holderId: 7, holderName: '苹果', selfId: null };
test.each<[string, Partial<PluFacts>, string]>([
  ['held by another', {}, 'block'],
  ['held by another, for an older product', { selfId: 9 }, 'block'],
  ['its own', { selfId: 7 }, 'ok'],
  ['unchanged', { currentPlu: '15' }, 'ok'],
  ['none', { newPlu: ' ' }, 'ok'],
  ['free', { holderId: null }, 'ok'],
])('a PLU: %s', (_, facts, verdict) => {
  const result = validator.checkPlu({ ...plu, ...facts });
  expect(result.verdict).toBe(verdict);
  if (verdict === 'block') expect(result.message).toBe('PLU 15 已被「苹果」占用，重复会导致条码秤扫出错误商品，请更换');
});

const sub: SubCodeFacts = { selfBarcode: 'A', subCode: ' B', selfMasterBarcode: '', targetExists: true, targetName: '梨', targetMasterBarcode: '', targetSubBarcode: null, targetSubName: null };
// The last column is part of the expected message; null means that the link is allowed.
test.each<[string, Partial<SubCodeFacts>, string | null]>([
  ['a product of its own', {}, null],
  ['not there yet', { targetExists: false, targetMasterBarcode: 'M' }, null],
  ['already this one’s', { targetMasterBarcode: 'A' }, null],
  ['the product itself', { subCode: 'A ' }, '副码不能是本商品自己'],
  ['for a sub code', { selfMasterBarcode: 'M' }, '本商品自身已是副码（主商品条码 M）'],
  ['another’s', { targetMasterBarcode: 'M' }, '「梨」已经是条码 M 的副码'],
  ['pointing back', { targetSubBarcode: 'A' }, '本商品已经是「梨」的副码'],
  ['a master', { targetSubBarcode: 'C', targetSubName: '' }, '「梨」自己已经是主商品（副码：C）'],
])('a sub code: %s', (_, facts, message) => {
  expect(validator.checkSubCode({ ...sub, ...facts })).toEqual(message ? { verdict: 'block', message: expect.stringContaining(message) } : { verdict: 'ok', message: null });
});

const small: SmallPackageFacts = { selfBarcode: 'A', smallBarcode: 'B', currentSmallBarcode: '', otherParentBarcode: null, otherParentName: null, cyclePath: null };
test.each<[string, Partial<SmallPackageFacts>, string, string | null]>([
  ['free', {}, 'ok', null],
  ['unchanged, whatever else', { currentSmallBarcode: 'B', cyclePath: 'A → B → A' }, 'ok', null],
  ['the product itself', { smallBarcode: 'A' }, 'block', '小包装不能是本商品自己'],
  ['in a circle', { cyclePath: 'A → B → A' }, 'block', '循环包装关系（A → B → A）'],
  ['its own already', { otherParentBarcode: ' A' }, 'ok', null],
  ['in another package too', { otherParentBarcode: 'C', otherParentName: '整箱' }, 'warn', '条码 B 已被「整箱」（条码 C）绑定为小包装。\n\n继续绑定后'],
])('a small package: %s', (_, facts, verdict, message) => {
  // A null message stays null here, so the rows without a text also prove that none is given.
  expect(validator.checkSmallPackage({ ...small, ...facts })).toEqual({ verdict, message: message && expect.stringContaining(message) });
});

test('a circle of packages is found where it leads back to the start', async () => {
  // Three shapes: A to B to C, which ends; X and Y, which name each other; and a chain from P0 to
  // P12, longer than the walk goes.
  const links: Record<string, string> = { A: 'B', B: 'C', X: 'Y', Y: 'X', ...Object.fromEntries(Array.from({ length: 12 }, (_, index) => [`P${index}`, `P${index + 1}`])) };
  const path = (start: string, first: string) => validator.findPackageCyclePath(start, async (barcode) => links[barcode] ?? null, first);
  expect(await path('C', ' A')).toBe('C → A → B → C');
  // D is not reached from A, and X and Y circle without D. P12 would close a circle with P0, but
  // ten steps end at P9.
  expect([await path('D', 'A'), await path('D', 'X'), await path('P12', 'P0'), await path('', 'A')]).toEqual([null, null, null, null]);
});

test('whole packages that can be opened count as stock', async () => {
  const parents: Record<string, PackageParent> = {
    one: { barcode: 'box', stock: 3, packagingQuantity: 10 },
    box: { barcode: 'pallet', stock: 2.9, packagingQuantity: 5 },
    pallet: { barcode: 'one', stock: 9, packagingQuantity: 9 },
    can: { barcode: 'case', stock: 0.5, packagingQuantity: 6 },
    case: { barcode: 'crate', stock: 1, packagingQuantity: 0 },
  };
  const sellable = (barcode: string | null) => new PackageStockCalculator().effectiveSellableStock(barcode, async (code) => parents[code] ?? null, 1);
  // For `one`, 3 boxes of 10 give 30, and 2 whole pallets of 5 boxes give 100; the pallet's link
  // back to `one` adds nothing. Half a case cannot be opened, and a crate with quantity 0 yields
  // no cases, so `can` keeps its 1.
  expect([await sellable('one'), await sellable('can'), await sellable('none'), await sellable(null)]).toEqual([1 + 30 + 100, 1, 1, 1]);
  // Differences far below a thousandth vanish, also around zero, where no minus sign may remain.
  // Real fractions get three decimals.
  expect([3.0000004, 2.9999996, 2.5, -0.5, -0.0000001].map(PackageStockCalculator.formatQty)).toEqual(['3', '3', '2.500', '-0.500', '0']);
});
