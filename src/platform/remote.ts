import { createBirpc } from 'birpc';
import type { Capabilities, PlatformEvents, PlatformEventSource } from '.';
import { calls, type HostFunctions, namesIn, ownName, pack, type PageFunctions, unpack, wireName } from './wire';

/** "lost": the line broke, and this page has ended. "taken": another window has the till. "replaced": so has the window of a later start. */
export type HostLink = 'lost' | 'taken' | 'replaced';

/** The code with which the host closes the line of a window for which there is no place. */
export const secondWindow = 4001;
/** That for a page that has ended; the reason is the name of the host's start, where the page has its cookie. */
export const endedPage = 4002;

const pauseBeforeRetry = 300;

class HostLostError extends Error {
  override readonly name = 'HostLostError';
  readonly code = 'HOST_LOST';
  constructor() {
    super('the connection to the host program is interrupted');
  }
}

/**
 * The line from the page to its host. What the page had open there ends with the line, and the page with it: each later
 * call fails at once with the code "HOST_LOST". As soon as the same start of the host answers, the page is loaded anew
 * from what is stored. After another start, the window that this has opened has the till.
 */
export class RemoteHost {
  readonly capabilities: Capabilities & PlatformEventSource;
  onLink: (link: HostLink) => void = () => undefined;
  private readonly window = windowName();
  private readonly listeners = new Map<string, Set<(event: never) => void>>();
  private rpc: ReturnType<typeof createBirpc<HostFunctions, PageFunctions>> | undefined;
  /** The start of the host that has taken this page. */
  private start: string | undefined;

  constructor(private readonly url: string) {
    const services = namesIn(calls).map((capability) => [capability, this.service(capability)]);
    this.capabilities = { ...Object.fromEntries(services), on: this.on.bind(this) } as Capabilities & PlatformEventSource;
  }

  /** Resolves once the line stands, however long the host takes; rejects when another window has the till. */
  connect(): Promise<void> {
    return new Promise((resolve, reject) => this.open(resolve, reject));
  }

  private open(connected: () => void, refused: (error: Error) => void): void {
    const socket = new WebSocket(`${this.url}?window=${this.window}`);
    socket.binaryType = 'arraybuffer';
    const rpc = createBirpc<HostFunctions, PageFunctions>(
      { event: (name, event) => this.tell(ownName(name) as keyof PlatformEvents, event as never) },
      {
        post: (data: Uint8Array<ArrayBuffer>) => socket.send(data),
        on: (receive) => (socket.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => receive(new Uint8Array(data))),
        serialize: pack,
        deserialize: unpack,
        timeout: -1,
      },
    );
    const begin = (start: string): void => {
      this.rpc = rpc;
      this.start = start;
      connected();
    };
    socket.onopen = () => void rpc.hello().then(begin, () => undefined);
    socket.onclose = ({ code }) => {
      rpc.$close(new HostLostError());
      if (this.rpc) return this.end();
      if (code !== secondWindow && code !== endedPage) return this.later(() => this.open(connected, refused));
      this.onLink(code === secondWindow ? 'taken' : 'replaced');
      refused(new Error('the till is already open in another window'));
    };
  }

  private end(): void {
    this.rpc = undefined;
    this.onLink('lost');
    this.lookForHost();
  }

  /** Whoever listens there may be another program: only the start that this page knows can say its name. */
  private lookForHost(): void {
    const socket = new WebSocket(`${this.url}?window=${this.window}&lost`);
    socket.onclose = ({ code, reason }) => {
      if (code !== endedPage) this.later(() => this.lookForHost());
      else if (reason === this.start) location.reload();
      else this.onLink('replaced');
    };
  }

  private later(work: () => void): void {
    setTimeout(work, pauseBeforeRetry);
  }

  private on<Name extends keyof PlatformEvents>(name: Name, listener: (event: PlatformEvents[Name]) => void): () => void {
    const listeners = this.listeners.get(name) ?? new Set();
    this.listeners.set(name, listeners.add(listener as (event: never) => void));
    return () => listeners.delete(listener as (event: never) => void);
  }

  private tell<Name extends keyof PlatformEvents>(name: Name, event: PlatformEvents[Name]): void {
    this.listeners.get(name)?.forEach((listener) => listener(event as never));
  }

  private service(capability: keyof Capabilities): object {
    const call = (method: string) => async (...args: unknown[]): Promise<unknown> => {
      if (!this.rpc) throw new HostLostError();
      return this.rpc.call(wireName(capability), method, args);
    };
    return Object.fromEntries(namesIn(calls[capability]).map((method) => [method, call(method)]));
  }
}

/**
 * By this the host knows a page that was loaded again. It is left behind only when the page goes: a copy of the
 * window, which begins with all that the window has stored, must not pass for it.
 */
function windowName(): string {
  const name = sessionStorage.getItem('window') ?? crypto.randomUUID();
  sessionStorage.removeItem('window');
  addEventListener('pagehide', () => sessionStorage.setItem('window', name));
  return name;
}
