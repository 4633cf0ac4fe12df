import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { Member } from '../../models/member';
import type { Recharge } from '../../services/members/money/recharge';
import { Money } from '../../utils/money';
import { tillMessages } from '../cart/till-messages';
import { NumberKeyboard } from '../kit/number-keyboard';
import { Segments } from '../kit/tabs';
import { ScanPaymentWidget } from '../payments/scan-payment-widget';
import { CenteredToast } from '../shell/messages/centered-toast';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { UserIcon } from '../shell/icons';
import type { DialogProps } from '../shell/layers/navigator';
import styles from './quick-recharge-dialog.module.css';
import { QuickRechargeState, type RechargeBox } from './quick-recharge-state';
import { takeRecharge } from './take-recharge';

/** Tops up a card while its owner stands at the till; answers the member with the new balance. */
export const QuickRechargeDialog = observer(function QuickRechargeDialog({ member, close }: { member: Member } & DialogProps<Member>) {
  const [state] = useState(() => new QuickRechargeState(member));
  useEffect(() => void state.load(), [state]);
  const { scanning } = state;

  /** Answers what went wrong, in words for the cashier. */
  const take = async (wanted: Recharge, code?: string): Promise<string | null> => {
    const outcome = await takeRecharge(state, wanted, code);
    if (!outcome) return null;
    if (outcome.state === 'refused') return outcome.message;
    if (outcome.state === 'open') {
      CenteredToast.show(S('dialogs.quick_recharge.under_way'));
      return close(), null;
    }
    state.tell(outcome, wanted);
    close(outcome.member);
    CenteredToast.success(`${S('dialogs.quick_recharge.recharge_success')} ¥${Money.format(wanted.amount)} 赠送¥${Money.format(wanted.bonus)}`);
    return null;
  };
  const confirm = async () => {
    const { obstacle } = state;
    if (obstacle?.kind === 'right') return tillMessages.noPermission('会员充值');
    if (obstacle) return CenteredToast.error(obstacle.kind === 'card' ? obstacle.message : S('dialogs.quick_recharge.enter_amount'));
    if (state.method === 'scan') return state.scan();
    const failure = await take(state.wanted);
    if (failure) CenteredToast.error(failure);
  };

  return (
    <DialogFrame title={S('dialogs.quick_recharge.title')} width={620} onClose={() => close()}>
      <div className={styles.member}>
        <UserIcon size={30} />
        <span>
          <b>{member.name}</b>
          <small>
            {S('dialogs.quick_recharge.current_balance')}: <bdi dir="ltr">¥{Money.format(member.balance)}</bdi>
          </small>
        </span>
      </div>
      {scanning ? (
        <div className={styles.scan}>
          <ScanPaymentWidget cents={Money.yuanToCents(scanning.amount)} charge={(code) => take(scanning, code)} onCancel={state.leaveScan} />
        </div>
      ) : (
        <>
          <h3 className={styles.heading}>{S('dialogs.quick_recharge.packages')}</h3>
          <div className={styles.packages}>
            {!state.packages.length && <p>{S('dialogs.quick_recharge.no_packages')}</p>}
            {state.packages.map((offer) => (
              <button type="button" key={offer.id} aria-pressed={offer === state.chosen} onClick={() => state.choose(offer)}>
                {offer.name}
              </button>
            ))}
          </div>
          <div className={styles.amounts}>
            <AmountBox state={state} box="amount" label={S('dialogs.quick_recharge.recharge_amount')} />
            <AmountBox state={state} box="gift" label={S('dialogs.quick_recharge.gift_amount')} />
          </div>
          <div className={styles.method}>
            <Segments
              label={S('dialogs.quick_recharge.payment_method')}
              choices={[
                { value: 'scan', label: S('dialogs.quick_recharge.scan') },
                { value: 'cash', label: S('dialogs.quick_recharge.cash') },
              ]}
              value={state.method}
              onChange={state.payWith}
            />
            <label>
              <input type="checkbox" checked={state.printsReceipt} onChange={state.togglePrinting} />
              {S('dialogs.quick_recharge.print_receipt')}
            </label>
          </div>
          <div className={styles.keys}>
            <NumberKeyboard {...state.keys} hardwareKeys={false} onConfirmPressed={() => void confirm()} />
          </div>
        </>
      )}
    </DialogFrame>
  );
});

const AmountBox = observer(function AmountBox({ state, box, label }: { state: QuickRechargeState; box: RechargeBox; label: string }) {
  return (
    <button type="button" aria-pressed={state.box === box} onClick={() => state.select(box)}>
      <small>{label}</small>
      <bdi dir="ltr">¥ {state[box].text || '0'}</bdi>
    </button>
  );
});
