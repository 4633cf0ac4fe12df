import { isModifier } from './key-pace';

/** Brings back what stood somewhere before. */
export type PutBack = () => void;

export interface Typed {
  text: string;
  /** Takes the text out of whatever it was typed into. */
  putBack: PutBack;
}

/** What was typed since the last pause. Only its Enter tells whether a scanner did it; by then the keys have done their work. */
export class ScanTrace {
  private text = '';
  private layer = 0;
  private undo: readonly PutBack[] = [];

  /** `remember` answers how to undo what keys do in the layer. */
  follow({ key, repeat }: Pick<KeyboardEvent, 'key' | 'repeat'>, { isAfterPause, layer, remember }: { isAfterPause: boolean; layer: number; remember: () => readonly PutBack[] }): void {
    if (repeat || key === 'Enter' || isModifier(key)) return;
    if (key.length > 1) return void this.end();
    if (isAfterPause) this.end();
    // A layer that opens in the middle of a code gets the rest of it.
    if (!this.text || layer !== this.layer) this.undo = [...remember(), ...this.undo];
    this.text += key;
    this.layer = layer;
  }

  end(): Typed {
    const { text, undo } = this;
    this.text = '';
    this.undo = [];
    return { text, putBack: () => undo.forEach((putBack) => putBack()) };
  }
}
