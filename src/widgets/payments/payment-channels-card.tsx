/*
 * Lists on a settings card the payment channels that are switched on in the payment configuration,
 * each with the merchant's number there. One pure function turns the configuration document into
 * that list, whether the document was fetched on mounting or asked from the server with the
 * button. Both ways end in the same state, from which the hint is built on every render, but only
 * the button reports its result in a message.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { text } from '../../models/read-json';
import { type ChannelKey, channelNames, isEnabled } from '../../services/payments/channel-configs';
import { PaymentConfigService } from '../../services/payments/payment-config-service';
import { WebSocketService } from '../../services/push/web-socket-service';
import { errorText } from '../../utils/error-text';
import { type JsonObject, objectOf } from '../../utils/json';
import { shared } from '../../utils/registry';
import { SettingCard } from '../kit/setting-card';
import { TouchButton } from '../kit/touch-button';
import { CardIcon, RefreshIcon } from '../shell/icons';
import { MessageBar } from '../shell/messages/message-bar';

/** In the order of the list, each with what tells the merchant there. */
const identifiers: Readonly<Record<ChannelKey, string>> = {
  suixingfu: 'mno',
  jialian: 'mch_id',
  aifu: 'mch_no',
  haoda: 'mcht_no',
  leshua: 'merchant_no',
  shouqianba: 'terminal_sn',
  bichengfu: 'user_id',
  zhangyin: 'mcht_no',
};

interface ChannelInUse {
  name: string;
  /**
   * Empty where the document has no such number; the channel is then still listed, by its name
   * alone.
   */
  number: string;
}

/**
 * The order comes from the keys of `identifiers`, not from the document. With shouqianba enabled
 * and "77" read from its `terminal_sn`, the entry carries the number "77".
 */
const channelsOf = (document: JsonObject): ChannelInUse[] =>
  (Object.keys(identifiers) as ChannelKey[]).filter((key) => isEnabled(document, key)).map((key) => ({ name: channelNames[key], number: text(objectOf(document[key])?.[identifiers[key]]) ?? '' }));

/** By which companies customers can pay with their phones; the merchant sets that up at the back-end. */
export const PaymentChannelsCard = observer(function PaymentChannelsCard() {
  // Null until a document has been read, which the hint words differently from an empty list.
  const [channels, setChannels] = useState<ChannelInUse[] | null>(null);
  const { changes } = shared(WebSocketService);
  // `changes` is not used inside; it is a dependency so that the configuration is read again
  // whenever it has another value.
  useEffect(() => void shared(PaymentConfigService).getPaymentConfig().then((document) => setChannels(channelsOf(document))), [changes]);
  const refresh = async (): Promise<void> => {
    try {
      // If this throws, the state is not touched, so the card goes on showing the list it had.
      const found = channelsOf(await shared(PaymentConfigService).askServer());
      setChannels(found);
      // A number "77" gives "name(77)", a missing one just the name. No channels give an empty
      // string, for which the message says that nothing is configured, as a warning.
      const list = found.map(({ name, number }) => (number ? `${name}(${number})` : name)).join(', ');
      MessageBar.show(`${S('settings.refresh_payment')} ✓\n${list || S('settings.payment_not_configured')}`, { kind: found.length ? 'success' : 'warning', seconds: 3 });
    } catch (error) {
      MessageBar.show(S('settings.refresh_failed', { error: errorText(error) }), { kind: 'error', seconds: 3 });
    }
  };
  const state = channels === null ? S('settings.channels_unknown') : channels.map(({ name, number }) => `${name}: ${number || S('settings.channel_on')}`).join(' | ') || S('settings.channels_none');
  return <SettingCard icon={<CardIcon size={20} />} title={S('settings.refresh_payment')} hint={<bdi>{state}</bdi>} end={<TouchButton size="small" kind="soft" aria-label={S('settings.refresh_payment')} icon={<RefreshIcon size={20} />} onClick={refresh} />} />;
});
