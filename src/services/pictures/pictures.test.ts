/*
 * Runs the picture cache and the image service against a local web server and a till whose files
 * can be carried over a restart. Most checks compare two things: the path or content that a
 * service answers, and `asked`, the list of requests that really reached the server. A stub takes
 * the place of the browser's `Image` and reports the size held in `shown`. All tests share that
 * object, so a test that changes it has to put it back.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { serve } from '../../../test/serve';
import { startTill } from '../../../test/till';
import { platform } from '../../platform';
import { shared } from '../../utils/registry';
import { ImageCacheService } from './image-cache-service';
import { ImageService, pexelsAddress, pexelsKey } from './image-service';

const cache = () => shared(ImageCacheService);
const images = () => shared(ImageService);
const textOf = async (path: string | null) => platform.files.readText(path!);

/** What a browser reads of a picture before it is drawn. */
const shown = { naturalWidth: 800, naturalHeight: 600 };

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue();
  // The load is announced in a microtask, so a handler that is set just after `src` in the same
  // run is still called.
  vi.stubGlobal('Image', class {
    onload = (): void => undefined;
    set src(_: string) {
      Object.assign(this, shown);
      queueMicrotask(() => this.onload());
    }
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('a picture is fetched once, however many views ask, and is there after a restart without the network', async () => {
  const { data } = await startTill();
  const { address, asked } = await serve(({ url }, response) => response.end(`picture ${url}`));
  const url = `${address}/photo.png?w=200`;
  // Three views ask at the same time, one with blanks around the address. One path and one request
  // show that the address is trimmed and that a download under way is shared.
  const paths = await Promise.all([url, ` ${url} `, url].map((text) => cache().getImagePath(text)));
  expect(new Set(paths).size).toBe(1);
  // The extension comes from the path of the address; the query `?w=200` has no part in it.
  expect(paths[0]).toMatch(/^documents\/images\/[0-9a-f]{32}\.png$/);
  expect(asked).toEqual(['/photo.png?w=200']);
  expect(cache().known(url)).toBe(paths[0]);
  // An address without an extension is stored as `.jpg`. This is the second request, hence the two
  // at the end.
  expect(await cache().getImagePath(`${address}/plain`)).toMatch(/\.jpg$/);

  await startTill({ data });
  // The server is still running, so only the unchanged count proves that the new service read the
  // picture from the till's own files.
  expect(await textOf(await new ImageCacheService().getImagePath(url))).toBe('picture /photo.png?w=200');
  expect(asked).toHaveLength(2);
});

test('a refused picture is not asked for again; one that nobody answered for is, after five minutes', async () => {
  await startTill();
  // While this is true, `/later` gets a login page with status 200: an answer, but no picture.
  let portal = true;
  const { address, asked } = await serve(({ url }, response) => {
    if (url === '/gone') response.writeHead(404, { 'content-type': 'text/html' }).end('<h1>404</h1>');
    else if (portal) response.writeHead(200, { 'content-type': 'text/html' }).end('<h1>Please log in</h1>');
    else response.end('picture');
  });
  // Only the date is faked. The requests to the server need real timers to finish.
  vi.useFakeTimers({ toFake: ['Date'] });
  const ask = () => Promise.all(['/gone', '/later'].map((path) => cache().getImagePath(address + path)));
  expect(await ask()).toEqual([null, null]);
  portal = false;
  vi.setSystemTime(Date.now() + 4 * 60_000);
  expect(await ask()).toEqual([null, null]);
  expect(asked).toHaveLength(2);
  // Now 4 + 2 = 6 minutes have passed since the first try. The try at four minutes did not start
  // the wait anew, or only two would count.
  vi.setSystemTime(Date.now() + 2 * 60_000);
  const [gone, later] = await ask();
  expect(gone).toBeNull();
  expect(await textOf(later!)).toBe('picture');
});

test('a picture of more pixels than a small till can hold is never shown, also where it lies here already', async () => {
  const { data } = await startTill();
  const { address } = await serve((_, response) => response.end('picture'));
  const path = await cache().getImagePath(`${address}/a.png`);
  // Runs after a failure too, so that the wide picture does not leak into the tests that follow.
  onTestFinished(() => void Object.assign(shown, { naturalWidth: 800 }));
  shown.naturalWidth = 100_000;
  expect(await cache().getImagePath(`${address}/b.png`)).toBeNull();
  await startTill({ data });
  // The path is asked for first: that call refuses the stored picture and removes its file, which
  // the status then shows.
  expect([await new ImageCacheService().getImagePath(`${address}/a.png`), await platform.files.status(path!)]).toEqual([null, null]);
});

test('many pictures at once leave room on the line, and all arrive', async () => {
  await startTill();
  let open = 0;
  let most = 0;
  const { address } = await serve((_, response) => {
    // Counts the requests that wait for their answer. The delay of 5 ms keeps them overlapping, so
    // that `most` shows the real crowd.
    most = Math.max(most, (open += 1));
    setTimeout(() => response.end('picture', () => (open -= 1)), 5);
  });
  const paths = await Promise.all(Array.from({ length: 40 }, (_, number) => cache().getImagePath(`${address}/${number}`)));
  expect(paths.every(Boolean)).toBe(true);
  expect(most).toBeLessThanOrEqual(6);
});

test('a picked picture is shrunk and named after its product', async () => {
  await startTill();
  // Differs from the picked `large`, so the stored text tells which of the two was written.
  const shrink = async () => new Blob(['small']);
  const pick = (name: string) => async () => new File(['large'], name);
  // Brackets and blanks drop out of the name, no product becomes `product`, and a name of signs
  // alone leaves just the digits. In `x.y/../z` the dot belongs to a folder, so the extension
  // falls back to `.jpg`.
  for (const [product, file, expected] of [
    ['可口可乐 (330ml)', 'a/b.PNG', /^documents\/product_images\/\d{8}可口可乐330ml\.png$/],
    [null, 'photo', /\d{8}product\.jpg$/],
    ['!?', 'x.y/../z', /\/\d{8}\.jpg$/],
  ] as const) {
    const path = await images().pickAndSaveLocalImage(product, pick(file), shrink);
    expect(path).toMatch(expected);
    expect(await textOf(path)).toBe('small');
  }
  expect(await images().pickAndSaveLocalImage('苹果', async () => null, shrink)).toBeNull();
});

test('a product takes a stored picture only when it came from the same address', async () => {
  await startTill();
  const { address, asked } = await serve(({ url }, response) => response.writeHead(url === '/none' ? 404 : 200, { 'content-type': url === '/portal' ? 'text/html' : 'image/jpeg' }).end(url));
  const green = await images().downloadAndSaveImage(`${address}/green`, '青苹果');
  const red = await images().downloadAndSaveImage(`${address}/red`, '苹果');
  // 苹果 is also the end of 青苹果: a search for files by the end of their name would find the green
  // picture here.
  expect(await textOf(red)).toBe('/red');
  expect(await images().downloadAndSaveImage(`${address}/green`, '青苹果')).toBe(green);
  expect(await images().downloadAndSaveImage(`${address}/none`, '苹果')).toBeNull();
  expect(await images().downloadAndSaveImage(`${address}/portal`, '苹果')).toBeNull();
  // `/green` stands here once although it was wanted twice.
  expect(asked).toEqual(['/green', '/red', '/none', '/portal']);
  expect(await platform.files.list('documents/product_images')).toHaveLength(2);
});

test('the search for stock photos needs a key, and answers whole hits or none', async () => {
  await startTill();
  // The first photo lacks `large` and `small`, so `original` and `tiny` have to fill in.
  const photos = [{ id: 1, src: { original: 'o', tiny: 't' } }, { id: 2, src: { large: 'l', original: 'o', small: 's' } }];
  const { address, asked } = await serve(({ headers, url }, response) => {
    // One hit without pictures spoils the whole answer: the two good ones are not handed out
    // either.
    const found = url!.includes('broken') ? [...photos, { id: 'x' }] : photos;
    response.writeHead(headers.authorization === 'secret' ? 200 : 401).end(JSON.stringify({ photos: found }));
  });
  await platform.preferences.setString(pexelsAddress, `${address}/v1`);
  expect(await images().searchPexelsImages('苹果')).toEqual([]);
  expect(asked).toEqual([]);

  await platform.secrets.set(pexelsKey, 'secret');
  expect(await images().searchPexelsImages('苹果')).toEqual([{ id: 1, large: 'o', small: 't' }, { id: 2, large: 'l', small: 's' }]);
  expect(new URL(asked[0]!, address).search).toBe(`?query=${encodeURIComponent('苹果')}&per_page=20&locale=zh-CN`);
  expect(await images().searchPexelsImages('broken')).toEqual([]);
});
