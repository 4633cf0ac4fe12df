/*
 * Runs TcpHost against small servers on the loopback address, so that real sockets decide each
 * outcome. A test plays its device through the function it hands to `device`, and finds in `told`
 * what the host reported unasked. Servers and connections are put away when the test finishes,
 * passed or not.
 */
import { once } from 'node:events';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import { TcpHost } from './tcp';

async function device(serve: (socket: Socket) => void): Promise<{ host: string; port: number }> {
  // With half-open allowed, the server does not end its side merely because the till has ended its
  // own. A reset without an error handler would fail the run.
  const server = createServer({ allowHalfOpen: true }, (socket) => serve(socket.on('error', () => undefined)));
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  return { host: '127.0.0.1', port: (server.address() as AddressInfo).port };
}

function startTcp() {
  const told: unknown[] = [];
  const tcp = new TcpHost((name, event) => told.push([name, event]));
  onTestFinished(() => tcp.release());
  return { tcp, told };
}

test('a printer gets the whole slip, also one that says something and ends later', async () => {
  const slip = Buffer.alloc(3_000_000, '小票');
  let received: Promise<Buffer> | undefined;
  const printer = await device((socket) => {
    socket.write('ready');
    received = buffer(socket);
  });
  const { tcp, told } = startTcp();
  const connection = await tcp.connect(printer);
  await tcp.write(connection, slip);
  await expect.poll(() => told).toEqual([['tcp.data', { connection, data: Buffer.from('ready') }]]);
  await tcp.close(connection);
  expect((await received!).equals(slip)).toBe(true);
  await expect(tcp.write(connection, slip)).rejects.toMatchObject({ code: 'CONNECTION' });
});

test('a connection that fails says how, and a device that takes nothing more is given up', async () => {
  const { tcp, told } = startTcp();
  const gone = await device(() => undefined);
  await expect(tcp.connect({ ...gone, port: 9 })).rejects.toMatchObject({ code: 'NO_CONNECTION' });
  // This address is reserved for documentation. Some networks stay silent until the 100 ms are
  // over, others refuse at once, so either code is right.
  await expect(tcp.connect({ host: '192.0.2.1', port: 9100, timeout: 100 })).rejects.toMatchObject({ code: expect.stringMatching('CONNECT_TIMEOUT|NO_CONNECTION') });

  const jammed = await tcp.connect(await device((socket) => socket.pause()));
  // The paused device reads nothing, so the buffers between the two fill up and the rest stalls.
  await expect(tcp.write(jammed, new Uint8Array(20_000_000), 200)).rejects.toMatchObject({ code: 'SEND_TIMEOUT' });
  // One event only: the two failed attempts above never got a number to report on.
  await expect.poll(() => told).toEqual([['tcp.end', { connection: jammed, reason: expect.stringContaining('200 ms') }]]);

  const unplugged = await tcp.connect(await device((socket) => void once(socket, 'data').then(() => socket.resetAndDestroy())));
  await expect(tcp.write(unplugged, new Uint8Array(20_000_000))).rejects.toMatchObject({ code: 'CONNECTION' });
});
