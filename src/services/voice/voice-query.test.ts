/*
 * Puts questions to the voice query service over a shop with one product, one paid order and one
 * order line, inserted before each test. Voice and recorder are replaced in the registry by small
 * objects: the one collects its sentences in `said`, the other hands over a clip. Spoken questions
 * pass through `startListening` and `stopListening`, written ones go straight to `processQuery` by
 * way of `reply`. Single tests then swap the voice, the microphone, the user or a table to reach
 * the other answers, and `SpeechEnd` is tried by itself with plain numbers.
 */
import { beforeEach, expect, test } from 'vitest';
import { speakChinese } from '../../../test/chinese';
import { openShop } from '../../../test/shop';
import { database } from '../../database/database-helper';
import { PermissionModel } from '../../models/user-model';
import { platform } from '../../platform';
import { epochSeconds } from '../../utils/local-time';
import { registerShared, shared } from '../../utils/registry';
import { AuthService } from '../session/auth-service';
import { Notices } from '../shell/notices';
import { AudioRecorderService } from './audio-recorder-service';
import { modelAddress } from './glm-service';
import { SpeechEnd } from './speech-end';
import { TtsService } from './tts-service';
import { VoiceQueryService } from './voice-query-service';

const said: string[] = [];
const clip = 'temporary/rec_1.wav';
/**
 * Looked up at each start of a recording, so a test can let the microphone fail by assigning
 * another function, without registering the recorder again.
 */
let microphone: () => Promise<string>;

beforeEach(async () => {
  await openShop();
  speakChinese();
  await platform.preferences.setString(modelAddress, platform.serverBase);
  said.length = 0;
  microphone = () => Promise.resolve(clip);
  // `push` returns the new length, which is above zero, so this voice reports that it was heard
  // and no notice takes its place.
  registerShared(TtsService, { speak: async (text: string) => said.push(text) > 0, dispose: () => undefined } as unknown as TtsService);
  const stopRecording = async (): Promise<string> => {
    // The clip must really exist, or the later check that it was removed would prove nothing.
    await platform.files.writeText(clip, 'words');
    return clip;
  };
  registerShared(AudioRecorderService, { startRecording: () => microphone(), stopRecording, dispose: () => undefined } as unknown as AudioRecorderService);
  await database().insert('products', { id: 1, merchant_id: database().currentMerchantIdStr, product_name: '测试果', barcode: '1', retail_price: 5, purchase_price: 4, current_stock: -2.5, unit_name: '斤', status: 1 });
  await database().insert('orders', { id: 1, order_no: '1', merchant_id: 1, final_amount: 10, paid_amount: 10, payment_status: 'paid', payment_method: 'cash', cash_amount: 10, created_at: epochSeconds() });
  // Profit of this line: 10 taken less 2.3 × 4 = 9.20 of cost leaves 0.80, which is 8.0% of the
  // takings.
  await database().insert('order_items', { order_id: 1, merchant_id: 1, product_id: 1, product_name: '测试果', quantity: 2.3, subtotal: 10, cost_price: 4 });
});

const reply = async (question: string): Promise<string> => (await shared(VoiceQueryService).processQuery(question)).response;

test('whoever asks aloud for the takings hears them, and the recording is not kept', async () => {
  const service = shared(VoiceQueryService);
  const opening = service.startListening();
  // `startListening` sets 'processing' before its first await, so this early stop finds nobody
  // listening and leaves the opening undisturbed.
  expect(await service.stopListening()).toBeNull();
  await opening;
  expect(await service.stopListening()).toMatchObject({ query: '今天卖了多少钱', response: '今天营业额10.00元，共1单' });
  expect([service.state, said]).toEqual(['idle', ['今天营业额10.00元，共1单']]);
  // `hear` doesn't wait for the removal of the clip, so it may still be there when the answer has
  // come.
  await expect.poll(() => platform.files.status(clip)).toBeNull();
  // A machine without a voice.
  registerShared(TtsService, { speak: async () => false, dispose: () => undefined } as unknown as TtsService);
  await service.startListening();
  await service.stopListening();
  // The notice follows only once `speak` has answered false, and `stopListening` doesn't wait for
  // that.
  await expect.poll(() => shared(Notices).current.at(-1)?.message).toBe('今天营业额10.00元，共1单');
});

test('what is asked at the end of a session, or while another records, gets no answer', async () => {
  const service = shared(VoiceQueryService);
  await service.startListening();
  const answer = service.stopListening();
  // `cancel` puts a new object in `wanted`; the pending stop still holds the old one, sees the
  // difference after its await and returns null without speaking.
  service.cancel();
  expect(await answer).toBeNull();
  const opening = service.startListening();
  // The same comparison ends an opening: `startListening` returns before it touches the recorder,
  // and the state stays 'idle'.
  service.cancel();
  await opening;
  expect([service.state, said]).toEqual(['idle', []]);
});

test('questions are answered from the books', async () => {
  // All of it came back.
  await database().insert('order_items', { order_id: 1, merchant_id: 1, product_id: 2, product_name: '苹果醋', quantity: 3, refunded_quantity: 3, subtotal: 9 });
  // Less than one whole unit: 0.4 is told as it is, whereas 2.3 is told as 2. The line names no
  // cost price, and the day's expected profit remains that of 测试果 alone, 0.80 at 8.0%.
  await database().insert('order_items', { order_id: 1, merchant_id: 1, product_id: 3, product_name: '散装枣', quantity: 0.4, subtotal: 2 });
  // The two margins have different bases: for a single product it is 5 − 4 = 1 over the purchase
  // price of 4, so 25.0%; for sales it is 0.80 over takings of 10, so 8.0%.
  const answers = {
    '测试果还有多少库存': '测试果库存为-2斤（负库存）',
    '测试果毛利多少': '测试果毛利1.00元，毛利率25.0%',
    '测试果卖了多少': '测试果今天卖了2斤',
    '测试果今天赚了多少': '测试果今天卖了2斤，销售额10.00元，毛利0.80元，毛利率8.0%',
    '今天毛利多少': '今天毛利0.80元，毛利率8.0%',
    '今天热销什么': '今天销量最高的是测试果卖了2，散装枣卖了0.4',
    '火星果的售价': '没有找到"火星果"相关的商品',
    '天气怎么样': '抱歉，我没有理解您的问题',
  };
  for (const [question, answer] of Object.entries(answers)) expect(await reply(question)).toBe(answer);
});

test('goods of a second code have the stock of their main product, and do not run low beside it', async () => {
  const goods = { merchant_id: database().currentMerchantIdStr, retail_price: 3, status: 1 };
  await database().insert('products', { ...goods, product_name: '测试汽水', barcode: '2', current_stock: 30, unit_name: '箱' });
  // Its own row says 0 瓶; `master_product_barcode` leads to the product with barcode 2, whose 30 箱
  // must be told instead, number and unit alike.
  await database().insert('products', { ...goods, product_name: '测试汽水新装', barcode: '3', master_product_barcode: '2', current_stock: 0, unit_name: '瓶' });
  expect(await reply('测试汽水新装还有多少库存')).toBe('测试汽水新装库存30箱');
  // The shorter name is part of both names, so both products are listed.
  expect(await reply('测试汽水还有多少库存')).toBe('找到2个商品：测试汽水30箱，测试汽水新装30箱');
  expect(await reply('测试汽水新装信息')).toContain('售价3.00元，进价未填写，库存30箱');
  expect(await reply('哪些商品库存不足')).not.toContain('汽水新装');
});

test('profits and costs are for those who may see them, takings for everybody', async () => {
  const permissions = PermissionModel.fromJson({ pos: ['cashier.sell', 'statistics.today'], schema_version: 2 });
  // Only the type of user and the current user are overlaid; whatever else is asked of the service
  // still reaches the real one through the prototype.
  registerShared(AuthService, Object.create(shared(AuthService), { userType: { value: 'employee' }, currentUser: { value: { permissions } } }) as AuthService);
  expect([await reply('今天毛利多少'), await reply('测试果进价'), await reply('今天卖了多少钱')]).toEqual(['您没有查看利润的权限', '您没有查看进价的权限', '今天营业额10.00元，共1单']);
  // The same question gives an employee no purchase price, and doesn't refuse the rest.
  expect(await reply('测试果信息')).toBe('测试果：售价5.00元，库存-2斤');
});

test('books that cannot be read are no day without sales', async () => {
  // Without its table the query throws, and `processQuery` must turn that into a failure text
  // rather than report that nothing was sold.
  await database().execute('ALTER TABLE order_items RENAME TO broken');
  expect(await reply('今天热销什么')).toBe('查询失败，请稍后再试');
});

test('without a microphone or a model the till says so and stays ready', async () => {
  const service = shared(VoiceQueryService);
  const told = (): string | undefined => shared(Notices).current.at(-1)?.message;
  microphone = () => Promise.reject(new DOMException('', 'NotAllowedError'));
  await service.startListening();
  expect([service.state, told()]).toEqual(['idle', '没有麦克风权限']);
  await platform.preferences.setString(modelAddress, '');
  // The microphone would still refuse, but the model is checked first, so the notice is about the
  // key.
  await service.startListening();
  expect([service.state, told()]).toEqual(['idle', '请先配置GLM API Key']);
});

test('a speaker has ended after a second and a half of the room’s own noise', () => {
  // A new `SpeechEnd` for each series, since it carries what it heard from one level to the next.
  // The result is the index of the level that ended the speech, or -1.
  const heardIn = (levels: readonly number[]): number => {
    const end = new SpeechEnd();
    return levels.findIndex((level) => end.hear(level));
  };
  const times = (count: number, level: number): number[] => Array.from({ length: count }, () => level);
  // The 14 quiet levels at 42 are one too few, and speech at 70 starts the count again. The last
  // quiet run begins at index 39, and its fifteenth level is 53.
  expect(heardIn([...times(10, 40), ...times(10, 70), ...times(14, 42), ...times(5, 70), ...times(20, 41)])).toBe(53);
  // Where nobody has spoken yet, silence alone ends nothing.
  expect(heardIn(times(100, 40))).toBe(-1);
});
