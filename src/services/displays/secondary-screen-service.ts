import { reaction } from 'mobx';
import { saveSettings, setting } from '../shell/stored-settings';
import { type CustomerWindow, openCustomerWindow, watchScreens } from './customer-window';
import { findMemberCode, followMedia, keepToMerchant } from './display-media';
import { topics } from './what-customers-see';
import { Turns } from '../../utils/turns';

/** The display that faces the customer: opens it, and tells it what changes. Nobody else speaks to it. */
export class SecondaryScreenService {
  private window: CustomerWindow | null = null;
  private stops: (() => void)[] = [];
  /** Opening and closing come one after another. */
  private readonly turns = new Turns();

  /** With each login: the merchant's own pictures, and the window where the shop uses one. */
  async begin(): Promise<void> {
    await keepToMerchant();
    if (setting('secondary_screen_enabled')) await this.open(false);
    await followMedia();
    if (setting('secondary_screen_show_member_qrcode') && !setting('secondary_screen_member_qrcode_url')) await findMemberCode();
  }

  /** Answers whether it stands; where it does not, it stays switched off. */
  async enable(): Promise<boolean> {
    if (!(await this.open(true))) return false;
    await saveSettings({ secondary_screen_enabled: true });
    return true;
  }

  async disable(): Promise<void> {
    await this.close();
    await saveSettings({ secondary_screen_enabled: false });
  }

  /** It opens again with the next login, where it is switched on. */
  close(): Promise<void> {
    return this.turns.take(async () => {
      const { window } = this;
      this.forget();
      await window?.close();
    });
  }

  dispose(): void {
    void this.close();
  }

  private open(isAskedFor: boolean): Promise<boolean> {
    return this.turns.take(async () => {
      if (this.window) return true;
      this.forget();
      this.window = await openCustomerWindow(() => this.tellAll(), isAskedFor);
      if (!this.window) {
        // Its screen may be switched on later than the till.
        if (!isAskedFor) this.stops = [await watchScreens(() => void this.open(false))];
        return false;
      }
      this.stops = topics.map((topic) => reaction(() => JSON.stringify(topic()), (message) => this.window?.send(message)));
      this.tellAll();
      return true;
    });
  }

  private tellAll(): void {
    for (const topic of topics) this.window?.send(JSON.stringify(topic()));
  }

  private forget(): void {
    this.window = null;
    for (const stop of this.stops) stop();
    this.stops = [];
  }
}
