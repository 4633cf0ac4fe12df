import type { Server } from 'node:http';
import { WebSocket, WebSocketServer } from 'ws';
import type { Backend } from './backend';
import { demoMerchant } from './logins';
import type { Fields } from './records';

/** The lines on which tills hear what has changed in their shop. */
export class DemoPush {
  /** Every frame that tills have sent, the oldest first. */
  readonly heard: Fields[] = [];
  /** The codes with which tills have left. */
  readonly farewells: number[] = [];
  /** Answers nobody any more, and tells nothing. */
  isSilent = false;
  /** With the merchant for whom each till listens; none before it has said so. */
  private readonly lines = new Map<WebSocket, string>();

  constructor(private readonly backend: Backend) {}

  listenOn(server: Server): void {
    new WebSocketServer({ server, path: '/ws' }).on('connection', (line) => {
      this.lines.set(line, '');
      line.on('message', (text) => this.answer(line, JSON.parse(String(text)) as Fields));
      line.on('close', (code) => {
        this.lines.delete(line);
        this.farewells.push(code);
      });
    });
  }

  /** How many tills of a shop listen. */
  listeners(merchantId: string = demoMerchant.merchantId): number {
    return [...this.lines.values()].filter((id) => id === merchantId).length;
  }

  tell(event: string, data?: unknown, merchantId: string = demoMerchant.merchantId): void {
    if (this.isSilent) return;
    for (const [line, id] of this.lines) if (id === merchantId) send(line, event, data);
  }

  /** As when a cable is pulled. */
  cut(): void {
    for (const line of this.lines.keys()) line.terminate();
  }

  private answer(line: WebSocket, frame: Fields): void {
    this.heard.push(frame);
    if (this.isSilent) return;
    if (frame.event === 'ping') return send(line, 'pong');
    const { merchant_id, token } = frame.data as Fields;
    if (this.backend.shopOf(String(token))?.id !== String(merchant_id)) return send(line, 'auth:failed', { message: '登录已过期' });
    this.lines.set(line, String(merchant_id));
    send(line, 'auth:success');
  }
}

const send = (line: WebSocket, event: string, data?: unknown): void => line.send(JSON.stringify({ event, data }));
