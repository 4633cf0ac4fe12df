import { makeAutoObservable, reaction } from 'mobx';
import { platform } from '../../platform';
import type { WebSocketEnd, WebSocketMessage } from '../../platform/web-socket';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { serverUrl } from '../../utils/http';
import { pause } from '../../utils/pause';
import { shared } from '../../utils/registry';
import { Turns } from '../../utils/turns';
import { DeviceService } from '../device/device-service';
import { StorageService } from '../session/storage-service';
import { later } from '../shell/later';
import { NetworkManager } from '../sync/network-manager';

export type WebSocketStatus = 'disconnected' | 'connecting' | 'connected' | 'reconnecting' | 'error';

const handshakeWithin = 60_000;
const pingEvery = 30_000;
const quickAttempts = 10;
/** After those, in milliseconds: a server that is away for long is not to be troubled, and still comes back. */
const slowAttempts = 300_000;

/** What a login fetches by itself has begun by then: whether anything is missing can't be told before. */
const firstQuestionAfter = 5000;

/** Milliseconds for which messages are read without a pause: the cashier works on. */
const atOnce = 5;

/** The till goes away: the server need not wait for it. */
const goingAway = 1001;

/**
 * The line on which the merchant back-end tells what has changed there, for as long as a session lasts. What it tells is
 * worked on in `push-events.ts`. Besides, it announces changes that lie in no table: who shows such data watches `changes`.
 */
export class WebSocketService {
  status: WebSocketStatus = 'disconnected';
  changes = 0;
  private socket: number | null = null;
  /** What belongs to the session: nothing while there is none. */
  private endings: (() => void)[] = [];
  /** What the newest line has shown the server. */
  private token = '';
  /** Names the newest try: what an earlier one still brings is not wanted. */
  private attempt = {};
  private attemptCount = 0;
  private retry: ReturnType<typeof setTimeout> | undefined;
  private heartbeat: ReturnType<typeof setInterval> | undefined;
  private question: ReturnType<typeof setTimeout> | undefined;
  private readonly reading = new Turns();
  /** Fetched once: the server can tell thousands of things at a time. */
  private events: ReturnType<typeof later.push> | undefined;
  /** There was a time in this session in which the server could not tell anything. */
  private wasAway = false;

  constructor() {
    makeAutoObservable<this, 'socket' | 'endings' | 'token' | 'attempt' | 'attemptCount' | 'retry' | 'heartbeat' | 'question' | 'events' | 'reading' | 'wasAway'>(
      this,
      { socket: false, endings: false, token: false, attempt: false, attemptCount: false, retry: false, heartbeat: false, question: false, events: false, reading: false, wasAway: false },
      { deep: false, autoBind: true },
    );
  }

  notifyListeners(): void {
    this.changes += 1;
  }

  /** With each login. A line that stands stays; one that was given up is tried anew. */
  async initialize(): Promise<void> {
    if (!this.endings.length) {
      this.wasAway = false;
      this.endings = [
        platform.on('webSocket.message', this.onMessage),
        platform.on('webSocket.end', this.onDisconnected),
        reaction(() => shared(NetworkManager).isOnline, (isOnline) => isOnline && void this.renew()),
      ];
    }
    this.attemptCount = 0;
    await this.connect();
  }

  /** Never fails: what goes wrong leads to another attempt. */
  async connect(): Promise<void> {
    if (!this.endings.length || this.status === 'connecting' || this.status === 'connected') return;
    clearTimeout(this.retry);
    this.status = 'connecting';
    const attempt = (this.attempt = {});
    let socket: number | null = null;
    try {
      const data = await readLogin();
      socket = await platform.webSocket.open({ url: serverUrl('/ws').replace(/^http/, 'ws'), protocol: 'websocket', timeout: handshakeWithin });
      if (attempt !== this.attempt) return void platform.webSocket.close(socket, goingAway).catch(() => undefined);
      this.socket = socket;
      this.token = data.token;
      await platform.webSocket.send(socket, JSON.stringify({ event: 'auth', data }));
      if (attempt !== this.attempt) return;
      this.status = 'connected';
      this.attemptCount = 0;
      this.heartbeat = setInterval(() => void this.send({ event: 'ping' }), pingEvery);
      const { catchUp } = await this.work();
      if (attempt !== this.attempt) return;
      const { wasAway } = this;
      this.wasAway = false;
      this.question = setTimeout(() => void catchUp({ wasAway }), wasAway ? 0 : firstQuestionAfter);
    } catch (error) {
      if (attempt !== this.attempt) return;
      debugLog(`⚠️ [推送] 连接失败 - ${errorText(error)}`);
      this.hangUp();
      this.status = 'error';
      this.scheduleReconnect();
    }
  }

  /** The server refuses the token that the line has sent, and may hang up with it. Whoever has logged in since has another one; without that the line ends. */
  async heedRefusal(): Promise<void> {
    const { token: refused } = this;
    const token = await shared(StorageService).getToken().catch(() => null);
    if (refused !== this.token) return;
    await (token && token !== refused ? this.renew() : this.disconnect());
  }

  /** For good: until the next login nothing is tried again. */
  async disconnect(): Promise<void> {
    for (const end of this.endings.splice(0)) end();
    clearTimeout(this.retry);
    this.status = 'disconnected';
    await this.hangUp();
  }

  dispose(): void {
    void this.disconnect();
  }

  /** For a line that seems to stand: it can have died unnoticed while the network was away, or the server has refused it. */
  private async renew(): Promise<void> {
    this.attemptCount = 0;
    if (this.status === 'connecting') return;
    this.wasAway = true;
    void this.hangUp();
    this.status = 'disconnected';
    await this.connect();
  }

  private hangUp(): Promise<void> {
    const { socket } = this;
    clearInterval(this.heartbeat);
    clearTimeout(this.question);
    this.socket = null;
    this.attempt = {};
    return socket === null ? Promise.resolve() : platform.webSocket.close(socket, goingAway).catch(() => undefined);
  }

  private scheduleReconnect(): void {
    this.wasAway = true;
    clearTimeout(this.retry);
    if (this.attemptCount >= quickAttempts) {
      debugLog(`⚠️ [推送] 达到最大重连次数(${quickAttempts})，稍后再试`);
      this.retry = setTimeout(this.connect, slowAttempts);
      return;
    }
    this.attemptCount += 1;
    this.status = 'reconnecting';
    this.retry = setTimeout(this.connect, Math.min(3 * this.attemptCount, 30) * 1000);
  }

  private async send(frame: object): Promise<void> {
    if (this.socket === null) return;
    await platform.webSocket.send(this.socket, JSON.stringify(frame)).catch((error: unknown) => debugLog(`⚠️ [推送] 发送失败: ${errorText(error)}`));
  }

  private onMessage({ socket, texts }: WebSocketMessage): void {
    if (socket !== this.socket) return;
    this.reading.take(() => this.read(socket, texts)).catch((error: unknown) => debugLog(`❌ [推送] ${errorText(error)}`));
  }

  private async read(socket: number, texts: readonly string[]): Promise<void> {
    const { takeMessage } = await this.work();
    let start = performance.now();
    for (const text of texts) {
      if (socket !== this.socket) return;
      takeMessage(text);
      if (performance.now() - start < atOnce) continue;
      await pause();
      start = performance.now();
    }
  }

  private work(): ReturnType<typeof later.push> {
    return (this.events ??= later.push());
  }

  private onDisconnected({ socket, code, reason }: WebSocketEnd): void {
    if (socket !== this.socket) return;
    debugLog(`⚠️ [推送] 连接已断开 (${code}) ${reason}`);
    void this.hangUp();
    this.status = reason ? 'error' : 'disconnected';
    this.scheduleReconnect();
  }
}

/** Who listens, and for whom. */
async function readLogin(): Promise<{ merchant_id: string; device_id: string; token: string }> {
  const storage = shared(StorageService);
  const [merchant_id, token] = await Promise.all([storage.getMerchantId(), storage.getToken()]);
  if (!merchant_id || !token) throw new Error('缺少认证信息');
  return { merchant_id, device_id: await shared(DeviceService).getDeviceCode(), token };
}
