import { platform } from '../../platform';
import { storedScales } from '../label-scales/stored-scales';

export type ScaleBarcodeMode = 'amount' | 'weight';

const key = 'scale_barcode_parse_mode';

/** Whether the labels of the shop's scales tell weights or amounts. */
export class ScaleBarcodeModeService {
  get mode(): ScaleBarcodeMode {
    const stored = platform.preferences.getString(key);
    if (stored === 'weight' || stored === 'amount') return stored;
    // Nobody has chosen: what the first label scale was set to print decides. Labels under 22 are amounts in any case.
    const scales = storedScales();
    const scale = scales.find(({ prefixCode }) => prefixCode.trim() !== '22') ?? scales[0];
    return /重量码|称重码/.test(scale?.barcodeFormat ?? '') ? 'weight' : 'amount';
  }

  get isWeightMode(): boolean {
    return this.mode === 'weight';
  }

  save(mode: ScaleBarcodeMode): Promise<void> {
    return platform.preferences.setString(key, mode);
  }
}
