/*
 * Drives the assistant from the pan to a finished proposal, with scale, model, camera and
 * catalogue replaced through the registry. Each test sets a weight and lets faked time pass:
 * readings come every 300 milliseconds, and three that agree lead to a photograph and then to the
 * model. Changes of weight or connection also reach the assistant at once through its MobX
 * reaction, which may begin anew.
 */
import { makeAutoObservable } from 'mobx';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { speakChinese } from '../../../../test/chinese';
import { startTill } from '../../../../test/till';
import { registerShared } from '../../../utils/registry';
import { ProductCatalogue } from '../../products/search/product-catalogue';
import { LocalAiRecognitionService } from '../../recognition/local-ai-recognition-service';
import { TillScale } from '../../scales/till-scale';
import { GlmService } from '../glm-service';
import { PhotoAssistant, productFrom } from './photo-assistant';

const goods = { name: '苹果', category: '精品水果', unit: 'kg', isWeighed: false, description: '' };
/**
 * Has to be observable: a plain object would change its weight without waking the assistant's
 * reaction.
 */
const scale = makeAutoObservable({ weight: 0, isConnected: true, put(kilograms: number) { this.weight = kilograms; }, plug(isIn: boolean) { this.isConnected = isIn; } });
const model = { isConfigured: true, init: async () => undefined, analyzeProduct: vi.fn(async () => ({ success: true, ...goods })) };
const engine = { begin: async () => true, end: async () => undefined, captureFrameWithRoi: vi.fn(async (): Promise<Blob | null> => new Blob(['apples'])) };
const known = [{ id: 1, name: '红富士苹果' }, { id: 2, name: '梨' }, { id: 3, name: '苹果' }];
let assistant: PhotoAssistant;

beforeEach(async () => {
  // Call counts start from zero in each test; the default answers of the mocks stay.
  vi.clearAllMocks();
  await startTill();
  speakChinese();
  scale.put(0);
  registerShared(TillScale, scale as unknown as TillScale);
  registerShared(GlmService, model as unknown as GlmService);
  registerShared(LocalAiRecognitionService, engine as unknown as LocalAiRecognitionService);
  registerShared(ProductCatalogue, { products: known, load: async () => undefined, dispose: () => undefined } as unknown as ProductCatalogue);
  // Must come before `open`, or the weighing interval would run on real time.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  assistant = new PhotoAssistant();
  assistant.open();
  onTestFinished(() => assistant.close());
  // Lets `begin` get past its awaits, so that the interval is running before a test puts anything
  // down.
  await vi.advanceTimersByTimeAsync(100);
});

async function put(kilograms: number, milliseconds: number): Promise<void> {
  scale.put(kilograms);
  await vi.advanceTimersByTimeAsync(milliseconds);
}

test('goods that lie still are photographed once; whoever works on the proposal may take them off', async () => {
  // Just below the 0.01 kilograms that count as a load, so no reading is kept however long it
  // lies.
  await put(0.009, 3000);
  // One reading per weight: three are there, but they are too far apart to be one load.
  for (const weight of [0.3, 0.4, 0.5]) await put(weight, 300);
  expect(engine.captureFrameWithRoi).not.toHaveBeenCalled();
  await put(0.501, 5000);
  // The exact name, id 3, comes before id 1, whose name contains it; the pear is left out. The
  // category makes it weighed goods sold by 斤, though the model said kg and not weighed.
  expect(assistant).toMatchObject({ state: 'success', similar: [3, 1], proposal: { name: '苹果', unit: '斤', isWeighed: 1, price: 0 } });
  expect(model.analyzeProduct).toHaveBeenCalledTimes(1);
  await put(0, 1000);
  expect(assistant).toMatchObject({ state: 'waiting', proposal: null });
  await put(0.5, 3000);
  // Without this, the empty pan would begin anew and drop the proposal, as it did just before.
  assistant.touch();
  await put(0, 1000);
  expect(assistant).toMatchObject({ state: 'success', proposal: { name: '苹果' } });
});

test('a camera that comes late takes its picture later, and what was asked before a new beginning is nothing', async () => {
  engine.captureFrameWithRoi.mockResolvedValueOnce(null);
  let answer: ((result: typeof goods & { success: true }) => void) | undefined;
  model.analyzeProduct.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  await put(0.5, 1000);
  expect(assistant).toMatchObject({ state: 'error', message: '拍照失败，请开启AI识别并检查摄像头' });
  // The missed photograph emptied the readings and restarted the interval, so three new ones fit
  // into this second.
  await put(0.5, 1000);
  expect(assistant.state).toBe('analyzing');
  // Raises the turn, so the answer that follows belongs to an old one and is dropped.
  void assistant.begin();
  answer?.({ success: true, ...goods });
  await vi.advanceTimersByTimeAsync(100);
  expect(assistant).toMatchObject({ state: 'waiting', proposal: null });
});

test('a scale that answers late, and goods that were changed while the model thought, are taken up by themselves', async () => {
  scale.plug(false);
  await assistant.begin();
  expect(assistant).toMatchObject({ state: 'error', message: '未检测到已连接的秤' });
  await put(0.5, 100);
  scale.plug(true);
  let answer: ((result: typeof goods & { success: true }) => void) | undefined;
  model.analyzeProduct.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  await vi.advanceTimersByTimeAsync(1000);
  // Taken off during analysis: the work goes on, and its answer is still shown over an empty pan.
  await put(0, 300);
  answer?.({ success: true, ...goods, name: '梨' });
  await vi.advanceTimersByTimeAsync(300);
  expect(assistant.proposal?.name).toBe('梨');
  // A new load after an untouched success begins anew, and the default answer names apples.
  await put(0.7, 1500);
  expect(assistant.proposal?.name).toBe('苹果');
});

test('whoever leaves before a save has ended leaves nobody who looks at the next goods', async () => {
  assistant.close();
  // Returns at once, since closing emptied the list that tells whether it is open.
  await assistant.begin();
  await put(0.5, 3000);
  expect(engine.captureFrameWithRoi).not.toHaveBeenCalled();
});

// A category counts as weighed when it contains a listed kind or is contained in one: 水果类 contains
// 水果. The empty one is excluded first, because every string contains it. The model's own yes is
// enough whatever the category.
test.each([
  [{ category: '水果类', unit: 'kg' }, '斤', 1],
  [{ category: '休闲零食', unit: '包' }, '包', 0],
  [{ category: '', unit: '包' }, '包', 0],
  [{ category: '其他', unit: '个', isWeighed: true }, '斤', 1],
])('goods of %o', (said, unit, isWeighed) => {
  expect(productFrom({ ...goods, ...said })).toMatchObject({ unit, isWeighed });
});
