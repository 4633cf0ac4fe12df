export interface TcpAddress {
  host: string;
  port: number;
  /** Milliseconds until the connection stands; 5000 when absent. */
  timeout?: number;
}

/** How a connection failed; the `code` of the error that is thrown. "NO_CONNECTION": it never stood. */
export type TcpFailure = 'CONNECT_TIMEOUT' | 'NO_CONNECTION' | 'SEND_TIMEOUT' | 'CONNECTION';

export interface TcpData {
  connection: number;
  data: Uint8Array;
}

/** The other side has ended the connection, or it broke: nothing comes any more. */
export interface TcpEnd {
  connection: number;
  /** What broke it; empty when the other side ended it in good order. */
  reason: string;
}

/** Connections to printers, scales and other devices of the shop. What arrives is told by the events `tcp.data` and `tcp.end`. */
export interface TcpPlatform {
  /** Answers the connection's number, once it stands. */
  connect(address: TcpAddress): Promise<number>;
  /** Returns once the system has taken all of it for the network; fails when nothing moves for `patience` milliseconds (10,000 when absent). */
  write(connection: number, data: Uint8Array, patience?: number): Promise<void>;
  /** Sends what is left, then ends the connection; returns once the other side has ended it too, after two seconds at the latest. One that has ended already is not an error. */
  close(connection: number): Promise<void>;
}
