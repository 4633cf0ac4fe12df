/*
 * Builds signed questions to charge, query and refund at an aggregator, and reads its answers. The
 * methods choose the operation and the fields; ask fixes the body text and the time, signs both
 * with the secret and puts the signature in the headers. The readers check for a rejection first
 * and then translate the state. Charge and query share a reader and differ in the fallback
 * message.
 */
import type { PaymentMethod, PaymentRecord } from '../../../models/payment-record';
import { text } from '../../../models/read-json';
import type { RefundStep } from '../../../models/refund';
import type { JsonObject } from '../../../utils/json';
import { beijingTimeText } from '../../../utils/local-time';
import type { ChannelConfig } from '../channel-configs';
import type { Charge } from '../payment-channel';
import { digestBase64 } from '../signing/digests';
import type { Aggregator, Question, Said } from './aggregator';
import { fen, firstText, jsonOf, needed, refundSaid, taken } from './wording';

type Config = ChannelConfig<'haoda'>;

const refundStates = { '1': 'underWay', '2': 'done', '3': 'refused' } as const;

/** JSON whose exact text is signed, with the time, in headers. */
export class HaodaPayService implements Aggregator<'haoda'> {
  charge(config: Config, { payOrderNo, amount }: PaymentRecord, { code }: Charge): Question {
    const { mcht_no: mchtNo, store_no: storeNo, wx_app_id: subAppid } = config;
    // The last four digits of the clock in milliseconds, padded so that 42 becomes '0042' and the
    // length is always four.
    const confirmCode = String(Date.now() % 10_000).padStart(4, '0');
    // Spreading an empty or missing subAppid adds nothing, so the field is left out and not sent
    // empty.
    const what = { mchtNo, storeNo, outOrderNo: payOrderNo, barCode: code, transAmount: fen(amount), confirmCode, ...(subAppid && { subAppid }) };
    return ask(config, 'micro_pay', what, (answer) => readTrade(answer, '支付失败'), 15);
  }

  query(config: Config, { payOrderNo }: PaymentRecord): Question {
    return ask(config, 'query_status', { mchtNo: config.mcht_no, outOrderNo: payOrderNo }, (answer) => readTrade(answer, '查询失败'));
  }

  refund(config: Config, { payOrderNo }: PaymentRecord, { no, amount }: RefundStep): Question {
    const { mcht_no: mchtNo, store_no: storeNo } = config;
    return ask(config, 'refund', { mchtNo, storeNo, outOrderNo: payOrderNo, outRefundNo: no, refundAmount: fen(amount), refundReason: '用户退款' }, readRefund);
  }
}

function ask({ api_url, app_id, app_secret, sign_type }: Config, operation: string, what: object, read: (answer: JsonObject) => Said, patience?: number): Question {
  // Turned into text once, since the signature covers these exact characters; the same string must
  // be signed and sent.
  const body = JSON.stringify(what);
  // The first 19 characters run to the seconds. The header must repeat the very text that goes
  // into the signature.
  const time = beijingTimeText().slice(0, 19).replace('T', ' ');
  const sign = digestBase64(time + app_secret + body, sign_type === 'SHA-256' ? 'SHA-256' : 'MD5');
  return {
    url: `${api_url}/hzg/v2/unitedtrade/${operation}`,
    headers: { 'content-type': 'application/json', 'x-up-appid': app_id, 'x-timestamp': time, 'x-sign-type': sign_type, 'x-sign': sign },
    body,
    patience,
    read: ({ text }) => read(jsonOf(text)),
  };
}

/** Null where it did what it was asked. */
const rejection = ({ resultCode, errorDesc, msg }: JsonObject, otherwise: string): Said | null =>
  needed(resultCode) === '1' ? null : { state: 'rejected', message: firstText(errorDesc, msg, otherwise) };

function readTrade(answer: JsonObject, otherwise: string): Said {
  const rejected = rejection(answer, otherwise);
  if (rejected) return rejected;
  // A missing state counts as '1', still open. As text, 2 and '2' mean the same.
  switch (text(answer.tradeStatus) ?? '1') {
    case '1':
      return { state: 'open', message: '支付中' };
    case '2':
      // The amount goes along to be compared with the charge: for 12.5 yuan, '1250' or no amount
      // is done, while '1300' is refused.
      return taken(answer.orderNo, methodOf(text(answer.paymentType)), { cents: answer.transAmount });
    case '4':
      return { state: 'refused', message: '已退款', givenBack: true };
    case '5':
      return { state: 'refused', message: '已关闭' };
    case '6':
      return { state: 'refused', message: '已撤销' };
    case '7':
      return { state: 'refused', message: '支付失败' };
    default:
      return { state: 'unknown', message: answer.tradeStatus === '3' ? '已部分退款' : '未知状态' };
  }
}

function methodOf(type: string | null): PaymentMethod | null {
  if (!type) return null;
  // 'WXPAY' gives wechat. A type that fits no pattern becomes the general scan, while a missing
  // one stays null.
  if (/wechat|wx/i.test(type)) return 'wechat';
  if (/ali/i.test(type)) return 'alipay';
  return /union|ysf/i.test(type) ? 'unionpay' : 'scan';
}

/**
 * The state of the refund is taken from tradeStatus, and from refundStatus only where the first is
 * missing.
 */
const readRefund = (answer: JsonObject): Said => rejection(answer, '退款失败') ?? refundSaid(answer.tradeStatus ?? answer.refundStatus, refundStates);
