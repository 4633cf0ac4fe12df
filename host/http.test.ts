/*
 * Runs HttpHost against small servers made in the tests and checks answers, redirects, failures,
 * forms and downloads. startHttp gives a test its own folder and a list that collects progress
 * events; serve and listen give the addresses to ask. Most servers choose by the path what to do,
 * so the path of a request names its case. Failures are compared by their code, and downloads also
 * by what is left in the folder.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import type { IncomingMessage } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import { type AddressInfo, createServer as createTcpServer, type Server } from 'node:net';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { gzipSync } from 'node:zlib';
import { expect, onTestFinished, test } from 'vitest';
import type { HttpProgress, HttpRequest } from '../src/platform/http';
import { selfSigned } from '../test/self-signed';
import { serve } from '../test/serve';
import { temporaryFolder } from '../test/till';
import { FilesHost } from './files';
import { HttpHost } from './http';

/**
 * Port 0 lets the system pick a free one, so servers that run at the same time don't collide. The
 * answer has no scheme: the caller puts http or https before it, and the silent server below is
 * asked both ways.
 */
async function listen(server: Server): Promise<string> {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  return `127.0.0.1:${(server.address() as AddressInfo).port}`;
}

function startHttp(): { http: HttpHost; data: string; progress: HttpProgress[] } {
  const data = temporaryFolder();
  const progress: HttpProgress[] = [];
  const http = new HttpHost(new FilesHost(data), (event) => progress.push(event));
  onTestFinished(() => http.release());
  return { http, data, progress };
}

const text = (body: Uint8Array): string => Buffer.from(body).toString();

test('every status is an answer with its raw body, unpacked where its sender packed it', async () => {
  const { address: server } = await serve((request, response) => {
    if (request.url === '/packed') return response.writeHead(200, { 'content-encoding': 'gzip' }).end(gzipSync('零售价'));
    // Says gzip but sends no bytes at all. A strict decoder would take that for data broken off;
    // here it must give an empty body.
    if (request.url === '/empty') return response.writeHead(200, { 'content-encoding': 'gzip' }).end();
    response.writeHead(Number(request.url!.slice(1)), { 'x-shop': '7' }).end(request.method === 'HEAD' ? undefined : Buffer.from([0, 255, 10]));
  });
  const { http } = startHttp();
  expect(await http.request({ method: 'POST', url: `${server}/503` })).toMatchObject({ status: 503, headers: { 'x-shop': '7' }, body: Buffer.from([0, 255, 10]) });
  expect((await http.request({ method: 'DELETE', url: `${server}/404` })).status).toBe(404);
  expect(text((await http.request({ method: 'GET', url: `${server}/packed` })).body)).toBe('零售价');
  expect((await http.request({ method: 'HEAD', url: `${server}/packed` })).status).toBe(200);
  expect((await http.request({ method: 'GET', url: `${server}/empty` })).body).toHaveLength(0);
});

test('a redirect is followed with what its server may know, and only as often as allowed', async () => {
  const seen: unknown[] = [];
  const record = async (request: IncomingMessage): Promise<void> => {
    const { authorization = '', 'content-type': type = '' } = request.headers;
    seen.push([request.method, request.url, authorization, type, (await buffer(request)).toString()]);
  };
  // It runs on another port, and that alone makes it another origin: the POST to /kept below
  // arrives without its authorization but with its body.
  const { address: other } = await serve((request, response) => void record(request).then(() => response.end('other')));
  const { address: server } = await serve((request, response) => {
    const targets: Record<string, [number, string]> = { '/see': [303, '/seen'], '/keep': [307, `${other}/kept`], '/round': [302, '/round'], '/open': [307, 'http://192.0.2.1/'] };
    const [status, location] = targets[request.url!] ?? [200, ''];
    void record(request).then(() => response.writeHead(status, location ? { location } : {}).end());
  });
  const { http } = startHttp();
  const request: HttpRequest = { method: 'POST', url: `${server}/see`, headers: { Authorization: 'Bearer t', 'Content-Type': 'text/plain' }, body: 'x' };
  await http.request(request);
  await http.request({ ...request, url: `${server}/keep` });
  expect(seen).toEqual([
    ['POST', '/see', 'Bearer t', 'text/plain', 'x'],
    ['GET', '/seen', 'Bearer t', '', ''],
    ['POST', '/keep', 'Bearer t', 'text/plain', 'x'],
    ['POST', '/kept', '', 'text/plain', 'x'],
  ]);
  // The redirect itself comes back as the answer, since following it would carry the body from a
  // private line to a public address. Were it followed, the short connect timeout would end in a
  // rejection instead.
  expect((await http.request({ ...request, url: `${server}/open`, timeouts: { connect: 200 } })).status).toBe(307);
  seen.length = 0;
  // Two redirects are allowed: the first request and two followed ones make three, and the third
  // 302 is handed back rather than reported as a failure.
  expect((await http.request({ method: 'GET', url: `${server}/round`, redirects: 2 })).status).toBe(302);
  expect(seen).toHaveLength(3);
});

test('a request without an answer tells how it failed', async () => {
  const { http, data } = startHttp();
  // Accepts connections but never reads or answers. A TLS handshake thus never ends, a body of 20
  // MB gets stuck once the buffers are full, and a plain GET goes out but waits for its answer:
  // three different timeouts from one server.
  const silent = await listen(createTcpServer((socket) => void socket.pause().on('error', () => undefined)));
  const secure = await listen(createSecureServer(selfSigned, (_, response) => void response.end()));
  const { address: half } = await serve((request, response) => {
    // Announces 100 bytes and sends four. After /broken the connection is cut; otherwise it stays
    // open and nothing more comes.
    response.writeHead(200, { 'content-length': 100 }).write('half');
    if (request.url === '/broken') setTimeout(() => response.destroy(), 50);
  });
  const bomb = gzipSync(Buffer.alloc(50_000_000));
  // Paths other than /bomb lead to a port where nobody listens. The first server has had the POST
  // by then, so CONNECTION is expected, not the NO_CONNECTION that a direct request to that port
  // gives.
  const { address: moved } = await serve((request, response) => {
    if (request.url === '/bomb') response.writeHead(200, { 'content-encoding': 'gzip' }).end(bomb);
    else response.writeHead(303, { location: 'http://127.0.0.1:9' }).end();
  });
  const timeouts = { connect: 200, send: 200, receive: 200 };
  const cases: [string, Partial<HttpRequest>][] = [
    ['CONNECT_TIMEOUT', { url: `https://${silent}`, timeouts }],
    ['SEND_TIMEOUT', { url: `http://${silent}`, method: 'POST', body: new Uint8Array(20_000_000), timeouts }],
    ['RECEIVE_TIMEOUT', { url: `http://${silent}`, timeouts }],
    ['RECEIVE_TIMEOUT', { url: `${half}/stalled`, timeouts }],
    ['CONNECTION', { url: `${half}/broken` }],
    ['NO_CONNECTION', { url: 'http://127.0.0.1:9' }],
    ['NO_CONNECTION', { url: 'http://no-such-shop.invalid' }],
    ['CONNECTION', { url: `${moved}/to-nobody`, method: 'POST', body: 'x' }],
    ['OTHER', { url: `${moved}/bomb`, limit: 1_000_000 }],
    ['OTHER', { url: `${moved}/bomb`, limit: 1_000_000, saveTo: 'documents/bomb' }],
    ['BAD_CERTIFICATE', { url: `https://${secure}` }],
    ['OTHER', { url: 'not an address' }],
  ];
  // The cases run side by side. An answer that comes after all is turned into 'answered', which
  // equals none of the codes and so shows up in the comparison.
  const failures = cases.map(([, request]) => http.request({ method: 'GET', url: '', ...request }).then(() => 'answered', ({ code }) => code));
  expect(await Promise.all(failures)).toEqual(cases.map(([code]) => code));
  // One packed answer was being saved when it passed its limit: the folder was made, but the
  // unfinished file in it must be gone.
  expect(readdirSync(join(data, 'documents'))).toEqual([]);

  const cancelled = http.request({ method: 'GET', url: `http://${silent}`, id: 'download' });
  setTimeout(() => void http.cancel('download'), 50);
  await expect(cancelled).rejects.toMatchObject({ code: 'CANCELLED' });
});

test('a form carries files and fields exactly, and tells how far it is', async () => {
  let form = new FormData();
  const { address: server } = await serve(async (request, response) => {
    form = await new Response(await buffer(request), { headers: { 'content-type': request.headers['content-type']! } }).formData();
    response.end();
  });
  const { http, data, progress } = startHttp();
  // Line ends and dashes look like the start of a boundary, and é takes two bytes, so the pattern
  // of six bytes repeats 50,000 times: a length counted in characters would be wrong.
  const picture = Buffer.alloc(300_000, 'é\r\n--');
  mkdirSync(join(data, 'documents'));
  writeFileSync(join(data, 'documents/苹果.jpg'), picture);
  await http.request({
    method: 'POST',
    url: server,
    id: 'upload',
    multipart: [
      { name: 'shop', text: '水果店 "一"\r\n' },
      { name: 'photo', file: 'documents/苹果.jpg', contentType: 'image/jpeg' },
      { name: 'log', bytes: Buffer.from('ok'), fileName: 'a"b\r\n.txt' },
    ],
  });
  expect(form.get('shop')).toBe('水果店 "一"\r\n');
  const photo = form.get('photo') as File;
  expect([photo.name, photo.type, Buffer.from(await photo.arrayBuffer()).equals(picture)]).toEqual(['苹果.jpg', 'image/jpeg', true]);
  expect(await (form.get('log') as File).text()).toBe('ok');
  // Events are thinned out, but the one that reaches the total must be told. That total counts the
  // headings of the parts too, hence more than the picture.
  const last = progress.findLast(({ direction }) => direction === 'send')!;
  expect(last.total).toBeGreaterThan(picture.length);
  expect(last.done).toBe(last.total);
});

test('a download stands whole in its place, or nothing of it does', async () => {
  const content = Buffer.alloc(500_000, 7);
  const { address: server } = await serve((request, response) => {
    if (request.url === '/missing') return response.writeHead(404).end('no such package');
    response.writeHead(200, { 'content-length': content.length });
    if (request.url === '/whole') return response.end(content);
    response.write(content.subarray(0, 200_000), () => response.destroy());
  });
  const { http, data, progress } = startHttp();
  const saveTo = 'support/updates/till.deb';
  const folder = join(data, 'support/updates');
  await expect(http.request({ method: 'GET', url: `${server}/broken`, saveTo })).rejects.toMatchObject({ code: 'CONNECTION' });
  expect(readdirSync(folder)).toEqual([]);

  const answer = await http.request({ method: 'GET', url: `${server}/whole`, saveTo, id: 'update' });
  expect([answer.status, answer.body.length]).toEqual([200, 0]);
  expect(progress.at(-1)).toEqual({ id: 'update', direction: 'receive', done: content.length, total: content.length });

  // Now a whole file stands there. Neither a download that breaks off nor a 404, whose text is
  // answered in memory, may change it or leave something beside it.
  await expect(http.request({ method: 'GET', url: `${server}/broken`, saveTo })).rejects.toMatchObject({ code: 'CONNECTION' });
  expect(text((await http.request({ method: 'GET', url: `${server}/missing`, saveTo })).body)).toBe('no such package');
  expect(readdirSync(folder)).toEqual(['till.deb']);
  expect(readFileSync(join(folder, 'till.deb')).equals(content)).toBe(true);
});
