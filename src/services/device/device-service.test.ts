/*
 * Tests `DeviceService` against a back-end that exists only as a spy on `platform.http.request`.
 * `answering` picks the reply by the action in the request, so the service's own building of
 * requests and reading of answers stays in play. The heartbeat test also replaces the clock and
 * holds replies back to control the order of events.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startTill, temporaryFolder } from '../../../test/till';
import { platform } from '../../platform';
import type { DeviceInformation } from '../../platform/device';
import type { HttpResponse } from '../../platform/http';
import { shared } from '../../utils/registry';
import { fileSizeStr, type UpdateInfo } from './device-answers';
import { DeviceService } from './device-service';

const device = () => shared(DeviceService);
const json = (value: unknown, status = 200): HttpResponse => ({ status, headers: {}, body: new TextEncoder().encode(JSON.stringify(value)) });

/** The back-end, answering each action as the test wants it. */
function answering(answers: Record<string, () => HttpResponse | Promise<HttpResponse>>) {
  // A POST carries its action as a form field, a GET in its query. An action without an answer
  // here throws, which the service sees as a failed request.
  return vi.spyOn(platform.http, 'request').mockImplementation(async ({ url, multipart }) => {
    const action = multipart?.find(({ name }) => name === 'action')?.text ?? new URL(url).searchParams.get('action')!;
    return answers[action]!();
  });
}

beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('the device code belongs to the machine: it survives a restart and lost settings, and a damaged one is mended', async () => {
  await startTill();
  const code = await device().getDeviceCode();
  expect(code).toMatch(/^[0-9A-F]{32}$/);
  expect(platform.preferences.getString('device_code')).toBe(code);

  // An empty data folder stands for lost settings; the code must come out of the hardware again.
  await startTill({ data: temporaryFolder() });
  expect(await new DeviceService().getDeviceCode()).toBe(code);

  // The first code is valid once trimmed and put in capitals. The second has 31 digits and the
  // third a "G", so both are replaced by the machine's own.
  for (const [stored, expected] of [
    [' 0123456789abcdef0123456789abcdef ', '0123456789ABCDEF0123456789ABCDEF'],
    ['0123456789ABCDEF0123456789ABCDE', code],
    ['G123456789ABCDEF0123456789ABCDEF', code],
  ] as const) {
    await platform.preferences.setString('device_code', stored);
    // A service keeps the code it has found, so only a new one reads the preference again.
    expect(await new DeviceService().getDeviceCode()).toBe(expected);
  }
});

test('a machine that cannot be told apart has no code until it can; callers at the same moment share one reading', async () => {
  await startTill();
  const information = vi.spyOn(platform.device, 'information').mockRejectedValue(new Error('no permission'));
  expect(await device().getDeviceCodeOrNull()).toBeNull();
  await expect(device().getDeviceCode()).rejects.toThrow('读不到设备硬件标识');

  // Clearing the count leaves just the reading shared by the two calls below. That it takes place
  // at all shows that the earlier failure was not kept.
  information.mockClear().mockResolvedValue({ hardwareId: null, brand: 'a', model: 'b', fingerprint: 'c' } as DeviceInformation);
  const codes = await Promise.all([device().getDeviceCode(), device().getDeviceCode()]);
  expect(codes[0]).toBe(codes[1]);
  expect(information).toHaveBeenCalledOnce();
});

test('a registration counts only when the back-end says so', async () => {
  await startTill();
  // The string 'true' is not the boolean, a 500 is refused whatever its body says, and HTML cannot
  // be parsed.
  for (const [answer, expected] of [
    [json({ success: true }), true],
    [json({ success: 'true' }), false],
    [json({ success: true }, 500), false],
    [{ ...json(null), body: new TextEncoder().encode('<html>') }, false],
  ] as const) {
    answering({ register: () => answer });
    expect(await device().registerDevice('8', '小店')).toBe(expected);
  }
});

test('heartbeats wait for a slow server, look for an update at every fifth, and end with the service', async () => {
  await startTill();
  // Both are fetched while the clock is still real and then kept, so that under fake timers a
  // heartbeat waits for nothing but the request.
  await Promise.all([device().getDeviceCode(), device().getAppVersion()]);
  vi.useFakeTimers();
  const offered: string[] = [];
  device().updateListener = ({ latestVersion }) => offered.push(latestVersion);
  let answer: (response: HttpResponse) => void = () => undefined;
  // Each request hands its `resolve` to `answer`, so the test decides when the server replies.
  const heartbeat = vi.fn(() => new Promise<HttpResponse>((resolve) => (answer = resolve)));
  answering({ heartbeat, check_update: () => json({ success: true, has_update: true, latest_version: '2.0' }) });

  device().startHeartbeat('8');
  // The beats due at 60, 120 and 180 seconds are skipped because the first is still unanswered.
  await vi.advanceTimersByTimeAsync(180_000);
  expect(heartbeat).toHaveBeenCalledTimes(1);

  // A refused heartbeat is not counted as delivered, so five more are needed before an update is
  // looked for.
  answer(json({}, 500));
  for (let beat = 0; beat < 5; beat += 1) {
    await vi.advanceTimersByTimeAsync(60_000);
    expect(offered).toEqual([]);
    answer(json({}));
  }
  await vi.advanceTimersByTimeAsync(0);
  expect(offered).toEqual(['2.0']);

  // This sends the seventh request: the refused one, five delivered, and one that is under way
  // when the service is disposed of. Its late answer must start nothing.
  await vi.advanceTimersByTimeAsync(60_000);
  device().dispose();
  answer(json({}));
  await vi.advanceTimersByTimeAsync(600_000);
  expect(heartbeat).toHaveBeenCalledTimes(7);
});

test('an update or an announcement of the wrong make is none', async () => {
  await startTill();
  // A number for `has_update` and a string for `id` are type errors. One bad announcement discards
  // the whole list, the good one included.
  answering({ check_update: () => json({ success: true, has_update: 1 }), get_ads: () => json({ success: true, data: [{ id: 1 }, { id: '2' }] }) });
  expect(await device().checkUpdate('8')).toBeNull();
  expect(await device().getAdvertisements()).toBeNull();

  answering({ check_update: () => json({ success: true }), get_ads: () => json({ success: true, data: [{ id: 1, title: '通知' }] }) });
  expect(await device().checkUpdate()).toMatchObject({ hasUpdate: false, currentVersion: await device().getAppVersion(), fileMd5: '' });
  expect(await device().getAdvertisements()).toEqual([{ id: 1, title: '通知', content: '', linkUrl: null, adType: 'notice' }]);
});

test('the size of a package is told in the unit that suits it', () => {
  // One byte below a mebibyte is still counted in KB, and rounding turns 1023.999 into "1024.0
  // KB".
  const sizes = [1023, 1024, 1024 * 1024 - 1, 1024 * 1024].map((fileSize) => fileSizeStr({ fileSize } as UpdateInfo));
  expect(sizes).toEqual(['1023 B', '1.0 KB', '1024.0 KB', '1.0 MB']);
});
