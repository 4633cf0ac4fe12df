/*
 * Plays the language model by fixed rules, with no model behind it. A chat call first passes the
 * key check; then a list as the first message's content is taken for a picture, and text is told
 * apart by the words of its task. Questions become a small JSON query, spoken goods become a
 * fenced JSON list, and other tasks get no content. The recording route returns prepared words,
 * whatever was said.
 */
import { type Call, Refusal, type Routes } from '../call';
import { usualWords } from '../devices/voice-panel';
import type { Fields } from '../records';
import { faceKeys } from './face-service';
import { namedGoods, photographed } from './named-goods';

/**
 * The configuration route hands out this same value and checkKey demands it back, so both must
 * read the one constant.
 */
const key = 'demo-model-key';
const keys: Fields = { glm: { api_key: key }, baidu_face: faceKeys };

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

/**
 * What is left of a question after these are cut out is its keyword, so a word missing here ends
 * up in the name of the goods.
 */
const questionWords = /今天|今日|现在|请问|一下|查询?|还有|卖了|赚了|多少钱?|几个?|是|的|进价|成本|库存|毛利率?|利润|销售额|营业额|销量|售价|价格|余额|积分|信息|会员|哪些商品|没有|快|了|吗|呢|[？?。，！\s]/g;

/**
 * "可乐多少钱" leaves the keyword 可乐 and first fits the last intent, which gives product_price with
 * that keyword. "余额" leaves nothing, and as its general kind is empty, the named kind is sent
 * without a keyword.
 */
function classify(question: string): string {
  const keyword = question.replace(questionWords, '');
  const [, general, named] = intents.find(([words]) => words.test(question)) ?? [];
  const type = keyword && named ? named : general;
  return type === undefined ? '这个问题我不太明白' : JSON.stringify({ type: type || named, ...(keyword && named ? { keyword } : {}) });
}

function answerTo(task: string, said: string): string | undefined {
  if (task.includes('查询指令')) return classify(said);
  if (task.includes('商品录入')) return `\`\`\`json\n${JSON.stringify(namedGoods(said))}\n\`\`\``;
  // It writes nothing of its own: the till then uses its usual words.
  return undefined;
}

function checkKey({ headers }: Call): void {
  if (headers.authorization !== `Bearer ${key}`) throw new Refusal(401, '令牌无效');
}

export const languageModelRoutes: Routes = {
  'GET /api/ai_config.php': { answer: ({ query }) => (keys[String(query.type)] ? { success: true, code: 200, data: keys[String(query.type)] } : { success: false, code: 404 }) },
  'POST /api/paas/v4/chat/completions': {
    open: true,
    answer(call) {
      checkKey(call);
      const [task, said] = call.body.messages as Fields[];
      const content = Array.isArray(task?.content) ? photographed(call.backend.cameraGoods) : answerTo(String(task?.content), String(said?.content));
      return { choices: [{ message: { role: 'assistant', content } }] };
    },
  },
  'POST /api/paas/v4/audio/transcriptions': {
    open: true,
    // An empty or absent recording gives empty text; the usual words stand in only when the
    // backend has none set.
    answer(call) {
      checkKey(call);
      return { text: call.files[0]?.content.length ? (call.backend.words ?? usualWords) : '' };
    },
  },
};
