/*
 * Asks an aggregator to charge, query and refund, with the business fields nested in an envelope.
 * Every method goes through ask, which signs a sorted copy of the envelope and returns the
 * question together with the reader for its answer. Signing is asynchronous, so the methods return
 * promises. Charge and query share one reader, and so do a refund and the query that follows it
 * up.
 */
import type { PaymentRecord } from '../../../models/payment-record';
import type { RefundStep } from '../../../models/refund';
import { type JsonObject, objectOf } from '../../../utils/json';
import type { ChannelConfig } from '../channel-configs';
import type { Charge } from '../payment-channel';
import { RsaSigner } from '../signing/rsa-signer';
import type { Aggregator, Question, Said } from './aggregator';
import { fen, firstText, jsonOf, methodIn, needed, refundSaid, taken } from './wording';

type Config = ChannelConfig<'bichengfu'>;

const methods = { wechat: 'wechat', alipay: 'alipay', unionpay: 'unionpay', digiccy: 'dcep' } as const;
const refundStates = { SUCCESS: 'done', PROCESSING: 'underWay', USERPAYING: 'underWay', WAITING: 'underWay', CLOSED: 'refused' } as const;

/** JSON in an envelope that is signed by RSA over SHA-256. */
export class BichengfuPayService implements Aggregator<'bichengfu'> {
  charge(config: Config, { payOrderNo, amount }: PaymentRecord, { code, subject }: Charge): Promise<Question> {
    return ask(config, 'aopF2F', { authCode: code, outTradeNo: payOrderNo, totalFee: fen(amount), title: subject }, readTrade);
  }

  query(config: Config, { payOrderNo }: PaymentRecord): Promise<Question> {
    return ask(config, 'query', { outTradeNo: payOrderNo }, readTrade);
  }

  refund(config: Config, { payOrderNo }: PaymentRecord, { no, amount }: RefundStep): Promise<Question> {
    return ask(config, 'refund', { outTradeNo: payOrderNo, outRefundNo: no, refundFee: fen(amount) }, readRefund);
  }

  queryRefund(config: Config, { no }: RefundStep): Promise<Question> {
    return ask(config, 'refundQuery', { outRefundNo: no }, readRefund);
  }
}

async function ask({ api_url, app_id, user_id, private_key }: Config, operation: string, bizContent: Readonly<Record<string, string>>, read: (content: JsonObject) => Said): Promise<Question> {
  const envelope = { appId: app_id, userId: user_id, signType: 'RSA2', bizContent };
  // The signed text has its keys in order on both levels: appId, bizContent, signType, userId.
  // Spreading bizContent again replaces the value but keeps the key's place. The body below is
  // sent unsorted, so the two texts differ in order, not in values.
  const sign = await RsaSigner.sign(JSON.stringify({ ...sorted(envelope), bizContent: sorted(bizContent) }), private_key, 'SHA-256');
  return {
    url: `${api_url}/trade/secure/${operation}`,
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ ...envelope, sign }),
    // Without content the reader gets an empty object, whose missing returnCode must end as
    // unknown, not as a rejection.
    read: ({ text }) => read(objectOf(jsonOf(text).content) ?? {}),
  };
}

/**
 * Compares by character code, not by language: authCode, outTradeNo, title, totalFee. Keys of one
 * object never repeat, so equality needs no case. JSON.stringify keeps the order made here.
 */
const sorted = (object: object): object => Object.fromEntries(Object.entries(object).sort(([one], [other]) => (one < other ? -1 : 1)));

/** Null where it did what it was asked. */
const rejection = ({ returnCode, returnMsg }: JsonObject, otherwise: string): Said | null =>
  needed(returnCode) === 'SUCCESS' ? null : { state: 'rejected', message: firstText(returnMsg, otherwise) };

function readTrade(content: JsonObject): Said {
  const rejected = rejection(content, '支付失败');
  if (rejected) return rejected;
  // An accepted answer without a status counts as still waiting, so the payment stays open; a word
  // that is not listed, such as NEW, gives unknown instead.
  switch (content.status ?? 'WAITING') {
    case 'SUCCESS':
      return taken(content.tradeNo, methodIn(methods, content.method));
    case 'USERPAYING':
      return { state: 'open', message: '等待用户付款' };
    case 'WAITING':
      return { state: 'open', message: '系统处理中' };
    case 'CLOSED':
      return { state: 'refused', message: '订单关闭' };
    default:
      return { state: 'unknown', message: '未知状态' };
  }
}

const readRefund = (content: JsonObject): Said => rejection(content, '退款失败') ?? refundSaid(content.status, refundStates, '退款关闭');
