/*
 * Builds JSON requests for charges, queries, cancellations and refunds, signed by the terminal's
 * key, and reads the nested answers. Every operation goes through ask, and every reader first
 * calls rejection, which also makes sure that biz_response is there. What became of a trade is
 * then put together from two places, the result code and the order's status.
 */
import type { PaymentRecord } from '../../../models/payment-record';
import { text } from '../../../models/read-json';
import type { RefundStep } from '../../../models/refund';
import { type JsonObject, objectOf } from '../../../utils/json';
import type { ChannelConfig } from '../channel-configs';
import type { Charge } from '../payment-channel';
import { md5Hex } from '../signing/digests';
import type { Aggregator, Question, Said } from './aggregator';
import { fen, firstText, jsonOf, methodIn, needed, refundSaid, taken, unreadable } from './wording';

type Config = ChannelConfig<'shouqianba'>;

const methods = { '1': 'alipay', '3': 'wechat' } as const;
const refundStates = { REFUND_SUCCESS: 'done', REFUND_IN_PROGRESS: 'underWay', REFUND_FAIL: 'refused' } as const;
const operator = '收银员';

/** JSON whose exact text is signed by MD5, in a header. */
export class ShouqianbaPayService implements Aggregator<'shouqianba'> {
  charge(config: Config, { payOrderNo, amount }: PaymentRecord, { code, subject }: Charge): Question {
    return ask(config, 'pay', { client_sn: payOrderNo, total_amount: fen(amount), dynamic_id: code, subject, operator }, readTrade);
  }

  query(config: Config, { payOrderNo }: PaymentRecord): Question {
    return ask(config, 'query', { client_sn: payOrderNo }, readTrade);
  }

  cancel(config: Config, { payOrderNo }: PaymentRecord): Question {
    return ask(config, 'cancel', { client_sn: payOrderNo }, (answer) => rejection(answer, '撤单失败') ?? { state: 'done' });
  }

  refund(config: Config, { payOrderNo, transactionId }: PaymentRecord, { no, amount }: RefundStep): Question {
    // Names the payment in one way only: by the channel's number where it is known, otherwise by
    // ours.
    return ask(config, 'refund', { refund_request_no: no, refund_amount: fen(amount), operator, ...(transactionId ? { sn: transactionId } : { client_sn: payOrderNo }) }, readRefund);
  }
}

function ask({ api_url, terminal_sn, terminal_key }: Config, operation: string, what: object, read: (answer: JsonObject) => Said): Question {
  // This very string is both hashed and sent. The key is appended for the hash alone and does not
  // travel with the request.
  const body = JSON.stringify({ terminal_sn, ...what });
  return {
    url: `${api_url}/upay/v2/${operation}`,
    headers: { 'content-type': 'application/json', authorization: `${terminal_sn} ${md5Hex(body + terminal_key)}` },
    body,
    read: ({ text }) => read(jsonOf(text)),
  };
}

/** Null where it did what it was asked. */
function rejection(answer: JsonObject, otherwise: string): Said | null {
  const response = objectOf(answer.biz_response);
  // The outer code comes first, so that a failed request without biz_response still yields its
  // message rather than an unreadable answer.
  if (needed(answer.result_code) !== '200') return { state: 'rejected', message: firstText(answer.error_message, response?.error_message, otherwise) };
  if (!response) throw unreadable();
  return null;
}

function readTrade(answer: JsonObject): Said {
  const rejected = rejection(answer, '支付失败');
  if (rejected) return rejected;
  // Cannot be null here: rejection has thrown where it was missing.
  const response = objectOf(answer.biz_response)!;
  // Without data all four are undefined, and the result code alone decides below.
  const { order_status: status, sn, payway, total_amount: cents } = objectOf(response.data) ?? {};
  const result = text(response.result_code);
  // Success is tested before failure, and either source is enough: PAID counts whatever the result
  // code says. The amount the channel names is passed on as cents.
  if (result === 'PAY_SUCCESS' || status === 'PAID') return taken(sn, methodIn(methods, payway), { cents });
  if (result === 'PAY_FAIL' || status === 'PAY_CANCELED' || status === 'CANCELED') return { state: 'refused', message: '支付失败' };
  // A missing status counts as open even beside a result code that is not listed. With a status
  // that is not listed, such a code falls through to unknown.
  if (result === 'PAY_IN_PROGRESS' || status === 'CREATED' || status == null) return { state: 'open', message: '支付中' };
  return { state: 'unknown', message: '未知状态' };
}

/**
 * Refunds are judged by the result code alone; the order's status in data plays no part.
 */
const readRefund = (answer: JsonObject): Said => rejection(answer, '退款失败') ?? refundSaid(objectOf(answer.biz_response)?.result_code, refundStates);
