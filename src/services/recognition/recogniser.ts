import type { Product } from '../../models/product';
import type { Region } from './pan-region';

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
  /** Why it does not recognise, in words for the settings; empty where nothing but a camera is missing. */
  readonly statusMessage: string;
  end(): Promise<void>;
  /** Best first; none is an answer too. */
  recognise(): Promise<AiRecognitionResult[]>;
  /** Milliseconds after which the same load is looked at again; null where one look is enough. */
  looksAgainAfter(found: readonly AiRecognitionResult[]): number | null;
  /** Right or wrong; also with learning off. */
  judge(offered: readonly AiRecognitionResult[], chosen: Product): void;
  /** What `recognise` has looked at last; null where the engine has that to itself. */
  readonly lastPicture: Blob | null;
  /** From the last picture where none is given. One that is given comes from `captureFrameWithRoi`. */
  learn(product: Product, picture?: Blob): Promise<boolean>;
  /** By `recognitionKey`. Works before `begin` too. */
  forget(key: string): Promise<boolean>;
  clearAllLearned(): Promise<boolean>;

  /** A photograph of the goods on the pan, for whoever wants to show it or ask others about it; null where nothing can be seen. */
  captureFrameWithRoi(): Promise<Blob | null>;
  /** Shows what the whole camera sees, a few times a second, until `stopFrameStream`; a start under way ends with it. */
  startFrameStream(onFrame: (picture: Blob) => void): void;
  stopFrameStream(): void;
  /** Dots of the camera's pictures, in which its region is told; 0 before the first. */
  readonly lastFrameWidth: number;
  readonly lastFrameHeight: number;
  /** Where the pan is, in the dots of the camera. It is stored; what looks as the pan does now counts as empty, where nothing lies on it. */
  setRoi(region: Region): Promise<void>;
}

/** By what goods are taught and found again. */
export const recognitionKey = ({ id, barcode }: Pick<Product, 'id' | 'barcode'>): string => barcode?.trim() || String(id);
