/*
 * Checks which open payments are put before a person, by status, method and age. Six are added at
 * once and looked at three times: immediately, with the clock 61 seconds on, and again so without
 * the server.
 */
import { expect, test, vi } from 'vitest';
import { openShop } from '../../../test/shop';
import type { PendingPayment } from '../../models/payment-record';
import { shared } from '../../utils/registry';
import { freeMove } from '../members/money/free-move';
import { NetworkManager } from '../sync/network-manager';
import { OpenPayments } from './open-payments';
import { paymentsToSee } from './payment-list';

test('a person sees what is open for more than a minute, and points only while the server answers', async () => {
  const control = await openShop();
  const network = shared(NetworkManager);
  await expect.poll(() => network.isOnline).toBe(true);
  const code = { method: 'wechat', amount: 5, channel: 'leshua', transactionId: null, sxfUuid: null, memberCardNo: null, pointsUsed: null, wallet: null, reason: '', taken: false, message: '' } as const;
  // The number stands last, so it replaces any that `values` brings, while `values` may replace
  // the purpose.
  const add = (payOrderNo: string, values: Pick<PendingPayment, 'status'> & Partial<PendingPayment>) => shared(OpenPayments).add({ ...code, purpose: { kind: 'sale', saleId: payOrderNo }, ...values, payOrderNo });
  await add('asked for', { status: 'querying' });
  await add('going back', { status: 'returning' });
  await add('in vain', { status: 'pending' });
  await add('cash to hand back', { status: 'returning', method: 'cash', channel: null, taken: true });
  await add('refused', { status: 'failed' });
  await add('points', { ...freeMove('', 'nobody', { kind: 'earned', cardNo: '1', amount: 3 }) });
  const seen = () => paymentsToSee().map(({ payOrderNo }) => payOrderNo);
  // These two wait for a person, not for an answer, so they show without delay. The failed one has
  // ended and stays out throughout.
  expect(seen()).toEqual(['in vain', 'cash to hand back']);

  // Only `Date` is faked: real timers keep running for whatever is awaited.
  vi.useFakeTimers({ now: Date.now() + 61_000, toFake: ['Date'] });
  expect(seen()).toEqual(['asked for', 'going back', 'in vain', 'cash to hand back', 'points']);
  vi.useRealTimers();
  await control.goOffline();
  for (let check = 0; check < 3; check++) await network.checkConnection();
  vi.useFakeTimers({ now: Date.now() + 61_000, toFake: ['Date'] });
  expect(seen()).toEqual(['asked for', 'going back', 'in vain', 'cash to hand back']);
  vi.useRealTimers();
});
