/*
 * Frames the recharge panel in a dialog, with the member's name and balance above it. One
 * QuickRechargeState carries amounts, package and scan step; the panel works on it and reports
 * through onEnd, which closes the dialog with the credited member.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { Member } from '../../models/member';
import { Money } from '../../utils/money';
import { UserIcon } from '../shell/icons';
import { DialogFrame } from '../shell/layers/dialog-frame';
import type { DialogProps } from '../shell/layers/navigator';
import { CenteredToast } from '../shell/messages/centered-toast';
import styles from './quick-recharge-dialog.module.css';
import { QuickRechargeState } from './quick-recharge-state';
import { RechargePanel } from './recharge-panel';

/** Tops up a card while its owner stands at the till; answers the member with the new balance. */
export const QuickRechargeDialog = observer(function QuickRechargeDialog({ member, close }: { member: Member } & DialogProps<Member>) {
  // Kept for the dialog's whole life, so that typed amounts survive each render.
  const [state] = useState(() => new QuickRechargeState(member));
  // While a code is awaited, closing only steps back to the amounts; from there it closes the
  // dialog without an answer.
  return (
    <DialogFrame title={S('dialogs.quick_recharge.title')} width={620} onClose={state.scanning ? state.leaveScan : () => close()}>
      <div className={styles.member}>
        <UserIcon size={30} />
        <span>
          <b>{member.name}</b>
          <small>
            {S('dialogs.quick_recharge.current_balance')}: <bdi dir="ltr">¥{Money.format(member.balance)}</bdi>
          </small>
        </span>
      </div>
      <div className={styles.panel}>
        <RechargePanel
          state={state}
          onEnd={(credited, { amount, bonus }) => {
            // Null becomes undefined, which is how this dialog closes without an answer; the
            // success message is shown only for a credited member.
            close(credited ?? undefined);
            if (credited) CenteredToast.success(S('member_management.recharge_success_toast', { name: credited.name, amount: Money.format(amount), gift: Money.format(bonus) }));
          }}
        />
      </div>
    </DialogFrame>
  );
});
