import { integer, type JsonRecord, text } from './read-json';

/** A label-printing scale in the shop's network, as its settings hold it. */
export interface BarcodeScaleConfig {
  id: string;
  name: string;
  /** The label of its `ScaleBrand`. */
  brand: string;
  /** What its labels say, digit by digit. */
  barcodeFormat: string;
  /** The digits that its barcodes begin with. */
  prefixCode: string;
  ip1: string;
  ip2: string;
  ip3: string;
  ip4: string;
  port: string;
  /** What somebody chose for this scale. No download leaves anything out: the scale would go on printing old prices. */
  syncCategoryIds: number[];
  syncProductIds: number[];
}

const defaultScalePort = 4001;

const usualScale = {
  name: '条码秤1',
  brand: '大华',
  barcodeFormat: '13位小计码 FF WWWWW EEEEE C',
  prefixCode: '22',
  ip1: '192',
  ip2: '168',
  ip3: '1',
  ip4: '100',
  port: String(defaultScalePort),
} as const;

type TextField = keyof typeof usualScale;

const textFields = Object.keys(usualScale) as TextField[];

/** Where a download goes. */
export interface BarcodeScaleDevice extends Pick<BarcodeScaleConfig, 'id' | 'name' | 'brand' | 'barcodeFormat' | 'prefixCode'> {
  ip: string;
  port: number;
}

/** Numbers above zero, also where they came as texts. */
const idsOf = (value: unknown): number[] => (Array.isArray(value) ? value.map((id) => integer(id) ?? 0).filter((id) => id > 0) : []);

export const newRecordId = (): string => String(Date.now());

export const BarcodeScaleConfig = {
  create: (values: Partial<BarcodeScaleConfig> = {}): BarcodeScaleConfig => ({ id: newRecordId(), ...usualScale, syncCategoryIds: [], syncProductIds: [], ...values }),

  /** A number in the place of a text is taken as one. */
  fromJson: (json: JsonRecord): BarcodeScaleConfig => ({
    id: text(json.id) ?? newRecordId(),
    ...(Object.fromEntries(textFields.map((name) => [name, text(json[name]) ?? usualScale[name]])) as Record<TextField, string>),
    syncCategoryIds: idsOf(json.syncCategoryIds),
    syncProductIds: idsOf(json.syncProductIds),
  }),

  toJson: ({ id, name, brand, barcodeFormat, prefixCode, ip1, ip2, ip3, ip4, port, syncCategoryIds, syncProductIds }: BarcodeScaleConfig): Record<string, unknown> => ({
    id, name, brand, barcodeFormat, prefixCode, ip1, ip2, ip3, ip4, port, syncCategoryIds, syncProductIds,
  }),

  /** Without the blanks that somebody typed around what counts. */
  trimmed: (scale: BarcodeScaleConfig): BarcodeScaleConfig => ({ ...scale, ...(Object.fromEntries(textFields.map((name) => [name, scale[name].trim()])) as Record<TextField, string>) }),

  fullIp: ({ ip1, ip2, ip3, ip4 }: Pick<BarcodeScaleConfig, 'ip1' | 'ip2' | 'ip3' | 'ip4'>): string => [ip1, ip2, ip3, ip4].join('.'),

  toDevice: (scale: BarcodeScaleConfig): BarcodeScaleDevice => {
    const { id, name, brand, barcodeFormat, prefixCode, port } = scale;
    return { id, name, brand, barcodeFormat, prefixCode, ip: BarcodeScaleConfig.fullIp(scale), port: /^\d+$/.test(port.trim()) ? Number(port) : defaultScalePort };
  },
};

/** A product as a label scale knows it. */
export interface ScalePluItem {
  productId: number;
  plu: number;
  barcode: string;
  /** In yuan: of a kilogram, or of a piece. */
  price: number;
  commodityName: string;
  /** 0 is weighed, 1 is sold by the piece. */
  type: 0 | 1;
  unit: 'kg' | '份';
  categoryCode: string | null;
}
