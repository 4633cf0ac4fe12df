import { makeAutoObservable } from 'mobx';
import { S } from '../../l10n/localization-service';
import { platform } from '../../platform';
import { PermissionService } from '../../services/session/permission-service';
import { tell } from '../../services/shell/notices';
import { type OperationMode, SettingsService } from '../../services/shell/settings-service';
import { shared } from '../../utils/registry';

/** Which selling screen the till opens after a login. */
export type TillMode = OperationMode | 'wholesale' | 'label_print' | 'catering' | 'kds';

/** In the order in which they are offered. */
export const tillModeTitles: Readonly<Record<TillMode, () => string>> = {
  touch: () => S('settings.mode_touch'),
  keyboard: () => S('settings.mode_keyboard'),
  wholesale: () => S('settings.mode_wholesale'),
  label_print: () => S('settings.mode_label_print'),
  catering: () => S('settings.mode_catering'),
  kds: () => S('settings.mode_kds'),
};

type FlaggedMode = Exclude<TillMode, OperationMode>;

/** The modes that stand beside touch and keyboard. Several flags can be set: the last of them counts. */
const flags: Readonly<Record<FlaggedMode, string>> = {
  wholesale: 'last_mode_wholesale',
  label_print: 'label_print_mode',
  catering: 'last_mode_catering',
  kds: 'last_mode_kds',
};
const flaggedModes = Object.keys(flags) as FlaggedMode[];

/** How the till is worked from its next start on. */
export const storedMode = (): TillMode => flaggedModes.findLast((mode) => platform.preferences.getBool(flags[mode])) ?? shared(SettingsService).operationMode;

/** How the till is to be worked, as it is chosen before anybody logs in. */
export class TillModeChoice {
  current = storedMode();
  private former = this.current;

  constructor() {
    makeAutoObservable<this, 'former'>(this, { former: false }, { deep: false, autoBind: true });
  }

  /** Traders' prices are free: where the till did not stand there before, that waits for whoever logs in. */
  async choose(mode: TillMode): Promise<void> {
    this.current = mode;
    if (mode !== 'wholesale' || this.former === 'wholesale') await storeMode(mode);
  }

  /** Somebody has logged in. */
  async takeHold(): Promise<void> {
    if (this.current !== 'wholesale' || storedMode() === 'wholesale') return;
    if (shared(PermissionService).hasPosPermission('settings', 'mode')) await storeMode('wholesale');
    else tell(S('login.mode_stays', { mode: tillModeTitles[storedMode()]() }), { kind: 'warning', seconds: 10 });
  }
}

async function storeMode(mode: TillMode): Promise<void> {
  await shared(SettingsService).setOperationMode(mode === 'keyboard' ? 'keyboard' : 'touch');
  await platform.preferences.set(Object.fromEntries(flaggedModes.map((flagged) => [flags[flagged], { type: 'bool', value: flagged === mode }])));
}
