/*
 * Draws the setting cards for the screen that faces the customer: the window, its layout and the
 * code for new members. The cards read the stored settings and observe them, so a saved choice
 * shows without local copies. Layout, interval and member code are saved here directly. The window
 * is different: its card calls enable or disable on SecondaryScreenService and merely shows the
 * stored flag.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { findMemberCode } from '../../services/displays/display-media';
import { SecondaryScreenService } from '../../services/displays/secondary-screen-service';
import { saveSettings, setting } from '../../services/shell/stored-settings';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { Field } from '../kit/fields';
import { SettingCard } from '../kit/setting-card';
import { Segments } from '../kit/tabs';
import { ScreenIcon, TuneIcon, UserPlusIcon } from '../shell/icons';
import { CenteredToast } from '../shell/messages/centered-toast';
import styles from './customer-display-cards.module.css';

/** The window that faces the customer. */
export const CustomerWindowCard = observer(function CustomerWindowCard() {
  // Locks the switch while a change is under way, so that a second press cannot set enable and
  // disable running side by side.
  const [isBusy, setBusy] = useState(false);
  const change = async (isOn: boolean): Promise<void> => {
    setBusy(true);
    try {
      // Enabling can fail in two ways: an answer of false gives a plain message here, while an
      // exception goes to the catch, whose message carries the error's text.
      if (!isOn) await shared(SecondaryScreenService).disable();
      else if (!(await shared(SecondaryScreenService).enable())) CenteredToast.error(S('settings.secondary_screen_enable_failed'));
    } catch (error) {
      CenteredToast.error(S('settings.secondary_screen_op_failed', { error: errorText(error) }));
    } finally {
      // Runs after a failure too; otherwise one error would leave the switch locked until the card
      // is mounted anew.
      setBusy(false);
    }
  };
  return (
    <SettingCard icon={<ScreenIcon size={20} />} title={S('settings.secondary_screen_enable')} hint={S('settings.secondary_screen_enable_desc')} isOn={setting('secondary_screen_enabled')} onSwitch={change} disabled={isBusy}>
      <Field label={S('settings.secondary_screen_interval')}>
        <Segments
          label={S('settings.secondary_screen_interval')}
          choices={[
            { value: 5, label: S('settings.secondary_screen_5s') },
            { value: 10, label: S('settings.secondary_screen_10s') },
          ]}
          value={setting('secondary_screen_carousel_interval')}
          onChange={(seconds) => void saveSettings({ secondary_screen_carousel_interval: seconds })}
        />
      </Field>
    </SettingCard>
  );
});

/** In the order of their numbers; each is drawn as its areas lie. */
const layouts: readonly { name: TextKey; hint: TextKey; areas: readonly ('media' | 'goods')[]; shares: string; isStacked?: boolean }[] = [
  { name: 'settings.secondary_screen_classic', hint: 'settings.secondary_screen_classic_desc', areas: ['media', 'goods'], shares: '7fr 3fr' },
  { name: 'settings.secondary_screen_stacked', hint: 'settings.secondary_screen_stacked_desc', areas: ['media', 'goods'], shares: '65fr 35fr', isStacked: true },
  { name: 'settings.secondary_screen_mirrored', hint: 'settings.secondary_screen_mirrored_desc', areas: ['goods', 'media'], shares: '35fr 65fr' },
  { name: 'settings.secondary_screen_adverts', hint: 'settings.secondary_screen_adverts_desc', areas: ['media', 'goods'], shares: '85fr 15fr', isStacked: true },
  { name: 'settings.secondary_screen_halves', hint: 'settings.secondary_screen_halves_desc', areas: ['media', 'goods'], shares: '1fr 1fr' },
];

/**
 * What is stored is the position in layouts: pressing the third button saves 2. Moving an entry,
 * or putting a new one before others, would change what an already stored number means, so
 * additions belong at the end.
 */
export const DisplayLayoutCard = observer(function DisplayLayoutCard() {
  // A stored number outside 0 to 4 matches no button, and then none is marked as chosen.
  const chosen = setting('secondary_screen_template');
  // The little drawing is a grid whose shares become rows when isStacked is set and columns
  // otherwise: '7fr 3fr' puts media on the left with seven parts against three for the goods. The
  // fixed ltr keeps left and right from swapping in languages written from the right.
  return (
    <SettingCard icon={<TuneIcon size={20} />} title={S('settings.secondary_screen_template')}>
      <div className={styles.layouts} role="radiogroup" aria-label={S('settings.secondary_screen_template')}>
        {layouts.map(({ name, hint, areas, shares, isStacked }, index) => (
          <button type="button" key={name} role="radio" aria-checked={index === chosen} onClick={() => void saveSettings({ secondary_screen_template: index })}>
            <span dir="ltr" aria-hidden style={isStacked ? { gridTemplateRows: shares } : { gridTemplateColumns: shares }}>
              {areas.map((area) => (
                <i key={area} data-area={area} />
              ))}
            </span>
            <b>{S(name)}</b>
            <small>{S(hint)}</small>
          </button>
        ))}
      </div>
    </SettingCard>
  );
});

/** By which customers become members. */
export const MemberCodeCard = observer(function MemberCodeCard() {
  const isOn = setting('secondary_screen_show_member_qrcode');
  const address = setting('secondary_screen_member_qrcode_url');
  // Looks for the code only when switched on, and after the flag is saved. As long as no address
  // is stored, the card shows the switch without one.
  const change = async (isShown: boolean): Promise<void> => {
    await saveSettings({ secondary_screen_show_member_qrcode: isShown });
    if (isShown) await findMemberCode();
  };
  return (
    <SettingCard icon={<UserPlusIcon size={20} />} title={S('settings.member_qrcode_title')} hint={S('settings.member_qrcode_desc')} isOn={isOn} onSwitch={change}>
      {isOn && address && <code className={styles.address}>{address}</code>}
    </SettingCard>
  );
});
