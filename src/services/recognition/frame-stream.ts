import type { Frame } from './picture-features';

/** What a camera sees, for whoever watches it: one picture is asked for at a time, until somebody stops it. */
export class FrameStream {
  /** Of the last picture; 0 before the first. */
  width = 0;
  height = 0;
  private watching: object | null = null;

  start(read: () => Promise<Frame | null>, pause: number, onFrame: (picture: Blob) => void): void {
    const watching = (this.watching = {});
    const show = async (): Promise<void> => {
      const frame = await read().catch(() => null);
      if (this.watching !== watching) return;
      if (frame) {
        [this.width, this.height] = [frame.width, frame.height];
        onFrame(frame.picture);
      }
      setTimeout(() => this.watching === watching && void show(), pause);
    };
    void show();
  }

  stop(): void {
    this.watching = null;
  }
}
