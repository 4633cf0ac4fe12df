import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import { saveSettings, setting, type SettingKey } from '../../services/shell/stored-settings';
import { SettingCard, SwitchPair, SwitchRow } from '../kit/setting-card';
import { CardIcon } from '../shell/icons';
import { CenteredToast } from '../shell/messages/centered-toast';

/** A customer gets the price of the group or is named by any code: never both. */
const excluded: Partial<Record<SettingKey, { name: string; other: 'group_price_enabled' | 'scan_as_member_enabled'; otherName: string }>> = {
  group_price_enabled: { name: '群友价', other: 'scan_as_member_enabled', otherName: '扫码即是会员' },
  scan_as_member_enabled: { name: '扫码即是会员', other: 'group_price_enabled', otherName: '群友价' },
};

/** How the tills take money. Each switch holds from the next sale on. */
export const PaymentSwitches = observer(function PaymentSwitches() {
  return (
    <SettingCard icon={<CardIcon size={20} />} title={S('settings.payment_section')}>
      <SwitchPair>
        <Switched name="quick_pay_enabled" label={S('settings.quick_pay')} />
        <Switched name="default_scan_pay_enabled" label={S('settings.default_scan_pay')} />
        <Switched name="quick_cash_pay_enabled" label={S('settings.quick_cash_pay')} />
        <Switched name="change_to_balance_enabled" label={S('settings.change_to_balance')} />
        <Switched name="send_consume_notify_enabled" label={S('settings.consume_notify')} />
        <Switched name="online_order_print_enabled" label="商城订单打印小票" />
        <Switched name="scan_as_member_enabled" label={S('settings.scan_as_member')} />
        <Switched name="group_price_enabled" label="群友价" />
      </SwitchPair>
      {setting('group_price_enabled') && (
        <SwitchPair>
          <Switched name="group_price_no_balance" label="群友价不用余额" />
          <Switched name="group_price_voice" label="群友价语音播报" />
          <Switched name="group_price_screen" label="群友价副屏显示" />
        </SwitchPair>
      )}
    </SettingCard>
  );
});

const Switched = observer(function Switched({ name, label }: { name: Extract<SettingKey, `${string}_enabled` | `group_price_${string}`>; label: string }) {
  return <SwitchRow label={label} isOn={setting(name)} onSwitch={(isOn) => change(name, isOn)} />;
});

async function change(key: SettingKey, isOn: boolean): Promise<void> {
  const rule = excluded[key];
  if (isOn && rule && setting(rule.other)) return CenteredToast.warning(`「${rule.name}」与「${rule.otherName}」不能同时开启，请先关闭「${rule.otherName}」`);
  await saveSettings({ [key]: isOn });
}
