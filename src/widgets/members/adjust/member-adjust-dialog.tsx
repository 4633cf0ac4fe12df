/*
 * Lets staff add to or take from one of three figures of a member: principal, gift balance or
 * points. A table holds the wording, icon, decimals, formatter, service call and required right
 * for each kind, so one dialog serves them all. The exported function checks the right and the
 * member's id before it opens the dialog, which collects an amount, a direction and a remark and
 * sends them as one signed change. What the dialog passes to close becomes the function's answer,
 * while messages are shown on the spot.
 */
import { observer } from 'mobx-react-lite';
import { type ComponentType, useRef, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import type { Member } from '../../../models/member';
import { adjustGiftBalance, adjustPoints, adjustPrincipalBalance, type AdjustmentResult } from '../../../services/members/money/adjustments';
import { PermissionService } from '../../../services/session/permission-service';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { tillMessages } from '../../cart/till-messages';
import { TextField } from '../../kit/fields';
import { NumberEntry } from '../../kit/number-entry';
import { NumberKeyboard } from '../../kit/number-keyboard';
import { TouchButton } from '../../kit/touch-button';
import { GiftIcon } from '../../orders/order-icons';
import { type IconProps, StarIcon, UserIcon, WalletIcon } from '../../shell/icons';
import { useKeys } from '../../shell/keys/keyboard';
import { isTextField, leaveField } from '../../shell/keys/text-field';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { CenteredToast } from '../../shell/messages/centered-toast';
import { useTabToRemark } from '../tab-keys';
import styles from './member-adjust-dialog.module.css';

export type MemberAdjustType = 'points' | 'principal' | 'gift';

interface Adjustable {
  title: TextKey;
  current: TextKey;
  hint: TextKey;
  Icon: ComponentType<IconProps>;
  /**
   * Handed to the number entry when the dialog opens, so it should agree with the digits that
   * figure shows.
   */
  decimals: number;
  unit: string;
  figure: (member: Member) => string;
  /**
   * The change is signed: with 5 typed it gets 5 for adding and -5 for taking away.
   */
  adjust: (change: number, cardNo: string, remark: string) => Promise<AdjustmentResult>;
  /** Whose right it is, and its name. */
  right: ['canRechargeMember' | 'canManagePoints', TextKey];
}

/**
 * Record over the union makes this table complete: a new MemberAdjustType does not compile until
 * it has an entry here.
 */
const kinds: Readonly<Record<MemberAdjustType, Adjustable>> = {
  principal: {
    title: 'member_management.adjust_principal',
    current: 'member_management.current_principal',
    hint: 'member_management.enter_amount',
    Icon: WalletIcon,
    decimals: 2,
    unit: '¥',
    figure: ({ principalBalance }) => `¥${Money.format(principalBalance)}`,
    adjust: adjustPrincipalBalance,
    right: ['canRechargeMember', 'rights.recharge'],
  },
  gift: {
    title: 'member_management.adjust_gift',
    current: 'member_management.current_gift',
    hint: 'member_management.enter_amount',
    Icon: GiftIcon,
    decimals: 2,
    unit: '¥',
    figure: ({ giftBalance }) => `¥${Money.format(giftBalance)}`,
    adjust: adjustGiftBalance,
    right: ['canRechargeMember', 'rights.recharge'],
  },
  points: {
    title: 'member_management.adjust_points',
    current: 'member_management.current_points',
    hint: 'member_management.enter_points_amount',
    Icon: StarIcon,
    decimals: 1,
    unit: '',
    // One decimal, as in the entry for points: 12 reads as 12.0.
    figure: ({ points }) => points.toFixed(1),
    adjust: adjustPoints,
    right: ['canManagePoints', 'rights.points'],
  },
};

/**
 * Has staff correct a member's principal, gift balance or points by hand, where they may; what became of it is told. Answers
 * whether the figure has changed: `if (await showMemberAdjustDialog(member, 'gift')) reload()`.
 */
export async function showMemberAdjustDialog(member: Member, type: MemberAdjustType): Promise<boolean> {
  const [right, rightName] = kinds[type].right;
  // The comma expression shows the message first and then answers false, so a caller sees a
  // refusal as "nothing changed".
  if (!shared(PermissionService)[right]) return tillMessages.noPermission(rightName), false;
  if (member.id === null) return CenteredToast.error(S('member_management.member_without_id')), false;
  // The strict comparison turns every answer but true into false, also when the dialog ends
  // without one.
  return (await ask(MemberAdjustDialog, { member, type }, { name: 'MemberAdjustDialog' })) === true;
}

const MemberAdjustDialog = observer(function MemberAdjustDialog({ member, type, close }: { member: Member; type: MemberAdjustType } & DialogProps<boolean>) {
  const { title, current, hint, Icon, decimals, unit, figure, adjust } = kinds[type];
  // The initializer function runs once, so the typed digits survive re-rendering; the decimals
  // stay those of the kind the dialog was opened with.
  const [entry] = useState(() => new NumberEntry('', { decimals }));
  const [isAdding, setAdding] = useState(true);
  const [remark, setRemark] = useState('后台调整');
  const [isBusy, setBusy] = useState(false);
  // Stands beside isBusy because a ref changes at once, while state is seen only after the next
  // render. Two quick confirmations in between would otherwise both reach the server.
  const running = useRef(false);
  useTabToRemark(entry);
  // Plus and minus choose the direction from the keyboard. Inside a text field they are left
  // alone, so that they can be typed into the remark.
  const chooseWay = ({ key, target }: KeyboardEvent): boolean => {
    if (isTextField(target) || (key !== '+' && key !== '-')) return false;
    setAdding(key === '+');
    return true;
  };
  // remember hands back a function that restores the direction held by this render.
  useKeys(chooseWay, { remember: () => () => setAdding(isAdding) });

  const confirm = async (): Promise<void> => {
    if (running.current) return;
    entry.renew();
    // The sign comes from isAdding alone, so the amount itself has to be above zero; a negative
    // one would turn the chosen direction round.
    if (entry.value <= 0) {
      leaveField();
      return tillMessages.center(S('member_management.enter_valid_amount'), 'orange');
    }
    // Set before the first await, so that a second call returns at the top while this one is
    // running.
    running.current = true;
    setBusy(true);
    // With 20 typed and taking chosen, -20 is sent. The card number goes without surrounding
    // spaces, and a member who has none is sent with an empty one.
    const { success, message, isUndecided } = await adjust(isAdding ? entry.value : -entry.value, member.memberNo?.trim() ?? '', remark);
    running.current = false;
    setBusy(false);
    // What was refused can be mended; what nobody knows yet must not be tried twice.
    if (success || isUndecided) close(success);
    // Reached after every outcome, whether the dialog has closed or stays open. The service's own
    // message comes first, and a general text stands in when it is empty. An undecided result
    // without success closes with false and is told as an error.
    CenteredToast.show(message || S(success ? 'member_management.saved' : 'members.not_adjusted'), success ? 'success' : 'error');
  };
  const actions = (
    <>
      <TouchButton disabled={isBusy} onClick={() => close(false)}>
        {S('common.cancel')}
      </TouchButton>
      <TouchButton kind="primary" busy={isBusy} onClick={confirm}>
        {S('common.confirm')}
      </TouchButton>
    </>
  );
  // While the server is asked nothing ends the dialog: what it answers is told here.
  const leave = (): void => {
    // Reads the ref and not isBusy, so even a callback from an earlier render sees whether a
    // request is running.
    if (!running.current) close(false);
  };
  // The frame, the on-screen keyboard and the button all end in the same confirm, which is why the
  // guard against a double run sits there and not in any of them.
  return (
    <DialogFrame title={S(title)} icon={<Icon size={26} />} width={680} actions={actions} onConfirm={() => void confirm()} onClose={leave}>
      <div className={styles.columns}>
        <fieldset className={styles.fields} disabled={isBusy}>
          <div className={styles.member}>
            <UserIcon size={26} />
            <span>
              <b>{member.name}</b>
              <small>{member.phone || '-'}</small>
            </span>
            <span className={styles.now}>
              <small>{S(current)}</small>
              <b dir="ltr">{figure(member)}</b>
            </span>
          </div>
          <div className={styles.directions} role="radiogroup" aria-label={S('member_management.adjust_amount')}>
            <button type="button" role="radio" aria-checked={isAdding} data-way="add" onClick={() => setAdding(true)}>
              + {S('member_management.add_balance')}
            </button>
            <button type="button" role="radio" aria-checked={!isAdding} data-way="take" onClick={() => setAdding(false)}>
              − {S('member_management.sub_balance')}
            </button>
          </div>
          <div className={styles.amount} data-way={isAdding ? 'add' : 'take'}>
            <small>{S('member_management.adjust_amount')}</small>
            <b dir="ltr">{entry.text ? `${isAdding ? '+' : '−'}${unit}${entry.text}` : ''}</b>
            {!entry.text && <span>{S(hint)}</span>}
          </div>
          <TextField name="remark" label={S('member_management.remark_label')} placeholder={S('member_management.adjust_reason')} value={remark} onChange={setRemark} />
        </fieldset>
        <div className={styles.keys}>
          <NumberKeyboard {...entry.keys} onConfirmPressed={() => void confirm()} />
        </div>
      </div>
    </DialogFrame>
  );
});
