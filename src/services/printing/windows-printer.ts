import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { DevicePrinter } from './printer-adapter';

/** A printer at a USB plug, as the settings offer it. */
export interface PrinterInfo {
  name: string;
  port: string;
  driver: string;
  vid: string | null;
  pid: string | null;
}

/** Printers that are reached without a configuration of their own. */
export const WindowsPrinter = {
  async listUsbPrinters(): Promise<PrinterInfo[]> {
    try {
      const printers = await platform.usbPrinter.list();
      return printers.map(({ name, vid, pid }) => ({ name: name || 'USB打印机', port: 'USB', driver: '免驱', vid, pid }));
    } catch (error) {
      debugLog(`⚠️ 枚举USB打印机失败: ${String(error)}`);
      return [];
    }
  },

  async printByVidPid(bytes: Uint8Array, vid: string, pid: string): Promise<boolean> {
    try {
      return await printToUsb(vid, pid, bytes);
    } catch (error) {
      debugLog(`❌ USB打印失败 ${vid}:${pid}: ${String(error)}`);
      return false;
    }
  },

  /** To the printer that this machine knows by itself. */
  async printRawData(bytes: Uint8Array): Promise<boolean> {
    try {
      await (await shared(DevicePrinter).get()).printRaw(bytes);
      return true;
    } catch (error) {
      debugLog(`❌ 打印失败: ${String(error)}`);
      return false;
    }
  },
};

/** False when the printer did not take it; throws where there is none, or it broke off. */
export const printToUsb = (vid: string, pid: string, data: Uint8Array): Promise<boolean> => platform.usbPrinter.print({ vid: usbNumber(vid), pid: usbNumber(pid), data });

/** Settings hold these numbers as people write them: "0x1A86" is "1a86". */
const usbNumber = (text: string): string => text.trim().toLowerCase().replace(/^0x/, '').padStart(4, '0');
