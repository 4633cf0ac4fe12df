export interface HttpTimeouts {
  /** Milliseconds until the connection stands. */
  connect: number;
  /** Milliseconds until the whole request is sent. */
  send: number;
  /** Milliseconds of silence while the answer is awaited or read. */
  receive: number;
}

export interface MultipartPart {
  name: string;
  /** A plain field. */
  text?: string;
  /** A file of the till's own folder, sent under its own name unless `fileName` is given. */
  file?: string;
  /** Content held in memory, sent as a file. */
  bytes?: Uint8Array;
  fileName?: string;
  contentType?: string;
}

export interface HttpRequest {
  method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE' | 'HEAD';
  url: string;
  headers?: Record<string, string>;
  body?: string | Uint8Array;
  multipart?: MultipartPart[];
  timeouts?: Partial<HttpTimeouts>;
  /** Redirects followed at the most; 5 when absent. */
  redirects?: number;
  /** Saves the body of an answer below 300 to this path, through a temporary file, instead of returning it. */
  saveTo?: string;
  /** Bytes of the answer, unpacked, beyond which it is given up; 100 MB when absent, 2 GB for one that is saved. */
  limit?: number;
  /** By this the till shows a server who it is: a PKCS#12 file of the till's own folder, and the password that opens it. */
  certificate?: { file: string; password: string };
  /** Names the request, for `cancel` and for the `http.progress` event. */
  id?: string;
}

/** Every status is an answer, with its raw body; only a failure of the transport throws, with an `HttpFailure` as its code. */
export interface HttpResponse {
  status: number;
  headers: Record<string, string>;
  body: Uint8Array;
}

/**
 * How a request without an answer failed; the `code` of the error that is thrown. "NO_CONNECTION": no line to the
 * server ever stood. "CONNECTION": the line broke, and nobody knows what the server had received by then.
 */
export type HttpFailure =
  | 'CONNECT_TIMEOUT'
  | 'NO_CONNECTION'
  | 'SEND_TIMEOUT'
  | 'RECEIVE_TIMEOUT'
  | 'BAD_CERTIFICATE'
  /** The till's own is locked in a way that is no longer safe, and that its host can't open. */
  | 'OLD_CERTIFICATE'
  | 'CONNECTION'
  | 'CANCELLED'
  | 'OTHER';

const neverSent = new Set<unknown>(['CONNECT_TIMEOUT', 'NO_CONNECTION', 'BAD_CERTIFICATE'] satisfies HttpFailure[]);

/** Whether nothing of the request has left the till, so that its server cannot have acted on it. Any other failure leaves that open. */
export const wasNeverSent = (error: unknown): boolean => error instanceof Error && neverSent.has((error as Error & { code?: unknown }).code);

export interface HttpProgress {
  id: string;
  direction: 'send' | 'receive';
  done: number;
  /** 0 when the length is not known. */
  total: number;
}

export interface HttpPlatform {
  request(request: HttpRequest): Promise<HttpResponse>;
  cancel(id: string): Promise<void>;
}

/** Whether nobody on the way can read what is sent there: the line is encrypted, or ends on this machine. */
export const isPrivateLine = ({ protocol, hostname }: URL): boolean =>
  protocol === 'https:' || (protocol === 'http:' && /^(localhost|127(\.\d+){3}|\[::1\])$/.test(hostname));
