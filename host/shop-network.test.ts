/*
 * Tries the host's network classes against real sockets on the loopback address: UDP datagrams, an
 * HTTP server for other tills, WebSocket lines, and HTTPS with a client certificate. Events reach
 * the tests through the callback given to a constructor. Where they matter they are gathered in an
 * array and polled, since they can arrive after the call that caused them has resolved. Sockets
 * and servers are released in onTestFinished, so they go away even when an expectation fails.
 */
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import type { IncomingMessage } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { TLSSocket } from 'node:tls';
import { expect, onTestFinished, test } from 'vitest';
import { WebSocketServer } from 'ws';
import type { LanRequest } from '../src/platform/lan-server';
import type { Datagram } from '../src/platform/udp';
import { clientCertificate, oldClientCertificate, selfSigned } from '../test/self-signed';
import { temporaryFolder } from '../test/till';
import { FilesHost } from './files';
import { HttpHost } from './http';
import { LanServerHost } from './lan-server';
import { UdpHost } from './udp';
import { WebSocketHost } from './web-socket';

test('what one till calls out, every program at that port hears, with the address it came from', async () => {
  const heard: Datagram[] = [];
  const udp = new UdpHost((event) => heard.push(event));
  onTestFinished(() => udp.release());
  // Both listeners need one known port, so the system cannot choose it. Taking it from the process
  // number keeps parallel runs apart for the most part: process 41234 gets 21234.
  const port = 20_000 + (process.pid % 10_000);
  const both = [await udp.open(port), await udp.open(port)];
  const sender = await udp.open(0);
  await udp.send(sender, Buffer.from('主机'), port, '127.255.255.255');
  // Which of the two sockets hears first is not fixed, so the numbers are sorted before they are
  // compared with the order of opening.
  await expect.poll(() => heard.map(({ socket }) => socket).toSorted()).toEqual(both);
  expect(heard[0]).toMatchObject({ data: Buffer.from('主机'), address: '127.0.0.1' });
  await udp.close(sender);
  await expect(udp.send(sender, Buffer.from('?'), port)).rejects.toMatchObject({ code: 'CONNECTION' });
});

test('another till gets its answer, and whoever still waits at the end is not kept waiting', async () => {
  const asked: LanRequest[] = [];
  const lan = new LanServerHost((event) => asked.push(event));
  onTestFinished(() => lan.release());
  const port = await lan.open(0);
  await expect(lan.open(port)).rejects.toMatchObject({ code: 'EADDRINUSE' });
  // Not awaited here: the answer comes only from lan.answer below, and waiting for it first would
  // never end.
  const answer = fetch(`http://127.0.0.1:${port}/changes?since=3`, { headers: { 'x-merchant': '7' } });
  await expect.poll(() => asked).toMatchObject([{ port, method: 'GET', url: '/changes?since=3', headers: { 'x-merchant': '7' }, address: '127.0.0.1' }]);
  await lan.answer(asked[0]!.request, { status: 403, headers: { 'content-type': 'text/plain' }, body: 'no' });
  expect([(await answer).status, await (await answer).text()]).toEqual([403, 'no']);

  const long = fetch(`http://127.0.0.1:${port}/changes`);
  await expect.poll(() => asked).toHaveLength(2);
  const { request } = asked[1]!;
  // With isOpen the status and headers go out while the body stays open for append.
  await lan.answer(request, { status: 200, isOpen: true });
  const part = new Uint8Array(1_000_000).fill(7);
  expect([await lan.append(request, part), await lan.append(request, part)]).toEqual([true, true]);
  // An append without a part ends the body; the reader then has two parts of 1,000,000 bytes. A
  // later append answers false instead of throwing.
  await lan.append(request);
  expect((await (await long).arrayBuffer()).byteLength).toBe(2_000_000);
  expect(await lan.append(request, part)).toBe(false);

  // The expectation is attached at once, so the rejection is never unhandled. It covers text() as
  // well, because the fetch itself can succeed with status 200 before the body breaks.
  const half = expect(fetch(`http://127.0.0.1:${port}/changes`).then((begun) => begun.text())).rejects.toThrow();
  await expect.poll(() => asked).toHaveLength(3);
  await lan.answer(asked[2]!.request, { status: 200, body: 'half', isOpen: true });
  // Status 200 has already gone out and cannot become 500. The line is broken instead, so that the
  // reader does not take "half" for the whole answer.
  await lan.answer(asked[2]!.request, { status: 500, body: 'no disk' });
  await half;

  const broken = expect(fetch(`http://127.0.0.1:${port}/`)).rejects.toThrow();
  await expect.poll(() => asked).toHaveLength(4);
  await lan.close(port);
  await broken;
  // The asker has gone with the port; a late answer must still resolve quietly.
  await lan.answer(asked[3]!.request, { status: 200 });
});

test('a lasting line tells each message in order, the first ones too, and how it ended', async () => {
  const told: [string, unknown][] = [];
  const lines = new WebSocketHost((name, event) => told.push([name, event]));
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  onTestFinished(() => {
    lines.release();
    server.close();
  });
  await once(server, 'listening');
  const codes: number[] = [];
  server.on('connection', (socket) => {
    // Sent the moment the line stands, which may be before the caller of open knows the number of
    // its socket.
    socket.send('welcome');
    socket.on('message', (text) => (String(text) === 'end' ? socket.close(4000) : socket.send(`${String(text)}!`)));
    socket.on('close', (code) => codes.push(code));
  });
  const url = `ws://127.0.0.1:${(server.address() as AddressInfo).port}/ws`;
  const socket = await lines.open({ url });
  // Nothing may be told before open has resolved, or the caller could not match an event to its
  // line. The early "welcome" is held back, not lost.
  expect(told).toEqual([]);
  await lines.send(socket, '零售价');
  await lines.send(socket, 'end');
  // The whole list is compared, so this also proves the order and that the end comes after the
  // last message.
  await expect.poll(() => told).toEqual([
    ['webSocket.message', { socket, texts: ['welcome'] }],
    ['webSocket.message', { socket, texts: ['零售价!'] }],
    ['webSocket.end', { socket, code: 4000, reason: '' }],
  ]);
  await expect(lines.send(socket, '?')).rejects.toMatchObject({ code: 'CONNECTION' });

  await lines.close(await lines.open({ url }), 1001);
  // The server sees 4000 from the line it ended itself, and 1001 from the one the till closed.
  await expect.poll(() => codes).toEqual([4000, 1001]);
  await expect(lines.open({ url: 'ws://127.0.0.1:9/ws' })).rejects.toMatchObject({ code: 'NO_CONNECTION' });
  // The single end is that of the first line: neither a line that the till closes itself nor one
  // that never opened reports an end.
  expect(told.filter(([name]) => name === 'webSocket.end')).toHaveLength(1);
});

test('a server that wants the protocol named, and does not repeat it, is spoken to', async () => {
  const lines = new WebSocketHost(() => undefined);
  // verifyClient turns away whoever does not name the protocol, and handleProtocols leaves it out
  // of the reply. A ws client by default takes such a reply for a failure, so open has to allow
  // for it.
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1', handleProtocols: () => false, verifyClient: ({ req }: { req: IncomingMessage }) => req.headers['sec-websocket-protocol'] === 'websocket' });
  onTestFinished(() => {
    lines.release();
    server.close();
  });
  await once(server, 'listening');
  const socket = await lines.open({ url: `ws://127.0.0.1:${(server.address() as AddressInfo).port}/ws`, protocol: 'websocket' });
  await lines.send(socket, 'auth');
});

test('a server that asks who the till is gets its certificate; a wrong password is told before anything is sent', async () => {
  const data = temporaryFolder();
  const files = new FilesHost(data);
  await files.makeFolder('documents');
  writeFileSync(join(data, 'documents/shop.p12'), clientCertificate);
  const http = new HttpHost(files, () => undefined);
  const names: unknown[] = [];
  // The certificate is asked for but not insisted on, so the request without one also reaches the
  // handler and can be recorded.
  const server = createSecureServer({ ...selfSigned, requestCert: true, rejectUnauthorized: false }, ({ socket }, response) => {
    // Without a certificate the peer's is an empty object, hence the optional subject and the
    // undefined in the list.
    names.push((socket as TLSSocket).getPeerCertificate().subject?.CN);
    response.end();
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const trust = process.env.NODE_TLS_REJECT_UNAUTHORIZED;
  // The server's certificate is self-signed, so checking it is turned off. The variable counts for
  // the whole process, not just for this request.
  process.env.NODE_TLS_REJECT_UNAUTHORIZED = '0';
  onTestFinished(() => {
    if (trust === undefined) delete process.env.NODE_TLS_REJECT_UNAUTHORIZED;
    http.release();
    server.close();
  });
  const request = { method: 'GET', url: `https://127.0.0.1:${(server.address() as AddressInfo).port}/` } as const;
  await http.request({ ...request, certificate: { file: 'documents/shop.p12', password: 'till-1' } });
  // The same address without a certificate: the undefined name shows that the connection made with
  // one is not used again.
  await http.request(request);
  expect(names).toEqual(['localhost', undefined]);
  await expect(http.request({ ...request, certificate: { file: 'documents/shop.p12', password: 'wrong' } })).rejects.toMatchObject({ code: 'OTHER' });
  writeFileSync(join(data, 'documents/old.p12'), oldClientCertificate);
  await expect(http.request({ ...request, certificate: { file: 'documents/old.p12', password: 'till-1' } })).rejects.toMatchObject({ code: 'OLD_CERTIFICATE' });
  await expect(http.request({ ...request, certificate: { file: 'documents/none.p12', password: '' } })).rejects.toMatchObject({ code: 'OTHER' });
  // Still two: the wrong password, the old file and the absent file all failed before a request
  // reached the server.
  expect(names).toHaveLength(2);
});
