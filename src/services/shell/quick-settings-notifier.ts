import { makeAutoObservable } from 'mobx';

/** Carries the switch of the quick cash payment from the settings page to the running till. */
export class QuickSettingsNotifier {
  quickCashPayEnabled = false;

  constructor() {
    makeAutoObservable(this);
  }
}
