import { makeAutoObservable } from 'mobx';
import type { CartItem } from '../../../models/cart-item';
import { isWeighedProduct } from '../../../services/cart/add-product';
import { fromKilograms } from '../../../utils/weight-units';
import { NumberEntry } from '../../kit/number-entry';

export type EditMode = 'price' | 'quantity' | 'subtotal' | 'discount' | 'permanentPrice';

/** What the cashier wants of a line: just one of these. */
export type LineEdit =
  | { kind: 'price' | 'quantity' | 'subtotal' | 'discount'; value: number }
  | { kind: 'permanentPrice'; value: number }
  | { kind: 'gift'; value: boolean }
  | { kind: 'remove' };

/** Parts of a cent would be lost on the way to the receipt. */
const entryFor = (mode: EditMode): NumberEntry => new NumberEntry('', { decimals: mode === 'quantity' ? 3 : 2 });

/** The change of a line while it is typed. */
export class EditLineState {
  readonly isWeighed: boolean;
  entry: NumberEntry;

  constructor(
    readonly line: CartItem,
    public mode: EditMode,
  ) {
    this.isWeighed = isWeighedProduct(line.product);
    this.entry = entryFor(mode);
    makeAutoObservable(this, { line: false, isWeighed: false }, { autoBind: true, deep: false });
  }

  choose(mode: EditMode): void {
    this.mode = mode;
    this.entry = entryFor(mode);
  }

  /** From the scale, in the unit of the product. */
  weigh(kilograms: number): void {
    if (this.mode === 'quantity' && this.isWeighed) this.entry.propose(kilograms > 0 ? fromKilograms(kilograms, this.line.product.unit).toFixed(3) : '');
  }

  /** What is left of the price. Who types 8 or 8.5 means tenths, and who types 0.8 a part of the whole. */
  get percent(): number {
    const { value } = this.entry;
    return Number((value * (value < 1 ? 100 : value < 10 ? 10 : 1)).toFixed(2));
  }

  /** Null while what is typed makes no sense. */
  get edit(): LineEdit | null {
    const { text } = this.entry;
    const value = this.mode === 'discount' ? this.percent : this.entry.value;
    const isSensible = this.mode === 'discount' ? text !== '' && value <= 100 : value > 0;
    return isSensible && (this.mode !== 'permanentPrice' || this.line.product.id) ? { kind: this.mode, value } : null;
  }
}
