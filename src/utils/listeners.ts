import { debugLog } from './debug-logger';

/** Those who hear of an event. Nobody waits for them, and one that fails harms no other. */
export class Listeners<Event> {
  private readonly listeners = new Set<(event: Event) => unknown>();

  /** Answers how to stop listening. */
  listen(listener: (event: Event) => unknown): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  tell(event: Event): void {
    for (const listener of this.listeners) {
      void Promise.resolve(event)
        .then(listener)
        .catch((error: unknown) => debugLog(`⚠️ ${this.constructor.name}: ${String(error)}`));
    }
  }
}
