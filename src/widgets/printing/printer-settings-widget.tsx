import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { type ConnectionMode, ConnectionModeExtension, PrinterConfigModel } from '../../models/printer-config-model';
import { ESCPOSReceiptPrinter } from '../../services/printing/escpos-receipt-printer';
import { PrinterConfigService } from '../../services/printing/printer-config-service';
import { type PrinterInfo, WindowsPrinter } from '../../services/printing/windows-printer';
import { shared } from '../../utils/registry';
import { tillMessages } from '../cart/till-messages';
import { Segments } from '../kit/tabs';
import { TouchButton } from '../kit/touch-button';
import { confirm } from '../shell/layers/confirm';
import { PrinterIcon } from '../shell/icons';
import { allowSystemKeyboard } from '../shell/keys/system-keyboard-gate';
import styles from './printer-settings-widget.module.css';

const modes: readonly ConnectionMode[] = ['usb', 'network', 'disabled'];

const drawerPulse = Uint8Array.of(0x1b, 0x40, 0x1b, 0x70, 0x00, 0x32, 0xfa, 0x1b, 0x70, 0x01, 0x32, 0xfa);

const blank = (): PrinterConfigModel =>
  PrinterConfigModel.create({ id: '', name: '', type: 'receipt', connectionMode: 'usb', paperWidth: 58, blankLines: 2, autoCut: false, openCashDrawer: true, copies: 1 });

const tellResult = (isGood: boolean): void => tillMessages.center(S(isGood ? 'settings.printer_test_sent' : 'settings.printer_test_failed'), isGood ? 'green' : 'red');

/** The receipt printers of this till, and one of them to be set up. */
export const PrinterSettingsWidget = observer(function PrinterSettingsWidget() {
  const store = shared(PrinterConfigService);
  const [printers, setPrinters] = useState(() => store.getPrintersByType('receipt'));
  const [draft, setDraft] = useState(blank);
  const reload = () => setPrinters(store.getPrintersByType('receipt'));

  const save = async () => {
    const name = draft.name.trim();
    if (!name) return tillMessages.center(S('settings.printer_name_hint'), 'red');
    if (draft.connectionMode === 'network' && !draft.ipAddress?.trim()) return tillMessages.center(S('settings.printer_select_ip'), 'red');
    if (draft.connectionMode === 'usb' && !draft.usbVid) return tillMessages.center(S('settings.printer_select_usb'), 'red');
    const saved = await store.savePrinter({ ...draft, id: draft.id || store.generateId(), name, ipAddress: draft.ipAddress?.trim() || null, updatedAt: new Date() });
    if (!saved) return tillMessages.center(S('settings.printer_save_failed'), 'red');
    setDraft(blank());
    reload();
  };
  const remove = async ({ id, name }: PrinterConfigModel) => {
    if (!(await confirm({ title: S('common.delete'), content: name, yes: S('common.delete'), danger: true }))) return;
    await store.deletePrinter(id);
    if (draft.id === id) setDraft(blank());
    reload();
  };
  return (
    <div className={styles.panel}>
      <section className={styles.form}>
        <PrinterForm draft={draft} onChange={(changes) => setDraft({ ...draft, ...changes })} />
        <div className={styles.actions}>
          {draft.id && <TouchButton onClick={() => setDraft(blank())}>{S('common.cancel')}</TouchButton>}
          <TouchButton onClick={async () => tellResult(await shared(ESCPOSReceiptPrinter).printTestReceipt(draft, draft.name))}>{S('settings.printer_test_btn')}</TouchButton>
          <TouchButton kind="go" onClick={save}>
            {S('settings.printer_save_btn')}
          </TouchButton>
        </div>
      </section>
      <section className={styles.list}>
        {!printers.length && <p>{S('settings.printer_list_empty')}</p>}
        {printers.map((printer) => (
          <article key={printer.id} aria-current={printer.id === draft.id}>
            <h3>
              <PrinterIcon size={22} /> {printer.name}
            </h3>
            <p>{[ConnectionModeExtension.displayName(printer.connectionMode), addressOf(printer), `${printer.paperWidth}mm`].filter(Boolean).join(' · ')}</p>
            <div className={styles.actions}>
              <TouchButton size="small" onClick={async () => tellResult(await shared(ESCPOSReceiptPrinter).printTestReceipt(printer, printer.name))}>
                {S('settings.printer_test_btn')}
              </TouchButton>
              {printer.openCashDrawer && (
                <TouchButton size="small" onClick={async () => tellResult(await shared(ESCPOSReceiptPrinter).testCashDrawer(printer, drawerPulse))}>
                  {S('settings.printer_test_cash_drawer')}
                </TouchButton>
              )}
              <TouchButton size="small" onClick={() => setDraft(printer)}>{S('common.edit')}</TouchButton>
              <TouchButton size="small" kind="danger" onClick={() => remove(printer)}>
                {S('common.delete')}
              </TouchButton>
            </div>
          </article>
        ))}
      </section>
    </div>
  );
});

const addressOf = ({ connectionMode, ipAddress, port, usbPrinterName }: PrinterConfigModel): string | null =>
  connectionMode === 'network' ? `${ipAddress}:${port ?? 9100}` : connectionMode === 'usb' ? usbPrinterName : null;

interface PrinterFormProps {
  draft: PrinterConfigModel;
  onChange: (changes: Partial<PrinterConfigModel>) => void;
}

function PrinterForm({ draft, onChange }: PrinterFormProps) {
  const { name, connectionMode, ipAddress, port, usbVid, usbPid, paperWidth, copies, autoCut, openCashDrawer } = draft;
  const [found, setFound] = useState<readonly PrinterInfo[]>([]);
  const scan = () => WindowsPrinter.listUsbPrinters().then(setFound);
  useEffect(() => void WindowsPrinter.listUsbPrinters().then(setFound), []);
  return (
    <>
      <label>
        {S('settings.printer_name_label')}
        <input ref={allowSystemKeyboard} value={name} placeholder={S('settings.printer_name_hint')} onChange={({ target }) => onChange({ name: target.value })} />
      </label>
      <Segments choices={modes.map((value) => ({ value, label: ConnectionModeExtension.displayName(value) }))} value={connectionMode} onChange={(connectionMode) => onChange({ connectionMode })} />
      {connectionMode === 'network' && (
        <div className={styles.pair}>
          <label>
            IP
            <input value={ipAddress ?? ''} placeholder="192.168.1.100" onChange={({ target }) => onChange({ ipAddress: target.value })} />
          </label>
          <label>
            {S('settings.printer_port_label')}
            <input value={port ?? ''} placeholder="9100" onChange={({ target }) => onChange({ port: Number.parseInt(target.value, 10) || null })} />
          </label>
        </div>
      )}
      {connectionMode === 'usb' && (
        <div className={styles.found}>
          {found.map(({ name, vid, pid }) => (
            <button type="button" key={`${vid}:${pid}`} aria-pressed={vid === usbVid && pid === usbPid} onClick={() => onChange({ usbPrinterName: name, usbVid: vid, usbPid: pid })}>
              {name}
            </button>
          ))}
          {!found.length && <p>{S('settings.printer_usb_scan_hint')}</p>}
          <TouchButton size="small" onClick={scan}>
            {S('settings.printer_scan_usb')}
          </TouchButton>
        </div>
      )}
      <div className={styles.pair}>
        <Segments label={S('settings.printer_paper_width')} choices={[58, 80].map((value) => ({ value, label: `${value}mm` }))} value={paperWidth} onChange={(paperWidth) => onChange({ paperWidth })} />
        <Segments label={S('settings.printer_copies')} choices={[1, 2, 3].map((value) => ({ value, label: `×${value}` }))} value={copies} onChange={(copies) => onChange({ copies })} />
      </div>
      <label className={styles.check}>
        <input type="checkbox" checked={autoCut} onChange={({ target }) => onChange({ autoCut: target.checked })} /> {S('settings.printer_auto_cut')}
      </label>
      <label className={styles.check}>
        <input type="checkbox" checked={openCashDrawer} onChange={({ target }) => onChange({ openCashDrawer: target.checked })} /> {S('settings.printer_open_drawer')}
      </label>
    </>
  );
}
