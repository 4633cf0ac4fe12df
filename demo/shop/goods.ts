/*
 * Turns the text lists of the shelves into product records, along with the categories and
 * suppliers they point to. Each list is parsed into goods, a generator offers them shelf by shelf,
 * and each offer becomes one record, or two when it is also sold by the case. Barcodes follow from
 * the number of products so far and stock from the shared random source, so the order of additions
 * decides both.
 */
import type { Shop } from '../backend';
import type { Fields } from '../records';
import { between, type Random } from './random';
import { type Shelf, shelves, weighingUnits } from './shelves';

interface Good {
  name: string;
  price: number;
  /** How many a case holds, where it is sold by the case too. */
  caseOf: number;
}

interface Offer {
  brand: string;
  shelf: Shelf;
  good: Good;
}

/** Scales know goods by their number: 1001 and up. */
const firstPlu = 1001;

const syllables = [...'金绿天福康乐美佳源丰禾麦泉牧雪山红春和顺益百味香'];
/**
 * Pairs each of the 24 syllables with each, itself included, which gives 576 brands from 金金 on.
 */
const brands = syllables.flatMap((first) => syllables.map((second) => first + second));

export const goodsOf = ({ goods }: Shelf): Good[] =>
  goods.split(',').map((text) => {
    // '可乐500ml 3 x24' gives the name 可乐500ml, the price 3 and a case of 24; without the x part
    // caseOf is 0. The trim removes the line breaks inside longer lists.
    const [, name = '', price, caseOf = 0] = /^(.+?) ([\d.]+)(?: x(\d+))?$/.exec(text.trim()) ?? [];
    return { name, price: Number(price), caseOf: Number(caseOf) };
  });

/** Fills the shelves. For a larger shop, the packed goods come again under further brands, until there are as many. */
export function addGoods(shop: Shop, random: Random, count = 0): void {
  const suppliers = addSuppliers(shop);
  const categories = addCategories(shop);
  const products = shop.records('products');
  let plu = firstPlu;

  for (const { brand, shelf, good } of offers()) {
    // Offers without a brand come first and are added whatever the count. The check runs before
    // each branded offer, so a single one and its case can end one above the count.
    if (brand && products.size >= count) return;
    // Loose goods share one number in two forms: the first gets plu_code '1001' and barcode
    // '01001', and only then does plu move on.
    const codes = isPacked(shelf) ? { plu_code: '', barcode: barcode(products.size) } : { plu_code: String(plu), barcode: String(plu++).padStart(5, '0') };
    const weighed = weighingUnits.includes(shelf.unit);
    const single = Object.assign({}, common, codes, priced(good.price, shelf.cost), {
      product_name: brand + good.name,
      mnemonic_code: initials(brand + good.name),
      category_id: categories.get(shelf.category),
      unit: shelf.unit,
      product_type: weighed ? 'weight' : isPacked(shelf) ? 'normal' : 'count',
      current_stock: weighed ? between(random, 50, 900) / 10 : between(random, 0, 160),
      supplier_name: shelf.supplier,
      supplier_id: suppliers.get(shelf.supplier),
      shelf_life: shelf.shelfLife ?? null,
      enable_expiry_alert: shelf.shelfLife ? 1 : 0,
    });
    products.add(single);
    // The single one has to be added first: products.size has then grown, and the case gets a
    // barcode of its own.
    if (good.caseOf) products.add({ ...caseOf(good, shelf, single), barcode: barcode(products.size), current_stock: between(random, 0, 20) });
  }
}

const addCategories = (shop: Shop): Map<string, number> =>
  new Map(shelves.map(({ category }, index) => [category, shop.records('product_categories').add({ category_name: category, sort_order: index + 1, status: 1 }).id]));

const isPacked = ({ unit }: Shelf): boolean => !weighingUnits.includes(unit) && unit !== '份';

function* offers(): Iterable<Offer> {
  for (const brand of ['', ...brands]) {
    for (const shelf of brand ? shelves.filter(isPacked) : shelves) for (const good of goodsOf(shelf)) yield { brand, shelf, good };
  }
}

const common: Fields = { status: 1, safety_stock: 10, alert_days: 7, allow_points: 1, is_discount: 1, enable_member_price: 1, allow_oversell: 1, product_image: null };

/** Cheaper than the single ones; opened when these run out. */
function caseOf({ price, caseOf: packaging_quantity }: Good, shelf: Shelf, single: Fields): Fields {
  return {
    ...single,
    ...priced(price * packaging_quantity * 0.92, shelf.cost),
    product_name: `${single.product_name}(整箱${packaging_quantity}${shelf.unit})`,
    unit: '箱',
    packaging_quantity,
    small_package_barcode: single.barcode,
    small_package_name: single.product_name,
    small_package_price: single.retail_price,
  };
}

function priced(price: number, cost: number): Fields {
  const purchase_price = cents(price * cost);
  // The wholesale price lies halfway between cost and retail. At price 3 and cost 0.68 the
  // purchase price is 2.04, the member price 2.85 and the wholesale price 2.52.
  return { retail_price: cents(price), purchase_price, cost_price: purchase_price, member_price: cents(price * 0.95), wholesale_price: cents(price * (cost + 1) * 0.5) };
}

const cents = (yuan: number): number => Math.round(yuan * 100) / 100;

function addSuppliers(shop: Shop): Map<string, number> {
  // Goods made in the shop (自制) keep that supplier name but get no supplier record, so their
  // supplier_id is undefined.
  const names = [...new Set(shelves.map(({ supplier }) => supplier))].filter((name) => name !== '自制');
  return new Map(
    names.map((supplier_name, index) => {
      const supplier_code = `S${String(index + 1).padStart(3, '0')}`;
      const contact = { contact_person: `${supplier_name.at(0)}经理`, phone: `0991-${1_000_001 + index}` };
      return [supplier_name, shop.records('suppliers').add({ supplier_name, supplier_code, mnemonic_code: initials(supplier_name), ...contact, status: 1 }).id];
    }),
  );
}

/** An EAN-13 with its check digit. */
export function barcode(index: number): string {
  const digits = `699${String(index + 1).padStart(9, '0')}`;
  // Index 0 gives 699000000001, whose weighted sum is 45, so the check digit is 5. The outer
  // remainder turns a 10 into 0.
  const sum = [...digits].reduce((total, digit, place) => total + Number(digit) * (place % 2 ? 3 : 1), 0);
  return `${digits}${(10 - (sum % 10)) % 10}`;
}

/**
 * I, U and V are left out because no pinyin syllable begins with them. Each letter shares its
 * position with a character in firstOfLetter, so the two must stay equally long.
 */
const letters = 'ABCDEFGHJKLMNOPQRSTWXYZ';
/** The first character of each letter, in the order of their sounds. */
const firstOfLetter = [...'阿八嚓哒妸发旮哈讥咔垃妈拏噢妑七呥仨他屲夕丫帀'];
const bySound = new Intl.Collator('zh-CN');
const known = new Map<string, string>();

/** What a cashier types to find a name: 苹果 is PG. */
const initials = (name: string): string => [...name].map(initial).join('');

function initial(character: string): string {
  if (/[0-9a-z]/i.test(character)) return character.toUpperCase();
  if (!/[\u4e00-\u9fff]/.test(character)) return '';
  // Takes the last boundary that doesn't sort after the character: 可 comes after 咔 and before 垃,
  // so it is K.
  const letter = known.get(character) ?? letters[firstOfLetter.findLastIndex((first) => bySound.compare(first, character) <= 0)] ?? '';
  known.set(character, letter);
  return letter;
}
