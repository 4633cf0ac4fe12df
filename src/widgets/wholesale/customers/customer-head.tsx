import type { ReactNode } from 'react';
import type { Member } from '../../../models/member';
import { phoneOf } from '../../../services/statistics/wholesale-customers';
import styles from './customers.module.css';

/** Who it is, and the figure that matters at the end. */
export const CustomerHead = ({ member, children }: { member: Pick<Member, 'name' | 'phone' | 'memberNo'>; children?: ReactNode }) => (
  <div className={styles.head}>
    <i aria-hidden>{[...member.name][0]}</i>
    <span>
      <b>{member.name}</b>
      <small dir="ltr">{phoneOf(member) || '-'}</small>
    </span>
    {children}
  </div>
);
