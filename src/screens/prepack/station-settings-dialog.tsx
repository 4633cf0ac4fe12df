/*
 * Lets whoever enters the code change how totals are rounded and what the station allows. The
 * settings dialog works on a copy of the present values, and only confirming hands that copy to
 * the settings service. Saved or failed, the dialog then closes and a passing message tells the
 * outcome.
 */
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { type AiScaleSettings, SettingsService } from '../../services/shell/settings-service';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { SwitchRow } from '../../widgets/kit/setting-card';
import { TouchButton } from '../../widgets/kit/touch-button';
import { WarningIcon } from '../../widgets/shell/icons';
import { DialogFrame } from '../../widgets/shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../widgets/shell/layers/navigator';
import { AccessCodeDialog } from './access-code-dialog';
import { showMessage } from './station-message';
import styles from './station-dialogs.module.css';

/**
 * The keys are the values that get stored, the texts only their labels. The order here is the
 * order of the buttons.
 */
const roundingModes = { none: 'dialogs.ai_scale.no_rounding', jiao: 'dialogs.ai_scale.round_to_jiao', yuan: 'dialogs.ai_scale.round_to_yuan' } as const;
const tailModes = { round: 'dialogs.ai_scale.round_half_up', floor: 'dialogs.ai_scale.floor', actual: 'dialogs.ai_scale.round_half_actual' } as const;

/** How totals are rounded, and what may be changed at the station: for whoever knows the code. */
export async function openStationSettings(): Promise<void> {
  // A code dialog that is closed without a truthy answer ends it here, and the settings never
  // open.
  if (await ask(AccessCodeDialog, {})) await ask(StationSettingsDialog, {});
}

/**
 * Translates the service's field names into those that `saveAiScaleSettings` takes. A new setting
 * needs its line here too, or the dialog would start without it.
 */
function present(): AiScaleSettings {
  const { aiScaleRoundingMode, aiScaleTailMode, aiScaleAllowTempPrice, aiScaleAllowPermanentPrice, aiScaleAllowModifyTotal } = shared(SettingsService);
  return { roundingMode: aiScaleRoundingMode, tailMode: aiScaleTailMode, allowTempPrice: aiScaleAllowTempPrice, allowPermanentPrice: aiScaleAllowPermanentPrice, allowModifyTotal: aiScaleAllowModifyTotal };
}

function StationSettingsDialog({ close }: DialogProps<void>) {
  // `present` is passed, not called, so React runs it once when the dialog opens. Changes stay in
  // this copy, and closing the dialog drops them.
  const [settings, setSettings] = useState(present);
  // Makes a new object, since React would not redraw for the same one. It builds on the settings
  // of the last render, which suffices as each tap makes one call.
  const change = (changes: Partial<AiScaleSettings>): void => setSettings({ ...settings, ...changes });
  const save = async (): Promise<void> => {
    try {
      // Must be awaited inside the `try`: otherwise a failed save would escape the `catch` and be
      // reported as saved.
      await shared(SettingsService).saveAiScaleSettings(settings);
      close();
      showMessage(S('dialogs.ai_scale.settings_saved'));
    } catch (error) {
      debugLog(`❌ 预包装设置保存失败: ${String(error)}`);
      // A failure closes the dialog too, so the edits are gone; the next opening reads the service
      // afresh.
      close();
      showMessage(S('dialogs.ai_scale.settings_not_saved'), true);
    }
  };
  const actions = (
    <TouchButton kind="primary" wide onClick={save}>
      {S('common.confirm')}
    </TouchButton>
  );
  return (
    <DialogFrame title={S('dialogs.ai_scale.pre_pack_settings')} width={420} actions={actions} onConfirm={() => void save()} onClose={() => close()}>
      <p className={styles.warning}>
        <WarningIcon size={20} />
        {S('dialogs.ai_scale.rounding_warning')}
      </p>
      <Options label="dialogs.ai_scale.pre_pack_settings" options={roundingModes} value={settings.roundingMode} onChange={(roundingMode) => change({ roundingMode })} />
      <h3 className={styles.caption}>{S('dialogs.ai_scale.tail_settings')}</h3>
      <Options label="dialogs.ai_scale.tail_settings" options={tailModes} value={settings.tailMode} onChange={(tailMode) => change({ tailMode })} />
      <h3 className={styles.caption}>{S('dialogs.ai_scale.permission_settings')}</h3>
      <SwitchRow label={S('dialogs.ai_scale.temp_price')} isOn={settings.allowTempPrice} onSwitch={(allowTempPrice) => change({ allowTempPrice })} />
      <SwitchRow label={S('dialogs.ai_scale.perm_price')} isOn={settings.allowPermanentPrice} onSwitch={(allowPermanentPrice) => change({ allowPermanentPrice })} />
      <SwitchRow label={S('dialogs.ai_scale.modify_total')} isOn={settings.allowModifyTotal} onSwitch={(allowModifyTotal) => change({ allowModifyTotal })} />
    </DialogFrame>
  );
}

/**
 * One type parameter ties the three together: each possible value needs a label, and `onChange`
 * hands back that same narrow type.
 */
interface OptionsProps<Value extends string> {
  label: TextKey;
  options: Readonly<Record<Value, TextKey>>;
  value: Value;
  onChange: (value: Value) => void;
}

/**
 * The pressed button follows `value` alone, so a tap shows only once the caller has taken the
 * change. `Object.keys` is typed as plain strings, hence the cast; it holds while `options` has no
 * keys beyond `Value`.
 */
const Options = <Value extends string>({ label, options, value: chosen, onChange }: OptionsProps<Value>) => (
  <div className={styles.options} role="radiogroup" aria-label={S(label)}>
    {(Object.keys(options) as Value[]).map((value) => (
      <button type="button" key={value} role="radio" aria-checked={value === chosen} onClick={() => onChange(value)}>
        {S(options[value])}
      </button>
    ))}
  </div>
);
