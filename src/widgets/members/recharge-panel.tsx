/*
 * Draws a recharge in two steps from one QuickRechargeState: first packages, amounts, payment
 * method and keypad, then, once state.scanning is set, the widget that takes the customer's code.
 * Input goes to the state and comes back as what is drawn. Confirming hands state and onEnd to
 * confirmRecharge, a scanned code goes to creditCard, and cancelling the scan returns to the first
 * step with the amounts as they were.
 */
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { S } from '../../l10n/localization-service';
import type { RechargePackage } from '../../models/recharge-package';
import { Money } from '../../utils/money';
import { NumberKeyboard, type NumberKeyboardProps } from '../kit/number-keyboard';
import { Tick } from '../kit/tick';
import { TouchButton } from '../kit/touch-button';
import { lookOf, ScanIcon } from '../payments/payment-look';
import { ScanPaymentWidget } from '../payments/scan-payment-widget';
import { leaveField } from '../shell/keys/text-field';
import { AmountBox } from './amount-box';
import { confirmRecharge, creditCard, type RechargeEnd } from './confirm-recharge';
import type { QuickRechargeState } from './quick-recharge-state';
import styles from './recharge-panel.module.css';
import { useTabBetweenAmounts } from './tab-keys';

/**
 * The state belongs to the caller, which may share it with controls outside the panel; onEnd is
 * passed on to the functions that carry out the recharge.
 */
interface RechargePanelProps {
  state: QuickRechargeState;
  onEnd: RechargeEnd;
  /** What the keys do while no amount has them. */
  otherKeys?: NumberKeyboardProps | null;
  /** Whether a real keyboard types the amounts too. */
  hardwareKeys?: boolean;
}

/** Package, amounts and way to pay of a recharge, with the keys to type it; then the customer's code. It fills its place. */
export const RechargePanel = observer(function RechargePanel({ state, onEnd, otherKeys, hardwareKeys = false }: RechargePanelProps) {
  // This hook and the next stand above the early return for scanning, since React needs the same
  // hooks in the same order on every render.
  useEffect(() => void state.load(), [state]);
  useTabBetweenAmounts(state, hardwareKeys);
  const { scanning, member } = state;

  // The text field gives up the cursor first, so that the next keys go to the amounts and not into
  // that field. The package then fills both amounts.
  const choose = (offer: RechargePackage): void => {
    leaveField();
    state.choose(offer);
  };
  // Does nothing while no amount has the keys, so a confirm meant for something else cannot start
  // a recharge.
  const confirm = (): void => void (state.box !== null && confirmRecharge(state, onEnd));

  // Figures and charge come from the recharge fixed at confirmation, not from the entries, so what
  // is shown is what is charged. The widget counts in cents: 100 yuan are passed as 10000. The
  // bonus is shown but not charged.
  if (scanning) {
    return (
      <div className={styles.panel}>
        <p className={styles.scanned}>
          {member.name} · {S('dialogs.quick_recharge.recharge_amount')} <bdi dir="ltr">¥{Money.format(scanning.amount)}</bdi> · {S('dialogs.quick_recharge.gift_amount')} <bdi dir="ltr">¥{Money.format(scanning.bonus)}</bdi>
        </p>
        <ScanPaymentWidget cents={Money.yuanToCents(scanning.amount)} charge={(code) => creditCard(state, onEnd, scanning, code)} onCancel={state.leaveScan} />
      </div>
    );
  }
  // Without a box in use the keypad serves otherKeys; if there are none, state.keys falls back to
  // the amount, and the first key makes that the box again. Hardware keys are also off without a
  // box. A package shows as pressed by identity, so state.chosen must be the very object from
  // state.packages.
  return (
    <div className={styles.panel}>
      <h3>{S('dialogs.quick_recharge.packages')}</h3>
      <div className={styles.packages}>
        {!state.packages.length && <p>{S('dialogs.quick_recharge.no_packages')}</p>}
        {state.packages.map((offer) => (
          <button type="button" key={offer.id} aria-pressed={offer === state.chosen} onClick={() => choose(offer)}>
            {offer.name}
          </button>
        ))}
      </div>
      <div className={styles.line}>
        <AmountBox state={state} box="amount" label={S('dialogs.quick_recharge.recharge_amount')} />
        <AmountBox state={state} box="gift" label={S('dialogs.quick_recharge.gift_amount')} />
      </div>
      <div className={styles.line} role="group" aria-label={S('dialogs.quick_recharge.payment_method')}>
        <TouchButton className={styles.way} size="small" icon={<ScanIcon size={20} />} aria-pressed={state.method === 'scan'} onClick={() => state.payWith('scan')}>
          {S('dialogs.quick_recharge.scan')}
        </TouchButton>
        <TouchButton className={styles.way} size="small" icon={<CashIcon size={20} />} aria-pressed={state.method === 'cash'} onClick={() => state.payWith('cash')}>
          {S('dialogs.quick_recharge.cash')}
        </TouchButton>
        <button type="button" className={styles.print} role="checkbox" aria-checked={state.printsReceipt} onClick={state.togglePrinting}>
          <Tick isOn={state.printsReceipt} />
          {S('dialogs.quick_recharge.print_receipt')}
        </button>
      </div>
      {/* The cursor stays in its field. */}
      <div className={styles.keys} onPointerDown={(event) => event.preventDefault()}>
        <NumberKeyboard {...(state.box === null && otherKeys ? otherKeys : { ...state.keys, onConfirmPressed: confirm })} hardwareKeys={hardwareKeys && state.box !== null} />
      </div>
    </div>
  );
});

/**
 * Capitalised because JSX takes lower-case names for HTML tags. Standing below the component does
 * no harm: it is read only on rendering, after the module has loaded.
 */
const CashIcon = lookOf('cash').Icon;
