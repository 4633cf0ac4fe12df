import { expect, onTestFinished } from 'vitest';
import type { Control } from '../demo/control';
import { demoMerchant, startDemoServer } from '../demo/server';
import { AuthService } from '../src/services/session/auth-service';
import { DataSyncService, type SyncOutcome } from '../src/services/sync/data-sync-service';
import type { ProgressListener } from '../src/services/sync/data-sync-type';
import { SyncManager } from '../src/services/sync/sync-manager';
import type { SyncRun } from '../src/services/sync/sync-run';
import { shared } from '../src/utils/registry';
import { startTill } from './till';

/** A till that has logged in to the sample shop with the server; answers what can be done to that. */
export async function openShop(): Promise<Control> {
  const server = await startDemoServer();
  onTestFinished(() => server.close());
  await startTill({ server: server.url });
  expect(await shared(AuthService).loginWithPhone(demoMerchant.phone, demoMerchant.password)).toMatchObject({ success: true });
  return server.control;
}

/** Sends the queue once; stands in line where the till has begun to by itself. */
export const upload = (onProgress?: ProgressListener): Promise<SyncOutcome> => run((work) => new DataSyncService(onProgress).uploadAllData(work));

export const download = (onProgress?: ProgressListener): Promise<SyncOutcome> => run((work) => new DataSyncService(onProgress).downloadAllData(work));

async function run(work: (run: SyncRun) => Promise<SyncOutcome>): Promise<SyncOutcome> {
  const answer = await shared(SyncManager).exclusive('full', work, { wait: 10_000 });
  if ('refusal' in answer) throw new Error(answer.refusal);
  return answer.result;
}
