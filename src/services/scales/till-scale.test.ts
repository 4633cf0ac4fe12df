/*
 * Checks TillScale with stored settings and the built-in scale with a mocked platform. The first
 * test changes settings and waits for the observed weight to follow. The others call
 * QihuaScaleService directly, and the last one hands readings to the listener that the service
 * registered, on fake timers.
 */
import { autorun } from 'mobx';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startScale } from '../../../test/scale';
import { startTill } from '../../../test/till';
import { platform } from '../../platform';
import { shared } from '../../utils/registry';
import { saveSettings } from '../shell/stored-settings';
import { QihuaScaleService } from './qihua-scale-service';
import { TillScale } from './till-scale';

test('whoever watches the scale sees the one that the settings name, from now to now', async () => {
  await startTill();
  // Two scales, each on its own port, tell 1.25 kg and 0.8 kg, so the weight shows which one is
  // read.
  const ports = await Promise.all(['001250', '000800'].map((grams) => startScale((socket) => socket.write(`\x02${grams} \r`))));
  await saveSettings({ ai_comm_port: ports[0]!, ai_comm_protocol: '托利多' });
  let seen = 0;
  onTestFinished(autorun(() => (seen = shared(TillScale).weight)));
  await expect.poll(() => seen).toBe(1.25);
  await saveSettings({ ai_comm_port: ports[1]! });
  await expect.poll(() => seen).toBe(0.8);
  await saveSettings({ ai_comm_scale_enabled: false });
  await expect.poll(() => seen).toBe(0);
  await saveSettings({ ai_comm_scale_enabled: true });
  await expect.poll(() => seen).toBe(0.8);
});

test('a built-in scale is opened anew on another port', async () => {
  await startTill();
  const open = vi.spyOn(platform.qihuaScale, 'open').mockResolvedValue(true);
  const close = vi.spyOn(platform.qihuaScale, 'close').mockResolvedValue();
  // COM3 and /dev/ttyS3 lead to the same path, so the second call opens nothing; COM5 closes the
  // first line and opens another.
  for (const port of ['COM3', '/dev/ttyS3', 'COM5']) expect(await shared(QihuaScaleService).open(9600, port)).toBe(true);
  expect([open.mock.calls.map(([{ port }]) => port), close.mock.calls.length]).toEqual([['/dev/ttyS3', '/dev/ttyS5'], 1]);
});

test('a built-in scale that falls silent weighs nothing, unless it tells changes alone', async () => {
  await startTill();
  vi.spyOn(platform.qihuaScale, 'open').mockResolvedValue(true);
  const listen = vi.spyOn(platform, 'on');
  const scale = shared(QihuaScaleService);
  await scale.open(9600, '');
  const hear = (reading: object): void => (listen.mock.lastCall![1] as (reading: unknown) => void)({ unit: 'kg', stable: true, ...reading });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const afterSilence = (...readings: object[]): number => {
    readings.forEach(hear);
    vi.advanceTimersByTime(5000);
    return scale.weight;
  };
  // The first two readings differ in stable, so no timer runs and 1.25 stays. The third repeats
  // the second: from then on 5000 ms of silence give 0, also after a single 0.8.
  expect([afterSilence({ weight: 1.25, stable: false }, { weight: 1.25 }), afterSilence({ weight: 1.25 }), afterSilence({ weight: 0.8 })]).toEqual([1.25, 0, 0]);
});
