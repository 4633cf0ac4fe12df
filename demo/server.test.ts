/*
 * Runs the demo server and talks to it over HTTP as a till would. Each test starts its own server,
 * logs in for a token, and uses `server.control` to cause trouble such as expired tokens, lost
 * answers or an outage, or to look into the stored records. The tests cover access between shops,
 * complete downloads, repeated requests, and what outlasts a restart.
 */
import { expect, onTestFinished, test } from 'vitest';
import { rowsOf } from '../src/services/sync/download/page-reader';
import { downloadedTypes } from '../src/services/sync/data-sync-type';
import { temporaryFolder } from '../test/till';
import type { Fields } from './records';
import { demoCashier, demoMerchant, type DemoServer, type DemoServerOptions, startDemoServer } from './server';

const api = '/backend/merchant-backend/api';

async function start(options?: DemoServerOptions): Promise<DemoServer> {
  const server = await startDemoServer(options);
  // Closes the server also when the test fails, so that none is left running.
  onTestFinished(() => server.close());
  return server;
}

interface Sent {
  method?: string;
  headers?: Record<string, string>;
  body?: Fields;
}

/**
 * A request with a body is a POST unless told otherwise. The HTTP status is put beside the fields
 * of the answer, so one `toMatchObject` checks both; a `status` field in the answer itself would
 * take its place.
 */
async function ask({ url }: DemoServer, path: string, { method, headers, body }: Sent = {}): Promise<any> {
  const response = await fetch(url + path, { method: method ?? (body ? 'POST' : 'GET'), headers, body: body && JSON.stringify(body) });
  return { status: response.status, ...(await response.json()) };
}

/**
 * Returns headers, not the bare token, so that the result can be passed to `ask` as it is.
 */
async function logIn(server: DemoServer, account: { phone: string; password: string } = demoMerchant): Promise<Record<string, string>> {
  const { phone, password } = account;
  const { data } = await ask(server, '/backend/platform-admin/api/platform-admin/merchants/login', { body: { phone, password } });
  return { authorization: `Bearer ${data.token}` };
}

test('answers a shop only to its own valid token', async () => {
  const server = await start();
  const headers = await logIn(server);
  const stranger = { phone: '13700000000', password: 'secret1', name: '邻居小店' };
  // The second shop has to be open before its owner can log in further down.
  server.control.openShop(stranger);
  const members = `${api}/members.php`;

  expect(await ask(server, members)).toMatchObject({ status: 401 });
  // The demo shop comes with 80 members; changing that number in its data breaks this line.
  expect(await ask(server, members, { headers })).toMatchObject({ status: 200, data: { pagination: { total: 80 } } });
  // The token is valid but the request names another shop, hence 403 and not the 401 of a missing
  // token.
  expect(await ask(server, `${members}?merchant_id=100002`, { headers })).toMatchObject({ status: 403 });
  // The same path with the neighbour's token shows a new shop's empty list, and none of the 80
  // members.
  expect(await ask(server, members, { headers: await logIn(server, stranger) })).toMatchObject({ data: { members: [] } });
  server.control.expireTokens();
  // These are the headers that worked above, so only the expiry can have made the difference.
  expect(await ask(server, members, { headers })).toMatchObject({ status: 401 });

  const { merchantId: merchant_id, employeeNo: employee_no, password } = demoCashier;
  const employee = { merchant_id, employee_no, password };
  const employeeLogin = (body: Fields) => ask(server, '/api/merchant/auth/employee-login', { body });
  // Logging in needs no token, so it works although all were just expired.
  expect(await employeeLogin(employee)).toMatchObject({ token: expect.any(String), data: { employee_name: demoCashier.name } });
  expect(await employeeLogin({ ...employee, password: '' })).toMatchObject({ status: 401, success: false });
});

test('answers every type that a till downloads, page by page', async () => {
  const server = await start();
  const headers = await logIn(server);
  for (const type of downloadedTypes) {
    // Some paths bring a query of their own, and a second `?` would spoil it.
    const path = `${type.path}${type.path.includes('?') ? '&' : '?'}merchant_id=${demoMerchant.merchantId}`;
    const { data } = await ask(server, path, { headers });
    // An empty list fails too, so the demo data needs at least one row for each downloaded type.
    // The name as message tells which type it was.
    expect(rowsOf(data, type)?.length, type.name).toBeGreaterThan(0);
  }
  const ids = new Set<number>();
  // Four pages of 100 reach 400 products at most; with more in the demo shop the count below would
  // fall short.
  for (let page = 1; page <= 4; page++) {
    const { data } = await ask(server, `${api}/products.php?page=${page}&page_size=100`, { headers });
    for (const { id } of data.products) ids.add(id);
  }
  // A set counts a repeated id once, so pages that overlap or leave a gap make the sizes differ.
  expect(ids.size).toBe(server.control.shop().records('products').size);
});

test('does the work of a request whose answer is lost, and knows the request again', async () => {
  const server = await start();
  const headers = await logIn(server);
  const { control } = server;
  const products = control.shop().records('products');
  const [apple] = products.all();
  const order = { order_no: 'A1', final_amount: 6.8, items: [{ product_id: apple!.id, quantity: 1.5 }] };
  // Without a key the header is left out altogether, because spreading undefined adds nothing.
  const create = (path: string, body: Fields, key?: string) =>
    ask(server, `${api}/${path}?action=create`, { headers: { ...headers, ...(key && { 'idempotency-key': key }) }, body });

  // The order is carried out and only its answer gets lost. With `times: 1` the next request goes
  // through as usual.
  control.fail('lose-answer', { path: 'orders.php', times: 1 });
  await expect(create('orders.php', order)).rejects.toThrow('fetch failed');
  // No key is sent, so the order is known again by its `order_no` alone.
  expect(await create('orders.php', order)).toMatchObject({ success: true, data: { is_duplicate: true } });
  expect(control.timesApplied('create', { order_no: 'A1' })).toBe(1);
  // The stock fell by 1.5 once, not by 3. `apple` has to hold the stock from before the sale, and
  // three decimals leave room for binary fractions.
  expect(products.get(apple!.id)!.current_stock).toBeCloseTo(Number(apple!.current_stock) - 1.5, 3);

  // A product has no number of its own: only the key tells a repetition from a second product.
  const tea = { name: '砖茶', retail_price: 20 };
  const first = await create('products.php', tea, 'k1');
  expect((await create('products.php', tea, 'k1')).data.id).toBe(first.data.id);
  expect((await create('products.php', tea)).data.id).not.toBe(first.data.id);
  // Three requests made two products: the repeated `k1` did no work, and the one without a key
  // counted as new.
  expect(control.timesApplied('create', tea)).toBe(2);
});

test('comes back at the same address, and with the same shop after a restart', async () => {
  const folder = temporaryFolder();
  // Not `start`, since this server is closed within the test, before the second one opens the same
  // folder.
  const server = await startDemoServer({ folder });
  const headers = await logIn(server);
  await server.control.goOffline();
  // The fetch itself fails, as without a connection; an error status would still count as an
  // answer.
  await expect(ask(server, '/health')).rejects.toThrow('fetch failed');
  await server.control.comeBack();
  // The old address and the old token both still work after the outage.
  expect(await ask(server, `${api}/products.php?action=add-unit`, { headers, body: { name: '扎' } })).toMatchObject({ success: true });
  await server.close();

  const again = await start({ folder });
  expect(again.control.shop().records('product_units').find({ unit_name: '扎' })).toBeDefined();
  // The token comes from before the restart, so sessions have to be kept in the folder along with
  // the records.
  expect(await ask(again, `${api}/members.php`, { headers })).toMatchObject({ status: 200 });
});
