import { makeAutoObservable } from 'mobx';

/** Puts the till into its fixed presentation: the whole of a touch screen, in landscape. */
export class WindowService {
  isFullScreen = false;
  private ended = new AbortController();

  constructor() {
    makeAutoObservable<this, 'ended'>(this, { ended: false }, { autoBind: true });
  }

  /** The browser grants the whole screen only from within a tap: the first one takes it, also after somebody was elsewhere. */
  initialize(): void {
    const { signal } = this.ended;
    document.addEventListener('fullscreenchange', () => (this.isFullScreen = document.fullscreenElement !== null), { signal });
    if (!matchMedia('(pointer: coarse)').matches) return;
    const fillAtNextTap = (): void => document.addEventListener('pointerup', this.fillScreen, { once: true, signal });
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
      await (screen.orientation as ScreenOrientation & { lock(orientation: 'landscape'): Promise<void> }).lock('landscape');
    } catch (error) {
      console.log(`全屏或横屏不可用: ${String(error)}`);
    }
  }
}
