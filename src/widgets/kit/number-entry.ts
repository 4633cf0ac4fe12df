import { makeAutoObservable } from 'mobx';

export interface NumberLimits {
  /** Digits after the point; 0 takes no point. */
  decimals?: number;
  /** A key that would lead above it is refused. */
  max?: number;
  /** A key that would lead above it leads to it. */
  most?: number;
  /** Characters, the point included. */
  maxLength?: number;
}

/**
 * A number while it is typed on a keypad: the text, its value, and what each key does to it. The first key takes the
 * place of a number that was only proposed.
 *
 *     const [price] = useState(() => new NumberEntry('12.50', { decimals: 2, max: 99_999 }));
 *     <NumberKeyboard {...price.keys} onConfirmPressed={() => close(price.value)} />
 */
export class NumberEntry {
  text: string;
  /** Whether the next key takes the place of what stands there. */
  isProposed: boolean;

  constructor(
    proposed = '',
    private readonly limits: NumberLimits = {},
  ) {
    this.text = proposed;
    this.isProposed = proposed !== '';
    makeAutoObservable<this, 'limits'>(this, { limits: false, keys: false }, { autoBind: true });
  }

  /** 0 while nothing is typed. */
  get value(): number {
    return Number(this.text) || 0;
  }

  /** What a `NumberKeyboard` that types into this entry takes. */
  get keys() {
    return { allowDecimal: this.decimals > 0, onNumberPressed: this.press, onDotPressed: this.pressDot, onBackspacePressed: this.backspace, onClearPressed: this.clear, remember: this.remember, renew: this.renew };
  }

  /** Another number to begin with; the next key takes its place. */
  propose(text: string): void {
    this.text = text;
    this.isProposed = text !== '';
  }

  /** What stands there was confirmed, be it stored or refused: the next key begins anew. */
  renew(): void {
    this.isProposed = this.text !== '';
  }

  /** Takes "0" to "9" or "00"; answers whether the limits allow it. */
  press(key: string): boolean {
    const before = this.isProposed ? '' : this.text;
    return this.enter(before === '' || before === '0' ? String(Number(key)) : before + key);
  }

  pressDot(): boolean {
    const before = this.isProposed ? '' : this.text;
    return this.decimals > 0 && !before.includes('.') && this.enter(`${before || '0'}.`);
  }

  backspace(): void {
    this.propose(this.text.slice(0, -1));
    this.isProposed = false;
  }

  clear(): void {
    this.propose('');
  }

  /** Answers how to bring back what stands now. */
  remember(): () => void {
    const { text, isProposed } = this;
    return () => {
      this.text = text;
      this.isProposed = isProposed;
    };
  }

  private get decimals(): number {
    return this.limits.decimals ?? 2;
  }

  private enter(text: string): boolean {
    const { max = Infinity, most = Infinity, maxLength = 10 } = this.limits;
    if (Number(text) > most) return this.enter(String(most));
    if (text.length > maxLength || Number(text) > max || (text.split('.')[1] ?? '').length > this.decimals) return false;
    this.text = text;
    this.isProposed = false;
    return true;
  }
}
