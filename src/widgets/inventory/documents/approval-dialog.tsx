/*
 * Asks whether a document is to be saved as a draft or approved at once. It saves nothing itself:
 * each button closes the dialog with its answer, and cancelling closes it without one, so the
 * caller has to take a missing answer for no decision.
 */
import { S } from '../../../l10n/localization-service';
import { TouchButton } from '../../kit/touch-button';
import { CheckCircleIcon } from '../../shell/icons';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import type { DialogProps } from '../../shell/layers/navigator';
import styles from './approval-dialog.module.css';

interface ApprovalDialogProps {
  title: string;
  hint: string;
  /**
   * Each text is its own React key, so no two points may be the same.
   */
  points: readonly string[];
  warning: string;
  /**
   * Label of the button that answers 'draft'; `approve` labels the one that answers 'approved'.
   */
  draft: string;
  approve: string;
}

/** As what a document is saved: an approved one moves its goods, and nobody changes it any more. */
export const ApprovalDialog = ({ title, hint, points, warning, draft, approve, close }: ApprovalDialogProps & DialogProps<'draft' | 'approved'>) => (
  <DialogFrame
    title={title}
    icon={<CheckCircleIcon />}
    width={560}
    actions={
      <>
        <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
        <TouchButton onClick={() => close('draft')}>{draft}</TouchButton>
        <TouchButton kind="go" onClick={() => close('approved')}>
          {approve}
        </TouchButton>
      </>
    }
  >
    <div className={styles.note}>
      <b>{hint}</b>
      {points.map((point) => (
        <p key={point}>{point}</p>
      ))}
      <p className={styles.final}>{warning}</p>
    </div>
  </DialogFrame>
);
