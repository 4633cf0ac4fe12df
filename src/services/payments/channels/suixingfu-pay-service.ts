/*
 * Builds requests whose business data sits in an envelope signed by RSA, and reads answers that
 * wrap theirs in respData. Each operation hands its data to ask and gets a promise, because
 * signing is awaited. The outer code tells whether a request was carried out, the tranSts within
 * respData what became of the trade. A payment's sxfUuid, where an answer gives one, is passed on
 * and later helps to name that payment in a refund.
 */
import type { PaymentRecord } from '../../../models/payment-record';
import type { RefundStep } from '../../../models/refund';
import { type JsonObject, objectOf } from '../../../utils/json';
import { beijingTimeText } from '../../../utils/local-time';
import { Money } from '../../../utils/money';
import type { ChannelConfig } from '../channel-configs';
import type { Charge } from '../payment-channel';
import { signedText } from '../signing/digests';
import { RsaSigner } from '../signing/rsa-signer';
import type { Aggregator, Question, Said } from './aggregator';
import { firstText, jsonOf, methodIn, needed, refundSaid, taken } from './wording';

type Config = ChannelConfig<'suixingfu'>;

const methods = { WECHAT: 'wechat', ALIPAY: 'alipay', UNIONPAY: 'unionpay', DCEP: 'dcep' } as const;
const refundStates = { REFUNDSUC: 'done', REFUNDING: 'underWay', REFUNDFAIL: 'refused' } as const;

/** JSON in an envelope that is signed by RSA. */
export class SuixingfuPayService implements Aggregator<'suixingfu'> {
  /**
   * Unlike the other operations, a charge gives a patience, 15; the rest leave it undefined.
   */
  charge(config: Config, { payOrderNo, amount }: PaymentRecord, { code, wallet, subject }: Charge): Promise<Question> {
    const data = { ordNo: payOrderNo, amt: Money.format(amount), payType: wallet ?? 'WECHAT', authCode: code, subject, tradeSource: '01', trmIp: '127.0.0.1' };
    return ask(config, '/order/reverseScan', data, readTrade, 15);
  }

  query(config: Config, { payOrderNo }: PaymentRecord): Promise<Question> {
    return ask(config, '/query/tradeQuery', { ordNo: payOrderNo }, readTrade);
  }

  cancel(config: Config, { payOrderNo }: PaymentRecord): Promise<Question> {
    return ask(config, '/order/cancel', { ordNo: payOrderNo }, (answer) => rejection(answer, '撤销失败') ?? { state: 'done' });
  }

  refund(config: Config, { payOrderNo, sxfUuid }: PaymentRecord, { no, amount }: RefundStep): Promise<Question> {
    // ordNo is the number of the refund itself, origOrderNo that of the payment. The channel's own
    // id for the payment is added only where it was recorded.
    const data = { ordNo: no, amt: Money.format(amount), refundReason: '用户退款', origOrderNo: payOrderNo, ...(sxfUuid && { origSxfUuid: sxfUuid }) };
    return ask(config, '/order/refund', data, readRefund);
  }
}

async function ask({ api_url, mno, org_id, merchant_private_key }: Config, path: string, data: object, read: (answer: JsonObject) => Said, patience?: number): Promise<Question> {
  // The merchant goes inside reqData and the organisation outside. The time is cut to 19
  // characters, which drops the fractions of a second, and a space takes the place of the T.
  const envelope = { orgId: org_id, reqId: requestId(), reqData: { mno, ...data }, timestamp: beijingTimeText().slice(0, 19).replace('T', ' '), signType: 'RSA', version: '1.0' };
  // Signed before sign is added, so the signature does not cover itself. The envelope is built
  // once, because a second one would have another request id and time than those signed.
  const sign = await RsaSigner.sign(signedText(envelope), merchant_private_key);
  return {
    url: api_url + path,
    headers: { 'content-type': 'application/json;charset=UTF-8' },
    body: JSON.stringify({ ...envelope, sign }),
    patience,
    read: ({ text }) => read(jsonOf(text)),
  };
}

/** The time down to the microsecond. */
const requestId = (): string => beijingTimeText().replace(/\D/g, '') + String(Math.floor((performance.now() * 1000) % 1000)).padStart(4, '0');

/**
 * A missing respData reads as empty, so an answer with a good code but no data ends as unknown
 * instead of throwing.
 */
const dataOf = (answer: JsonObject): JsonObject => objectOf(answer.respData) ?? {};

/** Null where it did what it was asked. */
function rejection(answer: JsonObject, otherwise: string): Said | null {
  const { tradeMsg, bizMsg } = dataOf(answer);
  // The most specific text wins: a tradeMsg hides bizMsg, and both hide the outer msg. A missing
  // code throws, since it cannot be told from a broken answer.
  return needed(answer.code) === '0000' ? null : { state: 'rejected', message: firstText(tradeMsg, bizMsg, answer.msg, otherwise) };
}

function readTrade(answer: JsonObject): Said {
  const rejected = rejection(answer, '操作失败');
  if (rejected) return rejected;
  const { tranSts, transactionId, sxfUuid, payType, tradeMsg, bizMsg } = dataOf(answer);
  // Compared as it stands, so an absent state takes the default branch and is not mistaken for a
  // failure.
  switch (tranSts) {
    case 'SUCCESS':
      return taken(transactionId, methodIn(methods, payType), { sxfUuid });
    case 'PAYING':
      return { state: 'open', message: firstText(bizMsg, answer.msg) };
    case 'FAIL':
    case 'CLOSED':
    case 'CANCELED':
      // Failed, closed and cancelled trades all end as refused; only the message tells them apart.
      return { state: 'refused', message: firstText(tradeMsg, bizMsg, answer.msg, '交易失败') };
    default:
      return { state: 'unknown', message: firstText(bizMsg, answer.msg) };
  }
}

function readRefund(answer: JsonObject): Said {
  const { tranSts, bizMsg } = dataOf(answer);
  // The message made here is used only for a refused refund; refundSaid words an unknown state
  // itself.
  return rejection(answer, '操作失败') ?? refundSaid(tranSts, refundStates, firstText(bizMsg, answer.msg, '退款失败'));
}
