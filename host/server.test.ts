/*
 * Starts a host on the loopback address and speaks to it over HTTP and WebSocket, to pin down who
 * is let in and what a page may call. Each test begins with startHost, whose cookie the later
 * requests carry. For a WebSocket line, knock reports how the host received it, and call or
 * hostBehind then speaks over the socket it returns. The helpers register their own clean-up, so a
 * test closes a line or the host itself only where the closing matters to it.
 */
import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { createBirpc } from 'birpc';
import { expect, onTestFinished, test } from 'vitest';
import { WebSocket } from 'ws';
import { type HostFunctions, pack, unpack } from '../src/platform/wire';
import { programFolder } from '../test/program-folder';
import { temporaryFolder } from '../test/till';
import { Machine } from './machine';
import { HostServer } from './server';

/**
 * Folder and port can be given so that a second start finds the same data at the same address.
 * Port 0 lets the system choose a free one.
 */
async function startHost({ folder = temporaryFolder(), port = 0 } = {}) {
  const data = join(folder, 'data');
  const page = join(folder, 'page');
  mkdirSync(page, { recursive: true });
  writeFileSync(join(page, 'index.html'), '<title>till</title>');
  const server = new HostServer(new Machine({ data, program: programFolder, server: 'http://127.0.0.1:9' }, () => undefined), page);
  const door = await server.listen(port);
  onTestFinished(() => server.close());
  const { headers } = await fetch(door);
  // A request sends back only name=value, so HttpOnly, SameSite and Path are cut off at the first
  // semicolon.
  return { server, folder, data, door, address: new URL(door).origin, cookie: headers.get('set-cookie')!.split(';')[0]! };
}

/**
 * Sends the path and the Host header just as they are given, which the cases with a foreign host
 * need.
 */
async function get(address: string, path: string, headers: Record<string, string>) {
  const sent = request(address, { path, headers }).end();
  const [answer] = await once(sent, 'response');
  return { status: answer.statusCode, headers: answer.headers, text: (await buffer(answer)).toString() };
}

/** "open", or the status or code with which the host sent the page away, and what it said by that. */
async function knock(address: string, window: string, headers: Record<string, string>): Promise<{ socket: WebSocket; answer: unknown; reason: string }> {
  // The window goes into the query unescaped, so "a&lost" adds the second parameter that the host
  // looks for.
  const socket = new WebSocket(`${address.replace('http', 'ws')}/bridge?window=${window}`, { headers });
  onTestFinished(() => socket.terminate());
  let reason = '';
  // The first event to settle this wins: a refusal before the upgrade gives its HTTP status, such
  // as 403, and a close after it gives the close code, such as 4001.
  const answer = await new Promise((resolve) => {
    socket.on('unexpected-response', (_, { statusCode }) => resolve(statusCode));
    socket.on('error', () => undefined);
    socket.on('close', (code, said) => {
      reason = String(said);
      resolve(code);
    });
    // The host completes the upgrade before it checks the cookie and the window, so a page that is
    // sent away sees "open" too. Only an answered call proves that the line serves.
    socket.on('open', () => void call(socket, 'device', 'serverBase').then(() => resolve('open'), () => undefined));
  });
  return { socket, answer, reason };
}

const call = (socket: WebSocket, capability: string, method: string, ...args: unknown[]): Promise<unknown> => hostBehind(socket).call(capability, method, args);

/**
 * The page's side of the bridge, with no functions of its own to offer. Each use adds another
 * message listener to the socket.
 */
const hostBehind = (socket: WebSocket) =>
  createBirpc<HostFunctions>({}, {
    post: (message: Uint8Array) => socket.send(message),
    on: (receive) => socket.on('message', receive),
    serialize: pack,
    deserialize: unpack,
  });

test('the machine answers its own page only', async () => {
  const { door, address, cookie, data } = await startHost();
  mkdirSync(join(data, 'documents'));
  writeFileSync(join(data, 'documents/logo.png'), 'logo');
  writeFileSync(join(data, 'documents/page.html'), '<script>');
  writeFileSync(join(data, 'secrets.key'), 'secret');
  const { host } = new URL(address);
  // 403 means that the asker is not known, 404 that a known one asked for something it cannot
  // have. "..%2f" outlives the URL parser and is decoded afterwards: "/../data/secrets.key" then
  // names a file that exists, and only the check against the page's folder turns it into 404. The
  // altered cookie keeps its length, so the bytes themselves are compared.
  const requests: [path: string, headers: Record<string, string>, status: number][] = [
    ['/files/documents/logo.png', { cookie }, 200],
    ['/files/documents/logo.png', {}, 403],
    ['/files/documents/logo.png', { cookie: cookie.replace(/.$/, '!') }, 403],
    ['/files/secrets.key', { cookie }, 404],
    ['/files/documents/..%2Fsecrets.key', { cookie }, 404],
    ['/..%2fdata%2fsecrets.key', { cookie }, 404],
    ['/', { cookie }, 200],
    ['/', {}, 403],
    [`/?key=${'0'.repeat(48)}`, {}, 403],
    [door.slice(address.length), {}, 200],
    [door.slice(address.length), { host: 'shop.example:80' }, 403],
  ];
  const answers = await Promise.all(requests.map(([path, headers]) => get(address, path, headers)));
  expect(answers.map(({ status }) => status)).toEqual(requests.map(([, , status]) => status));
  const { headers } = await get(address, '/files/documents/page.html', { cookie });
  // Files of the till get their type from the media list alone, which has no .html, so a browser
  // is not told to show this one as a page.
  expect([headers['content-type'], headers['x-content-type-options']]).toEqual(['application/octet-stream', 'nosniff']);

  const origin = address;
  // Without a cookie the line is still opened and then closed with a code, because a browser does
  // not show a page the status of a refused upgrade. A wrong origin or host is refused before
  // that, with 403.
  expect((await knock(address, 'a', { origin })).answer).toBe(4002);
  expect((await knock(address, 'a', { cookie, origin: 'http://127.0.0.1:1' })).answer).toBe(403);
  expect((await knock(address, 'a', { cookie, origin, host: `evil.${host}` })).answer).toBe(403);
  expect((await knock(address, 'a', { cookie, origin })).answer).toBe('open');
});

test('a page calls what the capabilities name, and nothing else of the host', async () => {
  const { address, cookie } = await startHost();
  const { socket } = await knock(address, 'a', { cookie, origin: address });
  await expect(call(socket, 'preferences', 'load')).resolves.toEqual({});
  await expect(call(socket, 'co.tamsu.norvex/qihua_scale', 'open', {})).resolves.toBe(false);
  await expect(call(socket, 'files', 'readText', '../../etc/passwd')).rejects.toMatchObject({ code: 'BAD_PATH' });
  // Several of these names do exist: closeAll is a public method of SqliteHost, and constructor
  // and toString are inherited by ordinary objects. A lookup that took whatever function it found
  // would reach them.
  const hidden = [['secrets', 'secretKey'], ['files', 'resolve'], ['sqlite', 'closeAll'], ['sqlite', 'constructor'], ['events', 'emit'], ['__proto__', 'toString']] as const;
  for (const [capability, method] of hidden) await expect(call(socket, capability, method)).rejects.toMatchObject({ code: 'UNKNOWN_CALL' });
});

test('one window has the till; the same window may come again while its old page is still there', async () => {
  const { address, cookie } = await startHost();
  const headers = { cookie, origin: address };
  const first = await knock(address, 'a', headers);
  // Left open on purpose: the removal further down fails with DATABASE_OPEN as long as this
  // connection lives.
  await call(first.socket, 'sqlite', 'open', 'sales.db');
  expect((await knock(address, 'b', headers)).answer).toBe(4001);
  expect(first.socket.readyState).toBe(WebSocket.OPEN);
  const again = await knock(address, 'a', headers);
  expect(again.answer).toBe('open');
  // Success shows that the old page's connection was closed before the new page's call ran. The
  // method returns nothing, which arrives as null.
  await expect(call(again.socket, 'sqlite', 'remove', 'sales.db')).resolves.toBeNull();
  again.socket.close();
  // Once the closing handshake is over, the host's side is no longer OPEN, and another window name
  // is let in.
  await once(again.socket, 'close');
  expect((await knock(address, 'b', headers)).answer).toBe('open');
});

test('what a page knows of one start is worth nothing to the next, and each start is known by its own pages', async () => {
  const { server, folder, door, address, cookie } = await startHost();
  const name = await hostBehind((await knock(address, 'a', { cookie, origin: address })).socket).hello();
  // A lost page is told the name of the start as the reason of the close, and only if its cookie
  // is known. It never takes the till's window.
  const look = async (cookie: string) => (await knock(address, 'a&lost', { cookie, origin: address })).reason;
  expect(await look(cookie)).toBe(name);
  await server.close();

  // With the same port the cookie has the same name again, so only its value tells the two starts
  // apart.
  const next = await startHost({ folder, port: Number(new URL(address).port) });
  expect([await look(cookie), (await fetch(address, { headers: { cookie } })).status, (await fetch(door)).status]).toEqual(['', 403, 403]);
  expect(await look(next.cookie)).not.toBe(name);
  expect((await knock(address, 'b', { cookie: next.cookie, origin: address })).answer).toBe('open');
});
