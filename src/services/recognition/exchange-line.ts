/*
 * Runs an `ExchangePacker` in a worker for the length of one `work` call, passes its method calls
 * as messages, and ends the worker however the work turns out.
 */
import { createBirpc } from 'birpc';
import type { ExchangePacker } from './exchange-packer';

/** A packer beside the page's own work, for one parcel. */
export async function withPacker<Result>(work: (packer: Pick<ExchangePacker, keyof ExchangePacker>) => Promise<Result>): Promise<Result> {
  const worker = new Worker(new URL('./exchange-worker.ts', import.meta.url), { type: 'module' });
  const line = createBirpc<ExchangePacker>({}, { post: (message) => worker.postMessage(message, []), on: (receive) => (worker.onmessage = ({ data }) => receive(data)) });
  // Otherwise calls to a worker that failed to load would wait for an answer.
  worker.onerror = ({ message }) => line.$close(new Error(message || 'no worker'));
  try {
    return await work(line);
  } finally {
    worker.terminate();
  }
}
