import { S } from '../l10n/localization-service';
import { localTimeText } from '../utils/local-time';
import { exactFlag, exactInteger, exactText, exactTime, required } from './read-exactly';
import { given, type JsonRecord } from './read-json';

export type PrinterType = 'receipt' | 'label' | 'kitchen' | 'document';

/** `parallel`, `driver` and `bluetooth` lead to the printer that this machine knows by itself. */
export type ConnectionMode = 'parallel' | 'network' | 'driver' | 'bluetooth' | 'usb' | 'disabled';

const printerTypes: readonly PrinterType[] = ['receipt', 'label', 'kitchen', 'document'];
const connectionModes: readonly ConnectionMode[] = ['parallel', 'network', 'driver', 'bluetooth', 'usb', 'disabled'];

/** One printer, as the shop has set it up. */
export interface PrinterConfigModel {
  id: string;
  name: string;
  type: PrinterType;
  connectionMode: ConnectionMode;
  /** In millimetres. */
  paperWidth: number;
  /** Lines fed after a document. */
  blankLines: number;
  autoCut: boolean;
  /** Whether the drawer that hangs on this printer opens after a sale in cash. */
  openCashDrawer: boolean;
  copies: number;
  parallelPort: string | null;
  ipAddress: string | null;
  port: number | null;
  driverName: string | null;
  printMode: string | null;
  usbPrinterName: string | null;
  usbVid: string | null;
  usbPid: string | null;
  bluetoothAddress: string | null;
  rotation: number;
  offsetDown: number;
  offsetRight: number;
  commandSet: string | null;
  labelBrandId: string | null;
  /** Lists of a kitchen printer are joined by commas. */
  kitchenCategories: string | null;
  diningArea: string | null;
  floor: string | null;
  cutMode: string | null;
  kitchenPrintType: string | null;
  fontSize: string | null;
  kitchenDocTypes: string | null;
  isEnabled: boolean;
  createdAt: Date;
  updatedAt: Date;
}

const read = (json: JsonRecord): PrinterConfigModel => ({
  id: required(exactText(json, 'id'), 'id'),
  name: required(exactText(json, 'name'), 'name'),
  type: printerTypes.find((type) => json.type === `PrinterType.${type}`) ?? 'receipt',
  connectionMode: connectionModes.find((mode) => json.connectionMode === `ConnectionMode.${mode}`) ?? 'parallel',
  paperWidth: exactInteger(json, 'paperWidth') ?? 48,
  blankLines: exactInteger(json, 'blankLines') ?? 2,
  autoCut: exactFlag(json, 'autoCut') ?? false,
  openCashDrawer: exactFlag(json, 'openCashDrawer') ?? false,
  copies: exactInteger(json, 'copies') ?? 1,
  parallelPort: exactText(json, 'parallelPort'),
  ipAddress: exactText(json, 'ipAddress'),
  port: exactInteger(json, 'port') ?? 9100,
  driverName: exactText(json, 'driverName'),
  printMode: exactText(json, 'printMode'),
  usbPrinterName: exactText(json, 'usbPrinterName'),
  usbVid: exactText(json, 'usbVid'),
  usbPid: exactText(json, 'usbPid'),
  bluetoothAddress: exactText(json, 'bluetoothAddress'),
  rotation: exactInteger(json, 'rotation') ?? 0,
  offsetDown: exactInteger(json, 'offsetDown') ?? 0,
  offsetRight: exactInteger(json, 'offsetRight') ?? 0,
  commandSet: exactText(json, 'commandSet'),
  labelBrandId: exactText(json, 'labelBrandId'),
  kitchenCategories: exactText(json, 'kitchenCategories'),
  diningArea: exactText(json, 'diningArea'),
  floor: exactText(json, 'floor'),
  cutMode: exactText(json, 'cutMode'),
  kitchenPrintType: exactText(json, 'kitchenPrintType'),
  fontSize: exactText(json, 'fontSize'),
  kitchenDocTypes: exactText(json, 'kitchenDocTypes'),
  isEnabled: exactFlag(json, 'isEnabled') ?? true,
  createdAt: exactTime(json, 'createdAt'),
  updatedAt: exactTime(json, 'updatedAt'),
});

type RequiredOfPrinter = 'id' | 'name' | 'type' | 'connectionMode' | 'paperWidth' | 'blankLines' | 'autoCut' | 'openCashDrawer' | 'copies';

export const PrinterConfigModel = {
  create: (values: Partial<PrinterConfigModel> & Pick<PrinterConfigModel, RequiredOfPrinter>): PrinterConfigModel => ({ ...read({ id: '', name: '' }), ...given(values) }),

  /** Throws where the record is damaged. */
  fromJson: read,

  toJson: (printer: PrinterConfigModel): Record<string, unknown> => ({
    ...printer,
    type: `PrinterType.${printer.type}`,
    connectionMode: `ConnectionMode.${printer.connectionMode}`,
    createdAt: localTimeText(printer.createdAt),
    updatedAt: localTimeText(printer.updatedAt),
  }),
};

export const PrinterTypeExtension = { displayName: (type: PrinterType): string => S(`settings.printer_type_${type}`) };

export const ConnectionModeExtension = { displayName: (mode: ConnectionMode): string => S(`settings.printer_mode_${mode}`) };
