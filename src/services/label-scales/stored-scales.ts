import { BarcodeScaleConfig } from '../../models/label-scale';
import { platform } from '../../platform';
import { objectOf, parseJson } from '../../utils/json';

const key = 'barcode_scales';

function storedList(): unknown[] {
  const list = parseJson(platform.preferences.getString(key) ?? '[]');
  return Array.isArray(list) ? list : [];
}

/** The shop's label scales, in their order. Whoever observes them follows every change. */
export const storedScales = (): BarcodeScaleConfig[] =>
  storedList().flatMap((entry) => {
    const json = objectOf(entry);
    return json ? [BarcodeScaleConfig.fromJson(json)] : [];
  });

/** What cannot be read stays where it lies, behind the others. */
export async function changeScales(change: (scales: BarcodeScaleConfig[]) => readonly BarcodeScaleConfig[]): Promise<void> {
  const unreadable = storedList().filter((entry) => !objectOf(entry));
  await platform.preferences.setString(key, JSON.stringify([...change(storedScales()).map(BarcodeScaleConfig.toJson), ...unreadable]));
}
