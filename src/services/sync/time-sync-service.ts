import { platform } from '../../platform';

/** The system keeps the clock itself; the till only honours the switch that the settings show. */
export class TimeSyncService {
  async isEnabled(): Promise<boolean> {
    return platform.preferences.getBool('time_sync_enabled') ?? true;
  }

  async syncTime(): Promise<boolean> {
    return true;
  }

  async syncOnStartup(): Promise<void> {
    if (await this.isEnabled()) await this.syncTime();
  }
}
