/*
 * Runs the server client of the till against a small HTTP server on the same machine, so headers,
 * bodies, timeouts and lost connections are real. A shared helper starts the server, logs the till
 * in and hands back a record of the last request. The tests steer the answers through variables
 * that the server's callback reads anew for each request. They cover what is sent, how odd answers
 * are wrapped, which errors the user reads, when a login ends and how sure the till can be that a
 * request took effect.
 */
import type { IncomingHttpHeaders, ServerResponse } from 'node:http';
import { buffer } from 'node:stream/consumers';
import { expect, test, vi } from 'vitest';
import { serve } from '../../../test/serve';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { platform } from '../../platform';
import { shared } from '../../utils/registry';
import { type Credentials, StorageService } from '../session/storage-service';
import { ApiService } from './api-service';
import { callServer } from './server-client';

/**
 * The merchant and the token come back as request headers; the password must stay out of the log.
 */
const login: Credentials = { merchantId: '7', password: 'secret', keepShift: true, token: 'token-1', userType: 'phone', loginAccount: '13800000000' };

interface Answer {
  status?: number;
  type?: string;
  text: string;
}

interface Seen {
  method?: string;
  url?: string;
  headers: IncomingHttpHeaders;
  body: string;
}

/** A till that is logged in, and a server that answers as the test wants and keeps the last request. */
async function startWith(answer: () => Answer | Promise<Answer>): Promise<Seen> {
  // One object is overwritten by each request, so a test can keep its reference and read it again
  // after the next call.
  const seen: Seen = { headers: {}, body: '' };
  const send = async (response: ServerResponse): Promise<void> => {
    // A test that gives only a text gets status 200 and JSON.
    const { status = 200, type = 'application/json', text } = await answer();
    response.writeHead(status, { 'content-type': type }).end(text);
  };
  const { address } = await serve((request, response) => {
    void buffer(request).then((content) => {
      // Noted before the answer is asked for, so a request is on record even while its answer is
      // held back.
      Object.assign(seen, { method: request.method, url: request.url, headers: request.headers, body: content.toString() });
      return send(response);
    });
  });
  await startTill({ server: address });
  await database().switchToMerchant('7');
  await shared(StorageService).saveUserCredentials(login);
  return seen;
}

test('a request carries the login of its moment; a merchant that the caller names stays', async () => {
  const seen = await startWith(() => ({ text: '{"success":true}' }));
  const api = new ApiService();
  expect(await api.post('/orders.php', { data: { a: 1 }, params: { action: 'create' } })).toEqual({ success: true });
  expect(seen).toMatchObject({ method: 'POST', url: '/orders.php?action=create', body: '{"a":1}', headers: { authorization: 'Bearer token-1', 'x-merchant-id': '7' } });
  // The merchant named by the caller stays, but its Authorization gives way to the stored token.
  // Where both kinds of parameters are given, `queryParameters` wins and `a` is not sent.
  await api.get('/config', { headers: { 'X-Merchant-ID': '9', Authorization: 'mine' }, params: { a: 1 }, queryParameters: { b: 2 } });
  expect(seen).toMatchObject({ url: '/config?b=2', headers: { authorization: 'Bearer token-1', 'x-merchant-id': '9' } });
  await platform.files.writeText('documents/goods.csv', 'a,b');
  await api.upload('/import', 'documents/goods.csv');
  expect(seen.headers['content-type']).toContain('multipart/form-data');
  // The pattern [^] also matches line breaks, which lie between the part's header and the content
  // of the file.
  expect(seen.body).toMatch(/name="file"; filename="goods.csv"[^]*a,b/);
  // Without a login the request still goes out, but with neither header.
  await shared(StorageService).clearUser();
  await api.delete('/orders.php');
  expect([seen.headers.authorization, seen.headers['x-merchant-id']]).toEqual([undefined, undefined]);
});

// JSON is recognised whatever the content type says, even behind a leading warning. Anything that
// is not an object, such as a list, a broken text or an empty one, is wrapped as a failure with
// the HTTP status as its code and the content as its data.
test('whatever the server says is answered as an object', async () => {
  let text = '';
  let type = 'text/html';
  await startWith(() => ({ text, type }));
  for (const [said, kind, expected] of [
    ['{"success":true}', 'text/html', { success: true }],
    ['<b>Warning</b> {"success":true,"data":[1]}', 'text/html', { success: true, data: [1] }],
    ['维护中', 'text/html', { success: false, code: 200, data: '维护中' }],
    ['[{"id":1}]', 'application/json', { success: false, code: 200, data: [{ id: 1 }] }],
    ['{"success":tr', 'application/json', { success: false, code: 200, data: '{"success":tr' }],
    ['', 'application/json', { success: false, code: 200, data: '' }],
  ] as const) {
    [text, type] = [said, kind];
    expect(await new ApiService().get('/x')).toEqual(expected);
  }
});

// Statuses 403, 404 and 500 have fixed words, so the server's own "x" is not shown. For 422 the
// server's message counts, and without a readable one the status number is given.
test('a failure tells the user what is wrong, and the log nothing that is secret', async () => {
  let answer: Answer | Promise<Answer> = { text: '' };
  await startWith(() => answer);
  const log = vi.spyOn(console, 'log').mockReturnValue();
  for (const [status, text, message] of [
    [403, '', '无权限访问'],
    [404, '', '请求的资源不存在'],
    [500, '{"message":"x"}', '服务器错误'],
    [422, '{"message":"手机号已存在"}', '手机号已存在'],
    [422, '<html>', '请求失败: 422'],
  ] as const) {
    answer = { status, text };
    // Puts one secret into the address and one into the body, to look for both in the log
    // afterwards.
    const failed = new ApiService().post('/pay.php?auth_code=28763', { data: { password: 'secret' } });
    await expect(failed).rejects.toThrow(message);
    expect(String(await failed.catch((error: unknown) => error))).toBe(`Exception: ${message}`);
  }
  // A promise that never settles keeps the server silent, so the limit of 50 ms has to end the
  // request.
  answer = new Promise(() => undefined);
  await expect(new ApiService().post('/slow', { receiveTimeout: 50 })).rejects.toThrow('请求超时，请检查网络连接');
  const said = log.mock.calls.join('\n');
  // The logged path comes without its query, which held the code.
  expect(said).toContain('POST /pay.php: HTTP 422');
  expect(said).not.toMatch(/28763|secret|token-1/);
});

test('a refused token asks for a new login, but a late refusal does not end one', async () => {
  // Each waiting request leaves its resolver here, so the test decides when the refusal arrives.
  const answers: ((answer: Answer) => void)[] = [];
  await startWith(() => new Promise((resolve) => answers.push(resolve)));
  const storage = shared(StorageService);
  const refused = async (meanwhile?: () => Promise<void>): Promise<void> => {
    // Not awaited yet: the request can't fail before the answer is given further down.
    const failed = expect(new ApiService().get('/x')).rejects.toThrow('未授权，请重新登录');
    // The request must have reached the server, with its old token, before the login may change.
    await vi.waitFor(() => expect(answers).toHaveLength(1));
    await meanwhile?.();
    // Taking the resolver out empties the list, so the next round waits for its own request.
    answers.pop()!({ status: 401, text: '{}' });
    await failed;
  };
  // A new token is saved while a request with the old one is under way; its refusal must leave the
  // new login alone.
  await refused(() => storage.saveUserCredentials({ ...login, token: 'token-2' }));
  expect([await storage.getToken(), await storage.isLoginExpired()]).toEqual(['token-2', false]);
  // Now the refused token is still the stored one, so it is removed and the login counts as
  // expired.
  await refused();
  expect([await storage.getToken(), await storage.isLoginExpired()]).toEqual([null, true]);
});

test('what was done, was not done and may have been done are told apart', async () => {
  let answer: Answer | Promise<Answer> = { text: '' };
  await startWith(() => answer);
  const call = async (): Promise<unknown[]> => {
    const { verdict, message } = await callServer({ method: 'POST', path: '/recharge', timeouts: { receive: 50 } });
    return [verdict, message];
  };
  // A plain no in the body is a refusal even with status 200, and `success` outweighs `code`.
  // Where the answer settles nothing, as with a server error or an unreadable text, the verdict is
  // unclear, because the recharge may have gone through.
  for (const [status, text, verdict, message] of [
    [200, '{"success":true,"message":"好"}', 'accepted', '好'],
    [200, '{"code":0}', 'accepted', ''],
    [200, '{"success":false,"code":200,"message":"余额不足"}', 'refused', '余额不足'],
    [200, '{"code":400,"message":"卡号错误"}', 'refused', '卡号错误'],
    [422, '{"success":false,"message":"卡号错误"}', 'refused', '卡号错误'],
    [429, '{"success":false,"message":"太频繁"}', 'turned away', '太频繁'],
    [200, '系统维护中', 'unclear', '服务器返回的数据无法识别'],
    [200, '{"data":{}}', 'unclear', ''],
    [500, '{"code":500}', 'unclear', '服务器错误'],
    [502, '<html>', 'unclear', '请求失败: 502'],
  ] as const) {
    answer = { status, text };
    // The text stands on both sides only to show which row failed.
    expect([text, ...(await call())]).toEqual([text, verdict, message]);
  }
  answer = new Promise(() => undefined);
  // A timeout is unclear too: the server received the request and may have acted on it.
  expect(await call()).toEqual(['unclear', '请求超时，请检查网络连接']);
  // Nobody is expected to listen there, so the connection fails before anything is sent, and the
  // till can be sure that nothing happened.
  platform.serverBase = 'http://127.0.0.1:9';
  expect(await call()).toEqual(['never sent', '网络连接失败']);
});

test('one uploaded order is answered as a sync result', async () => {
  let text = '';
  await startWith(() => ({ text }));
  // The mapping leads from the local id 3 to the server's id, turned into text. Without an
  // `order_id` it stays empty, and an empty list as data still counts as a success.
  for (const [said, expected] of [
    ['{"success":false,"message":"库存不足"}', { success: false, message: '库存不足' }],
    ['{"success":true,"data":{"order_id":55,"order_no":"A1"}}', { success: true, data: { synced_count: 1, failed_count: 0, order_id: '55', order_no: 'A1', is_duplicate: false, id_mapping: { 3: '55' }, failed_orders: [] } }],
    ['{"success":true,"data":{"is_duplicate":true,"message":"已存在"}}', { success: true, data: expect.objectContaining({ is_duplicate: true, duplicate_message: '已存在', id_mapping: {} }) }],
    ['{"success":true,"data":[]}', { success: true, data: expect.objectContaining({ is_duplicate: false, order_id: null, id_mapping: {} }) }],
  ] as const) {
    text = said;
    expect(await new ApiService().syncPushOrder({ id: 3 })).toEqual(expected);
  }
});
