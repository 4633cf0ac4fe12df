/*
 * Draws the switches for payment settings and stores each one as it is turned. A switch reads its
 * value from the stored settings and keeps none of its own, so a refused change leaves it where it
 * was. Turning one passes through a single function, which first checks the pair that must not be
 * on together.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { saveSettings, setting, type SettingKey } from '../../services/shell/stored-settings';
import { SettingCard, SwitchPair, SwitchRow } from '../kit/setting-card';
import { CardIcon } from '../shell/icons';
import { CenteredToast } from '../shell/messages/centered-toast';

/** A customer gets the price of the group or is named by any code: never both. */
const excluded: Partial<Record<SettingKey, { name: TextKey; other: 'group_price_enabled' | 'scan_as_member_enabled'; otherName: TextKey }>> = {
  group_price_enabled: { name: 'settings.group_price', other: 'scan_as_member_enabled', otherName: 'settings.scan_as_member' },
  scan_as_member_enabled: { name: 'settings.scan_as_member', other: 'group_price_enabled', otherName: 'settings.group_price' },
};

/** How the tills take money. Each switch holds from the next sale on. */
export const PaymentSwitches = observer(function PaymentSwitches() {
  // The second group is drawn only while group prices are on. Turning them off saves that one key
  // and leaves the values of the hidden switches alone.
  return (
    <SettingCard icon={<CardIcon size={20} />} title={S('settings.payment_section')}>
      <SwitchPair>
        <Switched name="quick_pay_enabled" label={S('settings.quick_pay')} />
        <Switched name="default_scan_pay_enabled" label={S('settings.default_scan_pay')} />
        <Switched name="quick_cash_pay_enabled" label={S('settings.quick_cash_pay')} />
        <Switched name="change_to_balance_enabled" label={S('settings.change_to_balance')} />
        <Switched name="send_consume_notify_enabled" label={S('settings.consume_notify')} />
        <Switched name="online_order_print_enabled" label={S('settings.mall_order_print')} />
        <Switched name="scan_as_member_enabled" label={S('settings.scan_as_member')} />
        <Switched name="group_price_enabled" label={S('settings.group_price')} />
      </SwitchPair>
      {setting('group_price_enabled') && (
        <SwitchPair>
          <Switched name="group_price_no_balance" label={S('settings.group_price_no_balance')} />
          <Switched name="group_price_voice" label={S('settings.group_price_voice')} />
          <Switched name="group_price_screen" label={S('settings.group_price_screen')} />
        </SwitchPair>
      )}
    </SettingCard>
  );
});

/**
 * The type admits keys that end in `_enabled` or begin with `group_price_`. It observes its own
 * setting, so it follows a change made elsewhere too.
 */
const Switched = observer(function Switched({ name, label }: { name: Extract<SettingKey, `${string}_enabled` | `group_price_${string}`>; label: string }) {
  return <SwitchRow label={label} isOn={setting(name)} onSwitch={(isOn) => change(name, isOn)} />;
});

async function change(key: SettingKey, isOn: boolean): Promise<void> {
  // Undefined for settings without a rival. A pair needs an entry in both directions, since only
  // the key being turned on is looked up.
  const rule = excluded[key];
  // Only turning on can be refused. With `scan_as_member_enabled` on, turning on
  // `group_price_enabled` shows the warning and saves nothing; the other must be turned off by
  // hand first.
  if (isOn && rule && setting(rule.other)) return CenteredToast.warning(S('settings.not_both', { name: S(rule.name), other: S(rule.otherName) }));
  await saveSettings({ [key]: isOn });
}
