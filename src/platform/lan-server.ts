export interface LanRequest {
  /** By this it is answered. */
  request: number;
  /** The server that it came to. */
  port: number;
  method: string;
  /** Path and query, as sent. */
  url: string;
  headers: Record<string, string>;
  /** Who asks. */
  address: string;
}

export interface LanAnswer {
  status: number;
  headers?: Record<string, string>;
  body?: string | Uint8Array;
  /** Whether more of the body follows, by `append`. */
  isOpen?: boolean;
}

/** Lets the other tills of the shop ask something of this one. Their requests are told by the event `lanServer.request`; bodies are not read. */
export interface LanServerPlatform {
  /** Opens the port to the shop's network; fails with "EADDRINUSE" where another program has it. Answers the port, a free one for 0. */
  open(port: number): Promise<number>;
  answer(request: number, answer: LanAnswer): Promise<void>;
  /** The next part of an answer that was left open; without one it is complete. Answers whether somebody still listens. */
  append(request: number, part?: Uint8Array): Promise<boolean>;
  /** Breaks off what is not answered yet. */
  close(port: number): Promise<void>;
}
