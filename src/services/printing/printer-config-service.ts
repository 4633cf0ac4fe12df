/*
 * Keeps the till's printers in the preferences, one JSON record under one key for each, and picks
 * the one for a kind of print. Nothing is cached: every question reads the preferences again, so a
 * change shows at once. Failures to store or read are logged and come back as false or as a
 * missing printer, not as an exception.
 */
import { type PrinterType, PrinterConfigModel } from '../../models/printer-config-model';
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { WindowsPrinter } from './windows-printer';

const prefix = 'printer_config_';
const checkedKey = 'default_printer_initialized';
const migratedKey = 'android_printer_lpt_migrated_v1';

/** The printers of this till. */
export class PrinterConfigService {
  /** In the order in which they were set up. */
  getAllPrinters(): PrinterConfigModel[] {
    const keys = platform.preferences.keys().filter((key) => key.startsWith(prefix));
    // Numeric order puts 9 before 12, where plain text order would not. A record that can't be
    // read gives null, which becomes an empty list and so disappears.
    return keys.sort((one, other) => one.localeCompare(other, 'en', { numeric: true })).flatMap((key) => readPrinter(key) ?? []);
  }

  getPrintersByType(type: PrinterType): PrinterConfigModel[] {
    return this.getAllPrinters().filter((printer) => printer.type === type);
  }

  /** The printer for receipts. One that is in use comes before one that is not. */
  getDefaultConfig(): PrinterConfigModel | null {
    return this.firstOf('receipt');
  }

  getLabelPrinterConfig(): PrinterConfigModel | null {
    return this.firstOf('label');
  }

  async savePrinter(printer: PrinterConfigModel): Promise<boolean> {
    try {
      // The id makes the key, so saving a printer with a known id replaces its record.
      await platform.preferences.setString(prefix + printer.id, JSON.stringify(PrinterConfigModel.toJson(printer)));
      return true;
    } catch (error) {
      debugLog(`❌ 保存打印机配置失败: ${String(error)}`);
      return false;
    }
  }

  async deletePrinter(id: string): Promise<boolean> {
    try {
      await platform.preferences.remove(prefix + id);
      return true;
    } catch (error) {
      debugLog(`❌ 删除打印机配置失败: ${String(error)}`);
      return false;
    }
  }

  generateId(): string {
    // Milliseconds grow with time, which is what lets the sorting by id give the order of setting
    // up.
    return String(Date.now());
  }

  /** At the first start: whoever has plugged in a printer finds it ready for receipts. */
  async initDefaultPrinters(): Promise<void> {
    const { preferences } = platform;
    // Must come before the next check: it resets checkedKey, so that a till that has just lost its
    // unreachable printers looks for a USB printer again.
    if (!preferences.getBool(migratedKey)) await this.removeUnreachable();
    if (preferences.getBool(checkedKey)) return;
    const [found] = await WindowsPrinter.listUsbPrinters();
    if (found) {
      await this.savePrinter(
        PrinterConfigModel.create({
          id: this.generateId(),
          name: '小票',
          type: 'receipt',
          connectionMode: 'usb',
          paperWidth: 58,
          blankLines: 0,
          autoCut: false,
          openCashDrawer: true,
          copies: 1,
          usbPrinterName: found.name,
          usbVid: found.vid,
          usbPid: found.pid,
        }),
      );
    }
    // Set even when no printer was found, so one plugged in later is not added by itself. If the
    // listing throws, this is not reached and the next start tries again.
    await preferences.setBool(checkedKey, true);
  }

  /** Earlier versions offered connections that this platform does not have. */
  private async removeUnreachable(): Promise<void> {
    const unreachable = this.getAllPrinters().filter(({ connectionMode }) => connectionMode === 'parallel' || connectionMode === 'driver');
    // A null removes its key. Removal and both marks go in one call.
    await platform.preferences.set({
      ...Object.fromEntries(unreachable.map(({ id }) => [prefix + id, null])),
      [checkedKey]: { type: 'bool', value: false },
      [migratedKey]: { type: 'bool', value: true },
    });
  }

  private firstOf(type: PrinterType): PrinterConfigModel | null {
    const printers = this.getPrintersByType(type);
    return printers.find(({ isEnabled }) => isEnabled) ?? printers[0] ?? null;
  }
}

function readPrinter(key: string): PrinterConfigModel | null {
  try {
    return PrinterConfigModel.fromJson(JSON.parse(platform.preferences.getString(key) ?? '') as Record<string, unknown>);
  } catch (error) {
    debugLog(`⚠️ 加载打印机配置失败: ${String(error)}`);
    // The damaged record stays in the preferences; it is just not listed.
    return null;
  }
}
