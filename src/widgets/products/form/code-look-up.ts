/** Milliseconds after the last key: a scanner types faster. */
const delay = 300;

/** Looks a code up once it is whole. What is found out too late is for nobody. */
export class CodeLookUp {
  private timer: ReturnType<typeof setTimeout> | undefined;
  private turn = 0;

  /** In place of the one before; `isWanted` tells whether nothing else has been typed since. */
  start(look: (isWanted: () => boolean) => Promise<void>): void {
    this.cancel();
    const { turn } = this;
    this.timer = setTimeout(() => void look(() => turn === this.turn), delay);
  }

  cancel(): void {
    clearTimeout(this.timer);
    this.turn++;
  }
}
