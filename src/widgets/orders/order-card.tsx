import type { ReactNode } from 'react';
import { Money } from '../../utils/money';
import { CheckCircleIcon, ClockIcon, ReceiptIcon, UndoIcon } from '../shell/icons';
import styles from './order-card.module.css';
import { MethodSign } from './order-look';

interface StatusCardProps {
  status: string;
  look: { name: string; color: string };
  method: string;
  /** How it was paid, with what stands before it. */
  methodText: string;
  amountLabel: string;
  finalAmount: number;
  /** What came back, where something did. */
  refund: { text: string; tag: string; isWhole: boolean } | null;
}

/** How an order stands, at a glance. */
export function StatusCard({ status, look, method, methodText, amountLabel, finalAmount, refund }: StatusCardProps) {
  const Sign = status === 'paid' ? CheckCircleIcon : status === 'refunded' ? UndoIcon : ClockIcon;
  return (
    <header className={styles.status} style={{ background: look.color }}>
      <Sign size={40} />
      <div>
        <h2>
          {look.name}
          {refund && <i data-whole={refund.isWhole || undefined}>{refund.tag}</i>}
        </h2>
        <p>
          <span className={styles.sign}>
            <MethodSign method={method} />
          </span>
          {methodText}
        </p>
      </div>
      <div className={styles.amount}>
        {amountLabel}
        <strong>¥{Money.format(finalAmount)}</strong>
        {refund && <i>{refund.text}</i>}
      </div>
    </header>
  );
}

/** What the receipt says beside the goods. */
export const ReceiptCard = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className={styles.receipt}>
    <header>
      <ReceiptIcon size={20} />
      {title}
    </header>
    <div>{children}</div>
  </section>
);
