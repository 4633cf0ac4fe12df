import type { DatabaseConnection } from '../../database/connection';
import { database } from '../../database/database-helper';
import { platform } from '../../platform';
import type { HttpRequest, HttpResponse } from '../../platform/http';
import { epochSeconds } from '../../utils/local-time';

/** The run was told to stop, or the till has gone over to another merchant. */
export class RunEndedError extends Error {
  override readonly name = 'RunEndedError';
  constructor() {
    super('同步已中止');
  }
}

/**
 * One conversation with the server about the data of one merchant. It keeps to the connection that was open
 * when it began: after a change of merchant nothing of it can reach the other merchant's file.
 */
export class SyncRun {
  /** In seconds, as in the queue. */
  readonly beganAt = epochSeconds();
  /** When the server last answered it, by the page's clock: as long as that moves, the run gets on. */
  lastAnswerAt = 0;
  private connectionAtStart: DatabaseConnection | null = null;
  private senderAtStart = '';
  private cancelled = false;
  private readonly requests = new Set<string>();

  private constructor(
    readonly merchantId: number,
    /** The same id as the merchant logged in with it. */
    readonly merchantText: string,
  ) {}

  /** For the merchant of this moment; null when there is none whose id is a number. */
  static forCurrentMerchant(): SyncRun | null {
    const { currentMerchantIdInt: id, currentMerchantIdStr: text } = database();
    return id === null || text === null ? null : new SyncRun(id, text);
  }

  async begin(): Promise<void> {
    this.connectionAtStart = await database().database();
    this.senderAtStart = await senderName();
    this.check();
  }

  get connection(): DatabaseConnection {
    if (!this.connectionAtStart) throw new RunEndedError();
    return this.connectionAtStart;
  }

  /** Names this till, so that the server can tell a repetition from another till's change. */
  get sender(): string {
    return this.senderAtStart;
  }

  get isLive(): boolean {
    return !this.cancelled && !!this.connectionAtStart?.isOpen && database().isInitialized && database().currentMerchantIdInt === this.merchantId;
  }

  /** Whether the file that it began with is no longer the till's: it can only end. */
  get isCutOff(): boolean {
    return this.connectionAtStart !== null && !this.isLive;
  }

  /** Ends the run at its next step, and what it is waiting for at once. */
  cancel(): void {
    this.cancelled = true;
    for (const id of this.requests) void platform.http.cancel(id).catch(() => undefined);
  }

  async request(request: HttpRequest): Promise<HttpResponse> {
    const id = crypto.randomUUID();
    this.requests.add(id);
    try {
      const response = await platform.http.request({ ...request, id });
      this.lastAnswerAt = performance.now();
      return response;
    } catch (error) {
      this.check();
      throw error;
    } finally {
      this.requests.delete(id);
    }
  }

  /** To be called wherever a wait has passed and the run goes on to speak or to write. */
  check(): void {
    if (!this.isLive) throw new RunEndedError();
  }
}

async function senderName(): Promise<string> {
  const known = platform.preferences.getString('sync_sender');
  if (known) return known;
  const name = crypto.randomUUID();
  await platform.preferences.setString('sync_sender', name);
  return name;
}
