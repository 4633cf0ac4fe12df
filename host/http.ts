import type { HttpPlatform, HttpProgress, HttpRequest, HttpResponse } from '../src/platform/http';
import { Agent, request as send } from 'undici';
import type { FilesHost } from './files';
import { HostError } from './host-error';

/** HTTP for the page, which could not reach other machines itself. */
export class HttpHost implements HttpPlatform {
  private readonly running = new Map<string, AbortController>();

  constructor(
    readonly files: FilesHost,
    readonly onProgress: (progress: HttpProgress) => void,
  ) {}

  async request({ method, url, headers, body, timeouts = {} }: HttpRequest): Promise<HttpResponse> {
    const dispatcher = new Agent({ connect: { timeout: timeouts.connect ?? 15_000 } });
    try {
      const answer = await send(url, { method, headers, body, dispatcher, headersTimeout: timeouts.receive, bodyTimeout: timeouts.receive });
      return {
        status: answer.statusCode,
        headers: Object.fromEntries(Object.entries(answer.headers).map(([name, value]) => [name, String(value)])),
        body: new Uint8Array(await answer.body.arrayBuffer()),
      };
    } catch (error) {
      throw new HostError('CONNECTION', String(error));
    } finally {
      void dispatcher.close();
    }
  }

  async cancel(id: string): Promise<void> {
    this.running.get(id)?.abort();
  }
}
