import { S } from '../../../l10n/localization-service';
import { confirm } from '../../shell/layers/confirm';

/** Whether a document that is not saved may go with what its writer leaves. */
export const mayBeLost = (): Promise<boolean | undefined> => confirm({ title: S('inventory.unsaved'), content: S('marketing.unsaved_hint'), yes: S('marketing.leave_unsaved'), danger: true });
