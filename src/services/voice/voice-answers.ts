/*
 * Turns a question, already sorted into a type and a keyword, into one Chinese sentence. answerTo
 * picks the entry from a table; entries about products or members share a frame that searches,
 * handles a missing keyword or no hit, and chooses between one sentence and a list. The other
 * entries sum up today's sales, the stock or the costs. Questions about costs and profits are
 * wrapped in a check of permissions. Prices and balances are in yuan, while the sums from the
 * sales reports are in cents, so the two need different formatting.
 */
import dayjs from 'dayjs';
import type { Member } from '../../models/member';
import type { Product } from '../../models/product';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { soldUnit } from '../cart/sold-unit';
import { searchMembers, searchMembersByPhoneSuffix } from '../members/member-lookups';
import { ProductCatalogue } from '../products/search/product-catalogue';
import { PermissionService } from '../session/permission-service';
import { readSoldGoods, type SoldGoods } from '../statistics/sold-goods';
import { marginOf, readProfitTotals } from '../statistics/sold-orders';
import { StatisticsService } from '../statistics/statistics-service';

/**
 * May answer at once or later, so callers have to await it. Entries that need no keyword ignore
 * it.
 */
type Answer = (keyword: string) => string | Promise<string>;

/**
 * Takes yuan. Sums in cents go to Money.display instead.
 */
const yuan = (amount: number): string => `${Money.format(amount)}元`;
/**
 * Cuts towards zero, so 3.9 gives 3; what is not a number gives 0.
 */
const whole = (amount: number): string => String(Math.trunc(amount) || 0);
/** Less than one of something was sold all the same. */
const soldCount = (quantity: number): string => (quantity < 1 ? String(Number(quantity.toFixed(3))) : whole(quantity));
/**
 * The product in whose stock this one is counted, which may be the product itself. Stock that is
 * told to somebody is read from here.
 */
const holderOf = (product: Product): Product => shared(ProductCatalogue).holderOf(product);
/** With the unit that it is counted in. */
const stockText = (holder: Product): string => `${whole(holder.stock)}${soldUnit(holder)}`;
/**
 * A missing cost and a cost of zero are the same to the callers: both count as not filled in.
 */
const costOf = ({ costPrice }: Product): number => costPrice ?? 0;
/**
 * From local midnight up to the next. Worked out at each call, so a till that runs overnight moves
 * on to the new day.
 */
const today = () => ({ from: dayjs().startOf('day').toDate(), until: dayjs().startOf('day').add(1, 'day').toDate() });

/** What only those hear who may open the pages that show it. */
const secrets = {
  profits: { isAllowed: () => shared(PermissionService).hasPosPermission('statistics', 'profit'), refusal: '您没有查看利润的权限' },
  costs: { isAllowed: () => shared(PermissionService).hasModuleAccess('products'), refusal: '您没有查看进价的权限' },
} as const;

/**
 * Permission is checked at each question, not when the table is built, and before the answer runs:
 * whoever lacks it causes no lookup and hears the refusal.
 */
const guarded = (secret: keyof typeof secrets, answer: Answer): Answer => (keyword) => (secrets[secret].isAllowed() ? answer(keyword) : secrets[secret].refusal);

async function productsOnSale(): Promise<readonly Product[]> {
  const catalogue = shared(ProductCatalogue);
  // Has to be finished before the products are read. The answers that call holderOf, which does
  // not wait, do so after this too.
  await catalogue.load();
  return catalogue.products;
}

async function findProducts(keyword: string, most: number): Promise<readonly Product[]> {
  const part = keyword.toLowerCase();
  // Any part of the four texts will do, in upper or lower case; a product that lacks one of them
  // is simply not found by it.
  const fits = ({ name, barcode, pluCode, mnemonic }: Product): boolean => [name, barcode, pluCode, mnemonic].some((text) => text?.toLowerCase().includes(part));
  // Sorted before it is cut, so that the same keyword picks the same products. A name equal to the
  // keyword comes before longer names that begin with it. The filter has made a new array, so
  // sorting leaves the catalogue's own order alone.
  return (await productsOnSale()).filter(fits).sort((one, other) => (one.name < other.name ? -1 : 1)).slice(0, most);
}

/** One product is answered in a sentence, several in a list. */
const aboutProducts = (one: (product: Product) => string | Promise<string>, each?: (product: Product) => string): Answer => async (keyword) => {
  if (!keyword) return '请说要查询哪个商品';
  // Without a wording for lists just the first match by name is fetched, and the answer is about
  // that one.
  const products = await findProducts(keyword, each ? 3 : 1);
  if (!products.length) return `没有找到"${keyword}"相关的商品`;
  return each && products.length > 1 ? `找到${products.length}个商品：${products.map(each).join('，')}` : one(products[0]!);
};

const aboutMembers = (one: (member: Member) => string, each: (member: Member) => string): Answer => async (keyword) => {
  if (!keyword) return '请说会员姓名或手机号';
  // Digits alone are taken for the end of a phone number, anything else for a name.
  const members = await (/^\d+$/.test(keyword) ? searchMembersByPhoneSuffix(keyword) : searchMembers(keyword));
  if (!members.length) return `没有找到"${keyword}"相关的会员`;
  // The number told counts all members found, though at most three are named.
  return members.length > 1 ? `找到${members.length}个会员：${members.slice(0, 3).map(each).join('，')}` : one(members[0]!);
};

/** What the reports say of one product; it may have been sold under several names. */
async function salesOf(product: Product, period = today()): Promise<Pick<SoldGoods, 'quantity' | 'sales' | 'cost'>> {
  const rows = await readSoldGoods(period, 'product', { search: product.barcode || product.name });
  // The search may also bring rows that merely resemble the product, so they are compared exactly.
  // With a barcode the name does not matter: 3 sold under one name and 2 under another make 5.
  const own = rows.filter(({ barcode, name }) => (product.barcode ? barcode === product.barcode : name === product.name));
  const sum = (column: 'quantity' | 'sales' | 'cost'): number => own.reduce((total, row) => total + row[column], 0);
  return { quantity: sum('quantity'), sales: sum('sales'), cost: sum('cost') };
}

async function soldQuantity(product: Product): Promise<string> {
  const { quantity } = await salesOf(product);
  if (quantity > 0) return `${product.name}今天卖了${soldCount(quantity)}${soldUnit(product)}`;
  // Read only when today shows nothing sold, since it goes through all sales from 1970 to the end
  // of today. That tells a product without sales today from one that never sold.
  const ever = await salesOf(product, { from: new Date(0), until: today().until });
  return ever.quantity > 0 ? `${product.name}今天没有销售，累计销售${soldCount(ever.quantity)}${soldUnit(product)}` : `${product.name}暂无销售记录`;
}

async function profitOfProduct(product: Product): Promise<string> {
  const { quantity, sales, cost } = await salesOf(product);
  if (quantity <= 0) return `${product.name}今天没有销售`;
  const sold = `${product.name}今天卖了${soldCount(quantity)}${soldUnit(product)}，销售额${Money.display(sales)}元，`;
  // A cost of zero means that none was recorded; without this check the whole takings would be
  // told as profit.
  return cost > 0 ? `${sold}毛利${Money.display(sales - cost)}元，毛利率${marginOf({ sales, cost }).toFixed(1)}%` : `${sold}进价未填写无法计算毛利`;
}

/** On the cost, as shops reckon what they add to it. */
function marginOfProduct({ name, price, costPrice }: Product): string {
  const [sold, cost] = [Money.yuanToCents(price), Money.yuanToCents(costPrice ?? 0)];
  // A price of 5 and a cost of 4 give 500 less 400 cents, so 1 yuan, and 100 / 400 is 25.0%. The
  // check also keeps a cost of zero out of the division.
  return cost > 0 ? `${name}毛利${Money.display(sold - cost)}元，毛利率${(((sold - cost) / cost) * 100).toFixed(1)}%` : `${name}进价未填写，无法计算毛利`;
}

function informationOn(product: Product): string {
  const cost = costOf(product) > 0 ? `进价${yuan(costOf(product))}` : '进价未填写';
  // This question is open to everybody, so the cost is left out without a word for those who may
  // not see it, and the rest is still told.
  return `${product.name}：${[`售价${yuan(product.price)}`, ...(secrets.costs.isAllowed() ? [cost] : []), `库存${stockText(holderOf(product))}`].join('，')}`;
}

async function todaysProfit(): Promise<string> {
  const totals = await readProfitTotals(today());
  // In cents: sales of 10000 and a cost of 7000 are told as 30 yuan.
  const profit = totals.sales - totals.cost;
  if (profit <= 0) return '今天暂无毛利数据';
  return `今天毛利${Money.display(profit)}元，毛利率${marginOf(totals).toFixed(1)}%`;
}

/**
 * A product without a safety stock of its own is low at 10 or less; a safety stock of 0 is kept as
 * it is. The emptiest come first, and five of them are named.
 */
async function lowStock(): Promise<string> {
  const products = await productsOnSale();
  // What lies in another product's stock runs low with that one.
  const low = products.filter((product) => product.stock <= (product.safetyStock ?? 10) && holderOf(product).id === product.id).sort((one, other) => one.stock - other.stock);
  if (!low.length) return '目前没有库存不足的商品';
  return `有${low.length}个商品库存不足：${low.slice(0, 5).map(({ name, stock }) => `${name}剩${whole(stock)}`).join('，')}`;
}

async function productsByCost(hasCost: boolean): Promise<Product[]> {
  const products = await productsOnSale();
  // The comparison with 0 binds tighter than ===, so this asks whether having a cost equals what
  // is wanted. The dearest come first, ten at most.
  return products.filter((product) => costOf(product) > 0 === hasCost).sort((one, other) => costOf(other) - costOf(one)).slice(0, 10);
}

async function withCost(): Promise<string> {
  const products = await productsByCost(true);
  if (!products.length) return '没有商品填写了进价';
  return `有${products.length}个商品有进价：${products.slice(0, 5).map((product) => `${product.name}${yuan(costOf(product))}`).join('，')}`;
}

async function withoutCost(): Promise<string> {
  const products = await productsByCost(false);
  if (!products.length) return '所有商品都填写了进价';
  return `有${products.length}个商品没有进价：${products.slice(0, 5).map(({ name }) => name).join('，')}，建议补充进价后才能计算毛利`;
}

/** What all came back was not sold. */
const soldToday = async (by: 'product' | 'category') => (await readSoldGoods(today(), by)).filter(({ quantity }) => quantity > 0);

async function bestSellers(): Promise<string> {
  const sold = (await soldToday('product')).sort((one, other) => other.quantity - one.quantity).slice(0, 3);
  return sold.length ? `今天销量最高的是${sold.map(({ name, quantity }) => `${name}卖了${soldCount(quantity)}`).join('，')}` : '今天暂无销售数据';
}

async function summary(by: 'product' | 'category'): Promise<string> {
  // The first five in the order in which the report gives them; nothing is sorted here.
  const sold = (await soldToday(by)).slice(0, 5);
  if (!sold.length) return '今天暂无销售';
  // Whole yuan are enough for the ear: 1250 cents become 13元.
  const amount = (cents: number): string => `${Math.round(cents / 100)}元`;
  if (by === 'category') return `今日分类汇总：${sold.map(({ name, sales }) => `${name}${amount(sales)}`).join('，')}`;
  // Each entry has a comma inside, so a semicolon parts one product from the next.
  return `今日单品汇总：${sold.map(({ name, quantity, sales }) => `${name}卖了${soldCount(quantity)}个，${amount(sales)}`).join('；')}`;
}

async function takings(): Promise<string> {
  // This revenue is handled as yuan, unlike the sales of the reports above.
  const { actualRevenue, orderCount } = await shared(StatisticsService).getTodayStatistics();
  return `今天营业额${yuan(actualRevenue)}，共${orderCount}单`;
}

/** The questions that the till can answer, as the language model names them. Each answer is a sentence for the ear. */
const answers: Readonly<Record<string, Answer>> = {
  product_stock: aboutProducts(
    (product) => {
      // The name told is that of the product asked for, while amount and unit come from the holder
      // of its stock.
      const holder = holderOf(product);
      return holder.stock < 0 ? `${product.name}库存为${stockText(holder)}（负库存）` : `${product.name}库存${stockText(holder)}`;
    },
    (product) => `${product.name}${stockText(holderOf(product))}`,
  ),
  product_price: aboutProducts(
    ({ name, price }) => `${name}售价${yuan(price)}`,
    ({ name, price }) => `${name}${yuan(price)}`,
  ),
  product_cost: guarded('costs', aboutProducts(
    (product) => (costOf(product) > 0 ? `${product.name}进价${yuan(costOf(product))}` : `${product.name}进价未填写`),
    (product) => `${product.name}${costOf(product) > 0 ? yuan(costOf(product)) : '未填写'}`,
  )),
  product_margin: guarded('profits', aboutProducts(marginOfProduct, (product) => `${product.name}${costOf(product) > 0 ? `毛利${yuan(product.price - costOf(product))}` : '进价未填写'}`)),
  product_sales: aboutProducts(soldQuantity),
  product_revenue: aboutProducts(async (product) => `${product.name}今天销售额${Money.display((await salesOf(product)).sales)}元`),
  product_info: aboutProducts(informationOn),
  product_today_profit: guarded('profits', aboutProducts(profitOfProduct)),
  member_balance: aboutMembers(
    ({ name, balance }) => `会员${name}余额${yuan(balance)}`,
    ({ name, balance }) => `${name}${yuan(balance)}`,
  ),
  member_points: aboutMembers(
    ({ name, points }) => `会员${name}积分${whole(points)}分`,
    ({ name, points }) => `${name}${whole(points)}分`,
  ),
  today_sales: takings,
  today_profit: guarded('profits', todaysProfit),
  low_stock: lowStock,
  top_products: bestSellers,
  products_with_cost: guarded('costs', withCost),
  products_without_cost: guarded('costs', withoutCost),
  // Wrapped, because summary would otherwise receive the keyword as its grouping.
  product_summary: () => summary('product'),
  category_summary: () => summary('category'),
};

/** Throws where the till's books can't be read. */
export const answerTo = (type: string, keyword: string): string | Promise<string> => (Object.hasOwn(answers, type) ? answers[type]!(keyword) : '抱歉，我不支持这个查询');
