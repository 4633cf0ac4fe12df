/*
 * Turns a charge, a query or a refund into a signed HTTP question, and the JSON answer into what
 * it says of the payment. A method picks the path, the fields and a reader; ask adds the common
 * fields, signs them and packs the reader along, but sends nothing itself. Once the answer's text
 * is there, the reader first asks rejection whether the request was accepted, and only then reads
 * the state.
 */
import type { PaymentRecord } from '../../../models/payment-record';
import { text } from '../../../models/read-json';
import type { RefundStep } from '../../../models/refund';
import { type JsonObject, objectOf, parseJson } from '../../../utils/json';
import { Money } from '../../../utils/money';
import type { ChannelConfig } from '../channel-configs';
import type { Charge } from '../payment-channel';
import { md5Hex, signedText } from '../signing/digests';
import type { Aggregator, Question, Said } from './aggregator';
import { firstText, jsonOf, methodIn, needed, refundSaid, taken, unreadable } from './wording';

type Config = ChannelConfig<'aifu'>;

const methods = { WECHAT: 'wechat', ALIPAY: 'alipay', UNIONPAY: 'unionpay', DCEP: 'dcep' } as const;
const refundStates = { 0: 'underWay', 1: 'underWay', 2: 'done', 3: 'refused', 4: 'refused' } as const;

/** JSON with an MD5 signature. */
export class AifuPayService implements Aggregator<'aifu'> {
  charge(config: Config, { payOrderNo, amount }: PaymentRecord, { code, subject }: Charge): Question {
    const what = { mchOrderNo: payOrderNo, wayCode: wayCodeOf(code), amount: Money.yuanToCents(amount), currency: 'cny', subject, body: subject, channelExtra: JSON.stringify({ authCode: code }) };
    return ask(config, '/api/pay/unifiedOrder', what, {}, readCharge, 15);
  }

  query(config: Config, { payOrderNo }: PaymentRecord): Question {
    return ask(config, '/api/pay/query', { mchOrderNo: payOrderNo }, {}, readQuery);
  }

  refund(config: Config, { payOrderNo, transactionId }: PaymentRecord, { no, amount }: RefundStep): Question {
    const what = { mchRefundNo: no, refundAmount: Money.yuanToCents(amount), currency: 'cny', refundReason: '用户退款' };
    // The payment is named in one way only: by the channel's number where it is known, otherwise
    // by the shop's order number, so a payment whose charge answer got lost can still be refunded.
    return ask(config, '/api/refund/refundOrder', what, transactionId ? { payOrderId: transactionId } : { mchOrderNo: payOrderNo }, readRefund);
  }
}

function ask({ api_url, mch_no, app_id, api_key }: Config, path: string, what: object, extra: object, read: (answer: JsonObject) => Said, patience?: number): Question {
  // Built once, because the signature and the body must carry the same reqTime. What extra holds
  // comes last and would win over a field of the same name.
  const fields = { mchNo: mch_no, appId: app_id, ...what, reqTime: String(Date.now()), version: '1.0', signType: 'MD5', ...extra };
  const sign = md5Hex(`${signedText(fields)}&key=${api_key}`).toUpperCase();
  return {
    url: api_url + path,
    headers: { 'content-type': 'application/json;charset=UTF-8' },
    body: JSON.stringify({ ...fields, sign }),
    patience,
    read: ({ text }) => read(jsonOf(text)),
  };
}

function wayCodeOf(code: string): string {
  // The first two digits decide: 13… gives WX_BAR, 28… gives ALI_BAR, 62… gives YSF_BAR, and 16…,
  // which fits none of them, falls to AUTO_BAR.
  if (/^1[0-5]/.test(code)) return 'WX_BAR';
  if (/^(2[5-9]|30)/.test(code)) return 'ALI_BAR';
  return code.startsWith('62') ? 'YSF_BAR' : 'AUTO_BAR';
}

/** Null where it did what it was asked. It says so by a number: the same as a text is neither yes nor no. */
function rejection({ code, msg }: JsonObject, otherwise: string): Said | null {
  if (code === 0) return null;
  if (code === '0') throw unreadable();
  needed(code);
  // This is about the request, not the payment: the tests expect code 9999 to end as refused for a
  // charge, but as unknown for a query.
  return { state: 'rejected', message: firstText(msg, otherwise) };
}

function readCharge(answer: JsonObject): Said {
  const rejected = rejection(answer, '支付失败');
  if (rejected) return rejected;
  // Without data the state is undefined and reaches the default of tradeSaid, so an accepted
  // answer that tells nothing is unknown, not paid.
  const data = objectOf(answer.data) ?? {};
  // The details may come as JSON text or as an object. From '{"wayCodeType":"ysf"}' the wallet
  // becomes UNIONPAY and the method unionpay.
  const info = objectOf(typeof data.payOrderInfo === 'string' ? parseJson(data.payOrderInfo) : data.payOrderInfo) ?? {};
  const wallet = walletOf(info.wayCodeType ?? data.wayCodeType, data.wayCode ?? info.wayCode);
  return tradeSaid(data.orderState ?? data.state, data.payOrderId ?? info.payOrderId, wallet);
}

function readQuery(answer: JsonObject): Said {
  const data = objectOf(answer.data) ?? {};
  return rejection(answer, '查询失败') ?? tradeSaid(data.state ?? data.orderState, data.payOrderId, walletOf(data.wayCodeType, data.wayCode));
}

function tradeSaid(state: unknown, transactionId: unknown, wallet: string | null): Said {
  switch (text(state)) {
    case '0':
    case '1':
      return { state: 'open', message: '支付中' };
    case '2':
      return taken(transactionId, methodIn(methods, wallet));
    case '3':
      return { state: 'refused', message: '支付失败' };
    case '4':
      return { state: 'refused', message: '已撤销' };
    case '5':
      return { state: 'refused', message: '已退款', givenBack: true };
    case '6':
      return { state: 'refused', message: '订单关闭' };
    default:
      return { state: 'unknown', message: '未知状态' };
  }
}

function walletOf(type: unknown, code: unknown): string | null {
  // The type wins over the code. Upper case makes it fit the keys of methods, and an empty type
  // falls through to the prefixes below.
  const word = text(type)?.toUpperCase();
  if (word) return word === 'YSF' ? 'UNIONPAY' : word;
  const way = text(code)?.toUpperCase() ?? '';
  if (way.startsWith('WX')) return 'WECHAT';
  if (way.startsWith('ALI')) return 'ALIPAY';
  if (/^(YSF|UP_)/.test(way)) return 'UNIONPAY';
  return /^(DCEP|DC_)/.test(way) ? 'DCEP' : null;
}

const readRefund = (answer: JsonObject): Said => rejection(answer, '退款失败') ?? refundSaid(objectOf(answer.data)?.state, refundStates, firstText(answer.msg, '退款失败'));
