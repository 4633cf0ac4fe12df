/*
 * Asks whether a wholesale order or return is to be saved as a draft or approved at once, and
 * writes the answer into the form's head. Both questions end in `take`, whose result tells the
 * caller whether a choice was made.
 */
import { S } from '../../../l10n/localization-service';
import { TouchButton } from '../../kit/touch-button';
import { CheckCircleIcon } from '../../shell/icons';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { ApprovalDialog } from '../documents/approval-dialog';
import styles from './ask-status.module.css';

type Status = 'draft' | 'approved';

/**
 * Wants no more of a form than `set`, so order and return forms both fit.
 */
interface Undecided {
  set: (head: { status: Status }) => void;
}

/** As what an order is saved: an approved one takes its goods off the stock, and nobody changes it any more. */
export const askOrderStatus = async (form: Undecided): Promise<boolean> => take(form, await ask(OrderStatusDialog, {}));

export const askReturnStatus = async (form: Undecided): Promise<boolean> => {
  const question = {
    title: S('wholesale.return_audit_title'),
    hint: S('wholesale.return_audit_hint'),
    points: [S('wholesale.return_audit_approve_hint'), S('wholesale.return_audit_draft_hint')],
    warning: S('wholesale.return_audit_warning'),
    draft: S('wholesale.save_draft'),
    approve: S('wholesale.approve_now'),
  };
  return take(form, await ask(ApprovalDialog, question));
};

/**
 * A dialog closed without a choice gives `undefined`: the form then keeps its status and the
 * result is false. After a choice the status is set before true is returned, so whoever goes on
 * already finds it in the head.
 */
function take(form: Undecided, status: Status | undefined): boolean {
  if (status) form.set({ status });
  return status !== undefined;
}

/**
 * Cancel closes without a value, which `take` reads as no choice.
 */
const OrderStatusDialog = ({ close }: DialogProps<Status>) => (
  <DialogFrame title={S('wholesale.select_save_method')} icon={<CheckCircleIcon />} actions={<TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>}>
    <div className={styles.choices}>
      <p>{S('wholesale.select_save_method_hint')}</p>
      <button type="button" onClick={() => close('draft')}>
        <b>{S('wholesale.save_as_draft')}</b>
        {S('wholesale.save_as_draft_hint')}
      </button>
      <button type="button" data-final onClick={() => close('approved')}>
        <b>{S('wholesale.save_and_approve')}</b>
        {S('wholesale.save_and_approve_hint')}
      </button>
    </div>
  </DialogFrame>
);
