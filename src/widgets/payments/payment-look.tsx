/*
 * Holds the colour and sign of each payment method, with the drawings that are needed for them,
 * and the scan sign used beside the code field. Callers hand a method's name to the lookup and
 * always get a look to draw.
 */
import type { ComponentType } from 'react';
import type { PaymentMethod } from '../../models/payment-record';
import { icon, type IconProps, StarIcon, WalletIcon } from '../shell/icons';

const ChatIcon = icon(<path d="M12 4c-5 0-9 3.1-9 7 0 2.2 1.3 4.2 3.4 5.5L5.5 20l4-2.2c.8.1 1.6.2 2.5.2 5 0 9-3.1 9-7s-4-7-9-7ZM8.5 10.5v.1M15.5 10.5v.1" />);
/**
 * Apart from the icon of the same name in the shell's icons; this one serves only the looks below.
 */
const CardIcon = icon(<><rect x="3" y="5.5" width="18" height="13" rx="2" /><path d="M3 10h18M7 14.500h4" /></>);
const YuanIcon = icon(<path d="m7 4 5 7 5-7M12 11v9M7.5 12.500h9M7.5 16h9" />);
const CashIcon = icon(<><rect x="2.5" y="6" width="19" height="12" rx="1.5" /><circle cx="12" cy="12" r="2.7" /><path d="M6 9.500v.1M18 14.500v.1" /></>);
const BankIcon = icon(<path d="M3.5 9.5 12 4l8.5 5.500ZM5.5 9.500V17M10 9.500V17M14 9.500V17M18.5 9.500V17M3.5 20h17" />);

interface PaymentLook {
  color: string;
  /**
   * Capitalised, since JSX takes a lower-case tag for an HTML element.
   */
  Icon: ComponentType<IconProps>;
}

/**
 * Partial, so a method may be missing here; the lookup then falls back to `other`. Two entries
 * share the colour #e60012 and differ by their sign alone.
 */
const looks: Partial<Readonly<Record<PaymentMethod, PaymentLook>>> = {
  cash: { color: '#2e7d32', Icon: CashIcon },
  wechat: { color: '#07c160', Icon: ChatIcon },
  alipay: { color: '#1677ff', Icon: WalletIcon },
  unionpay: { color: '#e60012', Icon: CardIcon },
  dcep: { color: '#e60012', Icon: YuanIcon },
  balance: { color: '#4a7fc1', Icon: BankIcon },
  points: { color: '#b8860b', Icon: StarIcon },
};

const other: PaymentLook = { color: '#2196f3', Icon: CardIcon };

/** Every way to pay has its colour and sign, the same wherever it is shown. */
export const lookOf = (method: string): PaymentLook => looks[method as PaymentMethod] ?? other;

export const ScanIcon = icon(<path d="M4 8V5a1 1 0 0 1 1-1h3M16 4h3a1 1 0 0 1 1 1v3M20 16v3a1 1 0 0 1-1 1h-3M8 20H5a1 1 0 0 1-1-1v-3M7 8v8M10.5 8v8M13.5 8v8M17 8v8" />);
