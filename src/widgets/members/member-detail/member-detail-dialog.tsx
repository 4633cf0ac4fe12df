/*
 * Shows one member with profile, records and times cards on one side and the recharge on the
 * other. Two state objects live as long as the dialog: MemberProfile for the person and the edited
 * fields, QuickRechargeState for the recharge. Reactions pass the newest member from the first to
 * the second and keep them from both taking keys. The one number keyboard serves both sides
 * through keysOf.
 */
import { reaction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { Member } from '../../../models/member';
import { refreshMembersFromCloud } from '../../../services/members/server-member';
import { Money } from '../../../utils/money';
import type { NumberKeyboardProps } from '../../kit/number-keyboard';
import { TouchButton } from '../../kit/touch-button';
import { useStored } from '../../kit/use-stored';
import { useLayerRules } from '../../shell/keys/keyboard';
import type { DialogProps } from '../../shell/layers/navigator';
import { CenteredToast } from '../../shell/messages/centered-toast';
import { QuickRechargeState } from '../quick-recharge-state';
import { RechargePanel } from '../recharge-panel';
import { TimesCardButtons } from '../times-cards/times-card-buttons';
import { erasedFrom, typedOver } from '../typed-over';
import styles from './member-detail-dialog.module.css';
import { MemberHead } from './member-head';
import { MemberProfile } from './member-profile';
import { MemberRecordsPanel } from './member-records-panel';
import { ProfileFields } from './profile-fields';

/** All of one member: who it is and what the card holds, what happened on it, and its recharge. */
export const MemberDetailDialog = observer(function MemberDetailDialog({ member: given, close }: { member: Member } & DialogProps<void>) {
  // Both states are made once, from the member given at opening. Another member in the prop would
  // not replace them; newer data comes through profile.refresh.
  const [profile] = useState(() => new MemberProfile(given));
  const [recharge] = useState(() => new QuickRechargeState(given));
  useStored(['members', 'coupons'], profile.refresh);
  useEffect(() => void refreshMembersFromCloud(given.memberNo ?? ''), [given]);
  // Each time the profile holds another member object, the recharge is handed it. The reaction
  // returns its own disposer, which the effect passes on as cleanup, so nothing is followed after
  // closing.
  useEffect(() => reaction(() => profile.member, recharge.follow), [profile, recharge]);
  // The keys type in one place at a time.
  useEffect(() => reaction(() => recharge.box, (box) => box && profile.type(null)), [profile, recharge]);
  // Closing goes one step at a time: during a scan it only leaves the scan, and the next close
  // shuts the dialog.
  useLayerRules({ onClose: () => (recharge.scanning ? recharge.leaveScan() : close()) });

  // The recharge is cleared in either case, but the toast needs a credited member; null ends
  // without one.
  const tell = (credited: Member | null, { amount, bonus }: { amount: number; bonus: number }) => {
    recharge.clear();
    if (credited) CenteredToast.success(S('member_management.recharge_success_toast', { name: credited.name, amount: Money.format(amount), gift: Money.format(bonus) }));
  };
  return (
    <section className={styles.frame}>
      <div className={styles.person}>
        <MemberHead profile={profile} />
        <ProfileFields
          profile={profile}
          onSelect={(field) => {
            // The recharge gives up its box before the profile takes the cursor, so that there is
            // one place for the keys to go.
            recharge.leaveBox();
            profile.type(field);
          }}
          // Somebody may have gone on to an amount meanwhile.
          onSaved={() => recharge.box ?? recharge.turnTo('amount')}
          onCancelled={close}
        />
        <MemberRecordsPanel member={profile.member} />
        <footer className={styles.foot}>
          <TimesCardButtons member={profile.member} />
          <TouchButton onClick={() => close()}>{S('common.close')}</TouchButton>
        </footer>
      </div>
      <div className={styles.charge}>
        <RechargePanel state={recharge} onEnd={tell} otherKeys={keysOf(profile)} hardwareKeys />
      </div>
    </section>
  );
});

/** While a field of the profile has the cursor, the keys of the recharge type there; the green one ends that. */
function keysOf({ typed, form, write, type }: MemberProfile): NumberKeyboardProps | null {
  // Null means that no profile field has the cursor, and the keys are left to the recharge.
  if (!typed) return null;
  const text = form.entry[typed];
  return {
    allowDecimal: typed === 'remarks' || typed === 'address',
    // Each key builds the whole new text from the one of this render and writes it back. typedOver
    // is told the field as well, as the fields need not take a key alike.
    onNumberPressed: (key) => write(typed, typedOver(typed, text, key)),
    onDotPressed: () => write(typed, `${text}.`),
    onBackspacePressed: () => write(typed, erasedFrom(typed, text)),
    onClearPressed: () => write(typed, ''),
    onConfirmPressed: () => {
      // The browser's focus is dropped too; ending the typing in the state alone would leave the
      // cursor in the input.
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
      type(null);
    },
  };
}
