/*
 * Sends the page's HTTP requests with Node's own clients and answers with status, headers and
 * either the body or a file written to the disk. HttpHost holds what requests share, the files and
 * the kept connections, and makes one Exchange for each request. The exchange builds the body,
 * opens the certificate, sends, follows redirects by asking again with one fewer allowed, then
 * reads the answer through a chain that restarts the timer, counts progress, unpacks and limits.
 * One abort signal and one timer serve it from start to end, and failures leave it as a HostError
 * with a code.
 */
import { Agent, type ClientRequest, type IncomingMessage, request as requestPlain } from 'node:http';
import { Agent as SecureAgent, request as requestSecure } from 'node:https';
import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { createSecureContext, type TLSSocket } from 'node:tls';
import { constants, createBrotliDecompress, createGunzip } from 'node:zlib';
import { type HttpFailure, type HttpPlatform, type HttpProgress, type HttpRequest, type HttpResponse, type HttpTimeouts, isPrivateLine, wasNeverSent } from '../src/platform/http';
import { type FilesHost, replaceFile } from './files';
import { HostError } from './host-error';
import { type HttpBody, multipartBody, plainBody } from './http-body';

/**
 * In milliseconds. The time to send covers the whole body, from the connection on; the time to
 * receive starts again with each chunk, so a slow download may last longer than that.
 */
const usualTimeouts: HttpTimeouts = { connect: 15_000, send: 60_000, receive: 60_000 };

/** Connections are kept for the next request, but for less long than servers keep theirs. */
const kept = { keepAlive: true, timeout: 4000 };

/** Some servers refuse whoever doesn't name their program. */
const program = 'tamsu-till';

const usualLimits = { inMemory: 100_000_000, saved: 2_000_000_000 };

/** Lenient at the end: an answer that calls itself packed can be empty. */
const decoders: Record<string, () => NodeJS.ReadWriteStream> = {
  gzip: () => createGunzip({ finishFlush: constants.Z_SYNC_FLUSH }),
  br: () => createBrotliDecompress({ finishFlush: constants.BROTLI_OPERATION_FLUSH }),
};

/** HTTP for the page, which could not reach other machines itself. */
export class HttpHost implements HttpPlatform {
  private readonly agents = { plain: new Agent(kept), secure: new SecureAgent(kept) };
  private readonly running = new Set<Exchange>();

  constructor(
    private readonly files: FilesHost,
    private readonly onProgress: (progress: HttpProgress) => void,
  ) {}

  async request(request: HttpRequest): Promise<HttpResponse> {
    const exchange = new Exchange(request, this.files, this.agents, this.onProgress);
    this.running.add(exchange);
    try {
      return await exchange.run();
    } finally {
      this.running.delete(exchange);
    }
  }

  async cancel(id: string): Promise<void> {
    for (const exchange of this.running) if (exchange.request.id === id) exchange.end('CANCELLED', 'the request was cancelled');
  }

  /** Ends what is running; nobody is there any more to hear of it. */
  release(): void {
    for (const exchange of this.running) exchange.end('CANCELLED', 'the page has gone');
    this.agents.plain.destroy();
    this.agents.secure.destroy();
  }
}

/** One request, with the redirects that it leads to. */
class Exchange {
  /**
   * Serves the whole exchange, redirects included. Its reason is the HostError to report; as a
   * signal aborts just once, the first cause stays.
   */
  private readonly abort = new AbortController();
  private patience: NodeJS.Timeout | undefined;
  /** Whether a server was there that can have received something. */
  private connected = false;
  private certificate: { pfx: Buffer; passphrase: string } | undefined;
  private readonly timeouts: HttpTimeouts;

  constructor(
    readonly request: HttpRequest,
    private readonly files: FilesHost,
    private readonly agents: { plain: Agent; secure: SecureAgent },
    private readonly onProgress: (progress: HttpProgress) => void,
  ) {
    this.timeouts = { ...usualTimeouts, ...request.timeouts };
  }

  async run(): Promise<HttpResponse> {
    const { url, method, headers = {}, body, multipart, redirects = 5 } = this.request;
    try {
      const content = multipart ? await multipartBody(multipart, this.files) : body === undefined ? undefined : plainBody(body);
      this.certificate = await this.readCertificate();
      return await this.exchange({ url: new URL(url), method, headers: lowerCased(headers), body: content }, redirects);
    } catch (error) {
      // After an abort, the error caught here is merely how some stream noticed it; the reason of
      // the signal tells the cause, such as a timeout.
      const failure = this.abort.signal.aborted ? (this.abort.signal.reason as HostError) : this.failureOf(error as NodeJS.ErrnoException);
      // Where a redirect leads to nobody, the first server has acted all the same.
      throw this.connected && wasNeverSent(failure) ? new HostError('CONNECTION', failure.message) : failure;
    } finally {
      clearTimeout(this.patience);
      // An answer can come before all was sent; what is left is not.
      this.abort.abort();
    }
  }

  end(code: HttpFailure, message: string): void {
    this.abort.abort(new HostError(code, message));
  }

  private async exchange(message: Message, redirects: number): Promise<HttpResponse> {
    const answer = await this.send(message);
    const next = redirects > 0 && redirected(message, answer);
    if (next) {
      // Drains the body that nobody reads, so that the connection becomes free for the next
      // request.
      answer.resume();
      return this.exchange(next, redirects - 1);
    }
    const status = answer.statusCode!;
    // Node gives set-cookie as a list, which becomes one text joined by commas. The
    // content-encoding stays as it was sent, though the body is already unpacked.
    const headers = Object.fromEntries(Object.entries(answer.headers).map(([name, value]) => [name, String(value)]));
    const { saveTo, limit } = this.request;
    // From 300 on, the body stays in memory even when a file was asked for, so an error page
    // cannot replace an earlier download.
    if (!saveTo || status >= 300) return { status, headers, body: await buffer(limited(this.received(answer), limit ?? usualLimits.inMemory)) };
    await replaceFile(this.files.resolve(saveTo), limited(this.received(answer), limit ?? usualLimits.saved));
    return { status, headers, body: new Uint8Array() };
  }

  /** Read and opened first, so that a wrong password is told as such. */
  private async readCertificate(): Promise<{ pfx: Buffer; passphrase: string } | undefined> {
    const { certificate } = this.request;
    if (!certificate) return undefined;
    const opened = { pfx: Buffer.from(await this.files.readBytes(certificate.file)), passphrase: certificate.password };
    try {
      // The context itself is thrown away. A file packed with methods that are no longer supported
      // gets its own code; other errors, such as that of a wrong password, go on unchanged.
      createSecureContext(opened);
    } catch (error) {
      const { code, message } = error as NodeJS.ErrnoException;
      throw code === 'ERR_CRYPTO_UNSUPPORTED_OPERATION' ? new HostError('OLD_CERTIFICATE', message) : error;
    }
    return opened;
  }

  private send({ url, method, headers, body }: Message): Promise<IncomingMessage> {
    const { connect, send, receive } = this.timeouts;
    const { signal } = this.abort;
    return new Promise((resolve, reject) => {
      const secure = url.protocol === 'https:';
      // Later entries win: the request's headers replace the usual ones, and the body's own length
      // and type replace the request's. This works only with names in small letters, or two
      // spellings would stand side by side.
      const options = { method, signal, headers: { 'user-agent': program, 'accept-encoding': 'gzip, br', ...headers, ...body?.headers } };
      // Only the server that was asked learns who the till is, not one that it names.
      const certificate = url.origin === new URL(this.request.url).origin ? this.certificate : undefined;
      const outgoing = secure ? requestSecure(url, { ...options, ...certificate, agent: this.agents.secure }) : requestPlain(url, { ...options, agent: this.agents.plain });
      const connected = () => {
        this.connected = true;
        this.wait('SEND_TIMEOUT', send);
      };
      this.wait('CONNECT_TIMEOUT', connect);
      // A kept connection sends no connect event again, so it counts as connected at once; waiting
      // for one would let the connect timer end a healthy request. With https, the handshake
      // belongs to connecting.
      outgoing.once('socket', (socket) => (outgoing.reusedSocket ? connected() : socket.once(secure ? 'secureConnect' : 'connect', connected)));
      outgoing.once('finish', () => this.wait('RECEIVE_TIMEOUT', receive));
      outgoing.once('response', (answer) => {
        this.wait('RECEIVE_TIMEOUT', receive);
        resolve(answer);
      });
      // The listener stays after the answer has come: reject does nothing then, but an error event
      // without a listener would end the process.
      outgoing.on('error', (error) => reject(certificateFailure(outgoing, error) ?? error));
      if (body) pipeline(Readable.from(this.counted(body.chunks(), 'send', body.length), { objectMode: false }), outgoing, { signal }).catch(reject);
      else outgoing.end();
    });
  }

  /** The body as it was before its sender compressed it. */
  private received(answer: IncomingMessage): AsyncIterable<Uint8Array> {
    // Counted before unpacking, because content-length is that of the packed bytes. Without this
    // header, the total told is 0.
    const arriving = this.counted(this.patiently(answer), 'receive', Number(answer.headers['content-length'] ?? 0));
    const decoder = decoders[answer.headers['content-encoding'] ?? '']?.();
    if (!decoder) return arriving;
    // The pipeline destroys the decoder with the error, so whoever reads it still hears of it;
    // only the promise's own rejection is dropped.
    pipeline(arriving, decoder).catch(() => undefined);
    return decoder as unknown as AsyncIterable<Uint8Array>;
  }

  private async *patiently(answer: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
    for await (const chunk of answer) {
      this.patience?.refresh();
      yield chunk;
    }
  }

  private async *counted(chunks: AsyncIterable<Uint8Array>, direction: HttpProgress['direction'], total: number): AsyncGenerator<Uint8Array> {
    const { id } = this.request;
    let done = 0;
    let told = 0;
    for await (const chunk of chunks) {
      yield chunk;
      done += chunk.length;
      // At most one event in 100 ms, except that the one that reaches the total is told at once.
      // As told begins at 0, the first chunk is told, too.
      if (!id || (done !== total && Date.now() - told < 100)) continue;
      told = Date.now();
      this.onProgress({ id, direction, done, total });
    }
  }

  private failureOf(error: NodeJS.ErrnoException): HostError {
    if (error instanceof HostError) return error;
    // Codes of the network, the HTTP parser and TLS. ECONNREFUSED matches, and means NO_CONNECTION
    // where no server was reached before; ENOENT, as for a missing file to upload, does not match
    // and becomes OTHER.
    const onTheLine = /^(E(CONN|HOST|NET|ADDR|AI_|NOTFOUND|PIPE|PROTO|TIMEDOUT)|HPE_|ERR_(SSL|TLS|STREAM_PREMATURE_CLOSE))/.test(error.code ?? '');
    const code: HttpFailure = !onTheLine ? 'OTHER' : this.connected ? 'CONNECTION' : 'NO_CONNECTION';
    return new HostError(code, error.message || String(error.code));
  }

  private wait(code: HttpFailure, milliseconds: number): void {
    clearTimeout(this.patience);
    this.patience = setTimeout(() => this.end(code, `no progress within ${milliseconds} ms`), milliseconds);
  }
}

interface Message {
  url: URL;
  method: HttpRequest['method'];
  /** By their names in small letters. */
  headers: Record<string, string>;
  body: HttpBody | undefined;
}

const lowerCased = (headers: Record<string, string>): Record<string, string> =>
  Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]));

/**
 * The request that a redirect asks for. Another server does not get the first one's credentials, and a body that
 * nobody could read, as that of a login, is not sent again where anybody can.
 */
function redirected({ url, method, headers, body }: Message, { statusCode = 0, headers: { location } }: IncomingMessage): Message | null {
  if (!location || ![301, 302, 303, 307, 308].includes(statusCode)) return null;
  const target = new URL(location, url);
  const allowed = target.origin === url.origin ? headers : without(headers, 'authorization', 'cookie');
  // A POST with 302 becomes a GET, but a DELETE with 302 stays a DELETE; 303 makes a GET of a PUT,
  // too, and leaves HEAD alone. 307 and 308 keep method and body.
  const becomesGet = statusCode === 303 ? method !== 'HEAD' : statusCode < 303 && method === 'POST';
  if (!becomesGet && body && isPrivateLine(url) && !isPrivateLine(target)) return null;
  if (!becomesGet) return { url: target, method, headers: allowed, body };
  return { url: target, method: 'GET', headers: without(allowed, 'content-type', 'content-length'), body: undefined };
}

const without = (headers: Record<string, string>, ...names: string[]): Record<string, string> =>
  Object.fromEntries(Object.entries(headers).filter(([name]) => !names.includes(name)));

/**
 * Node notes on the socket why it refused a server's certificate. The codes of such errors differ
 * from cause to cause, so this note is asked instead; there may be no socket at all.
 */
function certificateFailure({ socket }: ClientRequest, { message }: Error): HostError | null {
  return (socket as TLSSocket | null)?.authorizationError ? new HostError('BAD_CERTIFICATE', message) : null;
}

/** A few packed megabytes can unpack to more than the machine has. */
async function* limited(content: AsyncIterable<Uint8Array>, limit: number): AsyncGenerator<Uint8Array> {
  let length = 0;
  for await (const chunk of content) {
    // Added up before the chunk is passed on, so the reader never gets more than the limit;
    // exactly the limit is still allowed.
    length += chunk.length;
    if (length > limit) throw new HostError('OTHER', `the answer is longer than ${limit} bytes`);
    yield chunk;
  }
}
