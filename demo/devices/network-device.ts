import { once } from 'node:events';
import { createServer, type Server, type Socket } from 'node:net';
import { listenAt } from '../own-port';

/** A device that waits in the network for whoever connects. */
export abstract class NetworkDevice {
  port = 0;
  protected readonly lines = new Set<Socket>();
  private server: Server | undefined;

  /** At the same address as before, where it had one. */
  async plugIn(): Promise<void> {
    this.server = createServer((line) => {
      this.lines.add(line);
      line.on('error', () => undefined);
      line.on('close', () => this.lines.delete(line));
      this.listen(line);
    });
    this.port = await listenAt(this.server, this.port);
  }

  /** In the middle of whatever it hears. */
  async unplug(): Promise<void> {
    const { server } = this;
    if (!server) return;
    this.server = undefined;
    for (const line of this.lines) line.destroy();
    server.close();
    await once(server, 'close');
  }

  protected abstract listen(line: Socket): void;
}
