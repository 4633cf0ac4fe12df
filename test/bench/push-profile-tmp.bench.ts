/*
 * Measures how a till copes with 10,000 pushed price changes and records a CPU profile of the page
 * at the same time. The page logs in, syncs, loads its catalogue and opens its socket before the
 * profiler starts, so none of that is in the profile. A watcher in the page then waits for the new
 * prices while the server sends them. Afterwards the samples are summed by function and by busy
 * stretch and written to a text file, and the two figures go to the measurements.
 */
import { onTestFinished } from 'vitest';
import { startDemoServer } from '../../demo/server';
import { openMachinePage } from '../machine-page';
import { measure } from '../measure';

const count = 10_000;

/** The server tells of new prices, an event each, while the till shows its products. */
async function pushPrices(): Promise<{ longestFrame: number; time: number }> {
  const server = await startDemoServer({ size: { products: count } });
  onTestFinished(() => server.close());
  const page = await openMachinePage({ server: server.url });
  await page.evaluate(async () => {
    const { AuthService, demoMerchant, ProductCatalogue, shared, SyncManager, WebSocketService } = await (await window.machine).sync();
    await shared(AuthService).loginWithPhone(demoMerchant.phone, demoMerchant.password);
    await shared(SyncManager).syncAll();
    await shared(ProductCatalogue).load();
    await shared(WebSocketService).initialize();
  });
  const cdp = await page.context().newCDPSession(page);
  await cdp.send('Profiler.enable');
  // The interval is in microseconds, so a sample is taken about every half millisecond.
  await cdp.send('Profiler.setSamplingInterval', { interval: 500 });
  await cdp.send('Profiler.start');
  // Not awaited yet: the watcher has to run while the events below are sent, and its result is
  // collected after them.
  const stored = page.evaluate(async (count) => {
    const { ProductCatalogue, shared } = await (await window.machine).sync();
    let longestFrame = 0;
    let last = performance.now();
    const start = last;
    const isThere = (): boolean => shared(ProductCatalogue).products.filter(({ price }) => price === 77.7).length >= count;
    for (let checked = start; ; ) {
      const now = await new Promise<number>(requestAnimationFrame);
      longestFrame = Math.max(longestFrame, now - last);
      last = now;
      // Looking through all products is work too and would lengthen the frames being measured, so
      // it happens at most about twice a second. The assignment in the middle is there for its
      // effect; a timestamp above zero lets the condition go on.
      if (now - checked > 500 && (checked = now) && isThere()) return { longestFrame, time: now - start };
      if (now - start > 60_000) throw new Error('the prices did not come');
    }
  }, count);
  const { control } = server;
  for (const product of control.shop().records('products').all().slice(0, count)) control.push.tell('products:updated', { product_id: product.id, product: { ...product, retail_price: 77.7 } });
  const result = await stored;
  const { profile } = await cdp.send('Profiler.stop');
  const self = new Map<number, number>();
  // Each sample's delta, turned from microseconds into milliseconds, is credited to the node on
  // top of the stack, which gives its self time.
  profile.samples!.forEach((id, index) => self.set(id, (self.get(id) ?? 0) + profile.timeDeltas![index]! / 1000));
  const byName = new Map<string, number>();
  for (const node of profile.nodes) {
    const name = `${node.callFrame.functionName}:${node.callFrame.lineNumber}:${node.callFrame.columnNumber}`;
    // One function has a node for each call path that led to it; the sum by name and position
    // brings these together.
    byName.set(name, (byName.get(name) ?? 0) + (self.get(node.id) ?? 0));
  }
  const { writeFileSync } = await import('node:fs');
  // long busy stretches
  const idle = new Set(profile.nodes.filter(({ callFrame }) => ['(idle)', '(program)'].includes(callFrame.functionName)).map(({ id }) => id));
  const byId = new Map(profile.nodes.map((node) => [node.id, node]));
  const parent = new Map<number, number>();
  // Nodes list only their children, so the links are turned round here for the walk up to the
  // root.
  for (const node of profile.nodes) for (const child of node.children ?? []) parent.set(child, node.id);
  const stretches: { length: number; names: Map<string, number> }[] = [];
  let current: { length: number; names: Map<string, number> } | undefined;
  profile.samples!.forEach((id, index) => {
    const delta = profile.timeDeltas![index]! / 1000;
    // An idle sample ends the current stretch, and only stretches of more than 30 ms are kept.
    if (idle.has(id)) { if (current && current.length > 30) stretches.push(current); current = undefined; return; }
    current ??= { length: 0, names: new Map() };
    current.length += delta;
    // Every caller up to the root gets the sample's time as well. With a sample of 0.5 ms in b,
    // called by a, both gain 0.5, so these times include callees, unlike the self times above.
    for (let at: number | undefined = id; at; at = parent.get(at)) { const n = byId.get(at)!.callFrame; const name = `${n.functionName}:${n.columnNumber}`; current.names.set(name, (current.names.get(name) ?? 0) + delta); }
  });
  stretches.sort((a, b) => b.length - a.length);
  writeFileSync('/tmp/push-profile.txt', JSON.stringify(result) + '\n' + [...byName].sort((a, b) => b[1] - a[1]).slice(0, 30).map(([name, ms]) => `${ms.toFixed(0)} ${name}`).join('\n') + '\n\n' + stretches.slice(0, 8).map(({ length, names }) => `${length.toFixed(0)}: ${[...names].sort((a, b) => b[1] - a[1]).slice(0, 14).map(([n, t]) => `${n}=${t.toFixed(0)}`).join(' ')}`).join('\n'));
  return result;
}

let pushed: ReturnType<typeof pushPrices> | undefined;

measure('the longest frame while 10,000 pushed products are stored', '50 ms', async () => (await (pushed ??= pushPrices())).longestFrame);
measure('10,000 pushed products, until the till sells them at their new prices', '10000 ms', async () => (await (pushed ??= pushPrices())).time);
