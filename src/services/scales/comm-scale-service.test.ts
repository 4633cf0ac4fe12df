import { createServer, type Socket } from 'node:net';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { startTill } from '../../../test/till';
import { shared } from '../../utils/registry';
import { CommScaleService } from './comm-scale-service';

test('a scale is read, lost, and found again; a lost one weighs nothing', async () => {
  await startTill();
  const lines: Socket[] = [];
  let heard = '';
  const server = createServer((socket) => {
    lines.push(socket);
    socket.on('data', (data) => (heard += data.toString('latin1'))).on('error', () => undefined);
    socket.write(lines.length === 1 ? '\x02001250 \r' : '\x02000800 \r');
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  const scale = shared(CommScaleService, 'ai');
  const port = `tcp://127.0.0.1:${(server.address() as AddressInfo).port}`;

  expect(await scale.open(9600, port, '托利多')).toBe(true);
  await expect.poll(() => scale.weight).toBe(1.25);
  expect(scale.isOpenWithSameParams(9600, port, '托利多')).toBe(true);
  expect(await scale.sendTare()).toBe(true);
  await expect.poll(() => heard).toBe('\x02T\r');

  lines[0]!.destroy();
  await expect.poll(() => scale.weight).toBe(0);
  expect(scale).toMatchObject({ isConnected: false, errorMessage: '连接断开，正在重连...' });
  await expect.poll(() => scale.weight, { timeout: 3000 }).toBe(0.8);
  expect(scale).toMatchObject({ isConnected: true, errorMessage: null });

  await scale.close();
  expect(scale.weight).toBe(0);
  expect(await scale.sendZero()).toBe(false);
});
