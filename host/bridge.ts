/*
 * Connects a page with the machine over a WebSocket, in both directions. The page's calls go
 * through operation, which finds the method by its names, and the machine's events are sent back
 * to the page. Calls are held until start resolves; if it rejects, they fail with its error.
 */
import { createBirpc } from 'birpc';
import type { WebSocket } from 'ws';
import { calls, events, type HostFunctions, namesIn, ownName, pack, type PageFunctions, unpack, wireName } from '../src/platform/wire';
import { HostError } from './host-error';
import type { Machine } from './machine';

/** Answers one page's calls until its socket closes; the first one waits until the machine is free, and `start` has its name. */
export function serveBridge(socket: WebSocket, machine: Machine, start: Promise<string>): void {
  const functions: HostFunctions = {
    hello: () => start,
    async call(capability, method, args) {
      await start;
      return operation(machine, ownName(capability), method)(...args);
    },
  };
  const page = createBirpc<PageFunctions, HostFunctions>(functions, {
    post: (data: Uint8Array) => socket.send(data),
    on: (receive) => socket.on('message', receive),
    serialize: pack,
    deserialize: unpack,
    eventNames: ['event'],
    timeout: -1,
  });
  // Each subscription returns the function that ends it. Without these calls on close, the machine
  // would go on sending events to a page that has gone.
  const stop = namesIn(events).map((name) => machine.on(name, (event) => void page.event(wireName(name), event)));
  socket.once('close', () => {
    stop.forEach((end) => end());
    page.$close();
  });
}

function operation(machine: Machine, capability: string, method: string): (...args: unknown[]) => unknown {
  // hasOwn keeps inherited names such as constructor from passing as calls. An unknown capability
  // gets an empty table, and so the same error as an unknown method.
  const methods = Object.hasOwn(calls, capability) ? calls[capability as keyof typeof calls] : {};
  if (!Object.hasOwn(methods, method)) throw new HostError('UNKNOWN_CALL', `no such call: ${capability}.${method}`);
  const service = machine[capability as keyof typeof calls] as unknown as Record<string, (...args: unknown[]) => unknown>;
  // Taken off its object unbound, the method would lose its this.
  return service[method]!.bind(service);
}
