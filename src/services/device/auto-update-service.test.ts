/*
 * Follows an update from the back-end's answer to the start of the installer, on a till that
 * `startTill` brings up. Packages come from small local servers, so download, redirects and digest
 * check run for real, while the installer and the closing of the shift are replaced by spies. The
 * first tests call `downloadUpdate` directly; later ones go through `UpdateRun`, which ends in a
 * phase, and `UpdateOffer`, which holds an update until it may be shown.
 */
import { createHash } from 'node:crypto';
import { release, type } from 'node:os';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { startDemoServer } from '../../../demo/server';
import { speakChinese } from '../../../test/chinese';
import { serve } from '../../../test/serve';
import { startTill } from '../../../test/till';
import { platform } from '../../platform';
import { shared } from '../../utils/registry';
import { Interruption } from '../shell/interruption';
import * as shifts from '../shifts/silent-handover';
import { AutoUpdateService } from './auto-update-service';
import type { UpdateInfo } from './device-answers';
import { DeviceService } from './device-service';
import { UpdateOffer } from './update-offer';
import { UpdateRun } from './update-run';

// The expected statuses below are Chinese texts, so the language must be set before a test runs.
beforeEach(speakChinese);

const content = Buffer.alloc(300_000, 'package');
const digest = createHash('md5').update(content).digest('hex');
const updates = () => shared(AutoUpdateService);
const update = (fields: Partial<UpdateInfo>): UpdateInfo => ({
  hasUpdate: true, forceUpdate: false, currentVersion: '1.0.0', latestVersion: '2.0', versionName: '', downloadUrl: '', fileSize: 0, fileMd5: '', updateLog: '', ...fields,
});

// `report` prints each status, which would clutter the test output. `void` matters: Vitest takes a
// function returned from `beforeEach` for a clean-up, and a spy is a function.
beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('the back-end learns of the till, and the till of an update, whole', async () => {
  const demo = await startDemoServer();
  onTestFinished(() => demo.close());
  await startTill({ server: demo.url });
  expect(await shared(DeviceService).registerDevice('8', '小店')).toBe(true);
  const device_code = await shared(DeviceService).getDeviceCode();
  // Registration is the first request to reach the server. The code compared here was asked for
  // only afterwards, and is the one the service kept from registering.
  expect(demo.control.requests[0]!.body).toMatchObject({ action: 'register', device_code, merchant_id: '8', merchant_name: '小店', os_info: `${type().toLowerCase()} ${release()}` });

  expect(await shared(DeviceService).checkUpdate('8')).toMatchObject({ hasUpdate: false });
  demo.control.offerUpdate({ version: '2.0', content });
  const path = await updates().downloadUpdate((await shared(DeviceService).checkUpdate('8'))!);
  expect(await platform.files.md5(path!)).toBe(digest);
});

test('a package is kept under a harmless name, and only when its digest matches', async () => {
  await startTill();
  const { address } = await serve((_, response) => response.end(content));
  // The version loses its slashes and its space, so "2.0/../../x y" becomes "2.0....xy" and cannot
  // lead out of the folder. The ending is taken from the path of the address alone, in small
  // letters: ".APK" gives ".apk", and the "a.b" of the query plays no part. The digest in capitals
  // must match all the same.
  const path = await updates().downloadUpdate(update({ latestVersion: '2.0/../../x y', downloadUrl: `${address}/till.APK?from=a.b`, fileMd5: digest.toUpperCase() }));
  expect(path).toBe('support/update_temp/update_2.0....xy.apk');
  expect(await platform.files.md5(path!)).toBe(digest);
  expect(updates()).toMatchObject({ progress: 1, status: '下载完成', downloading: false });

  // An "x" is no hexadecimal digit, so this digest can match no package. The folder ends up empty
  // because the earlier package went before the download and the new one after the failed check.
  expect(await updates().downloadUpdate(update({ downloadUrl: `${address}/till.apk`, fileMd5: digest.replace(/./, 'x') }))).toBeNull();
  expect(await platform.files.list('support/update_temp')).toEqual([]);
  expect(updates().status).toContain('下载失败: ');
});

test('a package comes over an encrypted road only, wherever the server sends the till', async () => {
  await startTill();
  // Only "/away" leads to another host; any other path leads to "/till.apk", which leads to
  // itself. "/round" therefore runs in a circle until the sixth answer, one more than the five
  // redirects allowed, ends it.
  const { address } = await serve(({ url }, response) => response.writeHead(302, { location: url === '/away' ? 'http://192.0.2.1/till.apk' : '/till.apk' }).end());
  for (const [downloadUrl, reason] of [
    ['http://192.0.2.1/till.apk', 'HTTPS'],
    [`${address}/away`, 'HTTPS'],
    [`${address}/round`, '重定向'],
    ['no address', '下载失败'],
  ] as const) {
    // The unencrypted address is refused before a request is made, and the one behind "/away"
    // after the first answer. "no address" fails earlier still, when the file name is made from
    // it, but inside the same `try`, so it too ends as null with a status.
    expect(await updates().downloadUpdate(update({ downloadUrl }))).toBeNull();
    expect(updates().status).toContain(reason);
  }
});

test('the shift is closed and the till ends once the installer has started, and not before money has arrived', async () => {
  await startTill();
  const { address } = await serve((_, response) => response.end(content));
  const steps: string[] = [];
  vi.spyOn(platform.device, 'installable').mockResolvedValue(['.apk']);
  vi.spyOn(shifts, 'silentHandover').mockImplementation(async () => void steps.push('shift closed'));
  // Only the first installation is refused. `executeUpdate` then answers false, and neither the
  // shift nor the till may be closed.
  const install = vi.spyOn(platform.device, 'installPackage').mockRejectedValueOnce(new Error('refused'));
  const run = new UpdateRun(update({ downloadUrl: `${address}/till.apk` }), () => steps.push('till closed'));
  await run.start();
  expect([run.phase, updates().status, steps]).toEqual(['failed', '升级失败，请手动下载安装', []]);

  install.mockImplementationOnce(async (path) => void steps.push(path));
  await shared(Interruption).during('paying', async () => {
    // Not awaited, because the run cannot finish before the payment does: waiting for it in here
    // would never end.
    void run.start();
    await expect.poll(() => run.phase).toBe('installing');
    expect(steps).toEqual([]);
  });
  // The order is the point: the installer gets the path first, then the shift is closed, and the
  // till ends last. Polling is needed since nothing holds the promise of the run.
  await expect.poll(() => steps).toEqual(['support/update_temp/update_2.0.apk', 'shift closed', 'till closed']);
});

test('what this till cannot install, or fetch, leaves it running and its shift open', async () => {
  await startTill();
  const { address } = await serve(({ url }, response) => (url === '/till.zip' ? response.end(content) : response.writeHead(404).end()));
  vi.spyOn(platform.device, 'installable').mockResolvedValue(['.apk']);
  const close = vi.fn();
  // Without a replacement the spy only watches.
  const handover = vi.spyOn(shifts, 'silentHandover');
  for (const [downloadUrl, status] of [
    [`${address}/till.zip`, '升级失败，请手动下载安装'],
    [`${address}/till.apk`, '下载失败，请检查网络后重试'],
    ['', '下载失败，请检查网络后重试'],
  ] as const) {
    // The zip has an ending that is not among the installable ones. The 404 makes the download
    // throw, and an empty address gives no package at all, so those two share a status.
    const run = new UpdateRun(update({ downloadUrl }), close);
    await run.start();
    expect([run.phase, updates().status]).toEqual(['failed', status]);
  }
  expect(handover).not.toHaveBeenCalled();
  expect(close).not.toHaveBeenCalled();
});

test('an offer waits for the end of a sale; one that has failed waits for the user, after a restart too', async () => {
  // The folder is kept so that the till can be started on the same data again further down.
  const { data } = await startTill();
  const offered = update({ downloadUrl: 'https://shop.example/till.apk' });
  // Before `installable` is replaced, an .apk is not taken up, and the offer stays empty.
  await shared(UpdateOffer).take(offered);
  expect(shared(UpdateOffer).update).toBeNull();

  vi.spyOn(platform.device, 'installable').mockResolvedValue(['.apk']);
  await shared(Interruption).during('selling', async () => {
    await shared(UpdateOffer).take(offered);
    expect(shared(UpdateOffer)).toMatchObject({ update: offered, mayOpen: false });
  });
  expect(shared(UpdateOffer).mayOpen).toBe(true);

  await shared(UpdateOffer).leaveToUser(offered);
  expect(shared(UpdateOffer).mayOpen).toBe(false);
  await startTill({ data });
  vi.spyOn(platform.device, 'installable').mockResolvedValue(['.apk']);
  // A new object remembers nothing of the old one, so what keeps this offer shut can only come
  // from stored data.
  const next = new UpdateOffer();
  await next.take(offered);
  expect([next.update, next.mayOpen]).toEqual([offered, false]);
  // The hold belongs to the version that failed: 2.1 may open although 2.0 may not.
  await next.take(update({ latestVersion: '2.1', downloadUrl: offered.downloadUrl }));
  expect(next.mayOpen).toBe(true);
});
