/*
 * Draws one card for a payment in any state, choosing name, colour and icon by the way of paying.
 * Change above zero turns it into a cash card: the main figure is then the change, and the amount
 * is named below as what was received. Without change, the amount is the main figure and the
 * status stands below it.
 */
import type { PaymentMethod } from '../../../models/payment-record';
import type { DisplayTexts, ShownPayment } from '../../../services/displays/display-messages';
import { Wheel } from '../../kit/wheel';
import { CardIcon, CheckCircleIcon, ErrorIcon, WalletIcon } from '../../shell/icons';
import { filled, yuan } from './amounts';
import styles from './payment-card.module.css';

interface Wallet {
  /**
   * A key and not the words, because this table is built once, while the texts arrive with the
   * till's messages.
   */
  name: keyof DisplayTexts;
  /**
   * Has to be six hex digits: the card appends two more for opacity, so #07c160 becomes #07c16080
   * for the border.
   */
  colour: string;
  Icon: typeof CardIcon;
}

/** In the colours by which customers know them. */
const wallets: Partial<Record<PaymentMethod, Wallet>> = {
  wechat: { name: 'textWechatPay', colour: '#07c160', Icon: WalletIcon },
  alipay: { name: 'textAlipay', colour: '#1677ff', Icon: WalletIcon },
  unionpay: { name: 'textUnionpay', colour: '#e60012', Icon: CardIcon },
  dcep: { name: 'textDcep', colour: '#e60012', Icon: WalletIcon },
  cash: { name: 'textChange', colour: '#10b981', Icon: WalletIcon },
};

/**
 * Stands in for every way of paying that has no entry above.
 */
const anyCode: Wallet = { name: 'textScanPay', colour: '#3b82f6', Icon: CardIcon };

interface PaymentCardProps {
  payment: ShownPayment;
  texts: DisplayTexts;
  direction: 'ltr' | 'rtl';
}

/** Over everything else while the customer pays by code, and for a moment after it; or the change that is handed out. */
export function PaymentCard({ payment: { status, payType, amount, change }, texts, direction }: PaymentCardProps) {
  // With an amount of 100 and change of 12.5 the card shows the 12.5 and names 100.00 as received;
  // with change of 0 it shows the 100 and the status.
  const { name, colour, Icon } = wallets[payType] ?? anyCode;
  return (
    <div className={styles.cover} dir={direction} role="status">
      <div className={styles.card} style={{ color: colour, borderColor: `${colour}80`, boxShadow: `0 0 4rem ${colour}4d` }}>
        <span className={styles.wallet} style={{ background: `${colour}26` }}>
          <Icon />
        </span>
        <b>{texts[name]}</b>
        <bdi>{yuan(change || amount)}</bdi>
        {change > 0 ? (
          <p>{filled(texts.textReceived, { amount: amount.toFixed(2) })}</p>
        ) : (
          <p data-status={status}>
            {status === 'success' ? <CheckCircleIcon /> : status === 'failed' ? <ErrorIcon /> : <Wheel size={32} />}
            {texts[status === 'success' ? 'textPaymentSuccess' : status === 'failed' ? 'textPaymentFailed' : 'textWaitingPayment']}
          </p>
        )}
        {status === 'waiting' && <small>{texts.textWaitingPaymentDesc}</small>}
      </div>
    </div>
  );
}
