import type { ReactNode } from 'react';
import type { Member } from '../../../models/member';
import styles from './customers.module.css';

/** Who it is, and the figure that matters at the end. */
export const CustomerHead = ({ member: { name, phone }, children }: { member: Pick<Member, 'name' | 'phone'>; children?: ReactNode }) => (
  <div className={styles.head}>
    <i aria-hidden>{[...name][0]}</i>
    <span>
      <b>{name}</b>
      <small dir="ltr">{phone || '-'}</small>
    </span>
    {children}
  </div>
);
