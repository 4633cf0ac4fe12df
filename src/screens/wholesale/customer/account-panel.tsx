/*
 * Displays one customer's balance, debt, terms and purchase totals, or a request to choose someone
 * while member is null. AccountPanel keeps no state, so the figures are those of the record passed
 * in.
 */
import type { ReactNode } from 'react';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import type { Member } from '../../../models/member';
import { dateTime, integer } from '../../../models/read-json';
import { Money } from '../../../utils/money';
import { Notice } from '../../../widgets/kit/notice';
import { UserIcon } from '../../../widgets/shell/icons';
import { minute } from '../../../widgets/members/member-detail/record-list';
import { CustomerHead } from '../../../widgets/wholesale/customers/customer-head';
import styles from './customer-view.module.css';

/** The account of the chosen customer. */
export function AccountPanel({ member }: { member: Member | null }) {
  if (!member) {
    return (
      <div className={styles.account}>
        <Notice icon={<UserIcon size={56} />} title={S('traders.choose_first')} />
      </div>
    );
  }
  const { balance, debt, levelName, creditLimit, totalConsumption, consumptionCount, createdAt, address, remarks } = member;
  // Debt is coloured only above zero, and a credit limit of 0 reads as no limit. Whole amounts are
  // rounded for display: 1500.4 becomes ¥1500. Address and remarks get a row only when filled in.
  // The ltr marks keep the currency sign before the digits in a right-to-left language. A creation
  // time is tried as an integer first and otherwise used as it stands; if no text results, a dash
  // appears.
  return (
    <div className={styles.account}>
      <CustomerHead member={member} />
      <div className={styles.sums}>
        <span data-color="success">
          {S('traders.balance')}
          <b dir="ltr">¥{Money.format(balance)}</b>
        </span>
        <span data-color={debt > 0 ? 'danger' : undefined}>
          {S('traders.debt')}
          <b dir="ltr">¥{Money.format(debt)}</b>
        </span>
      </div>
      <dl>
        <Fact label="traders.price_level">{levelName || S('traders.level_usual')}</Fact>
        <Fact label="traders.credit_limit">{creditLimit > 0 ? <bdi dir="ltr">¥{creditLimit.toFixed(0)}</bdi> : S('traders.no_limit')}</Fact>
        <Fact label="traders.spent">
          <bdi dir="ltr">¥{totalConsumption.toFixed(0)}</bdi>
        </Fact>
        <Fact label="traders.times">{S('traders.times_count', { count: consumptionCount })}</Fact>
        <Fact label="traders.created">
          <bdi dir="ltr">{minute(dateTime(integer(createdAt) ?? createdAt)) || '-'}</bdi>
        </Fact>
        {address && <Fact label="traders.address">{address}</Fact>}
        {remarks && <Fact label="traders.remark">{remarks}</Fact>}
      </dl>
    </div>
  );
}

/**
 * The label is a TextKey, so a misspelt key fails the type check.
 */
const Fact = ({ label, children }: { label: TextKey; children: ReactNode }) => (
  <div>
    <dt>{S(label)}</dt>
    <dd>{children}</dd>
  </div>
);
