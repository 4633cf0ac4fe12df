/*
 * Draws the checkout for one sale and hands every tap, key and scan to a single
 * CheckoutDialogState, which decides what is paid and how. As an observer, the dialog redraws when
 * the state or the service changes, and nothing here keeps an amount of its own. The state is made
 * on the first render but starts working only when the effect calls open, and what open answers
 * ends it again. Amounts pass through here in cents and are turned into yuan only for display; the
 * note keys alone are in yuan.
 */
import { observer } from 'mobx-react-lite';
import { type CSSProperties, useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { SaleService } from '../../services/cart/sale-service';
import { nameOfKey } from '../../services/shortcuts/key-names';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { NumberKeyboard } from '../kit/number-keyboard';
import { TouchButton } from '../kit/touch-button';
import { Wheel } from '../kit/wheel';
import { ScanPaymentWidget } from '../payments/scan-payment-widget';
import { CloseIcon } from '../shell/icons';
import { KeyPace, scannerGap } from '../shell/keys/key-pace';
import { useKeys, useLayerRules } from '../shell/keys/keyboard';
import type { DialogProps } from '../shell/layers/navigator';
import { NoticePlace } from '../shell/messages/notice-place';
import { type CheckoutMethod, type CheckoutStart, CheckoutDialogState } from './checkout-dialog-state';
import styles from './checkout-dialog.module.css';
import { MemberCard } from './member-card';
import { changeOrderAmount, discountOrder } from './order-amount';
import { PaymentRecords } from './payment-records';
import { CouponSection, PromotionSection } from './reductions';
import { RoundingButtons } from './rounding-buttons';

/**
 * Buttons appear in this order. Each label begins with the name of its key, which MethodLabel
 * splits off, so a label has to agree with the table of keys below.
 */
const methods: readonly { method: CheckoutMethod; label: TextKey }[] = [
  { method: 'scan', label: 'checkout.f1_scan' },
  { method: 'cash', label: 'checkout.f2_cash' },
  { method: 'member', label: 'checkout.f3_balance' },
  { method: 'points', label: 'checkout.f4_points' },
];

/** Yuan. */
const notes = [10, 20, 50, 100] as const;

/**
 * Serves both keys pressed in the dialog and methodKey, the one pressed on the way to it.
 */
const keys: Readonly<Record<string, (state: CheckoutDialogState, service: SaleService) => void>> = {
  F1: (state) => state.pick('scan'),
  F2: (state) => state.pick('cash'),
  // Not the same as tapping the button: without a member whose balance is above zero this only
  // shows a message, while pick('member') starts payByCard at once.
  F3: (state) => state.payByMember(),
  F4: (state) => state.pick('points'),
  F6: (_state, service) => void changeOrderAmount(service),
};

export interface CheckoutDialogProps extends CheckoutStart {
  service: SaleService;
  /** One that was pressed on the way to it, as `F3`. */
  methodKey?: string;
}

/** The checkout, as a dialog. Closing it changes nothing: what was paid stays with the sale. */
export const CheckoutDialog = observer(function CheckoutDialog({ service, methodKey, close, ...start }: CheckoutDialogProps & DialogProps<void>) {
  // Made once: the state keeps the service, start and close of the first render, whatever later
  // renders bring.
  const [state] = useState(() => new CheckoutDialogState(service, start, close));
  useEffect(() => {
    const end = state.open();
    // Has to follow open, which chooses the first method and notes how much was decided so far. F2
    // pressed now counts as a decision, so the balance is not taken by itself 300 ms later;
    // pressed before open, it would already be in that count and hold nothing back. The key must
    // be one of the table's.
    if (methodKey) keys[methodKey]!(state, service);
    // Ends the reactions, the timer and the search for a payer, and makes a payment still waiting
    // for a member give up.
    return end;
  }, [state, service, methodKey]);
  const { totals, isPaying } = service;
  const { method, isCovered } = state;

  // Once nothing more is owed the panel goes, and scans reach takeScan, which then refuses them.
  const readsCodes = method === 'scan' && !isCovered;
  useLayerRules({
    onConfirm: state.canSettle ? () => void state.settle() : undefined,
    // While a payment runs, close is not called, just as the header shows a wheel in place of its
    // button. A sale that leaves the till still closes the dialog, through the state.
    onClose: () => isPaying || close(),
    // The panel that reads codes says itself what becomes of them.
    scans: readsCodes ? undefined : (code) => void state.takeScan(code),
  });
  // Answers whether the key was used here. Function keys and M work with every method, digits only
  // with cash.
  useKeys((event) => {
    const { key } = event;
    // A digit at a scanner's pace is still typed, but if it would bring too much change it is
    // dropped without the question that a slow one raises.
    const pace = shared(KeyPace);
    const action = keys[key];
    if (action) action(state, service);
    else if (nameOfKey(event) === 'M') unlessScanned(() => void state.toggleMember());
    // The panel's own field takes it too.
    else if (key === 'Backspace') return state.backspace(), method !== 'scan';
    else if (method === 'cash' && /^[\d.]$/.test(key)) state.press(key, { ofScan: pace.isQuick || pace.isScan });
    else return false;
    // Also for a digit that press ignored: after 12.50 another 5 changes nothing, yet counts as
    // used.
    return true;
  }, { remember: state.remember });

  // At most one of the button to complete, the cash keys and the code panel is shown. Balance and
  // points have none while something is owed, as picking them pays at once. The keyboard leaves
  // the physical keys alone because useKeys already passes them to the state.
  return (
    <section className={styles.dialog}>
      <header className={styles.header}>
        <h2>{S('checkout.settle')}</h2>
        <NoticePlace className={styles.notices} />
        {isPaying ? (
          <span className={styles.busy}>
            <Wheel size={24} />
          </span>
        ) : (
          <button type="button" aria-label={S('common.close')} onClick={() => close()}>
            <CloseIcon size={28} />
          </button>
        )}
      </header>
      <div className={styles.left}>
        <MemberCard service={service} isResolving={state.payer.isRunning} onSelect={state.selectMember} />
        <div className={styles.reductions}>
          {service.sale.member && <CouponSection service={service} />}
          <PromotionSection service={service} />
        </div>
        <RoundingButtons service={service} />
        <PaymentRecords service={service} />
      </div>
      <div className={styles.right} data-says-amount>
        <Summary due={totals.due} left={totals.left} paid={totals.paid} change={state.change} />
        <div className={styles.entry}>
          <span>{S('checkout.pay_amount')}</span>
          <b>¥{Money.display(state.entered)}</b>
        </div>
        <div className={styles.change}>
          <div className={styles.discount}>
            {S('checkout.discount_amount')} <b>¥{Money.display(totals.saved)}</b>
          </div>
          <TouchButton size="small" onClick={() => void changeOrderAmount(service)}>
            {S('checkout.modify_price')} F6
          </TouchButton>
          <TouchButton size="small" onClick={() => void discountOrder(service)}>
            {S('checkout.discount_btn')}
          </TouchButton>
        </div>
        <div className={styles.methods}>
          {methods.map(({ method, label }) => (
            <button type="button" key={method} aria-pressed={method === state.method} onClick={() => state.pick(method)}>
              <MethodLabel text={S(label)} />
            </button>
          ))}
        </div>
        {isCovered && (
          <TouchButton kind="go" size="large" wide busy={isPaying} onClick={state.settle}>
            {isPaying ? S('checkout.submitting') : S('checkout.complete_order', { amount: Money.display(Math.max(0, -totals.left)) })}
          </TouchButton>
        )}
        {!isCovered && method === 'cash' && (
          <div className={styles.keys}>
            <NumberKeyboard
              allowDecimal
              hardwareKeys={false}
              quick={notes.map((yuan) => ({ label: String(yuan), onPress: () => state.pressNote(yuan) }))}
              confirmLabel={S('checkout.settle')}
              onNumberPressed={(key) => state.press(key)}
              onDotPressed={() => state.press('.')}
              onBackspacePressed={state.backspace}
              onClearPressed={state.clear}
              onConfirmPressed={() => void state.settle()}
            />
          </div>
        )}
        {readsCodes && <ScanPaymentWidget cents={state.owed} charge={state.charge} pendingCode={start.pendingCode} onCancel={() => state.pick('cash')} />}
      </div>
    </section>
  );
});

/** "F2 Cash": the key stands small below the name. */
function MethodLabel({ text }: { text: string }) {
  const [hint, ...name] = text.split(' ');
  // A text without a space is all name; split, it would leave a small hint below nothing.
  if (!name.length) return text;
  return (
    <>
      {name.join(' ')}
      <small>{hint}</small>
    </>
  );
}

/**
 * Each name is also the property of Summary that holds its cents.
 */
const figures: readonly { name: 'due' | 'left' | 'paid' | 'change'; label: TextKey; color?: 'orange' | 'green' }[] = [
  { name: 'due', label: 'checkout.receivable_label' },
  { name: 'left', label: 'checkout.unpaid_label', color: 'orange' },
  { name: 'paid', label: 'checkout.paid_label', color: 'green' },
  { name: 'change', label: 'checkout.change_label', color: 'green' },
];

/** All in one size: that in which the longest of them fits. */
function Summary(cents: Record<(typeof figures)[number]['name'], number>) {
  // One more is added for the ¥ sign: if the longest figure is 128.50, six characters, the style
  // gets 7.
  const longest = Math.max(...figures.map(({ name }) => Money.display(cents[name]).length));
  return (
    <div className={styles.summary} style={{ '--characters': longest + 1 } as CSSProperties}>
      {figures.map(({ name, label, color }) => (
        <div key={name} data-color={color}>
          {S(label)}
          <b>¥{Money.display(cents[name])}</b>
        </div>
      ))}
    </div>
  );
}

/** A letter can be the first one of a code: it acts once no other key has followed it. */
function unlessScanned(act: () => void): void {
  // Taken now and compared after the gap: a key that came in between has changed it, and the
  // letter is dropped as part of a code.
  const { last } = shared(KeyPace);
  setTimeout(() => shared(KeyPace).last === last && act(), scannerGap);
}
