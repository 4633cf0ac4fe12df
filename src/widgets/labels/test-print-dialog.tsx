/*
 * Previews a template filled with the fixed test fields, then prints it with those same fields.
 * Preview and print both take their layout from layoutOf, so they are drawn from the same marks.
 * Printing closes the preview first and carries on outside it, and a second dialog then tells the
 * outcome and closes itself.
 */
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { S } from '../../l10n/localization-service';
import type { SavedLabelTemplate } from '../../models/saved-label-template';
import { layoutOf } from '../../services/labels/label-marks';
import { LabelPrintHelper } from '../../services/labels/label-print-helper';
import { shared } from '../../utils/registry';
import { TouchButton } from '../kit/touch-button';
import { CheckCircleIcon, ErrorIcon, PrinterIcon, WarningIcon } from '../shell/icons';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../shell/layers/navigator';
import { LabelDrawing } from './label-drawing';
import { testFields } from './sample-label';
import { sizeText } from './template-size';
import styles from './test-print-dialog.module.css';

/** Pixels per millimetre. */
const scale = 4;

interface TestPrintProps {
  template: SavedLabelTemplate;
  /** How the label is turned on its roll. */
  rotation: number;
}

/** Shows a template with goods on it, and prints it. */
export const TestPrintDialog = observer(function TestPrintDialog({ template, rotation, close }: TestPrintProps & DialogProps<void>) {
  const { width, height } = template;
  // Serves both the print button and the dialog's onConfirm. The preview is closed before the
  // printing starts, so printTest must not depend on it still being open.
  const print = (): void => {
    close();
    void printTest(template, rotation);
  };
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('label_editor.cancel')}</TouchButton>
      <TouchButton kind="go" icon={<PrinterIcon />} onClick={print}>
        {S('label_editor.print')}
      </TouchButton>
    </>
  );
  // The frame is as wide as the label needs, but at least 448 pixels. A label of 40 mm takes 160 +
  // 40 = 200, so 400 counts and the width is 448; one of 100 mm takes 440 and gives 488. The
  // rotation does not affect the preview, only the print.
  return (
    <DialogFrame title={S('label_editor.test_print_preview')} icon={<PrinterIcon size={24} />} width={Math.max(400, width * scale + 40) + 48} actions={actions} onConfirm={print}>
      <div className={styles.content}>
        <p>
          {S('label_editor.template_label')}: {template.name}
          <span>
            {S('label_editor.size_label')}: <bdi dir="ltr">{sizeText(template)}mm</bdi>
          </span>
        </p>
        <div className={styles.paper} style={{ width: width * scale, height: height * scale }}>
          <LabelDrawing layout={layoutOf(template)} fields={testFields} />
        </div>
        <p className={styles.hint}>
          <WarningIcon size={18} />
          {S('label_editor.ensure_printer_connected')}
        </p>
      </div>
    </DialogFrame>
  );
});

async function printTest(template: SavedLabelTemplate, rotation: number): Promise<void> {
  const result = await shared(LabelPrintHelper).printLayout(layoutOf(template), testFields, { rotation });
  // A null fault means success, and only null does: a failure with an empty message is still shown
  // as a failure.
  void ask(PrintedDialog, { fault: result.success ? null : result.message }, { dismissible: false });
}

/**
 * In milliseconds, so the outcome stays for two seconds. It is asked for as not dismissible, which
 * leaves the closing to this timer.
 */
const readingTime = 2000;

/** How it went; it goes by itself. */
function PrintedDialog({ fault, close }: { fault: string | null } & DialogProps<void>) {
  // The cleanup stops the timer when the dialog goes earlier, so close is not called for a dialog
  // that is already gone. A new close function starts the time afresh.
  useEffect(() => {
    const timer = setTimeout(close, readingTime);
    return () => clearTimeout(timer);
  }, [close]);
  return (
    <section className={styles.printed} role="status" data-failed={fault !== null || undefined}>
      {fault === null ? <CheckCircleIcon size={64} /> : <ErrorIcon size={64} />}
      <b>{fault ?? S('label_editor.test_print_success')}</b>
    </section>
  );
}
