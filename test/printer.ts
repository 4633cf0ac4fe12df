/*
 * Gives a running test a receipt printer on the network. It plugs in a demo printer, has it
 * unplugged when the test finishes, and saves a configuration with its port.
 */
import { onTestFinished } from 'vitest';
import { DemoPrinter } from '../demo/devices/printer';
import { PrinterConfigModel } from '../src/models/printer-config-model';
import { PrinterConfigService } from '../src/services/printing/printer-config-service';
import { shared } from '../src/utils/registry';

/** A receipt printer on the counter of the till that runs, and what it was set to there. */
export async function setUpPrinter(settings: Partial<PrinterConfigModel> = {}): Promise<{ printer: DemoPrinter; config: PrinterConfigModel }> {
  const printer = new DemoPrinter(settings.paperWidth === 58 ? 32 : 48);
  await printer.plugIn();
  onTestFinished(() => printer.unplug());
  // The given settings are spread last, so they win over these defaults, even over the address and
  // the port.
  const config = PrinterConfigModel.create({
    id: '1',
    name: '前台',
    type: 'receipt',
    connectionMode: 'network',
    paperWidth: 80,
    blankLines: 2,
    autoCut: true,
    openCashDrawer: true,
    copies: 1,
    ipAddress: '127.0.0.1',
    port: printer.port,
    ...settings,
  });
  await shared(PrinterConfigService).savePrinter(config);
  return { printer, config };
}
