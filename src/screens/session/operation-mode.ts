import { makeAutoObservable } from 'mobx';
import { S } from '../../l10n/localization-service';
import { platform } from '../../platform';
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

export class TillModeChoice {
  private flagged: FlaggedMode | null = null;

  constructor() {
    makeAutoObservable(this, {}, { deep: false, autoBind: true });
    this.load();
  }

  get current(): TillMode {
    return this.flagged ?? shared(SettingsService).operationMode;
  }

  /** Reads anew what other screens may have changed. */
  load(): void {
    this.flagged = flaggedModes.findLast((mode) => platform.preferences.getBool(flags[mode])) ?? null;
  }

  async choose(mode: TillMode): Promise<void> {
    await shared(SettingsService).setOperationMode(mode === 'keyboard' ? 'keyboard' : 'touch');
    await platform.preferences.set(Object.fromEntries(flaggedModes.map((flagged) => [flags[flagged], { type: 'bool', value: flagged === mode }])));
    this.load();
  }
}
