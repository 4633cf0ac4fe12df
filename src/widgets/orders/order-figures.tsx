import type { ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import styles from './order-figures.module.css';

interface FigureProps {
  label: ReactNode;
  children: ReactNode;
  icon?: ReactNode;
  color?: string;
  /** `part`: one of those that make up the figure above. `sum`: what those below each other come to. */
  kind?: 'part' | 'sum';
}

/** What something is called, and how much or what it is: a line of a receipt's facts. */
export function Figure({ label, children, icon, color, kind }: FigureProps) {
  return (
    <div className={styles.figure} data-kind={kind}>
      <span>
        {icon}
        {label}
      </span>
      <b style={{ color }}>{children}</b>
    </div>
  );
}

interface FigureBoxProps {
  title?: ReactNode;
  children: ReactNode;
  /** `returned`: what came back of an order, `paid` and `owed`: what it comes to. */
  kind: 'member' | 'refund' | 'returned' | 'paid' | 'owed';
}

/** Figures that belong together. */
export const FigureBox = ({ title, children, kind }: FigureBoxProps) => (
  <div className={styles.box} data-kind={kind}>
    {title && <h4>{title}</h4>}
    {children}
  </div>
);

/** Beside the price of an order that was changed as a whole. */
export const PriceChange = ({ by }: { by: number | null }) =>
  by ? (
    <i className={styles.change} data-rise={by > 0 || undefined}>
      {S(by > 0 ? 'order_management.price_increased' : 'order_management.price_decreased')}
    </i>
  ) : null;
