/*
 * Draws who a customer is, with the first character of the name as a picture and a contact line
 * below the name, and leaves the end of the row to the caller.
 */
import type { ReactNode } from 'react';
import { S } from '../../../l10n/localization-service';
import type { Member } from '../../../models/member';
import { phoneOf } from '../../../services/statistics/wholesale-customers';
import styles from './customers.module.css';

interface CustomerHeadProps {
  member: Pick<Member, 'name' | 'phone' | 'memberNo'>;
  /** Where the card itself is meant. */
  withCard?: boolean;
  children?: ReactNode;
}

/**
 * An empty number counts as missing too, and words take its place.
 */
const cardAndPhone = (member: CustomerHeadProps['member']): string => `${member.memberNo || S('traders.without_card')} · ${phoneOf(member) || S('traders.without_phone')}`;

/** Who it is, and the figure that matters at the end. */
export const CustomerHead = ({ member, withCard = false, children }: CustomerHeadProps) => (
  <div className={styles.head}>
    <i aria-hidden>{[...member.name][0]}</i>
    <span>
      <b>{member.name}</b>
      <small dir="ltr">{withCard ? cardAndPhone(member) : phoneOf(member) || '-'}</small>
    </span>
    {children}
  </div>
);
