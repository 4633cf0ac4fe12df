import type { ChannelAnswer } from '../../../models/channel-answer';
import type { PaymentMethod } from '../../../models/payment-record';
import { filledText, given, integer, text } from '../../../models/read-json';
import { type JsonObject, objectOf, parseJson } from '../../../utils/json';
import { Money } from '../../../utils/money';
import type { Said } from './aggregator';

/** How all of them but Suixingfu take amounts. */
export const fen = (yuan: number): string => String(Money.yuanToCents(yuan));

/** Nobody has said anything then: a gateway's page, half an answer. */
export const unreadable = (): Error => new Error('支付通道的应答无法读取');

export function jsonOf(answer: string): JsonObject {
  const object = objectOf(parseJson(answer));
  if (!object) throw unreadable();
  return object;
}

/** A word that every true answer has. */
export function needed(value: unknown): string {
  const word = filledText(value);
  if (!word) throw unreadable();
  return word;
}

/** The first of the texts that the answer holds. An empty one tells nothing. */
export const firstText = (...values: unknown[]): string => values.map(filledText).find((value) => value !== null) ?? '';

/** What was paid with, by the channel's own word for it; null where it says nothing. */
export function methodIn(methods: Readonly<Record<string, PaymentMethod>>, word: unknown): PaymentMethod | null {
  const said = filledText(word);
  return said === null ? null : (methods[said] ?? 'scan');
}

/** A payment that was taken, with what the channel tells of it. */
export const taken = (transactionId: unknown, method: PaymentMethod | null, { sxfUuid, cents }: { sxfUuid?: unknown; cents?: unknown } = {}): Said => ({
  state: 'done',
  ...given({ transactionId: filledText(transactionId), method, sxfUuid: filledText(sxfUuid), cents: integer(cents) }),
});

type Outcome = 'done' | 'underWay' | 'refused';

/** A refund by the channel's word for its state. What is still carried out counts as refunded; a word that nobody knows decides nothing. */
export function refundSaid(state: unknown, outcomes: Readonly<Record<string, Outcome>>, message = '退款失败'): ChannelAnswer {
  const outcome = outcomes[text(state) ?? ''];
  if (outcome === 'refused') return { state: 'refused', message };
  if (!outcome) return { state: 'unknown', message: '未知状态' };
  return outcome === 'done' ? { state: 'done' } : { state: 'done', underWay: true };
}
