import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import type { Server } from 'node:net';

/** Below those that systems give away by themselves: whoever goes and comes back finds its own free. */
const ports = [20_000, 32_768] as const;

/** Opens a server at a port of this machine, or at a free one for 0. Answers the port. */
export async function listenAt(server: Server, port: number): Promise<number> {
  if (port) {
    server.listen(port, '127.0.0.1');
    await once(server, 'listening');
    return port;
  }
  return listenAt(server, randomInt(...ports)).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'EADDRINUSE') return listenAt(server, 0);
    throw error;
  });
}
