/*
 * Sets up the printers of one kind at a time: a form on one side, the stored printers of that kind
 * on the other. One `PrinterDraft` carries the screen, and its `type` decides the tab, the
 * sections of the form and the list. Saving and testing first ask the draft for a fault, and a
 * fault leads to the field concerned instead of going on. Stored printers come from
 * `PrinterConfigService`, whose list is read again as the observer redraws.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { LabelPrinterBrand } from '../../models/label-printer-brand';
import { ConnectionModeExtension, type PrinterConfigModel, PrinterTypeExtension, type PrinterType } from '../../models/printer-config-model';
import { PrinterConfigService } from '../../services/printing/printer-config-service';
import { PrinterDraft } from '../../services/printing/printer-draft';
import { shared } from '../../utils/registry';
import { Badge } from '../kit/badge';
import { Notice } from '../kit/notice';
import { Tabs } from '../kit/tabs';
import { TouchButton } from '../kit/touch-button';
import { CheckIcon, PrinterIcon, PrinterOffIcon } from '../shell/icons';
import { goToField } from '../shell/keys/text-field';
import { confirm } from '../shell/layers/confirm';
import { MessageBar } from '../shell/messages/message-bar';
import { PrintTemplateEditor } from './print-template-editor';
import { PrinterForm } from './printer-form';
import styles from './printer-settings-widget.module.css';
import { testCashDrawer, testNetwork, testPrinter, useTell } from './test-printer';

const types: readonly PrinterType[] = ['receipt', 'label', 'document', 'kitchen'];

/** The field that a message asks for. */
const askedFor: Partial<Record<TextKey, string>> = {
  'settings.printer_select_name': 'name', 'settings.printer_enter_ip': 'ipAddress', 'settings.printer_select_ip': 'ipAddress',
  'settings.printer_enter_port': 'port', 'settings.printer_port_invalid': 'port',
};

/** The printers of this till, a kind at a time, and one of them to be set up. */
export const PrinterSettingsWidget = observer(function PrinterSettingsWidget() {
  const store = shared(PrinterConfigService);
  // Made once and kept as long as the screen is. It is changed in place and watched by MobX, so no
  // setter is needed.
  const [draft] = useState(() => new PrinterDraft('receipt'));
  const { type, connectionMode, paperWidth } = draft.values;
  const printers = store.getPrintersByType(type);
  const tell = useTell();

  // Moves to the field first where the fault has one in `askedFor`, then tells of it; other faults
  // are just told. An invalid port, for example, leads to the field named 'port'.
  const refuse = (fault: TextKey): Promise<void> => {
    const field = askedFor[fault];
    if (field) goToField(field);
    return tell(S(fault), false);
  };
  const save = async (): Promise<void> => {
    // Read before saving, so that the message below speaks of the printer as it was: added or
    // updated.
    const { fault, isNew } = draft;
    if (fault) return refuse(fault);
    // A failed save ends here and does not clear the form, so it can be tried again.
    if (!(await draft.save())) return tell(S('settings.printer_save_failed'), false);
    await tell(S(isNew ? 'settings.printer_save_success' : 'settings.printer_update_success'), true);
  };
  // Prints with what stands in the form, saved or not. It asks `testFault` and not `fault`, so a
  // test has its own conditions, and a missing name is filled in for the test alone.
  const test = (): Promise<void> => {
    const { testFault, printer } = draft;
    if (testFault) return refuse(testFault);
    // The reminder that nothing is saved yet is added just to good news and just for a new
    // printer. `isNew` is read when the result comes, not at the tap.
    const tellOfTest: typeof tell = (content, isGood) => tell(isGood && draft.isNew ? `${content}\n${S('settings.printer_not_saved')}` : content, isGood);
    return testPrinter({ ...printer, name: printer.name || `Test_${ConnectionModeExtension.displayName(connectionMode)}` }, tellOfTest);
  };
  const tryNetwork = (): Promise<void> => {
    const { testFault, printer } = draft;
    // The two `!` rest on `testFault`: where it is empty, address and port must be there for a
    // network printer. Keep that in mind when changing its conditions. The button shows in network
    // mode alone.
    return testFault ? refuse(testFault) : testNetwork(printer.ipAddress!, printer.port!, tell);
  };
  const edit = (printer: PrinterConfigModel): void => {
    draft.edit(printer);
    MessageBar.show(S('settings.printer_loaded_config', { name: printer.name }), { kind: 'success', seconds: 2 });
  };
  // Asks first, then deletes, and touches the form last, so a refusal or a failure leaves it
  // alone.
  const remove = async ({ id, name }: PrinterConfigModel): Promise<void> => {
    if (!(await confirm({ title: S('settings.printer_delete_title'), content: `${name}\n${S('settings.printer_delete_content')}`, yes: S('common.delete'), danger: true }))) return;
    if (!(await store.deletePrinter(id))) return tell(S('settings.printer_delete_failed'), false);
    // Otherwise the form would go on editing a printer that no longer exists. A draft of another
    // printer is kept.
    if (draft.values.id === id) draft.clear();
    await tell(S('settings.printer_delete_success'), true);
  };
  // The buttons in the list test the stored printer, the ones under the form test the draft.
  // `draft.change` and `draft.clear` are handed over bare, so they have to work without being
  // called on the draft.
  return (
    <div className={styles.panel} data-type={type}>
      <section className={styles.form}>
        <Tabs choices={types.map((value) => ({ value, label: PrinterTypeExtension.displayName(value) }))} value={type} onChange={draft.change} />
        <div className={styles.fields}>
          <PrinterForm draft={draft} />
        </div>
        <div className={styles.actions}>
          {!draft.isNew && <TouchButton onClick={draft.clear}>{S('settings.printer_cancel_edit_btn')}</TouchButton>}
          {connectionMode === 'network' && <TouchButton onClick={tryNetwork}>{S('settings.printer_test_network_btn')}</TouchButton>}
          <TouchButton onClick={test}>{S('settings.printer_test_btn')}</TouchButton>
          <TouchButton kind="go" icon={<CheckIcon size={20} />} onClick={save}>
            {S(draft.isNew ? 'settings.printer_save_btn' : 'settings.printer_update_btn')}
          </TouchButton>
        </div>
      </section>
      {type === 'kitchen' && <PrintTemplateEditor paperWidth={paperWidth} />}
      <section className={styles.list}>
        <header>
          <h3>{S('settings.printer_list_title')}</h3>
          {S('settings.printer_list_count', { count: printers.length })}
        </header>
        {!printers.length && <Notice icon={<PrinterOffIcon size={44} />} title={S('settings.printer_list_empty')} />}
        {printers.map((printer) => (
          <article key={printer.id} aria-current={printer.id === draft.values.id}>
            <h3>
              <PrinterIcon size={22} /> {printer.name}
              <Brand printer={printer} />
            </h3>
            <p>{[ConnectionModeExtension.displayName(printer.connectionMode), addressOf(printer), ...(type === 'label' ? [] : [`${printer.paperWidth}mm`, S('settings.printer_copies_unit', { count: printer.copies })])].filter(Boolean).join(' · ')}</p>
            <div className={styles.actions}>
              <TouchButton size="small" kind="soft" onClick={() => testPrinter(printer, tell)}>
                {S('settings.printer_test_print')}
              </TouchButton>
              {type === 'receipt' && printer.openCashDrawer && (
                <TouchButton size="small" kind="soft" onClick={() => testCashDrawer(printer, tell)}>
                  {S('settings.printer_test_cash_drawer')}
                </TouchButton>
              )}
              <TouchButton size="small" kind="soft" onClick={() => edit(printer)}>
                {S('settings.printer_edit')}
              </TouchButton>
              <TouchButton size="small" kind="softDanger" onClick={() => remove(printer)}>
                {S('settings.printer_delete')}
              </TouchButton>
            </div>
          </article>
        ))}
      </section>
    </div>
  );
});

/**
 * Where no brand is found, the empty result itself is returned, and React draws nothing for it.
 */
const Brand = ({ printer }: { printer: PrinterConfigModel }) => {
  const brand = LabelPrinterBrand.getBrandById(printer.labelBrandId);
  return brand && <Badge color="info">{brand.name}</Badge>;
};

/**
 * A network printer without a port is shown with 9100, while a port of 0 would stay 0. Null, as
 * for Bluetooth, is filtered out of the line above, so no stray dot is left between the other
 * parts.
 */
const addressOf = ({ connectionMode, ipAddress, port, usbPrinterName }: PrinterConfigModel): string | null =>
  connectionMode === 'network' ? `${ipAddress}:${port ?? 9100}` : connectionMode === 'usb' ? usbPrinterName : null;
