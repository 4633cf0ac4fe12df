/*
 * Asks up to two questions before an inbound is saved and writes the chosen status into the form.
 * A dismissed dialog gives false and leaves the form as it was.
 */
import { S } from '../../../l10n/localization-service';
import { WarningIcon } from '../../shell/icons';
import { confirm } from '../../shell/layers/confirm';
import { ask } from '../../shell/layers/navigator';
import { ApprovalDialog } from '../documents/approval-dialog';
import type { InboundForm } from './inbound-form';

/** Whether it is saved, and as what: an approved inbound brings its goods in, and nobody changes it any more. */
export async function askApproval(form: InboundForm): Promise<boolean> {
  // Written as "not above zero" so that an amount that is no number is questioned too. Declining
  // ends here, before the approval dialog opens.
  if (!(form.amount > 0) && !(await confirm({ title: S('documents.inbound.no_cost'), icon: <WarningIcon />, content: S('documents.inbound.no_cost_question'), no: S('documents.inbound.back'), yes: S('documents.inbound.go_on') }))) return false;
  const status = await ask(ApprovalDialog, question());
  if (!status) return false;
  form.set({ status });
  return true;
}

const question = () => ({
  title: S('documents.inbound.ask'),
  hint: S('wholesale.return_audit_hint'),
  points: [S('documents.inbound.ask_approve'), S('documents.inbound.ask_draft')],
  warning: S('documents.inbound.ask_final'),
  draft: S('wholesale.save_draft'),
  approve: S('wholesale.approve_now'),
});
