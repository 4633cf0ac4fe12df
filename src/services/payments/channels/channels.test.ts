/*
 * Runs the same three checks over every channel key, against a demo shop whose control object
 * switches channels on, makes requests fail and shows the booked trades. The first walks through
 * charges, queries, refunds and cancelling; the second loses requests or answers and expects no
 * false certainty; the third feeds in fixed answers from a table and compares what charge and
 * query make of them. Each check opens its own shop and channel, while the counter for order
 * numbers runs on through all of them.
 */
import { expect, test } from 'vitest';
import type { Control } from '../../../../demo/control';
import type { DemoChannel } from '../../../../demo/payment-channels/accounts';
import { openShop } from '../../../../test/shop';
import type { ChannelAnswer } from '../../../models/channel-answer';
import type { PaymentRecord } from '../../../models/payment-record';
import type { RefundStep } from '../../../models/refund';
import { shared } from '../../../utils/registry';
import { type ChannelKey, channelKeys } from '../channel-configs';
import type { PaymentChannel } from '../payment-channel';
import { PaymentConfigService } from '../payment-config-service';
import { UnifiedPaymentService } from '../unified-payment-service';

/**
 * Both codes lack their last digit. The tests add it to choose the outcome: 1 and 2 are paid, 8
 * stays open at first, 9 is declined for lack of money.
 */
const wechat = '13800138000123450';
const alipay = '28800138000123450';

let lastNumber = 0;

/**
 * Each call uses up a number, so no two payments share one: the first ends in 1000, the next in
 * 1001. The default of 12.5 yuan matters to the table of answers, where 1250 cents fits and 1300
 * does not.
 */
const payment = (channel: string, amount = 12.5): PaymentRecord => {
  const payOrderNo = `2026030114050${1000 + lastNumber++}`;
  return { payOrderNo, method: 'scan', amount, channel, transactionId: null, sxfUuid: null, memberCardNo: null, pointsUsed: null };
};

/**
 * The refund number is the prefix plus the order number. R1 is therefore a different refund for
 * each payment, but the same refund when it is asked for twice on one payment.
 */
const step = ({ payOrderNo }: PaymentRecord, amount: number, no: string): RefundStep => ({ no: no + payOrderNo, payOrderNo, amount, points: 0, inCash: false, answer: null });

const show = (code: string) => ({ code, wallet: code.startsWith('1') ? ('WECHAT' as const) : ('ALIPAY' as const), subject: '扫码支付' });

/**
 * The order counts: the channel is enabled first, then the configuration is read again, and only
 * then is the channel looked up. The payment made here just carries the key and is never charged.
 */
async function openChannel(control: Control, key: DemoChannel): Promise<PaymentChannel> {
  control.enablePaymentChannels([key]);
  await shared(PaymentConfigService).refreshConfig();
  return shared(UnifiedPaymentService).channelOf(payment(key));
}

test.for(channelKeys)('%s takes, follows and gives back what its customers pay', async (key) => {
  const control = await openShop();
  control.hesitation = 300;
  const channel = await openChannel(control, key);
  // A function, not a value, because the trades must be read afresh after each stage.
  const books = () => control.trades().map(({ amount, state, refunded }) => ({ amount, state, refunded }));

  const first = payment(key);
  const paid = await channel.charge(first, show(`${wechat}1`));
  expect(paid).toMatchObject({ state: 'done', method: 'wechat', transactionId: expect.any(String) });
  // A later query must tell exactly what the charge told, the method and the transaction number
  // included.
  expect(await channel.query(first)).toEqual(paid);
  expect(await channel.charge(payment(key, 0.1), show(`${alipay}2`))).toMatchObject({ state: 'done', method: 'alipay' });
  expect(await channel.charge(payment(key), show(`${wechat}9`))).toEqual({ state: 'refused', message: expect.stringContaining('余额不足') });
  const slow = payment(key, 3);
  expect(await channel.charge(slow, show(`${wechat}8`))).toMatchObject({ state: 'open' });
  // The books are in cents: 12.5 yuan is 1250, 0.1 is 10 and 3 is 300. The array must match in
  // length too, so the declined charge also leaves a trade, and none is booked twice.
  expect(books()).toMatchObject([{ amount: 1250, state: 'paid' }, { amount: 10 }, { state: 'declined' }, { amount: 300, state: 'asked' }]);
  // Asks again until the customer has paid; a single query could come too early.
  await expect.poll(() => channel.query(slow)).toMatchObject({ state: 'done' });

  // The record as it stands once the charge answer has been noted. Refunds are tried with it and
  // with the bare record, whose transactionId and sxfUuid are null, so both ways of naming a
  // payment are covered.
  const known = { ...first, ...(paid as { transactionId: string; sxfUuid?: string }) };
  const half = step(first, 6.25, 'R1');
  expect(await channel.refund(known, half)).toEqual({ state: 'done' });
  // The same refund number again, as after an answer that never came. It must succeed without
  // giving money back twice: the books end at 1250, which is R1 and R2 at 625 each, not 1875.
  expect(await channel.refund(known, { ...half, answer: { state: 'unknown', message: '' } })).toEqual({ state: 'done' });
  expect(await channel.refund(first, step(first, 6.25, 'R2'))).toEqual({ state: 'done' });
  // All 12.50 yuan have gone back by now, so even one more cent must be refused.
  expect(await channel.refund(known, step(first, 0.01, 'R3'))).toMatchObject({ state: 'refused' });
  const later = step(slow, 3, 'R1');
  expect(await channel.refund(slow, later)).toEqual({ state: 'done', underWay: true });
  // Not every channel can be asked about a refund; where it can, the refund under way must end as
  // plainly done.
  if (channel.queryRefund) await expect.poll(() => channel.queryRefund!(slow, later)).toEqual({ state: 'done' });
  expect(books()).toMatchObject([{ refunded: 1250 }, { refunded: 0 }, {}, { refunded: 300 }]);

  const unwanted = payment(key);
  await channel.charge(unwanted, show(`${wechat}8`));
  // The array is evaluated from left to right, so the query runs after the cancelling and must
  // find the payment refused.
  if (channel.cancel) expect([await channel.cancel(unwanted), await channel.query(unwanted)]).toMatchObject([{ state: 'done' }, { state: 'refused' }]);
});

test.for(channelKeys)('%s: what gets lost on the way decides nothing', async (key) => {
  const control = await openShop();
  const channel = await openChannel(control, key);
  // Charges a new payment under the fault, heals the connection and then asks about the same
  // payment. The pair holds what the till knew at first and what it could find out later.
  const strike = async (...faults: Parameters<Control['fail']>): Promise<[ChannelAnswer['state'], ChannelAnswer['state']]> => {
    const tried = payment(key);
    control.fail(...faults);
    const charged = await channel.charge(tried, show(`${wechat}1`));
    control.heal();
    return [charged.state, (await channel.query(tried)).state];
  };
  // Hits one request only, and only one that goes to a payment channel, so other traffic of the
  // shop cannot use the fault up.
  const next = { when: ({ path }: { path: string }) => path.startsWith('/payment-channels'), times: 1 };
  // An undisturbed charge comes first, so that a request a channel may need on first use does not
  // catch the fault meant for the charge.
  await channel.charge(payment(key), show(`${wechat}1`));
  // Here the query gets through but finds no payment. That must stay unknown and not become a
  // refusal.
  expect(await strike('drop', next)).toEqual(['unknown', 'unknown']);
  expect(await strike('html', next)).toEqual(['unknown', 'unknown']);
  // The body looks like a proper rejection, with resultCode '0', but under status 502 it must not
  // be believed.
  expect(await strike({ status: 502, body: { code: 502, resultCode: '0', message: 'bad gateway' } }, next)).toEqual(['unknown', 'unknown']);
  // In these three cases the channel has taken the money and only its answer is damaged, so the
  // later query must find the payment done. The name of the fault stands in the pair to show which
  // one failed.
  for (const fault of ['lose-answer', 'break-off', 'cut-json'] as const) expect([fault, await strike(fault, next)]).toEqual([fault, ['unknown', 'done']]);

  // Whoever declines may have paid all the same: that question must be answered.
  let asked = 0;
  // The counter moves only for channel requests, as && stops at other paths. The first is the
  // charge itself and passes; the second, the question after the decline, is dropped.
  control.fail('drop', { when: ({ path }) => path.startsWith('/payment-channels') && ++asked === 2, times: 1 });
  expect(await channel.charge(payment(key), show(`${wechat}9`))).toMatchObject({ state: 'unknown', declined: true });

  const first = payment(key);
  await channel.charge(first, show(`${wechat}1`));
  const back = step(first, 12.5, 'R1');
  control.fail('lose-answer', next);
  const lost = await channel.refund(first, back);
  expect(lost.state).toBe('unknown');
  // The second try carries the lost answer and the same refund number. The trade then shows 1250
  // refunded, not 2500.
  expect(await channel.refund(first, { ...back, answer: lost })).toEqual({ state: 'done' });
  expect(control.trades().at(-1)).toMatchObject({ refunded: 1250 });

  const before = control.trades().length;
  await control.goOffline();
  // Until the till has noticed that its kept connection is gone.
  await new Promise((resolve) => setTimeout(resolve, 50));
  // Without a network the charge cannot have reached the channel, so it may be called refused, and
  // the number of trades must not have grown. A query proves nothing about an earlier payment and
  // stays unknown.
  expect(await channel.charge(payment(key), show(`${wechat}1`))).toMatchObject({ state: 'refused', message: expect.stringContaining('网络连接失败') });
  expect(await channel.query(first)).toMatchObject({ state: 'unknown' });
  expect(control.trades()).toHaveLength(before);
});

/**
 * Turns 'status=2' into <status>2</status>. Values go in as they are, so a row can bring its own
 * CDATA or entities to test the XML reader.
 */
const leshua = (...elements: string[]): string => `<?xml version="1.0"?><r>${elements.map((element) => element.replace(/(\w+)=(.*)/, '<$1>$2</$1>')).join('')}</r>`;
const accepted = ['resp_code=0', 'result_code=0'];
/**
 * A status left out is undefined and vanishes from the JSON, so haoda() stands for an accepted
 * answer that does not name a state.
 */
const haoda = (tradeStatus?: unknown, more = {}) => ({ resultCode: 1, tradeStatus, ...more });
const suixingfu = (tranSts?: string, more = {}) => ({ code: '0000', respData: { tranSts, ...more } });
/**
 * The outer code says that the request was accepted; the inner one, given by the row, says what
 * became of the payment.
 */
const shouqianba = (result_code: string, data?: object) => ({ result_code: '200', biz_response: { result_code, data } });
const bichengfu = (status?: string, more = {}) => ({ content: { returnCode: 'SUCCESS', status, ...more } });
const jialian = (status?: string, more = {}) => ({ ret_code: '00', status, ...more });

/** What the channel answers; what that means of a charge; and of a query, where that differs. */
const answers: Record<ChannelKey, [answer: unknown, charge: Partial<ChannelAnswer> | string, query?: string][]> = {
  leshua: [
    [leshua(...accepted, 'status=2', 'leshua_order_id=<![CDATA[A&1]]>', 'pay_way=UPSMZF'), { state: 'done', transactionId: 'A&1', method: 'unionpay' }],
    [leshua(...accepted), 'open'],
    [leshua(...accepted, 'status=6'), 'refused'],
    [leshua(...accepted, 'status=8'), 'refused'],
    [leshua(...accepted, 'status=5'), 'unknown'],
    [leshua('resp_code=0', 'result_code=1', 'error_msg=余额&lt;1'), { state: 'refused', message: '余额<1' }, 'unknown'],
    [leshua('resp_code=0'), 'unknown'],
    [leshua(...accepted, 'status=2').slice(0, -3), 'unknown'],
  ],
  zhangyin: [
    [{ resultCode: 1, result: { orderNo: 'Z1', methodCode: 'ALI' } }, { state: 'done', transactionId: 'Z1', method: 'alipay' }],
    [{ resultCode: '1' }, 'unknown'],
    [{ resultCode: 2 }, { state: 'open', message: '支付结果未知' }],
    [{ resultCode: '3' }, { state: 'open', message: '用户输入密码中' }],
    [{ resultCode: '0', errorDesc: '密码错误' }, { state: 'refused', message: '（掌银）密码错误' }, 'refused'],
    [{ resultCode: '7' }, 'unknown'],
    [{ resultCode: '0', errorDesc: '系统繁忙，请稍后再试' }, 'unknown'],
    [{ resultCode: '0', errorDesc: '签名错误' }, { state: 'refused', message: '（掌银）签名错误' }, 'unknown'],
    [{ resultCode: '0', errorDesc: '未查询到该订单' }, 'refused', 'unknown'],
    [{}, 'unknown'],
  ],
  aifu: [
    [{ code: 0, data: { orderState: 2, payOrderId: 'P1', payOrderInfo: '{"wayCodeType":"ysf"}' } }, { state: 'done', transactionId: 'P1', method: 'unionpay' }],
    [{ code: 0, data: { state: 2, wayCode: 'ALI_BAR' } }, { state: 'done', method: 'alipay' }],
    [{ code: 0, data: { state: 0 } }, 'open'],
    [{ code: 0, data: { state: 3 } }, 'refused'],
    [{ code: 0, data: { state: 4 } }, 'refused'],
    [{ code: 0, data: { state: 5 } }, { state: 'refused', givenBack: true }],
    [{ code: 0 }, 'unknown'],
    [{ code: '0', data: { state: 2 } }, 'unknown'],
    [{ code: 9999, msg: '付款码无效' }, { state: 'refused', message: '付款码无效' }, 'unknown'],
  ],
  haoda: [
    [haoda(2, { orderNo: 'H1', paymentType: 'WXPAY' }), { state: 'done', transactionId: 'H1', method: 'wechat' }],
    [haoda(2, { transAmount: '1250' }), 'done'],
    [haoda(2, { transAmount: '1300' }), { state: 'refused', message: expect.stringContaining('请先查看顾客手机') }],
    [haoda(), 'open'],
    [haoda('3'), 'unknown'],
    [haoda('4'), { state: 'refused', givenBack: true }],
    [haoda('5'), 'refused'],
    [haoda('6'), 'refused'],
    [haoda('7'), 'refused'],
    [{ resultCode: '0', msg: '无此商户' }, { state: 'refused', message: '无此商户' }, 'unknown'],
    [{ resultCode: '0', msg: '系统繁忙' }, 'unknown'],
  ],
  suixingfu: [
    [suixingfu('SUCCESS', { sxfUuid: 'U1', transactionId: 'T1', payType: 'DCEP' }), { state: 'done', sxfUuid: 'U1', transactionId: 'T1', method: 'dcep' }],
    [suixingfu('PAYING'), 'open'],
    [suixingfu('FAIL', { tradeMsg: '余额不足', bizMsg: '成功' }), { state: 'refused', message: '余额不足' }],
    [suixingfu('CLOSED'), 'refused'],
    [suixingfu('CANCELED'), 'refused'],
    [suixingfu(), 'unknown'],
    [suixingfu('FAIL', { tradeMsg: '', bizMsg: '卡已挂失' }), { state: 'refused', message: '卡已挂失' }],
    [{ code: '1001', msg: '验签失败' }, { state: 'refused', message: '验签失败' }, 'unknown'],
  ],
  shouqianba: [
    [shouqianba('PAY_SUCCESS', { sn: 'S1', payway: 3 }), { state: 'done', transactionId: 'S1', method: 'wechat' }],
    [shouqianba('SUCCESS', { order_status: 'PAID' }), 'done'],
    [shouqianba('PAY_IN_PROGRESS'), 'open'],
    [shouqianba('PAY_FAIL'), 'refused'],
    [shouqianba('SUCCESS', { order_status: 'PAY_CANCELED' }), 'refused'],
    [shouqianba('SUCCESS', { order_status: 'CANCELED' }), 'refused'],
    [shouqianba('SUCCESS', { order_status: 'REFUNDED' }), 'unknown'],
    [{ result_code: '200' }, 'unknown'],
    [{ result_code: '400', error_message: '终端未激活' }, { state: 'refused', message: '终端未激活' }, 'unknown'],
  ],
  bichengfu: [
    [bichengfu('SUCCESS', { tradeNo: 'B1', method: 'digiccy' }), { state: 'done', transactionId: 'B1', method: 'dcep' }],
    [bichengfu('USERPAYING'), 'open'],
    [bichengfu(), 'open'],
    [bichengfu('CLOSED'), 'refused'],
    [bichengfu('NEW'), 'unknown'],
    [{}, 'unknown'],
    [{ content: { returnCode: 'FAIL' } }, { state: 'refused', message: '支付失败' }, 'unknown'],
  ],
  jialian: [
    [jialian('2', { transaction_id: 'J1', pay_type: 'alipay' }), { state: 'done', transactionId: 'J1', method: 'alipay' }],
    [jialian(), 'open'],
    [jialian('3'), { state: 'refused', message: '（嘉联）支付失败' }],
    [jialian('6'), 'refused'],
    [jialian('9'), 'unknown'],
    [{ ret_code: '12', ret_msg: '订单不存在' }, { state: 'refused', message: '（嘉联）订单不存在' }, 'unknown'],
  ],
};

test.for(channelKeys)('%s: each answer means what the channel meant', async (key) => {
  const control = await openShop();
  const channel = await openChannel(control, key);
  await channel.charge(payment(key), show(`${wechat}1`));
  for (const [body, charge, query] of answers[key]) {
    // Without a limit the fault holds until heal, so the charge, any question that follows it and
    // the query all get the same body.
    control.fail({ status: 200, body });
    const expected = typeof charge === 'string' ? { state: charge } : charge;
    const what = JSON.stringify(body);
    expect(await channel.charge(payment(key), show(`${wechat}1`)), what).toMatchObject(expected);
    // Only the state is compared here. A third entry in the row overrides it: a rejected request
    // refuses a charge, but leaves a query unknown.
    expect((await channel.query(payment(key))).state, what).toBe(query ?? expected.state);
    control.heal();
  }
});
