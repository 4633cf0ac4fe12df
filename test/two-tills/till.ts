/*
 * Runs one till without a page, as a child process that takes its orders from the command line and
 * messages. It installs the platform, logs in, reports `open` and then makes changes without
 * pause, with syncs, network checks and changes of merchant thrown in. A message ends that loop
 * and may have the queues emptied and the books sent back, followed by `done`. The services are
 * shared, and the database is that of the merchant logged in last.
 */
import { configure } from 'mobx';
import { seeded } from '../../demo/shop/random';
import { Machine } from '../../host/machine';
import { database } from '../../src/database/database-helper';
import type { Row } from '../../src/database/executor';
import { installPlatform } from '../../src/platform';
import { handOverParts } from '../../src/services/hand-over-parts';
import { AuthService } from '../../src/services/session/auth-service';
import { NetworkManager } from '../../src/services/sync/network-manager';
import { SyncManager } from '../../src/services/sync/sync-manager';
import { shared } from '../../src/utils/registry';
import { programFolder } from '../program-folder';
import { type Deed, doSomething } from './changes';

/** A till in a process of its own, with a cashier who never rests: it can be killed like any other. */
export interface TillOrders {
  data: string;
  server: string;
  name: string;
  seed: number;
  merchants: { phone: string; password: string }[];
}

/** What a merchant's file holds in the end. */
export interface Books {
  merchantId: string;
  deeds: Deed[];
  products: Row[];
  members: Row[];
  waiting: Row[];
}

configure({ enforceActions: 'never' });
const { data, server, name, seed, merchants } = JSON.parse(process.argv[2]!) as TillOrders;
const random = seeded(seed);
const machine = new Machine({ data, program: programFolder, server }, () => undefined);
await installPlatform(machine);
handOverParts();
const closing = new AbortController();

async function logIn({ phone, password }: TillOrders['merchants'][number]): Promise<void> {
  // Tries until it succeeds, since the server may be failing or out of reach just now.
  for (;;) {
    await shared(NetworkManager).refresh();
    const { success, message } = await shared(AuthService).loginWithPhone(phone, password);
    if (success) break;
    console.log(`login: ${message}`);
    await pause(50);
  }
  // Needed after each login, as the file now open may be another merchant's.
  await database().execute('CREATE TABLE IF NOT EXISTS deeds (id INTEGER PRIMARY KEY, deed TEXT)');
}

async function work(): Promise<void> {
  await logIn(merchants[0]!);
  process.send!('open');
  while (!closing.signal.aborted) {
    // A change that fails is rolled back together with its deed, so there is nothing to make good.
    await doSomething({ name, random }).catch(() => undefined);
    const chance = random();
    // Not awaited: the cashier goes on selling while the sync runs.
    if (chance < 0.02) void shared(SyncManager).syncAll();
    else if (chance < 0.05) void shared(SyncManager).syncUpload();
    else if (chance < 0.07) void shared(NetworkManager).refresh();
    else if (chance < 0.073) await logIn(merchants[Math.floor(random() * merchants.length)]!);
    if (random() < 0.2) await pause(random() * 10);
  }
}

/** Sends what is left of every merchant; `last` also brings down what the other till has sent. */
async function settle(last: boolean): Promise<void> {
  const manager = shared(SyncManager);
  for (const merchant of merchants) {
    await logIn(merchant);
    // Counts only rounds that went through, so a failed one costs a pause and no more. It ends
    // early when a round has succeeded and the queue is empty.
    for (let round = 0; round < 20; ) {
      // Tasks that were given up get another chance before each round.
      await manager.resetFailedTasks();
      if (await manager.syncAll()) round++;
      else await pause(20);
      const [waiting] = await database().query<{ count: number }>('SELECT COUNT(*) AS count FROM sync_queue');
      if (round && !waiting!.count) break;
    }
    // Read before the next login puts another merchant's database in place.
    if (last) process.send!({ books: await readBooks() });
  }
}

async function readBooks(): Promise<Books> {
  const deeds = await database().query<{ deed: string }>('SELECT deed FROM deeds ORDER BY id');
  return {
    merchantId: database().currentMerchantIdStr!,
    deeds: deeds.map(({ deed }) => JSON.parse(deed) as Deed),
    products: await database().query('SELECT id, specifications, retail_price, current_stock, barcode FROM products WHERE status = 1 ORDER BY id'),
    members: await database().query('SELECT id, member_no, total_balance, tags FROM members WHERE status = 1 ORDER BY id'),
    waiting: await database().query('SELECT * FROM sync_queue'),
  };
}

const pause = (milliseconds: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, milliseconds));

const working = work();
process.on('message', async (order: 'close' | 'settle' | 'report') => {
  closing.abort();
  // Waits for the change in hand. Later orders find the loop ended and pass straight on.
  await working;
  if (order !== 'close') await settle(order === 'report');
  process.send!('done');
});
