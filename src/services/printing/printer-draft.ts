import { makeAutoObservable } from 'mobx';
import type { TextKey } from '../../l10n/text-keys';
import { LabelPrinterBrand } from '../../models/label-printer-brand';
import { type ConnectionMode, PrinterConfigModel, type PrinterType } from '../../models/printer-config-model';
import { shared } from '../../utils/registry';
import { wholeNumber } from '../../utils/whole-number';
import { PrinterConfigService } from './printer-config-service';

/** The papers of a type; the first is that of a new printer. */
export const paperWidths: Readonly<Record<PrinterType, readonly number[]>> = { receipt: [58, 80], label: [58, 80], kitchen: [80, 58], document: [241, 210, 280] };

const usualPort = 9100;
/** This make prints too far to the left, by as many millimetres. */
const niimbotOffset = '20';

const blank = (type: PrinterType): PrinterConfigModel =>
  PrinterConfigModel.create({ id: '', name: '', type, connectionMode: 'usb', paperWidth: paperWidths[type][0]!, blankLines: 2, autoCut: false, openCashDrawer: true, copies: 1 });

/** What a kitchen printer prints, and for whom. Nothing chosen means all of it. */
export type Binding = 'kitchenCategories' | 'diningArea' | 'floor' | 'kitchenDocTypes';

const joinedBy = ',';

const noTicket = { kitchenCategories: null, diningArea: null, floor: null, kitchenDocTypes: null, cutMode: null, kitchenPrintType: null, fontSize: null };

/** Four numbers up to 255, or a name in the shop's network. */
const isHost = (text: string): boolean => (/^[\d.]*$/.test(text) ? /^(\d+\.){3}\d+$/.test(text) && text.split('.').every((part) => Number(part) <= 255) : /^[\w.-]+$/.test(text));

/** A printer while it is set up. What its form doesn't show stays as it was stored. */
export class PrinterDraft {
  values: PrinterConfigModel;
  port = String(usualPort);
  offsetRight = '0';
  offsetDown = '0';

  constructor(type: PrinterType) {
    this.values = blank(type);
    makeAutoObservable(this, {}, { deep: false, autoBind: true });
  }

  get isNew(): boolean {
    return !this.values.id;
  }

  set(values: Partial<PrinterConfigModel>): void {
    this.values = { ...this.values, ...values };
  }

  setText(field: 'port' | 'offsetRight' | 'offsetDown', text: string): void {
    this[field] = text;
  }

  /** Another kind of printer: what is being edited stays what it is, and what was typed stays to be used. */
  change(type: PrinterType): void {
    const { id: _id, createdAt: _createdAt, ...typed } = this.values;
    const { id, createdAt } = blank(type);
    const paperWidth = paperWidths[type].includes(typed.paperWidth) ? typed.paperWidth : paperWidths[type][0]!;
    this.values = { ...typed, id, createdAt, type, paperWidth };
  }

  edit(printer: PrinterConfigModel): void {
    // Earlier versions offered lines that this platform does not have.
    const isGone = printer.connectionMode === 'parallel' || printer.connectionMode === 'driver';
    this.values = isGone ? { ...printer, connectionMode: 'usb' } : printer;
    this.port = String(printer.port ?? usualPort);
    this.offsetRight = String(printer.offsetRight);
    this.offsetDown = String(printer.offsetDown);
  }

  clear(): void {
    const { type, connectionMode, paperWidth, blankLines, copies, autoCut, openCashDrawer } = this.values;
    this.values = { ...blank(type), connectionMode, paperWidth, blankLines, copies, autoCut, openCashDrawer };
    this.port = String(usualPort);
    this.offsetRight = '0';
    this.offsetDown = '0';
  }

  chooseBrand(id: string): void {
    this.set({ labelBrandId: id });
    if (id === 'niimbot' && !wholeNumber(this.offsetRight, 0)) this.offsetRight = niimbotOffset;
  }

  /** In the order in which they were chosen. */
  boundTo(binding: Binding): string[] {
    const names = (this.values[binding] ?? '').split(joinedBy);
    return names.map((name) => name.trim()).filter(Boolean);
  }

  toggle(binding: Binding, name: string): void {
    const chosen = this.boundTo(binding);
    const next = chosen.includes(name) ? chosen.filter((other) => other !== name) : [...chosen, name];
    this.set({ [binding]: next.join(joinedBy) });
  }

  /** What keeps it from being stored, in the order of the form. */
  get fault(): TextKey | null {
    return this.values.name.trim() ? this.addressFault : 'settings.printer_select_name';
  }

  /** What keeps it from being tried, for which it needs no name. */
  get testFault(): TextKey | null {
    const { connectionMode, ipAddress } = this.values;
    return connectionMode === 'network' && !ipAddress?.trim() ? 'settings.printer_enter_ip' : this.addressFault;
  }

  private get addressFault(): TextKey | null {
    const { connectionMode, ipAddress, usbPrinterName, usbVid } = this.values;
    if (connectionMode === 'network') return isHost(ipAddress?.trim() ?? '') ? this.portFault : 'settings.printer_select_ip';
    return connectionMode === 'usb' && !usbVid && !usbPrinterName ? 'settings.printer_select_usb' : null;
  }

  private get portFault(): TextKey | null {
    if (!this.port.trim()) return 'settings.printer_enter_port';
    const port = /^\s*\d+\s*$/.test(this.port) ? Number(this.port) : 0;
    return port >= 1 && port <= 65_535 ? null : 'settings.printer_port_invalid';
  }

  /** As it would be stored: only the address of its own connection, and what its type has. */
  get printer(): PrinterConfigModel {
    const { values } = this;
    const { type, connectionMode } = values;
    const only = <T>(mode: ConnectionMode, value: T): T | null => (connectionMode === mode ? value : null);
    const brandId = type === 'label' ? (values.labelBrandId ?? 'other_tspl') : null;
    return {
      ...values,
      name: values.name.trim(),
      ipAddress: only('network', values.ipAddress?.trim() || null),
      port: only('network', Number(this.port) || null),
      usbPrinterName: only('usb', values.usbPrinterName),
      usbVid: only('usb', values.usbVid),
      usbPid: only('usb', values.usbPid),
      labelBrandId: brandId,
      commandSet: LabelPrinterBrand.getBrandById(brandId)?.commandSet ?? null,
      offsetRight: type === 'label' ? wholeNumber(this.offsetRight, 0) : 0,
      offsetDown: type === 'label' ? wholeNumber(this.offsetDown, 0) : 0,
      ...(type === 'kitchen' ? this.ticket : noTicket),
    };
  }

  /** How a kitchen printer prints its tickets. */
  get ticket() {
    const { kitchenCategories, diningArea, floor, kitchenDocTypes, cutMode, kitchenPrintType, fontSize } = this.values;
    return {
      kitchenCategories: kitchenCategories ?? '',
      diningArea: diningArea ?? '',
      floor: floor ?? '',
      kitchenDocTypes: kitchenDocTypes ?? '',
      cutMode: cutMode ?? 'per_order',
      kitchenPrintType: kitchenPrintType ?? 'normal',
      fontSize: fontSize ?? 'medium',
    };
  }

  /** Whether it is stored; the form is empty then, and ready for the next one. */
  async save(): Promise<boolean> {
    const store = shared(PrinterConfigService);
    const isSaved = await store.savePrinter({ ...this.printer, id: this.values.id || store.generateId(), updatedAt: new Date() });
    if (isSaved) this.clear();
    return isSaved;
  }
}
