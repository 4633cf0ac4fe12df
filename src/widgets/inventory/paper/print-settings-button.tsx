import { S } from '../../../l10n/localization-service';
import type { DocumentType } from '../../../services/inventory/document-kinds';
import { TouchButton } from '../../kit/touch-button';
import { TuneIcon } from '../../shell/icons';
import { editPrintTemplate } from './print-template-dialog';

/** In the head of each list of documents: `<PrintSettingsButton type="inventory_check" />`. */
export const PrintSettingsButton = ({ type }: { type: DocumentType }) => (
  <TouchButton size="small" icon={<TuneIcon size={20} />} onClick={() => void editPrintTemplate(type)}>
    {type.startsWith('wholesale') ? S('wholesale.print_settings') : '打印设置'}
  </TouchButton>
);
