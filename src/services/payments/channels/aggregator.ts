import type { ChannelAnswer } from '../../../models/channel-answer';
import type { PaymentRecord } from '../../../models/payment-record';
import type { RefundStep } from '../../../models/refund';
import { errorCode, platform } from '../../../platform';
import { wasNeverSent } from '../../../platform/http';
import { debugLog } from '../../../utils/debug-logger';
import { errorText } from '../../../utils/error-text';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { saysBusy } from '../../../utils/says-busy';
import { type ChannelConfig, type ChannelKey, channelNames } from '../channel-configs';
import type { Charge, PaymentChannel } from '../payment-channel';
import { PaymentConfigService } from '../payment-config-service';

/**
 * What an aggregator says of the payment or refund that it was asked about, and of its amount where it tells that, or
 * `rejected`: it does not do what it was asked.
 */
export type Said = (ChannelAnswer & { cents?: number }) | { state: 'rejected'; message: string };

export interface Reply {
  headers: Readonly<Record<string, string>>;
  text: string;
}

/** One request, and how its answer is read. An answer that cannot be read throws. */
export interface Question {
  url: string;
  headers: Record<string, string>;
  body: string;
  /** Seconds. */
  patience?: number;
  read(reply: Reply): Said;
}

/** The language of one aggregator. Whatever fails while a question is made has not left the till. */
export interface Aggregator<Key extends ChannelKey> {
  charge(config: ChannelConfig<Key>, payment: PaymentRecord, charge: Charge): Question | Promise<Question>;
  query(config: ChannelConfig<Key>, payment: PaymentRecord): Question | Promise<Question>;
  cancel?(config: ChannelConfig<Key>, payment: PaymentRecord): Question | Promise<Question>;
  refund(config: ChannelConfig<Key>, payment: PaymentRecord, step: RefundStep): Question | Promise<Question>;
  queryRefund?(config: ChannelConfig<Key>, step: RefundStep): Question | Promise<Question>;
}

/** Why a channel cannot be charged yet, in words for the cashier. */
export class ChannelNotReady extends Error {
  override readonly name = 'ChannelNotReady';
}

type Outcome = Said | { state: 'unsent'; message: string };

/** Whose refusals begin with their name. */
const named = new Set<ChannelKey>(['jialian', 'zhangyin']);

/** Makes a channel of an aggregator: what each silence, refusal and failure means for the money is the same for all. */
export function aggregatorChannel<Key extends ChannelKey>(key: Key, aggregator: Aggregator<Key>): PaymentChannel {
  const refusal = (message: string): string => (named.has(key) ? `（${channelNames[key]}）${message}` : message);

  /** One that the merchant has left is still asked about what it took: only a charge wants it switched on. */
  async function ask(failure: string, question: (config: ChannelConfig<Key>) => Question | Promise<Question>, mustBeOn = false): Promise<Outcome> {
    const config = await shared(PaymentConfigService).getChannelConfig(key, { mustBeOn });
    if (!config) return { state: 'unsent', message: refusal(`${channelNames[key]}支付未配置`) };
    let asked: Question;
    try {
      asked = await question(config);
    } catch (error) {
      return { state: 'unsent', message: error instanceof ChannelNotReady ? error.message : refusal(`${failure}: ${errorText(error)}`) };
    }
    try {
      const said = asked.read(await send(asked));
      if (said.state === 'rejected' && saysBusy(said.message)) return { state: 'unknown', message: refusal(said.message) };
      return said.state === 'rejected' || said.state === 'refused' ? { ...said, message: refusal(said.message) } : said;
    } catch (error) {
      if (wasNeverSent(error)) return { state: 'unsent', message: refusal(`${failure}: 网络连接失败，请检查网络`) };
      return { state: 'unknown', message: errorCode(error).endsWith('_TIMEOUT') ? '请求超时，等待支付结果' : refusal(`${failure}: ${errorText(error)}`) };
    }
  }

  /** For whoever has to find out later what became of the money. */
  function note({ payOrderNo }: PaymentRecord, answer: Outcome): void {
    if (answer.state === 'unknown' || answer.state === 'unsent') debugLog(`⚠️ [支付] ${channelNames[key]} ${payOrderNo}: ${answer.message}`);
  }

  /**
   * Two tills can have made the same number: a payment of another amount is the other's, and must not be undone here. Should
   * the channel name what a wallet's discount has left of ours, only the customer's phone can tell.
   */
  async function askTrade({ amount }: PaymentRecord, failure: string, question: (config: ChannelConfig<Key>) => Question | Promise<Question>, mustBeOn?: boolean): Promise<Outcome> {
    const { cents, ...said }: Outcome & { cents?: number } = await ask(failure, question, mustBeOn);
    return cents === undefined || cents === Money.yuanToCents(amount) ? said : { state: 'refused', message: refusal(otherAmount) };
  }

  const look = (payment: PaymentRecord): Promise<Outcome> => askTrade(payment, '查询异常', (config) => aggregator.query(config, payment));

  const query: PaymentChannel['query'] = async (payment) => unlessFinal(await look(payment));

  const lookForRefund = (step: RefundStep): Promise<Outcome> => ask('退款查询异常', (config) => aggregator.queryRefund!(config, step));

  return {
    async charge(payment, charge) {
      if (!charge) return { state: 'refused', message: '请输入付款码' };
      const answer = await askTrade(payment, '支付异常', (config) => aggregator.charge(config, payment, charge), true);
      note(payment, answer);
      if (answer.state === 'unsent') return { state: 'refused', message: answer.message };
      if (!isNo(answer)) return answer;
      const now = await look(payment);
      if (now.state === 'done' || now.state === 'open') return now;
      return isNo(now) ? { ...answer, state: 'refused' } : { state: 'unknown', message: answer.message, declined: true };
    },

    query,

    ...(aggregator.cancel && {
      async cancel(payment: PaymentRecord) {
        const before = await query(payment);
        if (before.state === 'refused') return { state: 'done' };
        if (before.state === 'done') return { state: 'unknown', message: '已支付' };
        const answer = unlessFinal(await ask('撤销异常', (config) => aggregator.cancel!(config, payment)));
        if (answer.state !== 'done') return answer;
        const now = await query(payment);
        return now.state === 'refused' ? { state: 'done' } : { state: 'unknown', message: now.state === 'done' ? '已支付' : now.message };
      },
    }),

    async refund(payment, step) {
      const answer = await ask('退款异常', (config) => aggregator.refund(config, payment, step));
      note(payment, answer);
      if (answer.state !== 'unsent' && !isNo(answer)) return answer;
      const { message } = answer;
      const mayHaveWorked = step.answer !== null && step.answer.state !== 'refused';
      if (answer.state === 'unsent' && !mayHaveWorked) return { state: 'refused', message, notAsked: true };
      const now: Outcome = aggregator.queryRefund ? await lookForRefund(step) : { state: 'rejected', message };
      if (now.state === 'done' || now.state === 'open' || now.state === 'refused') return now;
      return { state: now.state === 'rejected' && !mayHaveWorked ? 'refused' : 'unknown', message };
    },

    ...(aggregator.queryRefund && { queryRefund: async (_payment: PaymentRecord, step: RefundStep) => unlessFinal(await lookForRefund(step)) }),
  };
}

const otherAmount = '请先查看顾客手机是否已付款，通道查到的金额不同';

const isNo = (answer: Outcome): answer is { state: 'refused' | 'rejected'; message: string } => answer.state === 'refused' || answer.state === 'rejected';

/** A question that was not answered says nothing of what it was about; nor, for a while, does the answer that nobody has heard of it. */
function unlessFinal(answer: Outcome): ChannelAnswer {
  if (answer.state === 'rejected') return { state: 'unknown', message: answer.message, unheardOf: true };
  return answer.state === 'unsent' ? { state: 'unknown', message: answer.message } : answer;
}

export async function send({ url, headers, body, patience = 30 }: Omit<Question, 'read'>): Promise<Reply> {
  const timeouts = { send: patience * 1000, receive: patience * 1000 };
  // A redirect could take the customer's code to somebody else.
  const answer = await platform.http.request({ method: 'POST', url, headers, body, timeouts, redirects: 0 });
  if (answer.status < 200 || answer.status > 299) throw new Error(`HTTP ${answer.status}`);
  return { headers: answer.headers, text: new TextDecoder().decode(answer.body) };
}
