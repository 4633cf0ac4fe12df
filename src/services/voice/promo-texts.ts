import type { Product } from '../../models/product';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { soldUnit } from '../cart/sold-unit';
import { setting } from '../shell/stored-settings';
import { GlmService } from './glm-service';

const openings = ['顾客朋友们注意啦！', '各位顾客请注意！', '好消息好消息！', '特价促销开始啦！', '限时优惠来啦！', '今日特惠！', '新鲜到货！'];

/** As it is called out in a market: 3块5毛2. */
export function shoutedPrice(price: number): string {
  const cents = Money.yuanToCents(price);
  const [yuan, jiao, fen] = [Math.floor(cents / 100), Math.floor(cents / 10) % 10, cents % 10];
  const whole = yuan > 0 ? `${yuan}块` : '';
  const tenths = jiao > 0 ? `${jiao}毛` : yuan > 0 && fen > 0 ? '零' : '';
  if (!jiao && !fen) return `${yuan}块钱`;
  return `${whole}${tenths}${fen || ''}`;
}

const phraseOf = (product: Product): string => `${product.name}${shoutedPrice(product.price)}一${soldUnit(product)}`;

/** One announcement of some products, by the language model where there is one. */
export async function announcementOf(products: readonly Product[]): Promise<string> {
  const phrases = products.map(phraseOf);
  return (await rewritten(phrases)) || `${openings[Math.floor(Math.random() * openings.length)]}${phrases.join('，')}，新鲜实惠，欢迎选购！`;
}

/** Milliseconds for which nobody waits for a model that has just failed: a list has many texts. */
const pardon = 60_000;
let failedAt = -Infinity;

async function rewritten(phrases: readonly string[]): Promise<string | null> {
  if (!setting('promo_use_glm') || !shared(GlmService).isConfigured || performance.now() - failedAt < pardon) return null;
  const task = '把以下商品信息改写成超市促销播报（50-80字），要求热情自然，直接返回播报内容：';
  const note = '注意：价格必须用口语格式如"3块5一斤"，不要用"元/斤"或"每斤"';
  try {
    return await shared(GlmService).chatCompletion('超市播音员', `${task}\n\n商品：${phrases.join('、')}\n\n${note}`);
  } catch (error) {
    failedAt = performance.now();
    debugLog(`⚠️ GLM失败: ${errorText(error)}`);
    return null;
  }
}
