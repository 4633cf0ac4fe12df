/*
 * Takes a listed document to paper by way of a preview. `printDocument` fetches document and
 * template, fits one to the other and opens `PrintPreview`; its print button hands the same layout
 * and content to `printSheet`. That looks for a document printer, works out the paper and draws
 * the sheet once more for printing. Failures there end as a message, since the preview is closed
 * by then.
 */
import { S } from '../../../l10n/localization-service';
import type { JsonRecord } from '../../../models/read-json';
import type { DocumentType } from '../../../services/inventory/document-kinds';
import { InventoryPrintService, type InventoryPrintTemplateModel, type PaperSettings } from '../../../services/inventory/print-templates';
import { PrinterConfigService } from '../../../services/printing/printer-config-service';
import { errorText } from '../../../utils/error-text';
import { shared } from '../../../utils/registry';
import { type Paper, printAlone } from '../../kit/paper';
import { TouchButton } from '../../kit/touch-button';
import { PrinterIcon } from '../../shell/icons';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { ToastUtils } from '../../shell/messages/toast-utils';
import { readDocument } from '../documents/document-actions';
import type { IsInSight } from '../inventory-list';
import styles from './print-document.module.css';
import { Sheet } from './sheet';
import { contentOf, layoutOnPaper, type SheetContent } from './sheet-content';

/** Shows a listed document as its template lays it out, and prints it from there. */
export async function printDocument(type: DocumentType, row: JsonRecord, isInSight: IsInSight): Promise<void> {
  // The two are asked for side by side, so the wait is that of the slower one. If either is
  // rejected, so is the whole, and no preview opens.
  const [record, template] = await Promise.all([readDocument(type, row, isInSight), shared(InventoryPrintService).getTemplate(type)]);
  // Sight is asked again here, because the template may arrive long after the document was read.
  if (record && isInSight()) void ask(PrintPreview, { layout: layoutOnPaper(type, template), content: contentOf(type, record) });
}

interface PreviewProps {
  layout: InventoryPrintTemplateModel;
  content: SheetContent;
}

function PrintPreview({ layout, content, close }: PreviewProps & DialogProps<void>) {
  // Layout and content are still at hand after `close`, as the function holds them itself.
  const print = (): void => {
    close();
    printSheet({ layout, content });
  };
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="primary" icon={<PrinterIcon size={20} />} onClick={print}>
        {S('stock_records.print')}
      </TouchButton>
    </>
  );
  // A stock check gets 100px more than the other kinds. The top margin pads the preview on all
  // four sides, with a negative one taken as 0.
  return (
    <DialogFrame title={S('stock_records.preview')} icon={<PrinterIcon />} width={layout.templateType === 'inventory_check' ? 750 : 650} height={660} actions={actions}>
      <div className={styles.paper} style={{ padding: Math.max(layout.paper.marginTop, 0) }}>
        <Sheet layout={layout} content={content} />
      </div>
    </DialogFrame>
  );
}

/** Which printer it comes from is the system's to ask; that the shop has one for documents, its settings say. */
function printSheet({ layout, content }: PreviewProps): void {
  // The first document printer will do: it is not printed to directly, but proves that there is
  // one and lends its name to a message.
  const [printer] = shared(PrinterConfigService).getPrintersByType('document');
  if (!printer) return ToastUtils.error(S('documents.paper.no_printer'));
  try {
    const paper = paperOf(layout.paper);
    // A true answer ends it; anything below is the message for a print that did not open. On a
    // roll the sheet is drawn narrow.
    if (printAlone(<Sheet layout={layout} content={content} isNarrow={paper.height === 'roll'} />, paper)) return;
    // A printer used through a driver is called by the driver's name; for others the message is
    // the one about drivers.
    const { connectionMode, driverName } = printer;
    ToastUtils.error(connectionMode === 'driver' && driverName ? S('documents.paper.not_opened', { name: driverName }) : S('documents.paper.driver_only'));
  } catch (error) {
    ToastUtils.error(S('documents.paper.not_printed', { why: errorText(error) }));
  }
}

/**
 * Width and height in millimetres, under the names that the template dialog offers. A roll has no
 * fixed height.
 */
const sizes: Readonly<Record<string, Pick<Paper, 'width' | 'height'>>> = { A4: { width: 210, height: 297 }, A5: { width: 148, height: 210 }, '80mm': { width: 80, height: 'roll' } };

function paperOf({ size, marginTop, marginRight, marginBottom, marginLeft }: PaperSettings): Paper {
  // A size not listed above is printed as A4.
  const { width, height } = sizes[size] ?? sizes.A4!;
  // Whatever was typed, the document keeps a third of the paper.
  const within = (margin: number): number => Math.min(Math.max(margin, 0), width / 3);
  // On a roll 80 wide the limit is 80 / 3, about 26.7: a typed 40 becomes 26.7, and two such sides
  // still leave 26.7 between them. The limit for top and bottom comes from the width as well, and
  // a negative margin becomes 0.
  return { width, height, margins: { top: within(marginTop), right: within(marginRight), bottom: within(marginBottom), left: within(marginLeft) } };
}
