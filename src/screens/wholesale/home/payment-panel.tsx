/*
 * Draws the money side of the till: the sums, the payments made so far, a keypad, the methods and
 * the button that settles. The keypad writes into payment.cash, and the sums are drawn from that
 * together with the service's totals. Choosing a method and settling are left to PaymentState. The
 * parts that show the sale are observers of their own, so a key press need not redraw the whole
 * panel.
 */
import { observer } from 'mobx-react-lite';
import type { CSSProperties } from 'react';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import { Money } from '../../../utils/money';
import { PaymentRecords } from '../../../widgets/checkout/payment-records';
import { TouchButton } from '../../../widgets/kit/touch-button';
import { lookOf, ScanIcon } from '../../../widgets/payments/payment-look';
import { ClockIcon } from '../../../widgets/shell/icons';
import { SyncIndicatorWithLabel } from '../../../widgets/shell/sync-indicator';
import { leaveTill } from '../../shell/close-program';
import { showSyncStatus } from '../../shell/sync-status';
import type { HomeState } from './home-state';
import styles from './payment-panel.module.css';
import type { WholesaleMethod } from './payment-state';

/**
 * Whole yuan, each passed to pressMore as the number its key shows.
 */
const more = [10, 20, 50, 100] as const;
/**
 * The string is spread into single digits in the order of a keypad, highest row first. The 0 is
 * added in Keys, beside the point and the correcting key.
 */
const keys = [...'789456123'] as const;

/**
 * The order here is the order of the buttons. Labels are kept as text keys and looked up when
 * drawn, since this list is built only once, when the module loads.
 */
const methods: readonly { method: WholesaleMethod; label: TextKey; Icon: typeof ScanIcon }[] = [
  { method: 'scan', label: 'wholesale.pay_scan', Icon: ScanIcon },
  { method: 'cash', label: 'checkout.cash', Icon: lookOf('cash').Icon as typeof ScanIcon },
  { method: 'balance', label: 'checkout.balance', Icon: lookOf('balance').Icon as typeof ScanIcon },
  { method: 'credit', label: 'common.on_credit', Icon: ClockIcon },
];

/** What the order costs, and how its customer pays. */
export const PaymentPanel = observer(function PaymentPanel({ state }: { state: HomeState }) {
  const { method, choose } = state.payment;
  return (
    <section className={styles.panel}>
      <header className={styles.window} data-ground="light">
        <SyncIndicatorWithLabel onTap={() => void showSyncStatus()} />
        <TouchButton size="small" kind="softDanger" onClick={() => void leaveTill()}>
          {S('common.close')}
        </TouchButton>
      </header>
      <Amounts state={state} />
      <Paid state={state} />
      <Keys state={state} />
      <div className={styles.methods}>
        {methods.map(({ method: way, label, Icon }) => (
          <button type="button" key={way} aria-pressed={way === method} onClick={() => void choose(way)}>
            <Icon size={24} />
            {S(label)}
          </button>
        ))}
      </div>
      <Settle state={state} />
    </section>
  );
});

// Each change of the sale draws only what shows it.

const Paid = observer(function Paid({ state: { service } }: { state: HomeState }) {
  // Without payments this returns false, for which React draws nothing.
  return service.payments.length > 0 && <PaymentRecords service={service} />;
});

/**
 * The amount never shows below zero, even if left does. The button is blocked only by an empty
 * cart, not by too little cash; what happens then is up to payment.settle.
 */
const Settle = observer(function Settle({ state: { service, payment } }: { state: HomeState }) {
  return (
    <TouchButton kind="go" size="large" wide className={styles.settle} disabled={service.isEmpty} onClick={() => void payment.settle()}>
      {S('wholesale.settle', { amount: Money.display(Math.max(0, service.totals.left)) })}
    </TouchButton>
  );
});

const Amounts = observer(function Amounts({ state: { service, payment } }: { state: HomeState }) {
  const { goods, promotions, left } = service.totals;
  const { cash, changeAmount, discount } = payment;
  // Both sides are cents. With 2350 left, 2000 entered is short, and the change shows 0 in red;
  // 2350 is not short, and cash.change shows in green.
  const isShort = cash.entered < left;
  const figures = [
    { label: S('wholesale.goods_total'), cents: goods },
    { label: S('wholesale.due'), cents: Math.max(0, left), color: 'orange' },
    { label: S('checkout.change_label'), cents: isShort ? 0 : cash.change, color: isShort ? 'red' : 'green' },
  ];
  // All in one size: that in which the longest of them fits.
  const longest = Math.max(...figures.map(({ cents }) => Money.display(cents).length)) + 1;
  // The 1 added to the longest text makes room for the ¥ sign: 7 characters count as 8. The
  // received amount has a count of its own, so a long entry does not shrink the figures above it.
  return (
    <div className={styles.amounts} style={{ '--characters': longest } as CSSProperties}>
      <dl>
        {figures.map(({ label, cents, color }) => (
          <div key={label} data-color={color}>
            <dt>{label}</dt>
            <dd>¥{Money.display(cents)}</dd>
          </div>
        ))}
      </dl>
      {promotions > 0 && <p className={styles.saved}>{S('wholesale.saved', { amount: Money.display(promotions) })}</p>}
      <div className={styles.received}>
        <output style={{ '--characters': cash.text.length + 1 } as CSSProperties}>
          <span>{S('wholesale.received')}</span>
          <b>¥{cash.text}</b>
        </output>
        <TouchButton size="small" kind="soft" onClick={() => void changeAmount()}>
          {S('wholesale.change_amount')}
        </TouchButton>
        <TouchButton size="small" kind="soft" onClick={() => void discount()}>
          {S('wholesale.discount')}
        </TouchButton>
      </div>
    </div>
  );
});

/**
 * No observer, as it draws nothing that changes and only takes handlers.
 */
function Keys({ state: { payment } }: { state: HomeState }) {
  // Taken off the object and called on their own, so these methods must stay bound to
  // payment.cash.
  const { press, pressMore, backspace } = payment.cash;
  // The key's action is handed to payment.type and not called directly, so PaymentState hears of
  // each press. The label doubles as React's key and has to be unique within its group.
  const key = (label: string, act: () => void, kind?: string) => (
    <button type="button" key={label} data-kind={kind} onClick={() => payment.type(act)}>
      {label}
    </button>
  );
  return (
    <div className={styles.keys}>
      <div>{more.map((yuan) => key(`+${yuan}`, () => pressMore(yuan), 'more'))}</div>
      <div>
        {keys.map((digit) => key(digit, () => press(digit)))}
        {key('0', () => press('0'))}
        {key('.', () => press('.'))}
        {key('←', backspace, 'corrects')}
      </div>
    </div>
  );
}
