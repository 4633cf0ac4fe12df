/** What has come since the last event, the oldest first. */
export interface WebSocketMessage {
  socket: number;
  texts: readonly string[];
}

/** The other side has ended the connection, or it broke. */
export interface WebSocketEnd {
  socket: number;
  code: number;
  /** What broke it; empty when it was ended in good order. */
  reason: string;
}

export interface WebSocketAddress {
  url: string;
  protocol?: string;
  /** Milliseconds until the connection stands; 15,000 when absent. */
  timeout?: number;
}

/** A lasting line to a server. What it brings is told by the events `webSocket.message` and `webSocket.end`. */
export interface WebSocketPlatform {
  /** Answers the connection's number, once it stands; fails with "CONNECT_TIMEOUT" or "NO_CONNECTION". */
  open(address: WebSocketAddress): Promise<number>;
  send(socket: number, text: string): Promise<void>;
  /** Says farewell with this code; nothing is told of the connection any more. */
  close(socket: number, code?: number): Promise<void>;
}
