import type { ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import styles from './fields.module.css';

interface CardProps {
  title: TextKey;
  /** What follows from the fields, at the end of the title's line. */
  sum?: ReactNode;
  children: ReactNode;
}

/** A group of fields in a form. */
export const Card = ({ title, sum, children }: CardProps) => (
  <section className={styles.card}>
    <header>
      <h3>{S(title)}</h3>
      {sum}
    </header>
    {children}
  </section>
);

/** A field with its label beside it. */
export const FieldRow = ({ label, children }: { label: TextKey; children: ReactNode }) => (
  <div className={styles.row}>
    <span>{S(label)}</span>
    {children}
  </div>
);
