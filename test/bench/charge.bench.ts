/*
 * Charges payments through one channel of a demo server and reports the till's own share of the
 * time. Each measurement starts a server and a page of its own, logs in, and then wraps the
 * platform's `request` so that the time spent waiting for an answer can be taken off.
 */
import { onTestFinished } from 'vitest';
import type { DemoChannel } from '../../demo/payment-channels/accounts';
import { demoMerchant, startDemoServer } from '../../demo/server';
import { openMachinePage } from '../machine-page';
import { measure } from '../measure';

/** How long a charge takes beside the request itself, in the median. */
async function chargeThrough(channel: DemoChannel): Promise<number> {
  const server = await startDemoServer();
  // Registered before anything else can fail, so that the server closes even if a charge throws.
  onTestFinished(() => server.close());
  server.control.enablePaymentChannels([channel]);
  const page = await openMachinePage({ server: server.url });
  await (await page.context().newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate: 6 });
  return page.evaluate(async ({ channel, phone, password }) => {
    const { platform, shared, AuthService, preparePayments, UnifiedPaymentService } = await (await window.machine).payments();
    await shared(AuthService).loginWithPhone(phone, password);
    await preparePayments();
    // Kept before `platform.http` is replaced; the wrapper below would otherwise call itself.
    const { http } = platform;
    let away = 0;
    const request: typeof http.request = async (...what) => {
      const start = performance.now();
      const answer = await http.request(...what);
      away = performance.now() - start;
      return answer;
    };
    platform.http = { request, cancel: (id) => http.cancel(id) };
    const times: number[] = [];
    // An odd number of rounds has an exact middle: sorted, index 20 has twenty times on either
    // side.
    for (let round = 0; round < 41; round++) {
      const payment = { payOrderNo: `B${round}`, method: 'scan', amount: 1, channel, transactionId: null, sxfUuid: null, memberCardNo: null, pointsUsed: null } as const;
      const start = performance.now();
      const { state } = await shared(UnifiedPaymentService).channelOf(payment).charge(payment, { code: '138001380001234501', wallet: 'WECHAT', subject: '扫码支付' });
      // A charge of 130 ms whose request was away for 115 counts as 15.
      times.push(performance.now() - start - away);
      // A charge that ends in another state may have skipped work, so its time must not pass as a
      // figure.
      if (state !== 'done') throw new Error(state);
    }
    return times.sort((one, other) => one - other)[20]!;
  }, { channel, ...demoMerchant });
}

measure('what the till adds to a charge, signed by MD5, the processor slowed six times', '20 ms', () => chargeThrough('leshua'));
measure('the same, by RSA', '20 ms', () => chargeThrough('suixingfu'));
measure('the same, by SM2, its answer checked', '20 ms', () => chargeThrough('jialian'));
