import type { ReactNode } from 'react';
import type { Member } from '../../../models/member';
import styles from './times-cards.module.css';

/** For whom a times card is sold or used. */
export const CardHolder = ({ member: { name, phone }, children }: { member: Member; children?: ReactNode }) => (
  <div className={styles.holder}>
    <i>{[...name][0] ?? '?'}</i>
    <span>
      <b>{name}</b>
      <small>{phone}</small>
    </span>
    {children && <em>{children}</em>}
  </div>
);
