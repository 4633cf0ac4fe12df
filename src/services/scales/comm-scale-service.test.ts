/*
 * Plays a scale on a local socket and runs two scale services against it, along the whole path
 * from bytes to weight. The callback of startScale gets a new connection together with its count,
 * so the second connection can tell another weight than the first. Destroying the socket stands
 * for a scale that is pulled out, and polling waits for what the services then do on their own
 * timers.
 */
import type { Socket } from 'node:net';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startScale } from '../../../test/scale';
import { startTill } from '../../../test/till';
import { shared } from '../../utils/registry';
import { CommScaleService } from './comm-scale-service';
import { UanScaleService } from './uan-scale-service';

test('a scale is read, lost, and found again; a lost one weighs nothing', async () => {
  await startTill();
  const lines: Socket[] = [];
  let heard = '';
  const port = await startScale((socket, times) => {
    lines.push(socket);
    socket.on('data', (data) => (heard += data.toString('latin1')));
    // Six digits in grams: 001250 is 1.25 kg. The second connection tells 0.8, a weight that can
    // come only from the line opened anew.
    socket.write(times === 1 ? '\x02001250 \r' : '\x02000800 \r');
  });
  const scale = shared(CommScaleService, 'ai');

  expect(await scale.open(9600, port, '托利多')).toBe(true);
  await expect.poll(() => scale.weight).toBe(1.25);
  expect(scale.isOpenWithSameParams(9600, port, '托利多')).toBe(true);
  expect(await scale.sendTare()).toBe(true);
  await expect.poll(() => heard).toBe('\x02T\r');

  lines[0]!.destroy();
  // The first retry waits 500 ms (1 attempt × 500), which leaves a gap in which the zero and the
  // error can be seen.
  await expect.poll(() => scale.weight).toBe(0);
  expect(scale).toMatchObject({ isConnected: false, errorMessage: 'scales.line_lost' });
  await expect.poll(() => scale.weight).toBe(0.8);
  expect(scale).toMatchObject({ isConnected: true, errorMessage: null });

  await scale.close();
  expect(scale.weight).toBe(0);
  expect(await scale.sendZero()).toBe(false);
});

test('a reading without an end is put together from its pieces, and a scale that was pulled out is found again', async () => {
  await startTill();
  const lines: Socket[] = [];
  const port = await startScale((socket, times) => {
    lines.push(socket);
    // The first piece alone could pass for -12.3; only with the 50 that follows 10 ms later does
    // it make -12.350.
    socket.setNoDelay().write(times === 1 ? 'ST,GS,-  12.3' : '0.8\r\n');
    if (times === 1) setTimeout(() => socket.write('50'), 10);
  });
  const scale = shared(UanScaleService);
  expect(await scale.open(port)).toBe(true);
  await expect.poll(() => scale.weight).toBe(-12.35);
  lines[0]!.destroy();
  await expect.poll(() => scale.errorMessage).toBe('scales.line_lost');
  expect(scale.weight).toBe(0);
  await expect.poll(() => scale.weight).toBe(0.8);
  await scale.close();
  expect(scale).toMatchObject({ weight: 0, errorMessage: null });
});

test('a scale that goes on talking without telling a weight weighs nothing', async () => {
  await startTill();
  const port = await startScale((socket) => {
    socket.write('\x02001250 \r');
    // No STX comes with this noise, so it renews lastHeard but not lastWeighed.
    const noise = setInterval(() => socket.write('?'), 500);
    socket.on('close', () => clearInterval(noise));
  });
  const scale = shared(CommScaleService, 'ai');
  await scale.open(9600, port, '托利多');
  await expect.poll(() => scale.weight).toBe(1.25);
  // The machine's clock is set back meanwhile.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 3_600_000 });
  const now = performance.now.bind(performance);
  // 5000 ms ahead reaches silentAfter but not lostAfter at 12,000, so the weight goes while the
  // connection stays.
  const later = vi.spyOn(performance, 'now').mockImplementation(() => now() + 5000);
  onTestFinished(() => {
    vi.useRealTimers();
    later.mockRestore();
  });
  await expect.poll(() => scale.weight).toBe(0);
  expect(scale.isConnected).toBe(true);
});
