/*
 * Runs several tills in one process and lets them exchange learned goods over real sockets on the
 * loopback network. `openTill` loads a fresh set of modules for each, then reroutes its UDP, HTTP
 * and server calls to the ports kept in `network`, which is all that the tills have in common. The
 * test follows one client from finding no host through a first, an incremental and a full fetch,
 * then tries a client of another merchant and a host that stops sharing.
 */
import { createSocket } from 'node:dgram';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

beforeEach(() => {
  // Timeouts stay real; beacons after the first and the regular sync come only when the test moves
  // the clock.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
});

vi.mock('./exchange-line', async () => {
  const { ExchangePacker } = await import('./exchange-packer');
  return { withPacker: (work: (packer: unknown) => unknown) => work(new ExchangePacker()) };
});

/** Where the tills of one test hear and answer each other. */
async function openNetwork(): Promise<{ beacons: number; host: number }> {
  const socket = createSocket('udp4');
  await new Promise<void>((resolve) => socket.bind(0, resolve));
  // The system picks a free port; it is released at once so that the tills can bind it.
  const { port } = socket.address();
  socket.close();
  return { beacons: port, host: 0 };
}

/** A whole program of its own beside the others: nothing is shared but the network. */
async function openTill(network: { beacons: number; host: number }, { role, merchant = '100001' }: { role: 'host' | 'client'; merchant?: string }) {
  // The imports below must come after this, or the tills would share one registry and one set of
  // settings.
  vi.resetModules();
  const { startTill } = await import('../../../test/till');
  const { registerShared, shared } = await import('../../utils/registry');
  const { AuthService } = await import('../session/auth-service');
  const { saveSettings } = await import('../shell/stored-settings');
  const { AiLearnSyncService, hostPort } = await import('./ai-learn-sync-service');
  const { FeatureStore, LearnedElsewhere } = await import('./feature-store');
  const { speakChinese } = await import('../../../test/chinese');
  const { machine, data } = await startTill();
  speakChinese();
  const { udp, lanServer, http } = machine;
  const { open, send } = { open: udp.open.bind(udp), send: udp.send.bind(udp) };
  // Port 0, used for sending, stays 0; any other becomes the beacon port of this test.
  udp.open = (port) => open(port && network.beacons);
  udp.send = (socket, data) => send(socket, data, network.beacons, '127.255.255.255');
  const [answerAt, request] = [lanServer.open.bind(lanServer), http.request.bind(http)];
  lanServer.open = async () => (network.host = await answerAt(0));
  http.request = (asked) => {
    // `fetch` is global to all tills, so each download points it at the folder of the till that
    // asked.
    if (asked.saveTo) vi.stubGlobal('fetch', async (address: string) => new Response(readFileSync(join(data, address.replace('/files/', '')))));
    return request({ ...asked, url: asked.url.replace(`:${hostPort}/`, `:${network.host}/`) });
  };
  registerShared(AuthService, { currentMerchantIdStr: merchant } as InstanceType<typeof AuthService>);
  const readAgain = vi.fn();
  shared(LearnedElsewhere).listen(readAgain);
  await saveSettings({ ai_sync_role: role });
  const [sharing, store] = [shared(AiLearnSyncService), new FeatureStore('builtin')];
  sharing.start();
  // `start` only queues the change; the role appears once the ports have been dealt with.
  await expect.poll(() => sharing.role).toBe(role);
  return {
    sharing,
    saveSettings,
    readAgain,
    teach: (sku: string) => store.add(sku, sku, [new Float32Array(512)]),
    forget: (sku?: string) => store.forget(sku),
    known: async () => {
      const skus: string[] = [];
      await store.read(async (goods) => skus.push(...goods.map(({ sku }) => sku)));
      return skus;
    },
  };
}

test('what one till learns, the others fetch: first everything, then what is new', async () => {
  const network = await openNetwork();
  const client = await openTill(network, { role: 'client' });
  expect(await client.sharing.syncNow()).toEqual({ isDone: false, message: '未找到主机，请填写主机IP' });
  const stranger = await openTill(network, { role: 'client', merchant: '100002' });
  const host = await openTill(network, { role: 'host' });
  await host.teach('01001');
  await host.teach('7');
  await client.teach('own');
  // The merchant is right but the path unknown, hence 404 and not 403. It has to run before the
  // first download, which replaces the global `fetch`.
  expect((await fetch(`http://127.0.0.1:${network.host}/`, { headers: { 'x-merchant': '100001' } })).status).toBe(404);
  await expect.poll(() => client.sharing.hosts).toMatchObject([{ address: '127.0.0.1' }]);

  expect(await client.sharing.syncNow()).toEqual({ isDone: true, message: '同步完成：更新 2 个商品（共 3 个）' });
  expect(client.readAgain).toHaveBeenCalledWith(['01001', '7']);
  expect(await client.sharing.syncNow()).toEqual({ isDone: true, message: '已是最新（3 个商品）' });
  await host.forget('7');
  await host.teach('8');
  // One regular sync falls due. It asks for what came after version 2: `7`, now without samples,
  // and `8`, so two goods are updated.
  vi.advanceTimersByTime(180_000);
  await expect.poll(() => client.sharing.status).toBe('同步完成：更新 2 个商品（共 3 个）');
  expect(await client.known()).toEqual(['own', '01001', '8']);
  // A full fetch also carries the forgotten `7`, so three are updated though the host knows two.
  expect(await client.sharing.syncNow(true)).toMatchObject({ message: '同步完成：更新 3 个商品（共 3 个）' });
  // With an empty store the remembered version no longer counts, and everything is fetched again;
  // only `own` is lost.
  await client.forget();
  expect(await client.sharing.syncNow()).toMatchObject({ message: '同步完成：更新 3 个商品（共 2 个）' });

  expect(stranger.sharing.hosts).toEqual([]);
  await stranger.saveSettings({ ai_sync_host_ip: ' 127.0.0.1 ' });
  expect(await stranger.sharing.syncNow()).toEqual({ isDone: false, message: '同步失败：主机商户号不一致' });
  expect(await stranger.known()).toEqual([]);

  // Another engine has nothing to share: the port is closed.
  await host.saveSettings({ ai_recognition_provider: 'tamsu' });
  // The role turns to `off` after the ends of the visit have run, so the port is closed by then.
  await expect.poll(() => host.sharing.role).toBe('off');
  expect(await client.sharing.syncNow()).toMatchObject({ isDone: false, message: expect.stringContaining('连接主机失败：') as string });
});
