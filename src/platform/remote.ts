import { createBirpc } from 'birpc';
import type { Capabilities, PlatformEvents, PlatformEventSource } from '.';
import { type HostFunctions, pack, packable, type PageFunctions, unpack } from './wire';

export type HostLink = 'connected' | 'lost' | 'taken';

/** Codes with which the host closes the line for good. */
export const closedByHost = { secondWindow: 4001, notThisPage: 4003 } as const;

const capabilityNames = ['sqlite', 'files', 'assets', 'preferences', 'secrets', 'http', 'device'] as const;

class HostLostError extends Error {
  override readonly name = 'HostLostError';
  readonly code = 'HOST_LOST';
  constructor() {
    super('the connection to the host program is interrupted');
  }
}

/**
 * The line from the page to its host. A call on a broken line fails at once with the code "HOST_LOST";
 * the line itself is taken up again as soon as the host answers.
 */
export class RemoteHost {
  readonly capabilities: Capabilities & PlatformEventSource;
  onLink: (link: HostLink) => void = () => undefined;
  private readonly listeners = new Map<string, Set<(event: never) => void>>();
  private rpc: ReturnType<typeof createBirpc<HostFunctions, PageFunctions>> | undefined;

  constructor(private readonly url: string) {
    const proxies = capabilityNames.map((name) => [name, this.proxy(name)]);
    this.capabilities = { ...Object.fromEntries(proxies), on: this.on.bind(this) } as Capabilities & PlatformEventSource;
  }

  /** Resolves once the line stands; rejects when the host refuses this page. */
  connect(): Promise<void> {
    return new Promise((resolve, reject) => {
      const socket = new WebSocket(this.url);
      socket.binaryType = 'arraybuffer';
      socket.onopen = () => {
        this.rpc = createBirpc<HostFunctions, PageFunctions>(
          { event: (name, event) => this.listeners.get(name)?.forEach((listener) => listener(event as never)) },
          {
            post: (data: Uint8Array<ArrayBuffer>) => socket.send(data),
            on: (receive) => (socket.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => receive(new Uint8Array(data))),
            serialize: (message) => pack(packable(message)),
            deserialize: unpack,
            timeout: -1,
          },
        );
        this.rpc.hello().then(
          () => {
            this.onLink('connected');
            resolve();
          },
          () => undefined,
        );
      };
      socket.onclose = ({ code }) => {
        this.rpc?.$close(new HostLostError());
        this.rpc = undefined;
        if (code === closedByHost.secondWindow || code === closedByHost.notThisPage) {
          this.onLink('taken');
          reject(new Error('the till is already open in another window'));
          return;
        }
        this.onLink('lost');
        setTimeout(() => void this.reconnect().then(resolve, reject), 500);
      };
    });
  }

  /** A host that was started anew knows this page no longer: asking for the page again makes it known. */
  private async reconnect(): Promise<void> {
    await fetch('/', { cache: 'no-store' }).catch(() => undefined);
    return this.connect();
  }

  private on<Name extends keyof PlatformEvents>(name: Name, listener: (event: PlatformEvents[Name]) => void): () => void {
    const listeners = this.listeners.get(name) ?? new Set();
    this.listeners.set(name, listeners.add(listener as (event: never) => void));
    return () => listeners.delete(listener as (event: never) => void);
  }

  private proxy(capability: string): object {
    return new Proxy({}, {
      get: (_, method) => async (...args: unknown[]) => {
        if (!this.rpc) throw new HostLostError();
        return this.rpc.call(capability, String(method), args);
      },
    });
  }
}
