import { makeAutoObservable, observableRef } from 'mobx';
import { chosenRecogniser } from '../../services/recognition/chosen-recogniser';
import type { Recogniser } from '../../services/recognition/recogniser';
import type { Size } from './region-drag';

/** Milliseconds after which a picture shows what lay there before. */
const freshFor = 3000;

/** What the camera over the pan sees, for whoever aims it. */
export class PanPreview {
  /** Of the picture; empty while there is none. */
  address = '';
  /** Whether it should show something by now. */
  isDark = false;
  /** Dots of the camera. */
  camera: Size = { width: 640, height: 480 };
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** A start that ends after somebody has left shows nothing. */
  private watching: object | null = null;

  constructor() {
    makeAutoObservable<this, 'timer' | 'watching'>(this, { camera: observableRef, timer: false, watching: false }, { autoBind: true });
  }

  /** Answers how to stop. The camera stays open for the till. */
  watch(): () => void {
    const watching = (this.watching = {});
    let stop = (): void => undefined;
    this.expect();
    void chosenRecogniser().then((recogniser) => {
      if (this.watching !== watching) return;
      recogniser.startFrameStream((picture) => this.show(picture, recogniser));
      stop = () => recogniser.stopFrameStream();
    });
    return () => {
      this.watching = null;
      stop();
      clearTimeout(this.timer);
      this.replace('');
    };
  }

  private show(picture: Blob, { lastFrameWidth: width, lastFrameHeight: height }: Recogniser): void {
    this.expect();
    this.replace(URL.createObjectURL(picture));
    if (width !== this.camera.width || height !== this.camera.height) this.camera = { width, height };
  }

  private expect(): void {
    clearTimeout(this.timer);
    this.isDark = false;
    this.timer = setTimeout(this.darken, freshFor);
  }

  private darken(): void {
    this.replace('');
    this.isDark = true;
  }

  private replace(address: string): void {
    URL.revokeObjectURL(this.address);
    this.address = address;
  }
}
