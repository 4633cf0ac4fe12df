/*
 * Lays a shift's takings out as labelled rows: income, refunds, recharges and, last, the cash due.
 * ShiftSummary reads everything from the shift it is given and changes nothing. Amounts are
 * numbers until the last moment, when Money.display turns them into text. CashRows and SummaryRow
 * are exported, so changing them can touch other screens too.
 */
import dayjs from 'dayjs';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import type { Shift } from '../../services/shifts/shift';
import { actualIncome, incomeOf } from '../../services/shifts/takings';
import { Money } from '../../utils/money';
import styles from './shift-summary.module.css';

/** The sheet of a shift, as the cashier checks it. */
export const ShiftSummary = observer(function ShiftSummary({ shift }: { shift: Shift }) {
  // The totals for income, refunds and recharges come from takings or its helpers; they are not
  // added up from the rows shown here.
  const { shiftNo, cashierName, start, end, takings } = shift;
  const { refunds, recharges } = takings;
  // Down to the second, in the local time zone, which is what dayjs uses for a plain Date.
  const time = (moment: Date): string => dayjs(moment).format('YYYY-MM-DD HH:mm:ss');
  // Takes a whole number of cents, as its parameter says; sums must be made before this call,
  // since it returns text.
  const plus = (cents: number): string => `¥${Money.display(cents)}`;
  // The sign is put in front regardless of the amount, so refunds have to come in as positive
  // numbers, and a refund of zero also shows a minus.
  const minus = (cents: number): string => `-¥${Money.display(cents)}`;
  // Labels and keys differ in places: the unionpay rows read the 'scan' figures. The scan recharge
  // row is wider and adds three ways of paying, so 1000 by wechat, 500 by alipay and 200 by scan
  // give 1700 cents. Cash recharges and gifts have rows of their own.
  return (
    <div className={styles.sheet}>
      <h3 className={styles.title}>{S('shift_handover.receipt_title')}</h3>
      <hr />
      <SummaryRow label={S('shift_handover.shift_id')} value={shiftNo} />
      <SummaryRow label={S('shift_handover.cashier')} value={cashierName} />
      <SummaryRow label={S('shift_handover.start_time')} value={time(start)} />
      <SummaryRow label={S('shift_handover.end_time')} value={time(end)} />
      <Section title={S('shift_handover.cashier_stats')} />
      <SummaryRow label={S('shift_handover.wechat_income')} value={plus(incomeOf(takings, 'wechat'))} />
      <SummaryRow label={S('shift_handover.alipay_income')} value={plus(incomeOf(takings, 'alipay'))} />
      <SummaryRow label={S('shift_handover.unionpay_income')} value={plus(incomeOf(takings, 'scan'))} />
      <SummaryRow label={S('shift_handover.cash_income')} value={plus(incomeOf(takings, 'cash'))} />
      <SummaryRow label={S('shift_handover.actual_income')} value={plus(actualIncome(takings))} isBold />
      <Section title={S('shift_handover.refund_stats')} />
      <SummaryRow label={S('shift_handover.member_refund')} value={minus(takings.memberRefund)} />
      <SummaryRow label={S('shift_handover.cash_refund')} value={minus(refunds.cash)} />
      <SummaryRow label={S('shift_handover.wechat_refund')} value={minus(refunds.wechat)} />
      <SummaryRow label={S('shift_handover.alipay_refund')} value={minus(refunds.alipay)} />
      <SummaryRow label={S('shift_handover.unionpay_refund')} value={minus(refunds.scan)} />
      <SummaryRow label={S('shift_handover.refund_total')} value={minus(takings.refunded)} isBold />
      <Section title={S('shift_handover.recharge_stats')} />
      <SummaryRow label={S('shift_handover.scan_recharge')} value={plus(recharges.wechat + recharges.alipay + recharges.scan)} />
      <SummaryRow label={S('shift_handover.cash_recharge')} value={plus(recharges.cash)} />
      <SummaryRow label={S('shift_handover.gift_amount')} value={plus(takings.gifts)} />
      <SummaryRow label={S('shift_handover.actual_income')} value={plus(takings.recharged)} isBold />
      <div className={styles.due}>
        <CashRows shift={shift} />
      </div>
    </div>
  );
});

/** What the cashier counts in the drawer. */
export const CashRows = ({ shift: { takings, openCash } }: { shift: Shift }) => (
  <>
    <SummaryRow label={S('shift_handover.should_pay_cash')} value={`¥${Money.display(incomeOf(takings, 'cash'))}`} isBold />
    {openCash > 0 && <SummaryRow label={S('shift_handover.open_cash')} value={`¥${Money.display(openCash)}`} />}
  </>
);

/**
 * Heads a group of rows without wrapping them: the rows follow as siblings, so their order in
 * ShiftSummary alone decides which group they belong to.
 */
const Section = ({ title }: { title: string }) => (
  <>
    <h4 className={styles.section}>{title}</h4>
    <hr />
  </>
);

interface SummaryRowProps {
  label: string;
  /**
   * Any node, though the rows in this module pass text that is already formatted.
   */
  value: ReactNode;
  isBold?: boolean;
}

/**
 * The bdi element keeps the value running left to right in a right-to-left language too, so that a
 * minus or currency sign stays in front of its number.
 */
export const SummaryRow = ({ label, value, isBold = false }: SummaryRowProps) => (
  <div className={isBold ? `${styles.row} ${styles.bold}` : styles.row}>
    <span>{label}</span>
    <bdi dir="ltr">{value}</bdi>
  </div>
);
