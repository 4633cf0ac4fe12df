import type { BarcodeScaleDevice } from '../../models/label-scale';
import { platform } from '../../platform';

/** Whether somebody answers at a scale's address within two seconds. */
export async function isScaleOnline({ ip, port }: BarcodeScaleDevice): Promise<boolean> {
  try {
    await platform.tcp.close(await platform.tcp.connect({ host: ip, port, timeout: 2000 }));
    return true;
  } catch {
    return false;
  }
}
