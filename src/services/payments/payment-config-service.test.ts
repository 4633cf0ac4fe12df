/*
 * Exercises the shared configuration service against the demo back-end, with what rests on it:
 * registering a Jialian terminal, and choosing and using a channel. The service answers from
 * memory, so a test that switches channels at the server calls `refreshConfig` afterwards. One
 * that writes the stored setting itself calls `clearCache`, and the next use reads storage.
 */
import { expect, test } from 'vitest';
import type { DemoChannel } from '../../../demo/payment-channels/accounts';
import { openShop } from '../../../test/shop';
import { objectOf } from '../../utils/json';
import { shared } from '../../utils/registry';
import { AuthService } from '../session/auth-service';
import { StorageService } from '../session/storage-service';
import { JialianPayService } from './channels/jialian-pay-service';
import { PaymentConfigService } from './payment-config-service';
import { UnifiedPaymentService } from './unified-payment-service';

const config = () => shared(PaymentConfigService);
const stored = () => shared(StorageService).getSetting('payment_config_cache');

test('the configuration outlives a restart without the server, and lies there unreadable', async () => {
  const control = await openShop();
  const document = await config().getPaymentConfig();
  expect(await config().getAvailableChannels()).toEqual(['leshua', 'shouqianba', 'zhangyin']);
  const key = String(objectOf(document.leshua)!.trade_key);
  expect(await stored()).not.toContain(key);
  expect(await stored()).not.toContain('leshua');

  await control.goOffline();
  // The refresh fails offline and falls back to the document in memory, hence the very same
  // object. After `clearCache` it is parsed anew from storage, so it can only be equal.
  expect(await config().getPaymentConfig({ forceRefresh: true })).toBe(document);
  config().clearCache();
  expect(await config().getPaymentConfig()).toEqual(document);

  // As an earlier version left it, then damaged.
  await shared(StorageService).saveSetting('payment_config_cache', '{"haoda":{"enabled":"true"},"aifu":{"enabled":true}}');
  config().clearCache();
  // The text "true" does not switch haoda on. For aifu the switch is on but its numbers and keys
  // are absent: it is listed, yet has no configuration to use.
  expect([await config().getAvailableChannels(), await config().getChannelConfig('aifu')]).toEqual([['aifu'], null]);
  await shared(StorageService).saveSetting('payment_config_cache', 'damaged');
  config().clearCache();
  // Unreadable storage counts as none. The service then turns to the server, which is out of
  // reach, and ends with the document in which no channel is on.
  expect(await config().hasAvailablePaymentChannel()).toBe(false);
});

test('an answer that comes after its merchant has gone leaves nothing with the next one', async () => {
  const control = await openShop();
  const neighbour = { phone: '13700000000', password: 'secret1', name: '邻居小店' };
  control.openShop(neighbour);
  control.fail({ delay: 500 }, { action: 'config', times: 1 });
  const late = config().refreshConfig();
  await shared(AuthService).logout();
  expect(await shared(AuthService).loginWithPhone(neighbour.phone, neighbour.password)).toMatchObject({ success: true });
  // Whoever asked still gets the first merchant's document, half a second late. `keep` finds
  // another merchant logged in and neither remembers nor stores it.
  const first = objectOf((await late).leshua)!.merchant_no;
  expect(first).toEqual(expect.any(String));
  expect(await stored()).toBeNull();
  expect(objectOf((await config().getPaymentConfig()).leshua)!.merchant_no).not.toBe(first);
});

test('a till registers with Jialian once, whatever the server knows of it', async () => {
  const control = await openShop();
  control.enablePaymentChannels(['jialian']);
  const jialian = () => shared(JialianPayService).ensureDeviceReady();
  const [one, other] = await Promise.all([jialian(), jialian()]);
  expect(one).toEqual({ success: true, termNo: expect.any(String), retMsg: '终端加机成功，5分钟后生效' });
  expect(other).toEqual(one);
  config().clearCache();
  await config().refreshConfig();
  // The refresh replaced the stored document, but `withTerminal` carries the terminal over while
  // `mch_id` stays the same. Without it the till could register a second time.
  expect(await jialian()).toEqual({ success: true, termNo: one.termNo, retMsg: '终端已就绪' });
  expect(control.requests.filter(({ path }) => path.endsWith('device/add'))).toHaveLength(1);

  // Some servers write the merchant's number without quotes.
  control.fail({ status: 200, body: { success: true, data: { jialian: { mch_id: 12345678901234 } } } }, { action: 'config' });
  await config().refreshConfig();
  expect(await config().saveJialianTerminalNo('T0001', '12345678901234')).toBe(true);
  // The faked answer names no terminal, so T0001 comes from what was saved just before. That save
  // needs the number 12345678901234 and its text to compare as equal.
  expect((await config().refreshConfig()).jialian).toMatchObject({ terminal_no: 'T0001' });
});

test('a channel that the merchant has left still answers for what it took, and takes nothing more', async () => {
  const control = await openShop();
  control.enablePaymentChannels(['leshua']);
  await config().refreshConfig();
  const payment = { payOrderNo: '1', method: 'scan', amount: 1, channel: 'leshua', transactionId: null, sxfUuid: null, memberCardNo: null, pointsUsed: null } as const;
  // Taken out once and used across the change of channels, so each call has to go by the
  // configuration as it stands then.
  const { charge, query, refund } = shared(UnifiedPaymentService).channelOf(payment);
  const code = { code: '138001380001234501', wallet: 'WECHAT', subject: '' } as const;
  expect(await charge(payment, code)).toMatchObject({ state: 'done' });
  control.enablePaymentChannels(['haoda']);
  await config().refreshConfig();
  expect(await charge({ ...payment, payOrderNo: '2' }, code)).toEqual({ state: 'refused', message: '乐刷支付未配置' });
  expect([await query(payment), await refund(payment, { no: 'R1', payOrderNo: '1', amount: 1, points: 0, inCash: false, answer: null })]).toMatchObject([{ state: 'done' }, { state: 'done' }]);
  // One trade, of 1 yuan in fen: the second charge was refused without reaching the channel, and
  // the refund went to the first.
  expect(control.trades()).toMatchObject([{ amount: 100, refunded: 100 }]);
});

test('the first channel that is set up whole takes the next code, and wrong keys are noticed', async () => {
  const control = await openShop();
  const place = async (...channels: DemoChannel[]) => {
    control.enablePaymentChannels(channels);
    await config().refreshConfig();
    return shared(UnifiedPaymentService).chooseChannel();
  };
  // The expected channel is named last in both pairs, which shows that the order of switching on
  // does not decide.
  expect(await place('zhangyin', 'suixingfu')).toBe('suixingfu');
  expect(await place()).toBeNull();
  expect(await place('leshua', 'haoda')).toBe('haoda');

  const document = await config().getPaymentConfig();
  const changeHaoda = async (changes: object) => {
    // Each change starts from the document read above, so the wrong secret comes with the proper
    // address again. It goes to storage alone; a refresh would overwrite it.
    await shared(StorageService).saveSetting('payment_config_cache', JSON.stringify({ ...document, haoda: { ...objectOf(document.haoda), ...changes } }));
    config().clearCache();
  };
  // Nobody on the way may read a customer's code.
  await changeHaoda({ api_url: 'http://pay.example' });
  expect(await shared(UnifiedPaymentService).chooseChannel()).toBe('leshua');
  await changeHaoda({ app_secret: 'wrong' });
  const payment = { payOrderNo: '1', method: 'scan', amount: 1, channel: 'haoda', transactionId: null, sxfUuid: null, memberCardNo: null, pointsUsed: null } as const;
  const { charge } = shared(UnifiedPaymentService).channelOf(payment);
  // The refusal comes back as an answer and is not thrown, as `PaymentChannel` demands.
  expect(await charge(payment, { code: '138001380001234501', wallet: 'WECHAT', subject: '' })).toEqual({ state: 'refused', message: '签名错误' });
});
