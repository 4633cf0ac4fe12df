import type { PreferencesPlatform } from '../../src/platform/preferences';
import { type Call, Refusal, type Routes } from '../call';
import type { Fields } from '../records';

const key = 'demo-model-key';

/** Gives the till the demo's stand-in for a language model, unless it has one of its own. */
export async function connectLanguageModel(address: string, preferences: PreferencesPlatform): Promise<void> {
  const { glm_api_base: known } = await preferences.load();
  if (known && !String(known.value).startsWith('http://127.0.0.1:')) return;
  await preferences.write({ glm_api_base: { type: 'string', value: address } });
}

/** What a question is about, by its words; the first that fits. The second kind needs a name that the question is about. */
const intents: readonly [RegExp, string, string?][] = [
  [/余额/, '', 'member_balance'],
  [/积分/, '', 'member_points'],
  [/没有?进价|没有毛利/, 'products_without_cost', 'product_cost'],
  [/进价|成本/, 'products_with_cost', 'product_cost'],
  [/没货|缺货|不足/, 'low_stock'],
  [/库存|还有/, 'low_stock', 'product_stock'],
  [/今.*(毛利|利润|赚)/, 'today_profit', 'product_today_profit'],
  [/毛利|利润/, 'today_profit', 'product_margin'],
  [/热销|最好|最多/, 'top_products'],
  [/分类/, 'category_summary'],
  [/汇总/, 'product_summary'],
  [/信息/, '', 'product_info'],
  [/卖了多少钱|销售额|营业额/, 'today_sales', 'product_revenue'],
  [/卖/, 'today_sales', 'product_sales'],
  [/价|多少钱/, '', 'product_price'],
];

const questionWords = /今天|今日|现在|请问|一下|查询?|还有|卖了|赚了|多少钱?|几个?|是|的|进价|成本|库存|毛利率?|利润|销售额|营业额|销量|售价|价格|余额|积分|信息|会员|哪些商品|没有|快|了|吗|呢|[？?。，！\s]/g;

function classify(question: string): string {
  const keyword = question.replace(questionWords, '');
  const [, general, named] = intents.find(([words]) => words.test(question)) ?? [];
  const type = keyword && named ? named : general;
  return type === undefined ? '这个问题我不太明白' : JSON.stringify({ type: type || named, ...(keyword && named ? { keyword } : {}) });
}

function checkKey({ headers }: Call): void {
  if (headers.authorization !== `Bearer ${key}`) throw new Refusal(401, '令牌无效');
}

export const languageModelRoutes: Routes = {
  'GET /api/ai_config.php': { open: true, answer: ({ query }) => (query.type === 'glm' ? { success: true, code: 200, data: { api_key: key } } : { success: false, code: 404 }) },
  'POST /api/paas/v4/chat/completions': {
    open: true,
    answer(call) {
      checkKey(call);
      const [task, ...said] = call.body.messages as Fields[];
      // It writes nothing of its own: the till then uses its usual words.
      if (!String(task?.content).includes('查询指令')) return { choices: [{ message: { role: 'assistant' } }] };
      const question = String(said[0]?.content);
      return { choices: [{ message: { role: 'assistant', content: classify(question) } }] };
    },
  },
  /** It has no ears: whatever is said, it hears the question that shops ask most. */
  'POST /api/paas/v4/audio/transcriptions': {
    open: true,
    answer(call) {
      checkKey(call);
      return { text: call.files[0]?.content.length ? '今天卖了多少钱' : '' };
    },
  },
};
