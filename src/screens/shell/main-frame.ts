import { makeAutoObservable, observableRef, reaction } from 'mobx';
import { LocalizationService } from '../../l10n/localization-service';
import { type PageName, PageStateService } from '../../services/shell/page-state-service';
import { SettingsService } from '../../services/shell/settings-service';
import { saveSettings, setting } from '../../services/shell/stored-settings';
import { shared } from '../../utils/registry';
import { watchForUpdates } from '../../widgets/device/offer-update';
import { followChanges } from '../../widgets/sync/undecided-changes';
import { openStation } from '../prepack/label-mode';
import { isWholesaleOpen, reopenWholesale } from '../wholesale/wholesale-mode';
import { closeProgram } from './close-program';
import { type FramePage, pages } from './pages';

/** Which page the main frame shows, and which it keeps alive behind it. */
export class MainFrame {
  current: FramePage;
  /** In the order in which they were first shown. */
  opened: readonly FramePage[];

  constructor(page: PageName) {
    this.current = pages.find(({ name }) => name === page)!;
    this.opened = [this.current];
    makeAutoObservable(this, { current: observableRef, opened: observableRef }, { deep: false, autoBind: true });
  }

  /** Ties the frame to the rest of the till for as long as it is on screen. */
  attach(): () => void {
    shared(PageStateService).setCurrentPage(this.current.name);
    const stopOffers = watchForUpdates(closeProgram);
    const stopWatching = reaction(() => shared(LocalizationService).currentLanguage, this.closeHiddenPages);
    const stopFollowing = followChanges();
    reopenWholesale();
    if (!isWholesaleOpen()) void openStation();
    return () => {
      stopFollowing();
      stopWatching();
      stopOffers();
    };
  }

  /** Whether the keyboard till has taken the whole screen, the top bar included. */
  get isBarHidden(): boolean {
    return isForKeyboard(this.current);
  }

  switchPage(page: FramePage): void {
    if (page === this.current) return;
    this.current = page;
    if (!this.opened.includes(page)) this.opened = [...this.opened, page];
    shared(PageStateService).setCurrentPage(page.name);
  }

  get autoPrintLabel(): boolean {
    return setting('auto_print_label');
  }

  toggleAutoPrintLabel(): Promise<void> {
    return saveSettings({ auto_print_label: !this.autoPrintLabel });
  }

  /** What a page has built from texts of the old language must not be seen again. */
  private closeHiddenPages(): void {
    this.opened = [this.current];
  }
}

export const isForKeyboard = ({ loadForKeyboard }: FramePage): boolean => shared(SettingsService).operationMode === 'keyboard' && loadForKeyboard !== undefined;
