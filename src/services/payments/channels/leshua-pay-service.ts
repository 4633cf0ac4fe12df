/*
 * Builds signed form requests for charges, queries and refunds and reads the flat XML that comes
 * back. Each operation passes its fields and a reader to ask, which adds the merchant, a nonce and
 * the signature. Both readers go through rejection first, so a state is looked at only where the
 * channel did what it was asked.
 */
import type { PaymentRecord } from '../../../models/payment-record';
import type { RefundStep } from '../../../models/refund';
import type { ChannelConfig } from '../channel-configs';
import type { Charge } from '../payment-channel';
import { md5Hex, signedText } from '../signing/digests';
import type { Aggregator, Question, Said } from './aggregator';
import { fen, firstText, methodIn, needed, refundSaid, taken } from './wording';
import { readFlatXml } from './flat-xml';

type Config = ChannelConfig<'leshua'>;
/**
 * Flat XML gives nothing but text, so the codes below are compared as strings.
 */
type Answer = Readonly<Record<string, string>>;

const methods = { WXZF: 'wechat', ZFBZF: 'alipay', UPSMZF: 'unionpay', DCPAY: 'dcep' } as const;
const refundStates = { '10': 'underWay', '11': 'done', '12': 'refused' } as const;

/** Forms with an MD5 signature, answered in XML. */
export class LeshuaPayService implements Aggregator<'leshua'> {
  charge(config: Config, { payOrderNo, amount }: PaymentRecord, { code, subject }: Charge): Question {
    // An empty subject or app id is left out here, so it is neither signed nor sent.
    const extra = { ...(subject && { body: subject }), ...(config.sub_appid && { appid: config.sub_appid }) };
    return ask(config, 'upload_authcode', { third_order_id: payOrderNo, auth_code: code, amount: fen(amount) }, extra, (answer) => readTrade(answer, '支付失败'));
  }

  query(config: Config, { payOrderNo }: PaymentRecord): Question {
    return ask(config, 'query_status', { third_order_id: payOrderNo }, {}, (answer) => readTrade(answer, '查询失败'));
  }

  refund(config: Config, { payOrderNo, transactionId }: PaymentRecord, { no, amount }: RefundStep): Question {
    // The refund goes by our payment number, and carries the channel's own order number as well
    // where the payment has one.
    return ask(config, 'unified_refund', { third_order_id: payOrderNo, merchant_refund_id: no, refund_amount: fen(amount) }, { ...(transactionId && { leshua_order_id: transactionId }) }, readRefund);
  }
}

function ask(config: Config, service: string, what: Record<string, string>, extra: Record<string, string>, read: (answer: Answer) => Said): Question {
  const fields = { service, merchant_id: config.merchant_no, ...what, nonce_str: nonce(), ...extra };
  // The signature covers all fields, those of extra included, and is itself added only afterwards.
  // A field put into the body later than this would not be signed.
  const sign = md5Hex(`${signedText(fields)}&key=${config.trade_key}`).toUpperCase();
  return {
    url: config.api_url,
    headers: { 'content-type': 'application/x-www-form-urlencoded' },
    body: new URLSearchParams({ ...fields, sign }).toString(),
    read: ({ text }) => read(readFlatXml(text)),
  };
}

const alphabet = 'abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789';

function nonce(): string {
  const now = Date.now();
  return Array.from({ length: 8 }, (_, index) => alphabet[(now + 7 * index) % alphabet.length]).join('');
}

/** Null where it did what it was asked. */
function rejection(answer: Answer, otherwise: string): Said | null {
  // The second code is read only if the first is "0". A request turned down at the first may thus
  // lack result_code, but after a "0" its absence makes needed throw.
  const isDone = needed(answer.resp_code) === '0' && needed(answer.result_code) === '0';
  return isDone ? null : { state: 'rejected', message: firstText(answer.error_msg, answer.resp_msg, otherwise) };
}

function readTrade(answer: Answer, otherwise: string): Said {
  const rejected = rejection(answer, otherwise);
  if (rejected) return rejected;
  // An empty element gives an empty string, which ?? would let through; with || it counts as "0"
  // like a missing one, so the payment stays open.
  switch (answer.status || '0') {
    case '0':
      return { state: 'open', message: '支付中' };
    case '2':
      return taken(answer.leshua_order_id, methodIn(methods, answer.pay_way));
    case '6':
      return { state: 'refused', message: '订单关闭' };
    case '8':
      return { state: 'refused', message: '支付失败' };
    default:
      return { state: 'unknown', message: '未知状态' };
  }
}

/**
 * "10" comes out as done with underWay set, "11" as plain done; a status that is not listed stays
 * unknown.
 */
const readRefund = (answer: Answer): Said => rejection(answer, '退款失败') ?? refundSaid(answer.status, refundStates);
