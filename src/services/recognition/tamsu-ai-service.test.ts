/*
 * Runs TamsuAiService against a fake library and checks what it answers, tells the user and leaves
 * behind in the files. `buildIn` puts the fake on `platform.tuvo` and returns its mocks together
 * with `tell`, by which a test plays the library's ready event. The service's bridge subscribes to
 * that event as it is constructed, so `buildIn` has to run before a test first asks for the
 * service.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { Product } from '../../models/product';
import { platform } from '../../platform';
import type { TuvoPlatform, TuvoStart } from '../../platform/tuvo';
import { shared } from '../../utils/registry';
import { Notices } from '../shell/notices';
import { TamsuAiService } from './tamsu-ai-service';

const apple = Product.fromJson({ id: 7, product_name: '苹果', barcode: '01001' });

/** The library of a terminal, as far as a till sees it. */
function buildIn() {
  let tell: (start: TuvoStart) => void = () => undefined;
  const library = {
    initialize: vi.fn(async () => true),
    release: vi.fn(async () => undefined),
    getModelVersion: async () => '3',
    recognize: vi.fn(async (): Promise<string[] | null> => ['01001', '7']),
    learn: vi.fn(async () => true),
    getSkuList: vi.fn(async () => ['01001']),
    setUsbCamera: vi.fn(async () => true),
    openCamera: vi.fn(async () => true),
    closeCamera: async () => true,
  };
  platform.tuvo = library as unknown as TuvoPlatform;
  platform.on = (name, listener) => {
    if (name === 'tuvo.onInit') tell = listener as typeof tell;
    return () => undefined;
  };
  // Wrapped, because `tell` is replaced only once a bridge subscribes; the bare variable would
  // hand out the empty function.
  return { library, tell: (start: TuvoStart) => tell(start) };
}

beforeEach(async () => {
  await startTill();
});

test('a start is asked for once, and goods are offered in the order of the library', async () => {
  const { library, tell } = buildIn();
  const service = shared(TamsuAiService);
  const begun = service.begin();
  // The event must not come earlier: code 0 counts as ready only while the bridge has a start
  // under way, which is certain once the library was asked.
  await vi.waitUntil(() => library.initialize.mock.calls.length);
  const begunAgain = service.begin();
  tell({ code: 0, isReady: false });
  expect([await begun, await begunAgain]).toEqual([true, true]);
  expect([library.initialize, library.openCamera].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
  expect(await service.recognise()).toEqual(['01001', '7'].map((sku) => ({ sku, name: sku, score: 0.95 })));

  library.recognize.mockResolvedValue(null);
  expect(await service.recognise()).toEqual([]);
  library.recognize.mockRejectedValue(new Error('缺少授权'));
  // These failures follow at once, well within the 5000 ms in which the same message is not told
  // again.
  for (let look = 0; look < 3; look++) expect(await service.recognise()).toEqual([]);
  expect(shared(Notices).current.map(({ message }) => message)).toEqual(['recognition.library_failed']);
  await service.end();
  expect([service.isInitialized, library.release.mock.calls.length]).toEqual([false, 1]);
});

test('one that waits for its network sees as soon as it is ready; a machine without one says so', async () => {
  const { library, tell } = buildIn();
  library.initialize.mockResolvedValue(false);
  const service = shared(TamsuAiService);
  // Waiting is no failure: `begin` is false only after an error or where the camera does not open.
  expect([await service.begin(), service.isInitialized]).toEqual([true, false]);
  tell({ code: 1, isReady: true });
  await vi.waitUntil(() => library.openCamera.mock.calls.length);

  await startTill();
  const absent = new TamsuAiService();
  expect([await absent.begin(), absent.statusMessage]).toEqual([false, 'recognition.no_library']);
});

test('a photograph is learned from the folder of its goods, and from nowhere else', async () => {
  buildIn();
  const service = shared(TamsuAiService);
  const photograph = new Blob(['png']);
  // None of the library's folders exists yet, so nothing is written and no request goes out.
  expect(await service.learn(apple, photograph)).toBe(false);
  await platform.files.makeFolder('documents/tamsuai');
  const seen: string[] = [];
  // The folder is read during the request, because the service removes the photograph and the
  // emptied folder afterwards.
  platform.http.request = async ({ url }) => {
    const [folder] = await platform.files.list('documents/tamsuai/TUVOBackup');
    const [file] = await platform.files.list(`documents/tamsuai/TUVOBackup/${folder!.name}`);
    seen.push(url, folder!.name, await platform.files.readText(`documents/tamsuai/TUVOBackup/${folder!.name}/${file!.name}`));
    return { status: 200, headers: {}, body: new TextEncoder().encode('{"code":1}') };
  };
  expect(await service.learn(apple, photograph)).toBe(true);
  expect(seen).toEqual(['http://127.0.0.1:47000/tuvo/ai/gallery/batchlearn?path=TUVOBackup', '01001', 'png']);
  expect(await platform.files.list('documents/tamsuai/TUVOBackup')).toEqual([]);
  // Each key has a slash, a backslash or two dots and is turned away before any request, so `seen`
  // keeps its three entries.
  for (const barcode of ['../../x', 'a/b', 'a\\b', '..']) expect(await service.learn(Product.create({ name: '', price: 0, barcode }), photograph)).toBe(false);
  expect(seen).toHaveLength(3);
});
