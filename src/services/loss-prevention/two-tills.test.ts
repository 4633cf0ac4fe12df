/*
 * Runs several complete tills in one process against a demo server and checks that they agree on
 * which labels were paid for and which raise an alarm. openTill loads a fresh set of modules for
 * each till, so that they meet on the network alone, and returns a handle to print, sell, inspect
 * the label table and close. The tests cut the network, close tills and move the faked clock to
 * provoke lost messages and overtime. Since datagrams and database work really take time, states
 * are polled for rather than read once.
 */
import { createSocket } from 'node:dgram';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { demoMerchant } from '../../../demo/logins';
import { startDemoServer } from '../../../demo/server';
import { temporaryFolder } from '../../../test/till';
import { Product } from '../../models/product';
import { inStoreCode } from '../cart/in-store-code';

const minute = 60_000;
const apples = Product.create({ id: 1, name: '苹果', price: 10, unit: 'kg', isWeighed: 1, pluCode: '123' });

// Timeouts stay real while the date and the intervals are faked: polling needs timeouts that run
// on by themselves, whereas the periodic work of the tills moves when a test advances the clock.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now: new Date(2026, 2, 5, 10) });
  onTestFinished(() => void vi.useRealTimers());
});

/** The tills of one test hear each other at a port of their own, as long as the cable is in. */
async function openNetwork(): Promise<{ port: number; isBroken: boolean }> {
  const socket = createSocket('udp4');
  // Port 0 lets the system choose a free port. The socket is closed again at once, as it served to
  // find the number and the tills open that port themselves.
  await new Promise<void>((resolve) => socket.bind(0, resolve));
  const { port } = socket.address();
  socket.close();
  return { port, isBroken: false };
}

/** A whole program of its own beside the others: nothing is shared but the network and the clock. */
async function openTill(network: { port: number; isBroken: boolean }, { name, server, account = demoMerchant, data = temporaryFolder(), role }: { name: string; server: string; account?: { phone: string; password: string }; data?: string; role?: 'master' | 'slave' }) {
  // Every import below must come after this reset. Modules loaded earlier would hand this till the
  // registry and the services of the one before it.
  vi.resetModules();
  const { startTill } = await import('../../../test/till');
  const { database } = await import('../../database/database-helper');
  const { clearShared, shared } = await import('../../utils/registry');
  const { AuthService } = await import('../session/auth-service');
  const { LossAlarms, LossPreventionService } = await import('./loss-prevention-service');
  const { LossPreventionLanService } = await import('./loss-prevention-lan-service');
  const { machine } = await startTill({ server, data });
  const { udp } = machine;
  // The originals are bound before they are replaced, or the replacements would call themselves.
  const [open, send] = [udp.open.bind(udp), udp.send.bind(udp)];
  udp.open = () => open(network.port);
  // A broken network swallows the datagram without an error, so the sender cannot tell that it was
  // lost. Otherwise it goes to the loopback broadcast address, where each till listening on the
  // port can hear it.
  udp.send = async (socket, bytes) => void (network.isBroken || (await send(socket, bytes, network.port, '127.255.255.255')));
  const { preferences } = (await import('../../platform')).platform;
  // The name becomes a code of 32 equal letters, by which the tests recognise a till later, as in
  // the src of the main till or the device_code of an alert.
  await preferences.setString('device_code', name.repeat(32));
  // Stored before the login, so that the role is already there when the session begins. Without
  // one the till has to find its role itself.
  if (role) await preferences.setString('loss_lan_role', role);
  expect(await shared(AuthService).loginWithPhone(account.phone, account.password)).toMatchObject({ success: true });
  const [labels, lan] = [shared(LossPreventionService), shared(LossPreventionLanService)];
  await expect.poll(() => lan.session).toBeTruthy();
  await expect.poll(() => labels.deviceSeq).toBeTruthy();
  // What follows a login has to begin here: loaded later, it would belong to the next till.
  await import('../displays/pole-display');
  let alarms = 0;
  // Adds up the counts it is told, so two alarms in one call weigh as much as two calls.
  shared(LossAlarms).listen((count) => (alarms += count));
  return {
    labels,
    lan,
    data,
    alarms: () => alarms,
    print: async (amount: number) => {
      const traceNo = (await labels.generateTraceNo(inStoreCode('123', amount)!))!;
      // At a price of 10 per kg the quantity follows from the amount: 12.34 gives 1.234 kg.
      await labels.recordPrint(traceNo, { product: apples, quantity: amount / 10, amount, lineId: null });
      return traceNo;
    },
    sell: (traceNo: string) => labels.settleLabel(traceNo, labels.deviceSeq),
    states: async () => Object.fromEntries((await database().query<{ trace_no: string; status: number }>('SELECT trace_no, status FROM label_print_log')).map(({ trace_no, status }) => [trace_no, status])),
    /** How often the others must still be told. */
    untold: async () => (await database().query<{ to_tell: number }>('SELECT to_tell FROM label_print_log')).map(({ to_tell }) => to_tell),
    close: async () => {
      clearShared();
      await machine.release();
    },
  };
}

/** A counter has printed a label, and the main till has heard of it. */
async function openCounter() {
  const server = await startDemoServer();
  onTestFinished(() => server.close());
  const network = await openNetwork();
  const main = await openTill(network, { name: 'A', server: server.url, role: 'master' });
  const counter = await openTill(network, { name: 'B', server: server.url, role: 'slave' });
  await counter.labels.setEnabled(true);
  const label = await counter.print(1);
  // Waits until the label has crossed the network. Closing the main till before that would test a
  // label it has never heard of.
  await expect.poll(main.states).toEqual({ [label]: 0 });
  return { server, network, main, counter, label };
}

test('what one till labels and nobody pays raises an alarm at the main till, though datagrams get lost; what another till sells raises none', async () => {
  const server = await startDemoServer();
  onTestFinished(() => server.close());
  const other = { merchantId: '100002', phone: '13900139000', password: '654321', name: '二店' };
  server.control.openShop(other);
  const network = await openNetwork();
  // The checkout prints no labels itself.
  const checkout = await openTill(network, { name: 'A', server: server.url, role: 'master' });
  const counter = await openTill(network, { name: 'B', server: server.url, role: 'slave' });
  const stranger = await openTill(network, { name: 'C', server: server.url, account: other, role: 'slave' });
  await counter.labels.setEnabled(true);
  vi.advanceTimersByTime(3000);
  await expect.poll(() => counter.lan.master).toMatchObject({ src: 'A'.repeat(32) });
  // Refused, because the counter has just heard another main till.
  expect(await counter.lan.setRole('master')).toBe(false);

  network.isBroken = true;
  const [paid, missing, early] = [await counter.print(12.34), await counter.print(5), await counter.print(6)];
  // Nothing has got through, so all three labels still stand at their full count of 2.
  await expect.poll(counter.untold).toEqual([2, 2, 2]);
  // The customer is faster than the message.
  expect(await checkout.sell(early)).toMatchObject({ type: 'unknownLabel' });
  // The sale of a label unknown here is kept all the same and must itself be told to the others.
  await expect.poll(checkout.untold).toEqual([2]);
  network.isBroken = false;
  vi.advanceTimersByTime(21_000);
  // The notice of printing arrives after the sale, and must not set the early label back from 1 to
  // 0.
  await expect.poll(checkout.states).toEqual({ [paid]: 0, [missing]: 0, [early]: 1 });
  expect(await checkout.sell(paid)).toMatchObject({ type: 'ok' });
  await expect.poll(counter.states).toEqual({ [paid]: 1, [missing]: 0, [early]: 1 });

  // Setting the time moves the date without firing the intervals between. The 3 seconds after it
  // let the counter hear the main till again; with a last sign 31 minutes old, it would take the
  // main till for gone and judge its own labels. The remaining 57 seconds complete the minute in
  // which the main till judges.
  vi.setSystemTime(Date.now() + 31 * minute);
  vi.advanceTimersByTime(3000);
  await expect.poll(() => counter.lan.master?.heardAt).toBe(Date.now());
  vi.advanceTimersByTime(57_000);
  await expect.poll(checkout.alarms).toBe(1);
  expect(await checkout.states()).toEqual({ [paid]: 1, [missing]: 2, [early]: 1 });
  // The stranger hears the same port but belongs to another merchant, so it has stored no label at
  // all.
  expect([counter.alarms(), await stranger.states()]).toEqual([0, {}]);
  await expect.poll(() => server.control.shop().records('loss_alerts').all()).toMatchObject([{ trace_no: missing, alert_type: 1, device_code: 'B'.repeat(32), amount: 5 }]);

  // It was in the other bag.
  await counter.sell(missing);
  // A sale still counts after the alarm: the label goes from overtime back to settled, at the main
  // till too.
  await expect.poll(checkout.states).toEqual({ [paid]: 1, [missing]: 1, [early]: 1 });
});

test('a main till that was off learns what it missed: what was paid for meanwhile raises no alarm, and the rest does', async () => {
  const server = await startDemoServer();
  onTestFinished(() => server.close());
  const network = await openNetwork();
  const former = await openTill(network, { name: 'A', server: server.url });
  // Nobody told it: it found no other till.
  await expect.poll(() => former.lan.role).toBe('master');
  const counter = await openTill(network, { name: 'B', server: server.url, role: 'slave' });
  await counter.labels.setEnabled(true);
  const early = await counter.print(1);
  await expect.poll(former.states).toEqual({ [early]: 0 });
  await former.close();

  vi.advanceTimersByTime(5 * minute);
  // After five minutes of silence the counter judges for itself, but its own labels alone.
  expect(counter.lan.overtimeScope).toBe('ownOnly');
  const late = await counter.print(2);
  await counter.sell(early);
  // Each round of 21 seconds without an answer uses up one attempt. The loop waits for the count
  // before it moves the clock on, so that no round is skipped. Here it ends at -1, with the main
  // till still to be told when it returns.
  for (const left of [2, 1, -1]) {
    await expect.poll(counter.untold).toEqual([left, left]);
    vi.advanceTimersByTime(21_000);
  }

  // The old data folder brings back a database in which the early label is still unpaid and the
  // late one is missing. Both must be put right before the clock passes the deadline.
  const returned = await openTill(network, { name: 'A', server: server.url, data: former.data, role: 'master' });
  await expect.poll(returned.states).toEqual({ [early]: 1, [late]: 0 });
  vi.setSystemTime(Date.now() + 31 * minute);
  vi.advanceTimersByTime(minute);
  await expect.poll(returned.alarms).toBe(1);
  expect(await returned.states()).toEqual({ [early]: 1, [late]: 2 });
});

test('what was paid for while another was the main till raises no alarm at the one that comes back', async () => {
  const { server, network, main: former, counter, label: paid } = await openCounter();
  await former.close();

  vi.setSystemTime(Date.now() + 2 * minute);
  // Two minutes of silence are enough for the role to be granted, unlike in the first test, where
  // the main till had just been heard.
  expect(await counter.lan.setRole('master')).toBe(true);
  await counter.sell(paid);
  // As the main till itself, the counter ends at 0 rather than -1.
  for (const left of [2, 1, 0]) {
    await expect.poll(counter.untold).toEqual([left]);
    vi.advanceTimersByTime(21_000);
  }
  vi.setSystemTime(Date.now() + 60 * minute);

  // It comes back an hour later, when its own copy of the label is long overdue. The payment has
  // to reach it before it judges.
  const returned = await openTill(network, { name: 'A', server: server.url, data: former.data, role: 'master' });
  await expect.poll(returned.states).toEqual({ [paid]: 1 });
  expect([returned.alarms(), counter.alarms()]).toEqual([0, 0]);
});

test('what the main till has judged raises no second alarm at the others once it is off', async () => {
  const { main, counter, label: judged } = await openCounter();
  vi.setSystemTime(Date.now() + 35 * minute);
  vi.advanceTimersByTime(3000);
  // The counter must have heard the main till after the jump in time, or it would judge the label
  // too and raise an alarm of its own.
  await expect.poll(() => counter.lan.master?.heardAt).toBeGreaterThan(Date.now() - minute);
  vi.advanceTimersByTime(57_000);
  await expect.poll(main.alarms).toBe(1);
  await main.close();

  const late = await counter.print(2);
  vi.setSystemTime(Date.now() + 31 * minute);
  vi.advanceTimersByTime(minute);
  await expect.poll(counter.alarms).toBe(1);
  // The counter's copy of the judged label still reads 0, yet the one alarm belongs to the late
  // label.
  expect(await counter.states()).toEqual({ [judged]: 0, [late]: 2 });
});
