/*
 * Shows the four ways of repaying as buttons that act together as one radio group. The choice is
 * held by the caller: a tap only hands the method to `onChange`, and the mark moves once `value`
 * comes back changed.
 */
import type { PaymentMethod } from '../../../models/payment-record';
import { paymentName } from '../../../models/payment-methods';
import { Field } from '../../kit/fields';
import { lookOf } from '../../payments/payment-look';
import styles from './customers.module.css';

/** How a customer pays a debt back: the cashier has seen the money, whichever way it came. */
export type RepaymentMethod = Extract<PaymentMethod, 'cash' | 'wechat' | 'alipay' | 'bank'>;

/**
 * In the order in which they are shown. A method outside `RepaymentMethod` does not compile here,
 * but one that is left out does.
 */
const ways: readonly RepaymentMethod[] = ['cash', 'wechat', 'alipay', 'bank'];

export const WaysToRepay = ({ label, value, onChange }: { label: string; value: RepaymentMethod; onChange: (method: RepaymentMethod) => void }) => (
  <Field label={label}>
    <div className={styles.ways} role="radiogroup" aria-label={label}>
      {ways.map((method) => {
        const { Icon } = lookOf(method);
        return (
          <button type="button" key={method} role="radio" aria-checked={method === value} onClick={() => onChange(method)}>
            <Icon size={22} />
            {paymentName(method)}
          </button>
        );
      })}
    </div>
  </Field>
);
