/*
 * Builds JSON requests for charges, queries, refunds and questions about refunds, and reads the
 * answers by a numeric result code. Each operation adds its own timestamp and leaves the signing
 * to ask. The two readers share failure, because the code "0" has two meanings here that only the
 * error text can tell apart. A refund and the later question about it are read alike.
 */
import type { PaymentRecord } from '../../../models/payment-record';
import type { RefundStep } from '../../../models/refund';
import { type JsonObject, objectOf } from '../../../utils/json';
import { beijingTimeText } from '../../../utils/local-time';
import { saysBusy } from '../../../utils/says-busy';
import type { ChannelConfig } from '../channel-configs';
import type { Charge } from '../payment-channel';
import { md5Hex, signedText } from '../signing/digests';
import type { Aggregator, Question, Said } from './aggregator';
import { fen, firstText, jsonOf, methodIn, needed, taken } from './wording';

type Config = ChannelConfig<'zhangyin'>;

const methods = { WX: 'wechat', ALI: 'alipay', UNION: 'unionpay' } as const;
const clientIp = '114.114.114.114';

/** JSON with an MD5 signature. */
export class ZhangyinPayService implements Aggregator<'zhangyin'> {
  charge(config: Config, { payOrderNo, amount }: PaymentRecord, { code }: Charge): Question {
    const { biz_no: bizNo, mcht_no: mchtNo, store_no: storeNo, sub_appid: subAppId } = config;
    const confirmCode = String(Math.floor(Math.random() * 9000)).padStart(4, '0');
    // The fields are renamed to camel case above so that they can stand here under the names that
    // are sent.
    const what = { authCode: code, outOrderNo: payOrderNo, tradeAmount: fen(amount), bizNo, mchtNo, storeNo, confirmCode, clientIp, timestamp: timestamp(), ...(subAppId && { subAppId }) };
    return ask(config, 'microPay', what, readTrade);
  }

  query(config: Config, { payOrderNo }: PaymentRecord): Question {
    return ask(config, 'query', { mchtNo: config.mcht_no, timestamp: timestamp(), outOrderNo: payOrderNo }, readTrade);
  }

  refund(config: Config, { payOrderNo, transactionId }: PaymentRecord, { no, amount }: RefundStep): Question {
    const { mcht_no: mchtNo, store_no: storeNo } = config;
    // The refund travels under outRefundNo, the same number that queryRefund asks for later;
    // outOrderNo remains the payment's.
    const what = { mchtNo, storeNo, outRefundNo: no, outOrderNo: payOrderNo, refundAmount: fen(amount), clientIp, timestamp: timestamp(), ...(transactionId && { orderNo: transactionId }) };
    return ask(config, 'openRefund', what, readRefund);
  }

  queryRefund(config: Config, { no }: RefundStep): Question {
    return ask(config, 'refundQuery', { mchtNo: config.mcht_no, timestamp: timestamp(), outRefundNo: no }, readRefund);
  }
}

function ask({ api_url, app_code, secret_id }: Config, operation: string, what: object, read: (answer: JsonObject) => Said): Question {
  // appCode is signed along with the rest. The secret follows the signed text directly, with no
  // key name between, and stays out of the body.
  const fields = { appCode: app_code, ...what };
  return {
    url: `${api_url}/trade/united/v1/${operation}.json`,
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ ...fields, sign: md5Hex(signedText(fields) + secret_id).toUpperCase() }),
    read: ({ text }) => read(jsonOf(text)),
  };
}

/** The time down to the millisecond. */
const timestamp = (): string => beijingTimeText().replace(/\D/g, '');

/** Its "0" stands for a payment that has failed, and for a question that it could not answer: for one that it does not know, or would not look at. */
const failure = (message: string): Said => ({ state: saysBusy(message) || unanswered.test(message) ? 'rejected' : 'refused', message });

/**
 * "订单不存在" matches, so it gives rejected and the payment is not taken for failed. "余额不足" does not
 * match, and gives refused unless saysBusy knows it. A word added here turns final failures into
 * undecided ones, so it must not occur in real reasons for a failed payment.
 */
const unanswered = /不存在|未找到|查无|无此|查询|签名|验签|请求|参数/;

function readTrade({ resultCode, result, errorDesc }: JsonObject): Said {
  const details = objectOf(result);
  switch (needed(resultCode)) {
    case '0':
      return failure(firstText(errorDesc, '支付失败'));
    case '1':
      // Without a result object there is no order number or method to record, so even a "1" is
      // left undecided.
      return details ? taken(details.orderNo, methodIn(methods, details.methodCode)) : { state: 'unknown', message: '支付结果未知' };
    case '2':
      return { state: 'open', message: '支付结果未知' };
    case '3':
      return { state: 'open', message: '用户输入密码中' };
    default:
      // An unlisted code decides nothing, but the channel's own text is kept for the message.
      return { state: 'unknown', message: firstText(errorDesc, '支付结果未知') };
  }
}

function readRefund({ resultCode, result, errorDesc }: JsonObject): Said {
  const code = needed(resultCode);
  if (code === '0') return failure(firstText(errorDesc, '退款失败'));
  // A "1" without a result object fails this test, is not "2" either, and so ends as unknown
  // below.
  if (code === '1' && objectOf(result)) return { state: 'done' };
  // Under way counts as done with underWay set, as refundSaid does it for the other channels.
  return code === '2' ? { state: 'done', underWay: true } : { state: 'unknown', message: firstText(errorDesc, '退款结果未知') };
}
