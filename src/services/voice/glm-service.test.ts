/*
 * Runs GlmService against the test shop, whose address also serves as that of the language model,
 * so requests for the key and for answers reach the same `control`. One test feeds analyzeProduct
 * scripted answers, the other has a stored key replaced in the middle of a chat. The address alone
 * does not configure the model: init has to find a key before a request goes out.
 */
import { expect, test, vi } from 'vitest';
import { openShop } from '../../../test/shop';
import { platform } from '../../platform';
import { GlmService, modelAddress } from './glm-service';

const saying = (content?: string) => ({ status: 200, body: { choices: [{ message: { content } }] } });
const apples = { name: '红富士苹果', category: '精品水果', unit: '斤', isWeighed: true, description: '脆甜' };

test('what a photograph shows, or why nobody can say', async () => {
  const control = await openShop();
  await platform.preferences.setString(modelAddress, platform.serverBase);
  // What cannot be made smaller is sent as it is.
  vi.stubGlobal('Worker', class extends EventTarget {
    terminate(): void {}
    postMessage(): void {
      this.dispatchEvent(Object.assign(new Event('message'), { data: 'no picture' }));
    }
  });
  const model = new GlmService();
  const look = () => model.analyzeProduct(new Blob(['photograph']));
  // Without a key `ask` refuses before it sends, so this look leaves no request for the search
  // below to find.
  expect(await look()).toEqual({ success: false, errorMessage: '请先配置GLM API Key' });
  await model.init();
  // Only the boolean true counts as weighed: the text "true" gives false, and absent fields get
  // their defaults.
  const answers = [
    [saying(`\`\`\`json\n${JSON.stringify(apples)}\n\`\`\``), { success: true, ...apples }],
    [saying('{"name":"梨","isWeighed":"true"}'), { success: true, name: '梨', category: '其他', unit: 'kg', isWeighed: false, description: '' }],
    [saying('看不清'), { success: false, errorMessage: '解析失败: 看不清' }],
    [saying(), { success: false, errorMessage: '返回内容为空' }],
    [{ status: 429, body: { error: { message: '余额不足' } } }, { success: false, errorMessage: 'API错误: 余额不足' }],
    ['drop', { success: false, errorMessage: expect.stringContaining('网络错误: ') }],
  ] as const;
  for (const [answer, result] of answers) {
    control.fail(answer, { path: 'chat/completions', times: 1 });
    expect(await look()).toEqual(result);
  }
  const asked = control.requests.find(({ path }) => path.endsWith('chat/completions'));
  expect(JSON.stringify(asked?.body)).toContain(`data:image/jpeg;base64,${btoa('photograph')}`);
});

test('a key that is no longer taken gives way to the one that the server has now', async () => {
  const control = await openShop();
  await platform.preferences.setString(modelAddress, platform.serverBase);
  await platform.secrets.set('glm_api_key', 'revoked');
  // Only the first request for the key is dropped, so init falls back to the stored one. On a 401
  // renewKey asks again, and a differing key has the chat sent once more.
  control.fail('drop', { path: 'ai_config.php', times: 1 });
  const model = new GlmService();
  await model.init();
  expect(await model.chatCompletion('查询指令', '今天卖了多少钱')).toBe('{"type":"today_sales"}');
});
