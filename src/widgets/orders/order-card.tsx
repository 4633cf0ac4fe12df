import type { ReactNode } from 'react';
import { CheckCircleIcon, ClockIcon, ReceiptIcon, UndoIcon } from '../shell/icons';
import styles from './order-card.module.css';
import { MethodSign } from './order-look';

interface StatusCardProps {
  status: string;
  look: { name: string; color: string };
  method: string;
  /** How it was paid, with what stands before it. */
  methodText: string;
  /** What was paid, or is owed. */
  due: { label: string; amount: string };
  /** What came back, where something did. */
  refund: { text: string; tag: string; isWhole: boolean } | null;
}

/** How an order stands, at a glance. */
export function StatusCard({ status, look, method, methodText, due, refund }: StatusCardProps) {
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
        {due.label}
        <strong>{due.amount}</strong>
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
