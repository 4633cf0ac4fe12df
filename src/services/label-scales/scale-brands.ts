/** What a brand of label scales understands. */
export type ScaleProtocol = 'dahua' | 'aclas' | 'toledo' | 'rongda' | 'taihang' | 'digi' | 'wintec' | 'bailunsi';

export interface ScaleBrand {
  /** Its name, as it is shown and stored. */
  label: string;
  protocol: ScaleProtocol;
  defaultPort: number;
  /** The barcodes that its labels can bear, the usual one first. */
  formats: readonly string[];
}

const longFormat = '18位小计码 FF WWWWW EEEEE NNNNN C';
const standardFormats = ['13位小计码 FF WWWWW EEEEE C', '13位重量码1 FF WWWWW NNNNN C'] as const;

const brand = (label: string, protocol: ScaleProtocol = 'dahua', defaultPort = 4001, formats: readonly string[] = standardFormats): ScaleBrand => ({ label, protocol, defaultPort, formats });

/** In the order in which they are offered. */
export const scaleBrands: readonly ScaleBrand[] = [
  brand('大华', 'dahua', 4001, [...standardFormats, longFormat]),
  brand('顶尖', 'aclas', 3001),
  brand('托利多', 'toledo', 5001),
  brand('容大', 'rongda'),
  brand('寺冈', 'aclas'),
  brand('耐克斯'),
  brand('太航', 'taihang'),
  brand('佰伦斯', 'bailunsi'),
  brand('友声'),
  brand('吉景'),
  brand('斯岗'),
  brand('Digi', 'digi'),
  brand('七华'),
  brand('智琦'),
  brand('盈拓'),
  brand('Wintec', 'wintec'),
  brand('天迈'),
  brand('宝火力'),
  brand('好顺'),
  brand('瑞建'),
  brand('BARSIT'),
  brand('tamsu'),
  brand('会衡'),
];

const unknownBrand = brand('');

/** A brand that nobody knows most likely speaks what most of them speak. */
export const scaleBrandOf = (label: string): ScaleBrand => scaleBrands.find((known) => known.label === label) ?? unknownBrand;

const writesWeights = (barcodeFormat: string): boolean => barcodeFormat.includes('重量码');

/** Under this prefix every till reads an amount: 1.250 kg would cost 12.50 yuan, whatever the goods. */
export const isMisread = ({ barcodeFormat, prefixCode }: { barcodeFormat: string; prefixCode: string }): boolean => writesWeights(barcodeFormat) && prefixCode.trim() === '22';

/** No till reads these labels; some of them look like a customer's payment code. */
export const isUnreadable = ({ barcodeFormat }: { barcodeFormat: string }): boolean => barcodeFormat === longFormat;
