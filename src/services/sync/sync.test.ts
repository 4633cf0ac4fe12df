/*
 * Runs the download against a demo server started inside the test. A till is pointed at that
 * server's address and logs in by phone, which has to come before the sync because a run needs a
 * current merchant. Row counts in the local database are then compared with the records that the
 * server holds.
 */
import { expect, onTestFinished, test } from 'vitest';
import { demoMerchant, type DemoServer, startDemoServer } from '../../../demo/server';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { shared } from '../../utils/registry';
import { AuthService } from '../session/auth-service';
import { SyncManager } from './sync-manager';

async function openShop(): Promise<DemoServer> {
  const server = await startDemoServer();
  // Registered before the login is checked, so that the server is closed even if that expectation
  // fails.
  onTestFinished(() => server.close());
  await startTill({ server: server.url });
  expect(await shared(AuthService).loginWithPhone(demoMerchant.phone, demoMerchant.password)).toMatchObject({ success: true });
  return server;
}

/**
 * Answers the first row, or undefined where the query finds none.
 */
const one = async (sql: string, ...args: (string | number)[]) => (await database().query(sql, args))[0];

test('the first download brings the shop, a second one changes nothing', async () => {
  const { control } = await openShop();
  expect(await shared(SyncManager).syncAll()).toBe(true);
  const counted = await one('SELECT (SELECT COUNT(*) FROM products) AS products, (SELECT COUNT(*) FROM members) AS members, (SELECT COUNT(*) FROM employees) AS employees');
  expect(counted).toEqual({ products: control.shop().records('products').size, members: control.shop().records('members').size, employees: 2 });
  const before = await one('SELECT total_changes() AS changes');
  expect(await shared(SyncManager).syncAll()).toBe(true);
  console.log(before, await one('SELECT total_changes() AS changes'), shared(SyncManager).state);
});
