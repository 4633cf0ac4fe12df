/*
 * Switches the customer's pole display on and off and sets its port, speed and protocol. Each
 * handler saves its choice first and then opens the display from the stored settings, so that
 * order must stay. Switch, port and speed are also written under a second name in the preferences.
 * Toasts report how a change of the switch or the protocol turned out.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { LedDisplayService } from '../../services/displays/led-display-service';
import { saveSettings, setting } from '../../services/shell/stored-settings';
import { platform } from '../../platform';
import { shared } from '../../utils/registry';
import { Dropdown } from '../kit/dropdown';
import { Field } from '../kit/fields';
import { SettingCard } from '../kit/setting-card';
import { baudRates, useSerialPorts } from '../scales/serial-ports';
import { ScreenIcon } from '../shell/icons';
import { CenteredToast } from '../shell/messages/centered-toast';
import styles from '../scales/till-scale-card.module.css';

/** Stored under their Chinese names. */
const protocols: Readonly<Record<string, TextKey>> = { 标准: 'settings.display_standard', 兼容: 'settings.display_compatible', 纯文本: 'settings.display_plain' };
/**
 * A stored protocol that the table does not know is shown as it stands, instead of as an empty
 * label.
 */
const nameOf = (protocol: string): string => (protocols[protocol] ? S(protocols[protocol]) : protocol);

/** The figures that the customer sees on a pole. */
export const CustomerDisplayCard = observer(function CustomerDisplayCard() {
  const ports = useSerialPorts();
  return (
    <SettingCard icon={<ScreenIcon size={20} />} title={S('settings.customer_display')} hint={S('settings.customer_display_desc')} isOn={setting('led_display_enabled')} onSwitch={change}>
      <div className={styles.fields}>
        <Field label={S('settings.com_port')}>
          <Dropdown label={S('settings.com_port')} choices={ports} value={setting('led_display_port')} onChange={(port) => void move('port', port)} />
        </Field>
        <Field label={S('settings.baud_rate')}>
          <Dropdown label={S('settings.baud_rate')} choices={baudRates} value={setting('led_display_baud_rate')} onChange={(rate) => void move('baud_rate', rate)} />
        </Field>
        <Field label={S('settings.display_protocol')}>
          <Dropdown label={S('settings.display_protocol')} choices={Object.keys(protocols).map((value) => ({ value, label: nameOf(value) }))} value={setting('led_display_protocol')} onChange={(name) => void changeProtocol(name)} />
        </Field>
      </div>
      <small>{S('settings.display_hint')}</small>
    </SettingCard>
  );
});

/**
 * Takes no arguments, so a caller must have saved its new value before. The rate is stored as
 * text: '9600' gives 9600, while a text that is no number, or a zero, falls back to 2400. The
 * protocol is not handed over here.
 */
const open = (): Promise<boolean> => shared(LedDisplayService).open(Number.parseInt(setting('led_display_baud_rate'), 10) || 2400, setting('led_display_port'));

async function change(isOn: boolean): Promise<void> {
  await saveSettings({ led_display_enabled: isOn });
  // An older version of the till reads it by this name.
  await platform.preferences.setBool('customer_display_enabled', isOn);
  if (!isOn) {
    await shared(LedDisplayService).close();
    CenteredToast.warning(S('settings.display_off'));
  } else if (await open()) {
    CenteredToast.success(S('settings.display_on', { port: setting('led_display_port'), rate: setting('led_display_baud_rate') }));
  } else {
    // The setting stays on although the display did not open, so a later change of port or speed
    // tries again through move.
    CenteredToast.error(S('settings.display_failed'));
  }
}

/**
 * The argument completes both keys: 'baud_rate' saves led_display_baud_rate and
 * customer_display_baud_rate. A new member of the union therefore needs a setting of the matching
 * name.
 */
async function move(what: 'port' | 'baud_rate', value: string): Promise<void> {
  await saveSettings({ [`led_display_${what}`]: value });
  await platform.preferences.setString(`customer_display_${what}`, value);
  // While the display is off the choice is only stored, and takes effect when it is next opened.
  if (setting('led_display_enabled')) await open();
}

async function changeProtocol(name: string): Promise<void> {
  await saveSettings({ led_display_protocol: name });
  // Without this return, choosing a protocol would open a display that the user has switched off.
  if (!setting('led_display_enabled')) return;
  if (await open()) CenteredToast.success(S('settings.display_switched', { name: nameOf(name) }));
  else CenteredToast.error(S('settings.display_not_switched'));
}
