import type { ChannelAnswer } from '../../models/channel-answer';
import type { MethodWithoutCode } from '../../models/payment-methods';
import type { PaymentMethod, PaymentRecord } from '../../models/payment-record';
import type { RefundStep } from '../../models/refund';
import { S } from '../../l10n/localization-service';
import { shared } from '../../utils/registry';
import { balanceChannel, creditChannel, pointsChannel } from '../members/money/member-channels';
import { type ChannelKey, channelKeys, readChannelConfig } from './channel-configs';
import { laterWaits, refundWaits } from './channel-times';
import { type Aggregator, aggregatorChannel } from './channels/aggregator';
import { AifuPayService } from './channels/aifu-pay-service';
import { BichengfuPayService } from './channels/bichengfu-pay-service';
import { byHand } from './channels/by-hand';
import { HaodaPayService } from './channels/haoda-pay-service';
import { JialianPayService } from './channels/jialian-pay-service';
import { LeshuaPayService } from './channels/leshua-pay-service';
import { ShouqianbaPayService } from './channels/shouqianba-pay-service';
import { SuixingfuPayService } from './channels/suixingfu-pay-service';
import { ZhangyinPayService } from './channels/zhangyin-pay-service';
import { follow } from './follow';
import type { PaymentChannel } from './payment-channel';
import { PaymentConfigService } from './payment-config-service';

/** Where several are set up, the first of them is charged. Made when they are asked for: services know each other in circles. */
const clients = (): { readonly [Key in ChannelKey]: new () => Aggregator<Key> } => ({
  aifu: AifuPayService,
  haoda: HaodaPayService,
  leshua: LeshuaPayService,
  shouqianba: ShouqianbaPayService,
  jialian: JialianPayService,
  suixingfu: SuixingfuPayService,
  bichengfu: BichengfuPayService,
  zhangyin: ZhangyinPayService,
});

const channelBy = <Key extends ChannelKey>(key: Key): PaymentChannel => aggregatorChannel(key, shared<Aggregator<Key>>(clients()[key]));

/** Money that no aggregator moves. */
const others = (): Readonly<Record<MethodWithoutCode, PaymentChannel>> => ({
  cash: byHand,
  bank: byHand,
  other: byHand,
  balance: balanceChannel,
  points: pointsChannel,
  credit: creditChannel,
});

/** Finds the channel that will take a payment, or took it. */
export class UnifiedPaymentService {
  /** The aggregator that the next code is charged through; null while none is set up. */
  async chooseChannel(): Promise<ChannelKey | null> {
    const document = await shared(PaymentConfigService).getPaymentConfig();
    return (Object.keys(clients()) as ChannelKey[]).find((key) => readChannelConfig(document, key)) ?? null;
  }

  /** Why no code can be charged, in words for the cashier; null where one can. */
  async whyNoChannel(): Promise<string | null> {
    if (await this.chooseChannel()) return null;
    return S((await shared(PaymentConfigService).hasAvailablePaymentChannel()) ? 'payments.channel_incomplete' : 'checkout.payment_channel_not_configured');
  }

  channelOf({ method, channel }: Pick<PaymentRecord, 'method' | 'channel'>): PaymentChannel {
    const other = (others() as Partial<Record<PaymentMethod, PaymentChannel>>)[method];
    if (other) return other;
    if (!channel) return unrecorded;
    return isChannelKey(channel) ? channelBy(channel) : closed(`不支持的支付通道: ${channel}`, `未知支付渠道(${channel})，无法查询`);
  }

  /**
   * Asks on about a refund that the channel has accepted and is still carrying out: it can yet be refused. Null where
   * the channel cannot be asked, or when this was ended before.
   */
  async followRefund(payment: PaymentRecord, step: RefundStep, signal?: AbortSignal): Promise<ChannelAnswer | null> {
    const { queryRefund } = this.channelOf(payment);
    const waits = isChannelKey(payment.channel) ? refundWaits[payment.channel] : undefined;
    return queryRefund && waits ? follow(() => queryRefund(payment, step), { waits: [...waits, ...laterWaits], signal }) : null;
  }
}

const isChannelKey = (channel: string | null): channel is ChannelKey => (channelKeys as readonly (string | null)[]).includes(channel);

/** Stands for a channel that is not there. */
const closed = (message: string, unanswered: string): PaymentChannel => ({
  charge: async () => ({ state: 'refused', message }),
  query: async () => ({ state: 'unknown', message: unanswered }),
  refund: async () => ({ state: 'refused', message }),
});

const nobody = closed('没有可用的支付通道', '该订单未记录支付渠道，无法查询');

/** Older orders do not name their channel: the merchant's first one gives their money back. */
const unrecorded: PaymentChannel = {
  ...nobody,
  async refund(payment, step) {
    const [first] = await shared(PaymentConfigService).getAvailableChannels();
    return (first ? channelBy(first) : nobody).refund(payment, step);
  },
};
