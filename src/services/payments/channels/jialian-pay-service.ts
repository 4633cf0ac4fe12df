/*
 * Turns charges, queries and refunds into signed requests for one payment channel and reads its
 * replies back into the program's own states. Each operation hands its fields and a reader to ask,
 * which signs them and returns a Question without sending it; the reader runs once a reply is
 * there. Only the registration of a till sends its request itself. A charge has to pass through
 * ensureDeviceReady first, since it needs a terminal number, and calls that come while a
 * registration runs share it through a map.
 */
import type { PaymentRecord } from '../../../models/payment-record';
import { text } from '../../../models/read-json';
import type { RefundStep } from '../../../models/refund';
import { errorText } from '../../../utils/error-text';
import type { JsonObject } from '../../../utils/json';
import { epochSeconds } from '../../../utils/local-time';
import { shared } from '../../../utils/registry';
import { type ChannelConfig, isTerminalNo } from '../channel-configs';
import type { Charge } from '../payment-channel';
import { PaymentConfigService } from '../payment-config-service';
import { Sm2Signer } from '../signing/sm2-signer';
import { type Aggregator, ChannelNotReady, type Question, type Reply, type Said, send } from './aggregator';
import { fen, firstText, jsonOf, methodIn, needed, refundSaid, taken } from './wording';

type Config = ChannelConfig<'jialian'>;

export interface JialianDeviceResult {
  success: boolean;
  termNo: string | null;
  retMsg: string;
}

/**
 * The keys are the words found in answers, in lower case, while payTypeOf sends its words in
 * capitals. By methodIn, a word that is not listed here becomes "scan".
 */
const methods = { wxpay: 'wechat', alipay: 'alipay', unionpay: 'unionpay' } as const;
const refundStates = { '1': 'underWay', '2': 'done', '3': 'refused' } as const;
const place = { longitude: '116.397128', latitude: '39.916527' };

/** JSON that is signed by SM2 in headers, and so are its answers. It takes payments only from a till that it has registered. */
export class JialianPayService implements Aggregator<'jialian'> {
  /** By the merchant's number. */
  private readonly registrations = new Map<string, Promise<JialianDeviceResult>>();

  async charge(config: Config, { payOrderNo, amount }: PaymentRecord, { code, subject }: Charge): Promise<Question> {
    const { success, termNo, retMsg } = await this.ensureDeviceReady();
    // The charge stops here, before any request has been built, and the reason from the
    // registration goes into the message.
    if (!success || !termNo) throw new ChannelNotReady(`嘉联支付未就绪: ${retMsg}`);
    const payType = payTypeOf(code);
    const what = { mch_id: config.mch_id, term_no: termNo, out_trade_no: payOrderNo, body: subject, attach: subject, total_fee: fen(amount), auth_code: code, ...place };
    // Optional fields are left out altogether rather than sent empty: a code for which payTypeOf
    // gives null goes without pay_type.
    return ask(config, '/open/trans/micropay', { ...what, ...(payType && { pay_type: payType }), ...(config.sub_appid && { sub_appid: config.sub_appid }) }, (answer) => readTrade(answer, '支付失败'));
  }

  query(config: Config, { payOrderNo }: PaymentRecord): Question {
    return ask(config, '/open/trans/chnquery', { mch_id: config.mch_id, out_trade_no: payOrderNo }, (answer) => readTrade(answer, '查询失败'));
  }

  refund(config: Config, { payOrderNo, transactionId }: PaymentRecord, { no, amount }: RefundStep): Question {
    // The refund's own number stands in out_trade_no here, where a charge has the payment's; the
    // payment moves to ori_out_trade_no. Swapping them would ask for the refund of a refund
    // number.
    const what = { mch_id: config.mch_id, out_trade_no: no, ori_out_trade_no: payOrderNo, total_fee: fen(amount), ...place, ...(transactionId && { ori_transaction_id: transactionId }), remark: '用户退款' };
    return ask(config, '/open/trans/refunds', what, readRefund);
  }

  /** Registers this till where that has not been done yet; whoever asks meanwhile waits for the same registration. */
  async ensureDeviceReady(): Promise<JialianDeviceResult> {
    const config = await shared(PaymentConfigService).getChannelConfig('jialian');
    if (!config) return notReady('（嘉联）嘉联配置不完整');
    if (isTerminalNo(config.terminal_no)) return { success: true, termNo: config.terminal_no, retMsg: '终端已就绪' };
    // Nothing is awaited between this look and the set below, so two callers that get here one
    // after the other cannot both start a registration.
    const running = this.registrations.get(config.mch_id);
    if (running) return running;
    // addDevice turns its errors into a result, so those who wait get an answer and no exception.
    // The entry goes after success and failure alike, which lets a later call try again. The
    // removal runs only after the set below, because promise callbacks wait for the running code
    // to end.
    const registration = addDevice(config).finally(() => this.registrations.delete(config.mch_id));
    this.registrations.set(config.mch_id, registration);
    return registration;
  }
}

const notReady = (retMsg: string): JialianDeviceResult => ({ success: false, termNo: null, retMsg });

async function addDevice(config: Config): Promise<JialianDeviceResult> {
  try {
    const request = signed(config, '/open/merch/access/device/add', { merch_no: config.mch_id, device_type: 'qrcode' });
    const { ret_code, term_no, ret_msg } = request.open(await send(request));
    const termNo = text(term_no);
    // Registration reports success by five zeros, whereas trades and refunds do so by two (see
    // rejection). Without a terminal number even a success is of no use, as a charge cannot be
    // made.
    if (text(ret_code) !== '00000' || !termNo) return notReady(firstText(ret_msg, '终端加机失败'));
    // Stored before success is told; if storing throws, the catch below answers that the till is
    // not ready.
    await shared(PaymentConfigService).saveJialianTerminalNo(termNo, config.mch_id);
    return { success: true, termNo, retMsg: '终端加机成功，5分钟后生效' };
  } catch (error) {
    return notReady(`（嘉联）终端加机异常: ${errorText(error)}`);
  }
}

function ask(config: Config, path: string, what: object, read: (answer: JsonObject) => Said): Question {
  const request = signed(config, path, what);
  // The reader gets only what open lets through, so a reply with a wrong signature throws before
  // any state is read from it.
  return { ...request, read: (reply) => read(request.open(reply)) };
}

interface SignedRequest extends Omit<Question, 'read'> {
  /** What the answer holds, once its signature was found to be true. */
  open(reply: Reply): JsonObject;
}

function signed({ api_url, app_id, private_key_pem, jialian_public_key_pem }: Config, path: string, what: object): SignedRequest {
  // Made into text once: the same string is signed and sent. Serialising it a second time could
  // give other text than the signature covers.
  const body = JSON.stringify(what);
  const time = String(epochSeconds());
  const word = nonce();
  return {
    url: api_url + path,
    headers: {
      'content-type': 'application/json',
      'x-jlpay-appid': app_id,
      'x-jlpay-nonce': word,
      'x-jlpay-timestamp': time,
      'x-jlpay-sign-alg': 'SM3WithSM2WithDer',
      'x-jlpay-sign': Sm2Signer.sign(signedLines(path, time, word, body), private_key_pem),
    },
    body,
    // The path is still that of the request, while time and word are declared anew from the
    // reply's headers and hide the request's own. The check therefore runs over the reply's
    // values.
    open({ headers, text }) {
      const { 'x-jlpay-sign': sign, 'x-jlpay-timestamp': time = '', 'x-jlpay-nonce': word = '' } = headers;
      // It does not sign all that it says.
      if (sign && !Sm2Signer.verify(signedLines(path, time, word, text), sign, jialian_public_key_pem)) throw new Error('响应签名验证失败');
      return jsonOf(text);
    },
  };
}

/**
 * Each part ends with a line break, the last one too. A request gives five lines: POST, path,
 * time, nonce, body.
 */
const signedLines = (...parts: string[]): string => ['POST', ...parts].map((part) => `${part}\n`).join('');

const alphabet = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789';

/** 32 letters and digits. Bytes beyond the last whole alphabet are left out, so that each is as likely as another. */
function nonce(): string {
  let letters = '';
  while (letters.length < 32) {
    // 248 is four times 62, so byte 63 gives index 1, "B", and byte 250 is skipped. Kept, the
    // bytes 248 to 255 would give the letters A to H a fifth chance. Skipping may leave too few
    // letters, hence the outer loop.
    for (const byte of crypto.getRandomValues(new Uint8Array(48))) if (byte < 248) letters += alphabet[byte % 62];
  }
  return letters.slice(0, 32);
}

/**
 * Goes by the first two digits: 10 to 15, 25 to 30, or 62. A code that starts with 28 gives
 * ALIPAY; one with 31 gives null.
 */
function payTypeOf(code: string): string | null {
  if (/^1[0-5]/.test(code)) return 'WXPAY';
  if (/^(2[5-9]|30)/.test(code)) return 'ALIPAY';
  return code.startsWith('62') ? 'UNIONPAY' : null;
}

/** Null where it did what it was asked. */
const rejection = ({ ret_code, ret_msg }: JsonObject, otherwise: string): Said | null =>
  needed(ret_code) === '00' ? null : { state: 'rejected', message: firstText(ret_msg, otherwise) };

function readTrade(answer: JsonObject, otherwise: string): Said {
  const rejected = rejection(answer, otherwise);
  if (rejected) return rejected;
  // An accepted answer without a status counts as still open, not as failed.
  switch (text(answer.status) ?? '1') {
    case '1':
      return { state: 'open', message: '待确认' };
    case '2':
      return taken(answer.transaction_id, methodIn(methods, answer.pay_type));
    case '3':
      return { state: 'refused', message: '支付失败' };
    case '6':
      return { state: 'refused', message: '关单中' };
    default:
      return { state: 'unknown', message: '未知状态' };
  }
}

/**
 * The state is read only where rejection gave null; a rejected request says nothing about how a
 * refund stands.
 */
const readRefund = (answer: JsonObject): Said => rejection(answer, '退款失败') ?? refundSaid(answer.status, refundStates);
