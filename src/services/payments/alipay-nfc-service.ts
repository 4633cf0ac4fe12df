import { S } from '../../l10n/localization-service';

export interface NfcDeployResult {
  success: boolean;
  message: string;
}

/** The tap-to-pay reader (碰一碰), which this program does not serve yet: every request is answered with no. */
export class AlipayNfcService {
  init = async (_serialNumber: string): Promise<boolean> => false;
  isDeployed = async (): Promise<boolean> => false;
  deploy = async (_onProgress: (text: string) => void): Promise<NfcDeployResult> => ({ success: false, message: S('settings.nfc_unsupported') });
}
