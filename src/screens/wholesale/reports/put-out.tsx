import { S } from '../../../l10n/localization-service';
import { platform } from '../../../platform';
import { folders } from '../../../platform/files';
import { ESCPOSReceiptPrinter } from '../../../services/printing/escpos-receipt-printer';
import { csvName, reportCsv, reportHtml, type ReportPrintout, reportReceipt } from '../../../services/statistics/wholesale-report-paper';
import { errorText } from '../../../utils/error-text';
import { shared } from '../../../utils/registry';
import { PrinterIcon, ReceiptIcon } from '../../../widgets/shell/icons';
import { TouchButton } from '../../../widgets/kit/touch-button';
import { DialogFrame } from '../../../widgets/shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../../widgets/shell/layers/navigator';
import { CenteredToast } from '../../../widgets/shell/messages/centered-toast';
import styles from './reports-view.module.css';

/** Writes what is shown as a file for spreadsheets. */
export async function exportReport(printout: ReportPrintout): Promise<void> {
  const path = `${folders.documents}/${csvName(printout)}`;
  try {
    await platform.files.writeText(path, reportCsv(printout));
    CenteredToast.success(S('traders.report_exported', { path }));
  } catch (error) {
    CenteredToast.error(S('traders.report_not_exported', { reason: errorText(error) }));
  }
}

type Paper = 'receipt' | 'sheet';

export async function printReport(printout: ReportPrintout): Promise<void> {
  const paper = await ask(PaperDialog, {}, { name: 'PaperDialog' });
  if (paper === 'receipt') await printReceipt(printout);
  if (paper === 'sheet') await writeSheet(printout);
}

async function printReceipt(printout: ReportPrintout): Promise<void> {
  const result = await shared(ESCPOSReceiptPrinter).printSlip((printer) => reportReceipt(printout, printer));
  if (result.state === 'printed') return CenteredToast.success(S('traders.report_printed'));
  CenteredToast.error(`${S('traders.report_not_printed')}${result.state === 'failed' ? `: ${result.reason}` : ''}`);
}

async function writeSheet(printout: ReportPrintout): Promise<void> {
  try {
    await platform.files.writeText(`${folders.documents}/report_print.html`, reportHtml(printout));
    CenteredToast.success(S('traders.report_sheet_ready'));
  } catch (error) {
    CenteredToast.error(S('traders.report_sheet_failed', { reason: errorText(error) }));
  }
}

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
