import { fromBase64, toBase64 } from '../../utils/base64';

/** What the tills of a shop tell each other, as it travels. */
export interface LearnedData {
  model_type: string;
  /** Values of a sample. */
  feature_dim: number;
  version: number;
  /** Whether it is everything that is known. */
  full: boolean;
  items: LearnedItem[];
}

export type LearnedHead = Omit<LearnedData, 'items'>;

interface LearnedItem {
  sku: string;
  name: string;
  /** Base64; none for goods that were forgotten. */
  feats: string[];
  conf?: number;
  area?: number;
  aspect?: number;
}

/** What one till knows of some goods, as it is stored. */
export interface LearnedGoods {
  sku: string;
  name: string;
  samples: Uint8Array[];
  confidence?: number;
  shape?: { area: number; aspect: number };
}

export const itemOf = ({ sku, name, samples, confidence, shape }: LearnedGoods): LearnedItem => ({
  sku,
  name,
  feats: samples.map(toBase64),
  ...(confidence !== undefined && { conf: confidence }),
  ...shape,
});

const isAbsent = (value: unknown): value is null | undefined => value === undefined || value === null;

/** Throws for what is no such item. */
export function goodsOf({ sku, name = '', feats = [], conf, area, aspect }: Partial<LearnedItem>): LearnedGoods {
  if (typeof sku !== 'string' || ![conf, area, aspect].every((value) => isAbsent(value) || Number.isFinite(value))) throw new TypeError('no learned data');
  return {
    sku,
    name: String(name ?? ''),
    samples: feats.map(fromBase64),
    ...(!isAbsent(conf) && { confidence: conf }),
    ...(!isAbsent(area) && !isAbsent(aspect) && { shape: { area, aspect } }),
  };
}
