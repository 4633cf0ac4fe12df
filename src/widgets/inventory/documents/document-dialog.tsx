/*
 * Draws the dialog in which a stock document is written: head fields, goods, and whatever the
 * caller puts below them. All state lives in the DocumentForm that is handed in; the dialog only
 * connects its load, pick, save and keep to the frame and the buttons. Leaving and saving pass
 * through small wrappers, one to ask before text is lost, one to lead the cursor to a missing
 * field.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { S } from '../../../l10n/localization-service';
import { DocumentFrame } from '../../kit/document-frame';
import { mayBeLost } from '../../kit/may-be-lost';
import { TouchButton } from '../../kit/touch-button';
import { PlusIcon } from '../../shell/icons';
import { useKeys } from '../../shell/keys/keyboard';
import { goToField } from '../../shell/keys/text-field';
import type { DocumentForm } from './document-form';
import type { FormLine } from './form-line';
import { LinesHead } from './document-head';
import { FormLines, type FormLinesProps } from './form-lines';

interface DocumentDialogProps<Head extends object, Line extends FormLine> extends FormLinesProps<DocumentForm<Head, Line>> {
  title: string;
  icon: ReactNode;
  headTitle: string;
  /** The fields above the lines. */
  head: ReactNode;
  linesTitle: string;
  pickLabel?: string;
  /** The fields below the lines. */
  children?: ReactNode;
  onClose: () => void;
}

/** A document of the stock: its fields, and its goods, which are scanned or picked. */
export const DocumentDialog = observer(function DocumentDialog<Head extends object, Line extends FormLine>({ form, title, icon, headTitle, head, linesTitle, pickLabel = S('wholesale.select_product'), children, onClose, ...lines }: DocumentDialogProps<Head, Line>) {
  // Takes no key for itself; it is there to give the keyboard form.remember, with which the keys
  // of a scanner are taken out of a field again.
  useKeys(() => false, { remember: form.remember });
  const leave = async (): Promise<void> => {
    // The order matters: an untouched form closes at once, one that keep() takes care of closes
    // without a question, and only what would really be lost is asked about.
    if (!form.isUnsaved || form.keep() || (await mayBeLost(S('inventory.unsaved')))) onClose();
  };
  const save = (): Promise<void> => {
    // This only moves the cursor. form.save() is called all the same and decides for itself
    // whether to save.
    const field = missingField(form);
    if (field) goToField(field);
    return form.save();
  };
  return (
    <DocumentFrame title={title} icon={icon} isBusy={form.isBusy} error={form.error} onRetry={form.load} onSave={save} onClose={leave}>
      <LinesHead title={headTitle} />
      {head}
      <LinesHead title={linesTitle}>
        <TouchButton kind="soft" size="small" icon={<PlusIcon size={20} />} onClick={form.pick}>
          {pickLabel}
        </TouchButton>
      </LinesHead>
      <FormLines form={form} {...lines} />
      {children}
    </DocumentFrame>
  );
}) as <Head extends object, Line extends FormLine>(props: DocumentDialogProps<Head, Line>) => ReactNode;

/** The name of a field without which it isn't saved: a supplier or a customer whom nobody has chosen, or why goods were lost. */
function missingField({ head, lines, rule }: DocumentForm<object, FormLine>): string | null {
  // Undefined means that this kind of document has no such field, null that it has one and nobody
  // is chosen; only null counts as missing.
  const { supplier, customer, reason } = head as { supplier?: object | null; customer?: object | null; reason?: string };
  if (supplier === null || customer === null) return 'trader';
  // A loss needs its reason once it has goods, and blanks alone are no reason.
  return rule.type === 'inventory_loss' && lines.length > 0 && !reason?.trim() ? 'reason' : null;
}
