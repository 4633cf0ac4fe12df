/*
 * Puts a report out of the till, either as a workbook or on paper. Both ways start from the same
 * printout, which is turned into rows, a receipt or a page only when needed. Printing first asks
 * for the paper and then takes one of two paths, and failures reported by either are shown as a
 * toast.
 */
import { S } from '../../../l10n/localization-service';
import { ESCPOSReceiptPrinter } from '../../../services/printing/escpos-receipt-printer';
import { reportPage, type ReportPrintout, reportReceipt, reportRows, workbookName } from '../../../services/statistics/wholesale-report-paper';
import { errorText } from '../../../utils/error-text';
import { shared } from '../../../utils/registry';
import { printAlone } from '../../../widgets/kit/paper';
import { saveWorkbook } from '../../../widgets/kit/workbook';
import { PrinterIcon, ReceiptIcon } from '../../../widgets/shell/icons';
import { TouchButton } from '../../../widgets/kit/touch-button';
import { DialogFrame } from '../../../widgets/shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../../widgets/shell/layers/navigator';
import { CenteredToast } from '../../../widgets/shell/messages/centered-toast';
import { ReportSheet } from './report-sheet';
import styles from './reports-view.module.css';

export async function exportReport(printout: ReportPrintout): Promise<void> {
  // File name and rows are made inside the `try` too, so an error in building them is shown like
  // one in saving.
  try {
    await saveWorkbook(workbookName(printout), reportRows(printout));
  } catch (error) {
    CenteredToast.error(S('traders.report_not_exported', { reason: errorText(error) }));
  }
}

/**
 * The answers that the dialog can give. Cancelling gives none.
 */
type Paper = 'receipt' | 'sheet';

export async function printReport(printout: ReportPrintout): Promise<void> {
  // After a cancel the answer matches neither paper below, so nothing is printed and nothing is
  // said.
  const paper = await ask(PaperDialog, {}, { name: 'PaperDialog' });
  if (paper === 'receipt') await printReceipt(printout);
  if (paper === 'sheet') printSheet(printout);
}

async function printReceipt(printout: ReportPrintout): Promise<void> {
  // The callback writes the report to the printer it is given, and the outcome comes back as a
  // state to be checked.
  const result = await shared(ESCPOSReceiptPrinter).printSlip((printer) => reportReceipt(printout, printer));
  if (result.state === 'printed') return CenteredToast.success(S('traders.report_printed'));
  // Only the state `failed` carries a reason. Any other state but `printed` shows the failure text
  // alone.
  CenteredToast.error(`${S('traders.report_not_printed')}${result.state === 'failed' ? `: ${result.reason}` : ''}`);
}

/**
 * In millimetres: margins of 12 leave 186 by 273 for the report.
 */
const a4 = { width: 210, height: 297, margins: { top: 12, right: 12, bottom: 12, left: 12 } };

/** The system asks on which printer, and tells the rest. */
function printSheet(printout: ReportPrintout): void {
  // Only a refusal is reported. Success gets no toast, unlike the receipt, since the system's own
  // dialog takes over.
  if (!printAlone(<ReportSheet page={reportPage(printout)} />, a4)) CenteredToast.error(S('traders.report_not_printed'));
}

/**
 * Each paper button closes the dialog with its answer, which is what `ask` hands back to
 * `printReport`.
 */
function PaperDialog({ close }: DialogProps<Paper>) {
  return (
    <DialogFrame title={S('traders.report_paper')} actions={<TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>}>
      <div className={styles.papers}>
        <button type="button" onClick={() => close('receipt')}>
          <ReceiptIcon size={32} />
          <b>{S('traders.report_receipt')}</b>
          <small>{S('traders.report_receipt_hint')}</small>
        </button>
        <button type="button" onClick={() => close('sheet')}>
          <PrinterIcon size={32} />
          <b>{S('traders.report_sheet')}</b>
          <small>{S('traders.report_sheet_hint')}</small>
        </button>
      </div>
    </DialogFrame>
  );
}
