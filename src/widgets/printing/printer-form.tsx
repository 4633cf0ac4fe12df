/*
 * Draws the fields of one printer, whatever its kind. The draft is the shared state: its `type`
 * and `connectionMode` decide which sections appear, and those sections write back to the same
 * draft, so a choice in one can swap another. Checking and saving are left to the owner of the
 * draft. The USB section alone keeps something of its own, the list of printers the system has
 * reported.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { LabelPrinterBrand, type LabelCommandSet } from '../../models/label-printer-brand';
import { type ConnectionMode, ConnectionModeExtension } from '../../models/printer-config-model';
import { paperWidths, type PrinterDraft } from '../../services/printing/printer-draft';
import { type PrinterInfo, WindowsPrinter } from '../../services/printing/windows-printer';
import { SystemHardwareService } from '../../services/shell/system-hardware-service';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { Dropdown } from '../kit/dropdown';
import { Field, TextField } from '../kit/fields';
import { SwitchRow } from '../kit/setting-card';
import { Segments } from '../kit/tabs';
import { TouchButton } from '../kit/touch-button';
import { SearchIcon } from '../shell/icons';
import { KitchenForm } from './kitchen-form';
import styles from './printer-settings-widget.module.css';
import { useTell } from './test-printer';

/**
 * `disabled` is not offered here, yet a draft can hold it. `Address` then shows a note, and the
 * paper settings are left out.
 */
const modes: readonly ConnectionMode[] = ['usb', 'network', 'bluetooth'];

/** What kitchens are called by who cooks there. */
const kitchens = ['热菜', '凉菜', '面点', '烧烤', '酒水', '配菜'];

/**
 * Numbers become strings for the dropdown, and the handlers turn them back with `Number`, so the
 * draft keeps numbers.
 */
const choicesOf = (values: readonly (number | string)[]) => values.map((value) => ({ value: String(value), label: String(value) }));

/** What a printer is called, how it is reached, and what it prints on. */
export const PrinterForm = observer(function PrinterForm({ draft }: { draft: PrinterDraft }) {
  const { name, type, connectionMode } = draft.values;
  // A preset is copied into the name as text. The kitchen names are written out above and stay the
  // same in any language, while the other three come from the translations, and the name keeps the
  // language it was tapped in.
  const presets = type === 'kitchen' ? kitchens : [S('settings.printer_preset_receipt'), S('settings.printer_preset_label'), S('settings.printer_preset_price')];
  // Kitchen printers get their paper and copies in `KitchenForm`, receipt and document printers in
  // `Paper`. A label printer has neither and gets brand and offsets instead.
  return (
    <>
      <TextField label={S('settings.printer_name_label')} name="name" isRequired placeholder={S('settings.printer_name_hint')} value={name} onChange={(text) => draft.set({ name: text })} />
      <div className={styles.presets}>
        {presets.map((preset) => (
          <TouchButton key={preset} tabIndex={-1} size="small" kind="soft" onClick={() => draft.set({ name: preset })}>
            {preset}
          </TouchButton>
        ))}
      </div>
      {type === 'label' && <LabelFields draft={draft} />}
      <Field label={S('settings.printer_mode_label')}>
        <Segments choices={modes.map((value) => ({ value, label: value === 'usb' ? 'USB' : ConnectionModeExtension.displayName(value) }))} value={connectionMode} onChange={(mode) => draft.set({ connectionMode: mode })} />
      </Field>
      <Address draft={draft} />
      {type === 'kitchen' && <KitchenForm draft={draft} />}
      {(type === 'receipt' || type === 'document') && connectionMode !== 'disabled' && <Paper draft={draft} />}
    </>
  );
});

/**
 * The early returns leave `network` as the one mode that reaches the two text fields.
 */
const Address = observer(function Address({ draft }: { draft: PrinterDraft }) {
  const { connectionMode, ipAddress } = draft.values;
  if (connectionMode === 'usb') return <UsbPrinters draft={draft} />;
  if (connectionMode === 'bluetooth') return <p className={styles.note}>{S('settings.printer_bluetooth_not_supported')}</p>;
  if (connectionMode !== 'network') return <p className={styles.note}>{S('settings.printer_disabled_label')}</p>;
  // The port is bound to the draft's own text and not to a number, so a half-typed or emptied
  // field stays as typed. The 9100 in the empty field is a placeholder and is not written to the
  // draft. The `name` of each field is what the settings screen uses to move to it when something
  // is wrong, so the two must match.
  return (
    <div className={styles.pair}>
      <TextField label={S('printing.ip_address')} name="ipAddress" isFigure isRequired placeholder="192.168.1.100" value={ipAddress ?? ''} onChange={(text) => draft.set({ ipAddress: text })} />
      <TextField label={S('settings.printer_port_label')} name="port" isFigure placeholder="9100" value={draft.port} onChange={(text) => draft.setText('port', text)} />
    </div>
  );
});

const UsbPrinters = observer(function UsbPrinters({ draft }: { draft: PrinterDraft }) {
  const { usbVid, usbPid, usbPrinterName } = draft.values;
  // Null means that no answer has come yet, an empty list that nothing was found. The note below
  // tells them apart: 'scanning' for the first, a hint to scan for the second.
  const [found, setFound] = useState<readonly PrinterInfo[] | null>(null);
  const tell = useTell();
  // Goes by `vid` and `pid` and leaves the name out, so a printer that now reports another name
  // still counts as the chosen one.
  const isChosen = ({ vid, pid }: PrinterInfo): boolean => vid === usbVid && pid === usbPid;
  // A first look without a message, once when the section appears. `void` keeps the promise from
  // being returned, because React takes what an effect returns for its cleanup function.
  useEffect(() => void WindowsPrinter.listUsbPrinters().then(setFound), []);
  // The same question as at the start, but this time the result is told, whether good or bad.
  const scan = async (): Promise<void> => {
    try {
      const printers = await WindowsPrinter.listUsbPrinters();
      // Set before the message is awaited, so that the list does not have to wait for it. If the
      // call fails, this is not reached and the former list stays.
      setFound(printers);
      // Two printers give the 'found' text with a count of 2 as good news; none gives the 'none'
      // text as bad news.
      await tell(S(printers.length ? 'printing.usb_found' : 'printing.usb_none', { count: printers.length }), printers.length > 0);
    } catch (error) {
      await tell(S('printing.usb_failed', { reason: errorText(error) }), false);
    }
  };
  // A tap stores name, `vid` and `pid` together, so they describe the same device. The last note
  // names the chosen printer while it is not in the list, for instance because it is unplugged or
  // the first answer is still to come.
  return (
    <div className={styles.found}>
      <header>
        <b>{S('settings.printer_usb_title')}</b>
        <TouchButton size="small" kind="soft" icon={<SearchIcon size={20} />} onClick={scan}>
          {S('settings.printer_scan_usb')}
        </TouchButton>
      </header>
      {!found?.length && <p className={styles.note}>{S(found ? 'settings.printer_usb_scan_hint' : 'settings.printer_usb_scanning')}</p>}
      {found?.map((printer) => (
        <button type="button" key={`${printer.vid}:${printer.pid}:${printer.name}`} aria-pressed={isChosen(printer)} onClick={() => draft.set({ usbPrinterName: printer.name, usbVid: printer.vid, usbPid: printer.pid })}>
          {printer.name}
          <small dir="ltr">
            VID: {printer.vid ?? 'N/A'} PID: {printer.pid ?? 'N/A'}
          </small>
        </button>
      ))}
      {usbPrinterName && !found?.some(isChosen) && <p className={styles.note}>{S('printing.usb_chosen', { name: usbPrinterName })}</p>}
    </div>
  );
});

const Paper = observer(function Paper({ draft }: { draft: PrinterDraft }) {
  // `type` picks the paper widths on offer as well as the rows for the cash drawer, which a
  // document printer does not get.
  const { type, paperWidth, blankLines, copies, autoCut, openCashDrawer } = draft.values;
  const hardware = shared(SystemHardwareService);
  return (
    <>
      <h3 className={styles.heading}>{S('settings.printer_general_config')}</h3>
      <div className={styles.three}>
        <Field label={`${S('settings.printer_paper_width')} (mm)`}>
          <Dropdown label={S('settings.printer_paper_width')} choices={choicesOf(paperWidths[type])} value={String(paperWidth)} onChange={(width) => draft.set({ paperWidth: Number(width) })} />
        </Field>
        <Field label={S('settings.printer_blank_lines')}>
          <Dropdown label={S('settings.printer_blank_lines')} choices={choicesOf(hardware.getBlankLineOptions())} value={String(blankLines)} onChange={(lines) => draft.set({ blankLines: Number(lines) })} />
        </Field>
        <Field label={S('settings.printer_print_copies')}>
          <Dropdown label={S('settings.printer_print_copies')} choices={choicesOf(hardware.getCopiesOptions())} value={String(copies)} onChange={(count) => draft.set({ copies: Number(count) })} />
        </Field>
      </div>
      <div className={styles.pair}>
        <SwitchRow label={S('settings.printer_auto_cut')} isOn={autoCut} onSwitch={(isOn) => draft.set({ autoCut: isOn })} />
        {type === 'receipt' && <SwitchRow label={S('settings.printer_open_cash_drawer')} isOn={openCashDrawer} onSwitch={(isOn) => draft.set({ openCashDrawer: isOn })} />}
      </div>
      {type === 'receipt' && <p className={styles.note}>{S('settings.printer_cash_drawer_tip')}</p>}
    </>
  );
});

/**
 * The first entry is a name shown as it stands, the second a key that still has to go through `S`.
 * As the record covers the whole of `LabelCommandSet`, a new command set does not compile until it
 * has a line here.
 */
const languages: Readonly<Record<LabelCommandSet, readonly [name: string, note: TextKey]>> = {
  tspl: ['TSPL', 'printing.language_tspl'],
  zpl: ['ZPL', 'printing.language_zpl'],
  cpcl: ['CPCL', 'printing.language_cpcl'],
  epl: ['EPL', 'printing.language_epl'],
  escpos: ['ESC/POS', 'printing.language_escpos'],
};

/**
 * Built once when the module loads, so it has to stand below `languages`: reading a `const` before
 * its declaration throws. It takes just the untranslated name from there, since a text from `S`
 * would stay in the language of that moment.
 */
const brandChoices = LabelPrinterBrand.getAllBrands().map(({ id, name, englishName, commandSet }) => ({ value: id, label: `${name} (${englishName}) · ${languages[commandSet][0]}` }));

const LabelFields = observer(function LabelFields({ draft }: { draft: PrinterDraft }) {
  // With no brand found, the note on its commands is left out and the rest of the section still
  // shows.
  const brand = LabelPrinterBrand.getBrandById(draft.values.labelBrandId);
  // `chooseBrand` is handed over without its draft, so it must not depend on being called as a
  // method. The offsets are kept as text, like the port, so that a lone minus sign can stand while
  // somebody types; the 0 in an empty field is a placeholder.
  return (
    <>
      <Field label={S('settings.printer_brand_label')}>
        <Dropdown label={S('settings.printer_select_brand')} hint={S('settings.printer_select_brand')} choices={brandChoices} value={draft.values.labelBrandId ?? ''} onChange={draft.chooseBrand} />
      </Field>
      {brand && (
        <p className={styles.note}>
          {S('printing.commands', { name: languages[brand.commandSet][0] })} · {S(languages[brand.commandSet][1])}
        </p>
      )}
      <h3 className={styles.heading}>{S('printing.offsets')}</h3>
      <div className={styles.pair}>
        <TextField label={S('printing.offset_right')} isFigure placeholder="0" value={draft.offsetRight} onChange={(text) => draft.setText('offsetRight', text)} />
        <TextField label={S('printing.offset_down')} isFigure placeholder="0" value={draft.offsetDown} onChange={(text) => draft.setText('offsetDown', text)} />
      </div>
      <p className={styles.note}>{S('printing.offset_hint')}</p>
    </>
  );
});
