import { makeAutoObservable } from 'mobx';

export type SyncState = 'idle' | 'syncing' | 'success' | 'error' | 'partialSuccess';

/** Sends what waits in the queue and fetches what the server has, whenever the server can be reached. */
export class SyncManager {
  state: SyncState = 'idle';
  /** Rows done, and rows in total, of the running upload. */
  progress = { current: 0, total: 0 };

  constructor() {
    makeAutoObservable(this, {}, { deep: false });
  }

  async initialize(): Promise<void> {}

  dispose(): void {}
}
