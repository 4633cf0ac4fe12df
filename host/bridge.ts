import { createBirpc } from 'birpc';
import type { WebSocket } from 'ws';
import type { PlatformEvents } from '../src/platform';
import { type HostFunctions, pack, packable, type PageFunctions, unpack } from '../src/platform/wire';
import { HostError } from './host-error';
import type { Machine } from './machine';

const capabilities = ['sqlite', 'files', 'assets', 'preferences', 'secrets', 'http', 'device'] as const;
const events: (keyof PlatformEvents)[] = ['http.progress'];

/** Answers one page's calls until its socket closes. */
export function serveBridge(socket: WebSocket, machine: Machine): void {
  const call: HostFunctions['call'] = async (capability, method, args) => {
    const target = capabilities.find((name) => name === capability);
    const service = target && (machine[target] as unknown as Record<string, unknown>);
    const operation = service && Object.getPrototypeOf(service) !== Object.prototype && method !== 'constructor'
      ? Object.getOwnPropertyDescriptor(Object.getPrototypeOf(service), method)?.value
      : undefined;
    if (typeof operation !== 'function') throw new HostError('UNKNOWN_CALL', `no such call: ${capability}.${method}`);
    return operation.apply(service, args);
  };
  const page = createBirpc<PageFunctions, HostFunctions>({ call, hello: async () => undefined }, {
    post: (data: Uint8Array) => socket.send(data),
    on: (receive) => socket.on('message', receive),
    serialize: (message) => pack(packable(message)),
    deserialize: unpack,
    eventNames: ['event'],
    timeout: -1,
  });
  const stop = events.map((name) => machine.on(name, (event) => void page.event(name, event)));
  socket.once('close', () => {
    stop.forEach((end) => end());
    page.$close();
  });
}
