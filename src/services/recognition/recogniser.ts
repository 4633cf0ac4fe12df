import type { Product } from '../../models/product';

/** What may lie on the pan: the best stands first in a list of them. */
export interface AiRecognitionResult {
  /** The barcode of the goods, else their id: by this they are taught. */
  sku: string;
  name: string;
  /** From 0 to 1. */
  score: number;
}

/** Whatever looks at the pan: the till's own engine, or that of the terminal's maker. */
export interface Recogniser {
  /** Opens the camera and what else it needs; answers whether it can see. Nothing of it is loaded before. */
  begin(): Promise<boolean>;
  end(): Promise<void>;
  /** Best first; none is an answer too. */
  recognise(): Promise<AiRecognitionResult[]>;
  /** Right or wrong; also with learning off. */
  judge(offered: readonly AiRecognitionResult[], chosen: Product): void;
  /** From the last picture where none is given. */
  learn(product: Product, picture?: Blob): Promise<boolean>;
  forget(key: string): Promise<boolean>;
  pause(): void;
  resume(): void;
}

/** By what goods are taught and found again. */
export const recognitionKey = ({ id, barcode }: Pick<Product, 'id' | 'barcode'>): string => barcode?.trim() || String(id);
