/*
 * Reads goods, prices and quantities out of a spoken Chinese sentence. The sentence is cut at its
 * punctuation; from each part the price is taken first, then the quantity, and what remains is the
 * name. A part without a name adds to the goods before it.
 */
import type { Fields } from '../records';

const digits = '零一二三四五六七八九';
/**
 * The place in the row is the value, so 零 must stay first. 半 is 5 because it stands for tenths:
 * 2块半 is 2.5.
 */
const digitOf = (sign: string): number => (sign === '两' ? 2 : sign === '半' ? 5 : digits.indexOf(sign));

/** 300, 三百 and 二十五. */
function numberOf(text: string): number {
  if (/^[\d.]+$/.test(text)) return Number(text);
  // For 二十五, 二 waits as the digit, 十 turns it into 20, and 五 is added at the end. 十 with no digit
  // before it counts as one ten.
  let [sum, digit] = [0, 0];
  for (const sign of text) {
    const size = { 十: 10, 百: 100 }[sign];
    if (size) sum += (digit || 1) * size;
    digit = size ? 0 : digitOf(sign);
  }
  return sum + digit;
}

const number = '[\\d.零一二两三四五六七八九十百]+';
const units = '公斤|千克|kg|斤|两|克|个|件|包|箱|瓶|盒|袋|罐|桶|份';
/**
 * The lookahead keeps a quantity from being read as tenths: in 2块5斤 the 5 belongs to 斤, so the
 * price is 2 and the quantity 5, while 2块5一斤 costs 2.5.
 */
const price = new RegExp(`(?:(${number})(?:块|元)([\\d一二三四五六七八九半](?!${units}))?|(${number})毛)钱?(?:[一每]?(${units}))?`);
const quantity = new RegExp(`(${number})(${units})`);

const categories: readonly [RegExp, string][] = [
  [/苹果|梨|蕉|葡萄|橙|桃|瓜/, '水果'],
  [/菜|萝卜|土豆|葱|椒/, '蔬菜'],
  [/可乐|水|茶|奶/, '饮料'],
];
const categoryOf = (name: string): string => categories.find(([words]) => words.test(name))?.[1] ?? '其他';

/** The goods of a sentence such as "白菜2块5一斤300斤，萝卜3块5一斤". */
export function namedGoods(sentence: string): Fields[] {
  const goods: Fields[] = [];
  for (const part of sentence.split(/[，,、。；]/)) {
    const cost = price.exec(part);
    // The price is cut out before the quantity is looked for, or 5一斤 in 2块5一斤 would pass for one.
    // The space keeps the text on both sides apart.
    const rest = cost ? part.replace(cost[0], ' ') : part;
    const amount = quantity.exec(rest);
    // In "白菜，2块5一斤" the second part leaves no name, so its price goes to 白菜.
    const name = rest.replace(amount?.[0] ?? '', '').replace(/改成|涨到|降到|\s/g, '');
    const [, yuan, tenths, onlyTenths, pricedBy] = cost ?? [];
    const said = {
      ...(cost && { price: yuan ? numberOf(yuan) + (tenths ? numberOf(tenths.replace('半', '五')) / 10 : 0) : numberOf(onlyTenths!) / 10, unit: pricedBy ?? null }),
      ...(amount && { quantity: numberOf(amount[1]!), unit: pricedBy ?? amount[2] }),
    };
    // A pause within what is said of the same goods.
    if (name) goods.push({ name, price: null, unit: null, category: categoryOf(name), quantity: null, ...said });
    else Object.assign(goods.at(-1) ?? {}, said);
  }
  // A name with neither price nor quantity is dropped.
  return goods.filter((each) => each.price !== null || each.quantity !== null);
}

/** What a photograph of these goods is taken for; there may be none in it. */
export const photographed = (name: string | undefined): string =>
  name ? JSON.stringify({ name, category: { 水果: '精品水果', 蔬菜: '蔬菜肉类' }[categoryOf(name)] ?? '其他', unit: '斤', isWeighed: true, description: `新鲜${name}` }) : '图片里没有商品';
