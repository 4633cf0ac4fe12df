/*
 * Draws the buttons for the head of a document list as a bare fragment, so the container around
 * them decides their layout. Adding is left to the caller, while the print settings open the
 * template editor for the given type.
 */
import { S } from '../../../l10n/localization-service';
import type { DocumentType } from '../../../services/inventory/document-kinds';
import { TouchButton } from '../../kit/touch-button';
import { DownloadIcon, PlusIcon, TuneIcon } from '../../shell/icons';
import { ToastUtils } from '../../shell/messages/toast-utils';
import { editPrintTemplate } from '../paper/print-template-dialog';

interface DocumentButtonsProps {
  /**
   * Decides which print template is edited; the add button doesn't look at it.
   */
  type: DocumentType;
  addLabel: string;
  onAdd: () => unknown;
}

/** In the head of each list of documents. */
export function DocumentButtons({ type, addLabel, onAdd }: DocumentButtonsProps) {
  return (
    <>
      <TouchButton kind="go" size="small" icon={<PlusIcon size={20} />} onClick={onAdd}>
        {addLabel}
      </TouchButton>
      <TouchButton size="small" icon={<DownloadIcon size={20} />} onClick={() => ToastUtils.info(S('wholesale.export_developing'))}>
        {S('wholesale.export')}
      </TouchButton>
      <TouchButton size="small" icon={<TuneIcon size={20} />} onClick={() => void editPrintTemplate(type)}>
        {S('wholesale.print_settings')}
      </TouchButton>
    </>
  );
}
