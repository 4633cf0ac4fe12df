import { makeAutoObservable } from 'mobx';
import { platform } from '../../platform';

/** Carries the switch of the quick cash payment from the settings page to the running till. */
export class QuickSettingsNotifier {
  quickCashPayEnabled = platform.preferences.getBool('quick_cash_pay_enabled') ?? false;

  constructor() {
    makeAutoObservable(this);
  }
}
