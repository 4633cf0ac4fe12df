import { isModifier } from './key-pace';

/** Brings back what stood somewhere before. */
export type PutBack = () => void;

export interface Typed {
  text: string;
  /** The one that got its first key. */
  firstLayer: number;
  /** Whether it was taken without its Enter. */
  isTaken: boolean;
  /** Takes the text out of whatever it was typed into. */
  putBack: PutBack;
}

/** What was typed since the last pause. Only its Enter tells whether a scanner did it; by then the keys have done their work. */
export class ScanTrace {
  private text = '';
  private firstLayer = 0;
  private layer = 0;
  private isTaken = false;
  private undo: readonly PutBack[] = [];

  /** `remember` answers how to undo what keys do in the layer. */
  follow({ key, repeat }: Pick<KeyboardEvent, 'key' | 'repeat'>, { isAfterPause, layer, remember }: { isAfterPause: boolean; layer: number; remember: () => readonly PutBack[] }): void {
    if (repeat || key === 'Enter' || isModifier(key)) return;
    if (key.length > 1) return void this.end();
    // Goods that are scanned as soon as a code has paid are another code.
    if (isAfterPause || (this.isTaken && layer !== this.layer)) this.end();
    // A layer that opens in the middle of a code gets the rest of it.
    if (!this.text || layer !== this.layer) this.undo = [...remember(), ...this.undo];
    if (!this.text) this.firstLayer = layer;
    this.text += key;
    this.layer = layer;
    this.isTaken = false;
  }

  /** What stands there has done its work, unless another key follows. */
  take(): void {
    this.isTaken = true;
  }

  end(): Typed {
    const { text, firstLayer, isTaken, undo } = this;
    this.text = '';
    this.isTaken = false;
    this.undo = [];
    return { text, firstLayer, isTaken, putBack: () => undo.forEach((putBack) => putBack()) };
  }
}
