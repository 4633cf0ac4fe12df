import { type AddressInfo, createServer, type Socket } from 'node:net';
import { onTestFinished } from 'vitest';

/** A scale in the network that says this to whoever connects for the nth time. Answers its port, as the settings name it. */
export async function startScale(say: (socket: Socket, times: number) => void): Promise<string> {
  let times = 0;
  const server = createServer((socket) => say(socket.on('error', () => undefined), ++times));
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  return `tcp://127.0.0.1:${(server.address() as AddressInfo).port}`;
}
