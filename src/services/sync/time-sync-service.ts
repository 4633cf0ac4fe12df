import { setting } from '../shell/stored-settings';

/** The system keeps the clock itself; the till only honours the switch that the settings show. */
export class TimeSyncService {
  async isEnabled(): Promise<boolean> {
    return setting('time_sync_enabled');
  }

  async syncTime(): Promise<boolean> {
    return true;
  }

  async syncOnStartup(): Promise<void> {
    if (await this.isEnabled()) await this.syncTime();
  }
}
