import { platform } from '../../platform';

/** Milliseconds after which a start that was accepted counts as done: not every library tells its end. */
const patience = 15_000;

/** Starts and ends the terminal's recognition library. This tells by itself when it is ready, and when it no longer is. */
export class TuvoNativeBridge {
  isInitialized = false;
  private starting: Promise<boolean> | null = null;
  private readonly listeners = new Set<(isReady: boolean) => void>();
  readonly dispose = platform.on('tuvo.onInit', ({ code, isReady }) => {
    this.isInitialized = isReady || (code === 0 && this.starting !== null);
    for (const listener of this.listeners) listener(this.isInitialized);
  });

  /** Whoever asks during a start waits for the same one. Throws where there is no such library, or where it fails. */
  async initialize(openCamera: boolean): Promise<boolean> {
    if (this.isInitialized) return true;
    this.starting ??= this.start(openCamera).finally(() => (this.starting = null));
    return this.starting;
  }

  async release(): Promise<void> {
    await platform.tuvo.release();
    this.isInitialized = false;
  }

  /** Answers how to listen no more. */
  onInit(listener: (isReady: boolean) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  private async start(openCamera: boolean): Promise<boolean> {
    let stop: () => void = () => undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;
    try {
      const told = new Promise<boolean>((resolve) => (stop = this.onInit(resolve)));
      if ((await platform.tuvo.initialize({ openCamera })) !== true) return false;
      const silent = new Promise<boolean>((resolve) => (timer = setTimeout(() => resolve(true), patience)));
      return (this.isInitialized = await Promise.race([told, silent]));
    } finally {
      stop();
      clearTimeout(timer);
    }
  }
}
