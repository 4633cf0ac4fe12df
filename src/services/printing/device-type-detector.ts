/*
 * Sorts the terminal by the names that the platform reports for it, and remembers the answer.
 */
import { platform } from '../../platform';

export type PosDeviceType = 'sunmi' | 'shouqianba' | 'generic' | 'unknown';

/** Whose terminal this is: some have a printer built in that only their maker's service reaches. */
export class DeviceTypeDetector {
  private detected: Promise<PosDeviceType> | undefined;

  detect(): Promise<PosDeviceType> {
    // Keeps the promise, not its result, so callers at the same moment share one query. A failed
    // query stays `unknown` for this detector.
    return (this.detected ??= platform.device.information().then(typeOf, () => 'unknown'));
  }
}

function typeOf(device: { brand: string; manufacturer: string; model: string }): PosDeviceType {
  const brand = device.brand.toLowerCase();
  const manufacturer = device.manufacturer.toLowerCase();
  if (manufacturer.includes('sunmi') || brand.includes('sunmi')) return 'sunmi';
  // Here the model counts too: `SQB` in any case is enough.
  const isShouqianba = brand.includes('shouqianba') || manufacturer.includes('shouqianba') || device.model.toLowerCase().includes('sqb');
  return isShouqianba ? 'shouqianba' : 'generic';
}
