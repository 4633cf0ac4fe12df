import { makeAutoObservable } from 'mobx';
import { shared } from '../utils/registry';

/** The size of the screen in logical pixels; views that read it are drawn anew when it changes. */
export class ScreenSize {
  width = window.innerWidth;
  height = window.innerHeight;

  constructor() {
    makeAutoObservable(this, {}, { deep: false, autoBind: true });
    window.addEventListener('resize', this.measure);
  }

  dispose(): void {
    window.removeEventListener('resize', this.measure);
  }

  private measure(): void {
    this.width = window.innerWidth;
    this.height = window.innerHeight;
  }
}

export const Responsive = {
  get isMobile(): boolean {
    return shared(ScreenSize).width < 600;
  },
  get isTablet(): boolean {
    const { width } = shared(ScreenSize);
    return width >= 600 && width < 1200;
  },
  get isLandscape(): boolean {
    const { width, height } = shared(ScreenSize);
    return width > height;
  },
  /** A phone, whichever way it is held. */
  get isHandheld(): boolean {
    const { width, height } = shared(ScreenSize);
    return Math.min(width, height) < 600;
  },
  /** How the parts of a page stand: side by side, or one above the other where the screen is held upright. */
  get arrangement(): 'row' | 'tablet' | 'phone' {
    if (this.isLandscape || !(this.isMobile || this.isTablet)) return 'row';
    return this.isMobile ? 'phone' : 'tablet';
  },
  /** Too small for the labels of the top bar. */
  get isCompact(): boolean {
    const { width, height } = shared(ScreenSize);
    return height < 900 || width < 1440;
  },
};
