import { observer } from 'mobx-react-lite';
import { useEffect, useEffectEvent, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { SaleService } from '../../services/cart/sale-service';
import { isMemberPayCode, walletOf } from '../../services/cart/scanned-code';
import { completeSale, methodOfWallet, payByCode, payInCash, type PayOutcome } from '../../services/checkout/pay-sale';
import { nameOfKey } from '../../services/shortcuts/key-names';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { Row } from '../kit/keypad-dialog';
import { tillMessages } from '../cart/till-messages';
import { TouchButton } from '../kit/touch-button';
import { Wheel } from '../kit/wheel';
import { leaveMember, selectMember } from '../members/choose-member';
import { ScanPaymentWidget } from '../payments/scan-payment-widget';
import { showPaying } from '../payments/show-paying';
import { notice } from '../shell/layers/confirm';
import { CloseIcon, WarningIcon } from '../shell/icons';
import { pressEnter } from '../shell/keys/dialog-keys';
import { KeyPace } from '../shell/keys/key-pace';
import { useKeys } from '../shell/keys/keyboard';
import type { DialogProps } from '../shell/layers/navigator';
import { CashKeypad } from './cash-keypad';
import { type CheckoutMethod, CheckoutDialogState } from './checkout-dialog-state';
import styles from './checkout-dialog.module.css';
import { conclude } from './conclude';
import { MemberCard } from './member-card';
import { changeOrderAmount, discountOrder } from './order-amount';
import { payByMemberCode, payFromBalance, payWithPoints } from './pay-from-card';
import { PayerSearch } from './payer-search';
import { PaymentRecords } from './payment-records';
import { CouponSection, PromotionSection } from './reductions';
import { RoundingButtons } from './rounding-buttons';

const methods: readonly { method: CheckoutMethod; label: TextKey }[] = [
  { method: 'scan', label: 'checkout.f1_scan' },
  { method: 'cash', label: 'checkout.f2_cash' },
  { method: 'member', label: 'checkout.f3_balance' },
  { method: 'points', label: 'checkout.f4_points' },
];

/** Milliseconds after which a card that can pay everything is offered. */
const offerAfter = 300;

export interface CheckoutDialogProps {
  service: SaleService;
  method?: CheckoutMethod;
  /** A code that the customer showed before; charged when the cashier says so. */
  pendingCode?: string;
  /** Whether to look for its owner first, and then to charge it unless the cashier does something else meanwhile. */
  findsPayer?: boolean;
}

/** Takes the money for a sale, in one payment or in several. Closing it changes nothing: what was paid stays with the sale. */
export const CheckoutDialog = observer(function CheckoutDialog({ service, method: first, pendingCode, findsPayer = false, close }: CheckoutDialogProps & DialogProps<void>) {
  const [state] = useState(() => new CheckoutDialogState(service, first));
  const [payer] = useState(() => new PayerSearch(service));
  const { totals, isPaying } = service;
  const { method, entered, isCovered } = state;

  const end = async (outcome: PayOutcome | null) => {
    if (!outcome) return;
    if (await conclude(service, outcome)) close();
    else state.proposeRest();
  };
  const settle = async () => {
    if (isPaying || !state.isSeen()) return;
    if (isCovered) return end(await completeSale(service));
    if (entered <= 0) return tillMessages.error('请输入付款金额');
    return end(await payInCash(service, entered));
  };
  const payByCard = async (way: 'member' | 'points') => {
    if (isPaying) return;
    const before = state.method;
    state.choose(way);
    const outcome = await (way === 'member' ? payFromBalance(service) : payWithPoints(service));
    if (outcome) await end(outcome);
    else state.choose(before);
  };
  /** Answers what went wrong, for the panel that read the code. */
  const charge = async (code: string): Promise<string | null> => {
    if (isMemberPayCode(code)) {
      const answer = await payByMemberCode(service, code);
      if (typeof answer === 'string') return answer;
      await end(answer);
      return null;
    }
    const outcome = await showPaying(service, { method: methodOfWallet(walletOf(code) ?? 'WECHAT'), place: 'panel' }, () => payByCode(service, code, 'panel'));
    if (outcome.state === 'refused') return outcome.message;
    if (outcome.state === 'noChannel') return '支付通道未配置，请联系管理员';
    await end(outcome);
    return null;
  };
  const offerBalance = () => {
    const { member } = service.sale;
    if (member && !service.isPaying && service.totals.left > 0 && Money.yuanToCents(member.balance) >= service.totals.left) void payByCard('member');
  };
  const open = useEffectEvent(() => {
    state.choose(state.method);
    // The dialog shows first; what the cashier does before counts.
    const offering = pendingCode ? undefined : setTimeout(offerBalance, offerAfter);
    if (findsPayer && pendingCode) {
      void payer.find(pendingCode).then((verdict) => {
        if (verdict === 'balance') offerBalance();
        else if (verdict === 'charge' && state.method === 'scan' && !service.payments.length && !service.isPaying) void charge(pendingCode);
      });
    }
    return () => {
      clearTimeout(offering);
      service.leaveCheckout();
    };
  });
  useEffect(() => open(), []);
  const changeMember = () => {
    state.propose();
    offerBalance();
  };
  const choose = (chosen: CheckoutMethod) => {
    if (chosen === 'member' || chosen === 'points') void payByCard(chosen);
    else state.choose(chosen);
  };
  const press = (accepted: boolean) => {
    if (!accepted) void tellChange(state.entered, totals.left);
  };
  const toggleMember = async () => {
    if (!service.sale.member) await selectMember(service);
    else if (await leaveMember(service)) tillMessages.success(S('checkout.member_cleared'));
  };
  /** Goods that come now, or a code while cash is counted, are no amount. */
  const refuseScan = () => {
    state.propose();
    tillMessages.center('正在收款，请稍候', 'orange');
  };

  useKeys((event) => {
    const { key } = event;
    const { isQuick } = shared(KeyPace);
    if (key === 'Escape') {
      if (!isPaying) close();
    } else if (key === 'F1') state.choose('scan');
    else if (key === 'F2') state.choose('cash');
    else if (key === 'F3') {
      if (service.sale.member && service.sale.member.balance > 0) void payByCard('member');
      else tillMessages.center(S('checkout.select_member_or_insufficient'), 'orange');
    } else if (key === 'F4') void payByCard('points');
    else if (key === 'F6') void changeOrderAmount(service);
    else if (nameOfKey(event) === 'M' && !isQuick) void toggleMember();
    else if (key === 'Enter' && (method === 'cash' || isCovered)) return pressEnter(event, () => void settle(), { onScanned: refuseScan });
    else if (key === 'Backspace') return state.backspace(), method !== 'scan';
    else if (method === 'cash' && /^[\d.]$/.test(key)) press(state.press(key) || isQuick);
    else return false;
    return true;
  });

  return (
    <section className={styles.dialog}>
      <header className={styles.header}>
        <h2>{S('checkout.settle')}</h2>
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
        <MemberCard service={service} isResolving={payer.isRunning} onChanged={changeMember} />
        <div className={styles.reductions}>
          {service.sale.member && <CouponSection service={service} />}
          <PromotionSection service={service} />
        </div>
        <RoundingButtons service={service} />
        <PaymentRecords service={service} />
      </div>
      <div className={styles.right}>
        <div className={styles.summary}>
          <Amount label="checkout.receivable_label" cents={totals.due} />
          <Amount label="checkout.unpaid_label" cents={totals.left} color="orange" />
          <Amount label="checkout.paid_label" cents={totals.paid} color="green" />
          <Amount label="checkout.change_label" cents={state.change} color="green" />
        </div>
        <div className={styles.entry}>
          <span>{S('checkout.pay_amount')}</span>
          <b>￥{Money.display(entered)}</b>
          <TouchButton size="small" onClick={() => void changeOrderAmount(service)}>
            {S('checkout.modify_price')} F6
          </TouchButton>
          <TouchButton size="small" onClick={() => void discountOrder(service)}>
            {S('checkout.discount_btn')}
          </TouchButton>
        </div>
        <div className={styles.discount}>
          {S('checkout.discount_amount')} <b>￥{Money.display(totals.saved)}</b>
        </div>
        <div className={styles.methods}>
          {methods.map(({ method, label }) => (
            <button type="button" key={method} aria-pressed={method === state.method} onClick={() => choose(method)}>
              <MethodLabel text={S(label)} />
            </button>
          ))}
        </div>
        {isCovered && (
          <TouchButton kind="go" size="large" wide busy={isPaying} onClick={settle}>
            {isPaying ? S('checkout.submitting') : S('checkout.complete_order', { amount: Money.display(Math.max(0, -totals.left)) })}
          </TouchButton>
        )}
        {!isCovered && method === 'cash' && <CashKeypad onKey={(key) => press(state.press(key))} onNote={(yuan) => press(state.pressNote(yuan))} onBackspace={state.backspace} onClear={state.clear} onSettle={() => void settle()} />}
        {!isCovered && method === 'scan' && <ScanPaymentWidget cents={state.owed} charge={charge} pendingCode={pendingCode} onCancel={() => state.choose('cash')} />}
      </div>
    </section>
  );
});

function tellChange(entered: number, left: number): Promise<void> {
  return notice({
    title: S('dialogs.checkout.change_too_large'),
    icon: <WarningIcon size={28} />,
    content: (
      <>
        <Row label="付款金额：">￥{Money.display(entered)}</Row>
        <Row label="应收金额：">￥{Money.display(left)}</Row>
        <p>找零金额不能超过100元，请重新输入付款金额。</p>
      </>
    ),
  });
}

/** "F2 Cash": the key stands small below the name. */
function MethodLabel({ text }: { text: string }) {
  const [hint, ...name] = text.split(' ');
  if (!name.length) return text;
  return (
    <>
      {name.join(' ')}
      <small>{hint}</small>
    </>
  );
}

function Amount({ label, cents, color }: { label: TextKey; cents: number; color?: 'orange' | 'green' }) {
  return (
    <div data-color={color}>
      {S(label)}
      <b>￥{Money.display(cents)}</b>
    </div>
  );
}
