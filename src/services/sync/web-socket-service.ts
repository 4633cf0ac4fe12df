import { makeAutoObservable } from 'mobx';

export type WebSocketStatus = 'disconnected' | 'connecting' | 'connected' | 'reconnecting' | 'error';

export const webSocketStatusLabels: Readonly<Record<WebSocketStatus, string>> = {
  disconnected: '未连接',
  connecting: '连接中',
  connected: '已连接',
  reconnecting: '重连中',
  error: '错误',
};

/** Tells the screens that the data has changed, from wherever: they watch `changes` and read anew. */
export class WebSocketService {
  status: WebSocketStatus = 'disconnected';
  changes = 0;

  constructor() {
    makeAutoObservable(this, {}, { deep: false, autoBind: true });
  }

  notifyListeners(): void {
    this.changes += 1;
  }
}
