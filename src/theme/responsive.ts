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
  /** Too small for the labels of the top bar. */
  get isCompact(): boolean {
    const { width, height } = shared(ScreenSize);
    return height < 900 || width < 1440;
  },
};
