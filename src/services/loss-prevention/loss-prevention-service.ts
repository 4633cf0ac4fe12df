import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { saveSettings, setting } from '../shell/stored-settings';

const stationKey = 'loss_prevention_device_seq';

/** The station at which traced labels are printed: its number and name, and whether they are traced. */
export class LossPreventionService {
  get deviceSeq(): number | null {
    return platform.preferences.getInt(stationKey) ?? null;
  }

  /** Without a number no label could be told from another station's. */
  get enabled(): boolean {
    return this.deviceSeq !== null && setting('loss_prevention_enabled');
  }

  get deviceAlias(): string {
    return setting('loss_prevention_device_alias') || (this.deviceSeq === null ? '未分配' : `${this.deviceSeq}号台`);
  }

  get timeoutMin(): number {
    return setting('loss_prevention_timeout_min');
  }

  /** The number's own name is not stored: it would outlast the number. */
  async saveDeviceSeq(station: number, name?: string): Promise<void> {
    const isDerived = name !== undefined && /^\d+号台$/.test(name);
    await platform.preferences.set({
      [stationKey]: { type: 'int', value: station },
      ...(name !== undefined && { loss_prevention_device_alias: { type: 'string', value: isDerived ? '' : name } }),
    });
    debugLog(`[防损] 称台号已分配: ${station} (${name || '无别名'})`);
  }

  async setEnabled(isOn: boolean): Promise<boolean> {
    if (isOn && this.deviceSeq === null) return false;
    await saveSettings({ loss_prevention_enabled: isOn });
    return true;
  }

  setTimeoutMin(minutes: number): Promise<void> {
    return saveSettings({ loss_prevention_timeout_min: minutes });
  }
}
