import { S } from '../../l10n/localization-service';
import { confirm } from '../shell/layers/confirm';

/** Whether what somebody has written may go unsaved. `title`: what that is. */
export const mayBeLost = (title: string): Promise<boolean | undefined> => confirm({ title, content: S('marketing.unsaved_hint'), yes: S('marketing.leave_unsaved'), danger: true });
