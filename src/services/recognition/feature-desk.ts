import type { Answer, Skills } from './feature-worker';

type Reply<Name extends keyof Skills> = Awaited<ReturnType<Skills[Name]>>;
export type Ask = <Name extends keyof Skills>(name: Name, ...args: Parameters<Skills[Name]>) => Promise<Reply<Name>>;

/** Milliseconds after which a worker has gone without a word. A model is longer in coming, and nobody waits for what is learned. */
const patience = 5000;
const longPatience: Partial<Record<keyof Skills, number>> = { load: 60_000, learn: 20_000 };

export class NoAnswer extends Error {}

/** The page's line to the worker that looks at pictures. One that falls silent is replaced, and its successor asked once more. */
export class FeatureDesk {
  private worker: Promise<Worker> | null = null;
  private isClosed = false;

  /** `prepare` tells a new worker everything that it has to know. */
  constructor(private readonly prepare: (ask: Ask) => Promise<void>) {}

  open(): Promise<Worker> {
    if (this.isClosed) throw new Error('closed');
    return (this.worker ??= this.begin());
  }

  async ask<Name extends keyof Skills>(name: Name, ...args: Parameters<Skills[Name]>): Promise<Reply<Name>> {
    for (let attempt = 1; ; attempt++) {
      const line = this.open();
      const worker = await line;
      try {
        return (await askWorker(worker, name, args)) as Reply<Name>;
      } catch (error) {
        if (!(error instanceof NoAnswer)) throw error;
        worker.terminate();
        // Whoever waits for it besides asks its successor.
        worker.dispatchEvent(new Event('error'));
        if (this.worker === line) this.worker = null;
        if (attempt === 2) throw error;
      }
    }
  }

  /** Waits for a start under way, and ends that worker too. */
  async close(): Promise<void> {
    this.isClosed = true;
    const worker = await this.worker?.catch(() => null);
    this.worker = null;
    worker?.terminate();
  }

  private async begin(): Promise<Worker> {
    const worker = new Worker(new URL('./feature-worker.ts', import.meta.url), { type: 'module' });
    try {
      await this.prepare((name, ...args) => askWorker(worker, name, args));
      return worker;
    } catch (error) {
      worker.terminate();
      this.worker = null;
      throw error;
    }
  }
}

function askWorker<Name extends keyof Skills>(worker: Worker, name: Name, args: Parameters<Skills[Name]>): Promise<Reply<Name>> {
  const { port1: answer, port2 } = new MessageChannel();
  const waiting = new AbortController();
  let timer: ReturnType<typeof setTimeout>;
  return new Promise<Reply<Name>>((resolve, reject) => {
    timer = setTimeout(() => reject(new NoAnswer(`${name}: no answer`)), longPatience[name] ?? patience);
    answer.onmessage = ({ data }: MessageEvent<Answer>) => ('error' in data ? reject(new Error(data.error)) : resolve(data.result as Reply<Name>));
    worker.addEventListener('error', ({ message }: Partial<ErrorEvent>) => reject(new NoAnswer(message || 'no worker')), { signal: waiting.signal });
    worker.postMessage([name, ...args], [port2]);
  }).finally(() => {
    clearTimeout(timer);
    waiting.abort();
    answer.close();
  });
}
