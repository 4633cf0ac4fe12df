import { makeAutoObservable } from 'mobx';

/** Puts the till into its fixed presentation: the whole of a touch screen, in landscape. */
export class WindowService {
  isFullScreen = false;
  private ended = new AbortController();

  constructor() {
    makeAutoObservable<this, 'ended'>(this, { ended: false }, { autoBind: true });
  }

  /**
   * The browser grants the whole screen only from within a tap: the first one takes it, also after somebody was elsewhere.
   * Where that tap opens a window to choose a file, it has done so by then; the browser grants one thing a tap.
   */
  initialize(): void {
    const { signal } = this.ended;
    document.addEventListener('fullscreenchange', () => (this.isFullScreen = document.fullscreenElement !== null), { signal });
    if (!matchMedia('(pointer: coarse)').matches) return;
    const fillAtNextTap = (): void => document.addEventListener('click', this.fillScreen, { once: true, signal });
    fillAtNextTap();
    window.addEventListener('focus', fillAtNextTap, { signal });
  }

  /** Shows what lies behind the till, where there is something. */
  minimize(): void {
    void document.exitFullscreen();
  }

  dispose(): void {
    this.ended.abort();
  }

  private async fillScreen(): Promise<void> {
    try {
      await document.documentElement.requestFullscreen({ navigationUI: 'hide' });
      // Otherwise the first Escape would end this, and not reach the dialog that it is meant for.
      const { keyboard } = navigator as Navigator & { keyboard?: { lock(keys: readonly string[]): Promise<void> } };
      void keyboard?.lock(['Escape']).catch(() => undefined);
      await (screen.orientation as ScreenOrientation & { lock(orientation: 'landscape'): Promise<void> }).lock('landscape');
    } catch (error) {
      console.log(`全屏或横屏不可用: ${String(error)}`);
    }
  }
}
