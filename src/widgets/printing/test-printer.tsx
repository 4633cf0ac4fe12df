/*
 * Sends trial output to a printer, pulses a cash drawer or tries a network address, and reports
 * the outcome through the `tell` function that the caller hands in. `testPrinter` turns away a
 * disabled or incomplete configuration, then chooses one of three private tests by printer type
 * and connection. Those that print go through the shared `ESCPOSReceiptPrinter` and turn its
 * boolean answer into a message. `useTell` supplies a `tell` for panels.
 */
import { S } from '../../l10n/localization-service';
import type { PrinterConfigModel } from '../../models/printer-config-model';
import { platform } from '../../platform';
import { generateTestLabelFromConfig } from '../../services/labels/test-label';
import { ESCPOSReceiptPrinter } from '../../services/printing/escpos-receipt-printer';
import { ReceiptTemplateService } from '../../services/printing/receipt-template-service';
import { EscPosCommands } from '../../services/printing/test-print-data';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { CheckCircleIcon, ErrorIcon } from '../shell/icons';
import { notice } from '../shell/layers/confirm';
import { useInSight } from '../shell/layers/page-shown';
import { MessageBar } from '../shell/messages/message-bar';

/** Both plugs of a printer, and the pulse that works while it prints. */
const drawerTest = Uint8Array.of(0x1b, 0x40, 0x1b, 0x70, 0x00, 0x32, 0xfa, 0x1b, 0x70, 0x01, 0x32, 0xfa, 0x10, 0x14, 0x01, 0x00, 0x05);

const networkPatience = 5000;

type Tell = (content: string, isGood: boolean) => Promise<void>;

/** The panel's own way to tell: it stays until it is read, but only passes by whoever has left the panel meanwhile. */
export function useTell(): Tell {
  const isInSight = useInSight();
  return async (content, isGood) => {
    // Asked when the result arrives, not when the test starts: whoever left during a slow test
    // gets the passing message bar instead of a notice.
    if (!isInSight()) return MessageBar.show(content, { kind: isGood ? 'success' : 'error' });
    await notice({ title: S(isGood ? 'settings.printer_success_title' : 'settings.printer_error_title'), icon: isGood ? <CheckCircleIcon size={28} /> : <ErrorIcon size={28} />, content });
  };
}

/** What a printer is for, printed once: a label, or the shop's receipt. On a USB line it first has to show that it prints at all. */
export async function testPrinter(printer: PrinterConfigModel, tell: Tell): Promise<void> {
  const { type, connectionMode, usbPrinterName, usbVid } = printer;
  if (connectionMode === 'disabled') return tell(S('settings.printer_disabled'), false);
  // Either of the two is enough to go on. Only when both are empty is the test refused.
  if (connectionMode === 'usb' && !usbPrinterName && !usbVid) return tell(S('printing.usb_incomplete'), false);
  // The label type wins over the connection: a USB label printer gets `testLabel`. `testUsb` is
  // for other printers on USB and needs no receipt template; the rest print the current template.
  const test = type === 'label' ? testLabel : connectionMode === 'usb' ? testUsb : testReceipt;
  try {
    // Awaited inside the `try`, since a promise merely returned would reject past the `catch`.
    await test(printer, tell);
  } catch (error) {
    await tell(S('printing.test_broke', { reason: errorText(error) }), false);
  }
}

async function testUsb(printer: PrinterConfigModel, tell: Tell): Promise<void> {
  const bytes = EscPosCommands.buildTestPrintData();
  const isSent = await shared(ESCPOSReceiptPrinter).sendRaw(printer, bytes);
  await tell(isSent ? S('printing.usb_test_sent', { count: bytes.length }) : S('printing.usb_test_failed'), isSent);
}

async function testLabel(printer: PrinterConfigModel, tell: Tell): Promise<void> {
  const bytes = await generateTestLabelFromConfig(printer);
  const isSent = await shared(ESCPOSReceiptPrinter).sendRaw(printer, bytes);
  await tell(isSent ? S('printing.label_test_sent', { count: bytes.length }) : S('printing.label_test_failed'), isSent);
}

async function testReceipt(printer: PrinterConfigModel, tell: Tell): Promise<void> {
  const templates = shared(ReceiptTemplateService);
  // The service is initialised before its current template is read. Without a template nothing is
  // sent to the printer.
  await templates.initialize();
  const template = templates.getCurrentTemplate();
  if (!template) return tell(S('printing.no_template'), false);
  const isPrinted = await shared(ESCPOSReceiptPrinter).printTemplateTestReceipt(printer, template);
  await tell(S(isPrinted ? 'printing.receipt_test_printed' : 'printing.receipt_test_failed'), isPrinted);
}

export async function testCashDrawer(printer: PrinterConfigModel, tell: Tell): Promise<void> {
  if (printer.connectionMode === 'disabled') return tell(S('settings.printer_disabled'), false);
  const isSent = await shared(ESCPOSReceiptPrinter).testCashDrawer(printer, drawerTest);
  await tell(S(isSent ? 'printing.drawer_test_sent' : 'printing.drawer_test_failed'), isSent);
}

export async function testNetwork(host: string, port: number, tell: Tell): Promise<void> {
  try {
    // The connection is closed as soon as it stands and no data is written, so a good result tells
    // that the address accepts connections, not that a printer can print there.
    await platform.tcp.close(await platform.tcp.connect({ host, port, timeout: networkPatience }));
    await tell(S('printing.network_test_good'), true);
  } catch (error) {
    await tell(S('printing.network_test_failed', { reason: errorText(error) }), false);
  }
}
