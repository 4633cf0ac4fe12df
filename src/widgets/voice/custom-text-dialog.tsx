/*
 * Takes a free announcement, typed or started from a template or a weather greeting, and adds it
 * to the promo broadcast. All sources write into the one text state, which the field edits and the
 * listen button speaks without saving.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import { PromoBroadcastService } from '../../services/voice/promo-broadcast-service';
import { Speech } from '../../services/voice/speech';
import { knowsWeather, weatherGreeting } from '../../services/voice/weather-greeting';
import { shared } from '../../utils/registry';
import { TouchButton } from '../kit/touch-button';
import { SpeakerIcon, SunIcon } from '../shell/icons';
import { DialogFrame } from '../shell/layers/dialog-frame';
import type { DialogProps } from '../shell/layers/navigator';
import { CenteredToast } from '../shell/messages/centered-toast';
import { AnnouncementField } from './announcement-field';
import styles from './promo-broadcast-dialog.module.css';

/**
 * The key is the button's caption, the value the text that replaces the whole field when it is
 * pressed.
 */
const templates = {
  营业时间: '亲爱的顾客朋友们，本店营业时间为早8点至晚10点，欢迎选购！',
  限时促销: '限时促销！全场水果蔬菜特价优惠，机会难得，先到先得！',
  会员福利: '会员专享！今日会员购物满50元立减5元，快来选购吧！',
};

/** An announcement in the shop's own words. */
export const CustomTextDialog = observer(function CustomTextDialog({ close }: DialogProps<void>) {
  const [text, setText] = useState('');
  // Spaces and line breaks alone count as empty.
  const isEmpty = !text.trim();
  // Here text is what the field held when the button was pressed. If it was "" and "Hi" has been
  // typed before the greeting arrives, the two differ and "Hi" is kept.
  const greet = async (): Promise<void> => {
    // Only a warning: a greeting is still fetched and filled in.
    if (!knowsWeather()) CenteredToast.warning(S('settings.promo_no_weather'));
    const greeting = await weatherGreeting();
    // What was typed meanwhile stays.
    setText((now) => (now === text ? greeting : now));
  };
  // Also handed to the frame as onConfirm, a way in that the disabled button does not cover, hence
  // the check for empty text.
  const add = (): void => {
    if (isEmpty) return;
    shared(PromoBroadcastService).addCustomText(text.trim());
    close();
  };
  return (
    <DialogFrame
      title={S('settings.promo_custom_title')}
      width={460}
      onConfirm={add}
      actions={
        <>
          <TouchButton onClick={() => close()}>{S('settings.promo_cancel')}</TouchButton>
          <TouchButton kind="softWarning" icon={<SpeakerIcon size={20} />} disabled={isEmpty} onClick={() => void shared(Speech).say(text)}>{S('settings.promo_listen_btn')}</TouchButton>
          <TouchButton kind="primary" disabled={isEmpty} onClick={add}>{S('settings.promo_add_btn')}</TouchButton>
        </>
      }
    >
      <div className={styles.dialog}>
        <AnnouncementField value={text} hint={S('settings.promo_custom_hint')} onChange={setText} />
        {S('settings.promo_templates')}
        <div className={styles.row}>
          <TouchButton size="small" icon={<SunIcon size={18} />} onClick={greet}>{S('settings.promo_weather')}</TouchButton>
          {Object.entries(templates).map(([name, template]) => (
            <TouchButton key={name} size="small" onClick={() => setText(template)}>{name}</TouchButton>
          ))}
        </div>
      </div>
    </DialogFrame>
  );
});
