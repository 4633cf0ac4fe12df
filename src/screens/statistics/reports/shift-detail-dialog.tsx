/*
 * Shows one shift in a dialog, as labelled rows under titled sections, with a button that prints
 * its sheet. The rows come straight from the record the caller passes in. Amounts go through
 * `yuan` and times through storedMinute, which cuts a text with a dash and more than 16 characters
 * to its first 16, so one of 19 loses its last three. The list of shifts uses storedMinute too,
 * and so shows the same minute.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { S } from '../../../l10n/localization-service';
import { sheetOfRecord, type ShiftRecord } from '../../../services/shifts/shift-records';
import { Money } from '../../../utils/money';
import { TouchButton } from '../../../widgets/kit/touch-button';
import { DialogFrame } from '../../../widgets/shell/layers/dialog-frame';
import { PrinterIcon } from '../../../widgets/shell/icons';
import { printShiftSheet } from '../../../widgets/shifts/print-sheet';
import { SummaryRow } from '../../../widgets/shifts/shift-summary';
import { colors } from '../figures';
import styles from './shift-detail-dialog.module.css';

/** A stored time without its seconds; a day alone stays as it is. */
export const storedMinute = (time: string): string => (time.includes('-') && time.length > 16 ? time.slice(0, 16) : time);

/**
 * Takes yuan, as the record holds them, not cents. The currency sign comes first, so a minus has
 * to be put before the whole text, as the refund section does.
 */
const yuan = (amount: number): string => `¥${Money.format(amount)}`;

/** One shift, whose sheet can be printed once more. */
export const ShiftDetailDialog = observer(function ShiftDetailDialog({ record }: { record: ShiftRecord }) {
  // The sheet is made from the record at each press, and printing starts only once it is there; if
  // sheetOfRecord fails, printShiftSheet is not called.
  const actions = <TouchButton icon={<PrinterIcon size={22} />} onClick={async () => printShiftSheet(await sheetOfRecord(record))}>{S('stats.print')}</TouchButton>;
  // A refund total above zero appears twice: with a minus in a section of its own, and without one
  // among the other figures. At zero the section is left out, but the plain row stays and shows
  // the zero. Cash due is the record's actualCash as it stands; nothing is worked out here.
  return (
    <DialogFrame title={S('stats.shift_detail')} width={500} actions={actions}>
      <Section title={S('stats.shift_info')}>
        <SummaryRow label={S('stats.shift_id')} value={record.shiftNo} />
        <SummaryRow label={S('statistics.cashier_name')} value={record.cashierName} />
        <SummaryRow label={S('stats.start_shift_time')} value={storedMinute(record.startTime)} />
        <SummaryRow label={S('stats.end_shift_time')} value={storedMinute(record.endTime)} />
        <SummaryRow label={S('statistics.order_num')} value={record.orderCount} />
      </Section>
      <Section title={S('statistics.cashier_stats')}>
        <SummaryRow label={S('shift_handover.wechat_income')} value={yuan(record.wechatAmount)} />
        <SummaryRow label={S('shift_handover.alipay_income')} value={yuan(record.alipayAmount)} />
        <SummaryRow label={S('shift_handover.unionpay_income')} value={yuan(record.scanAmount)} />
        <SummaryRow label={S('shift_handover.cash_income')} value={yuan(record.cashAmount)} />
        <SummaryRow label={S('shift_handover.actual_income')} value={yuan(record.totalAmount)} isBold />
      </Section>
      {record.refundTotal > 0 && (
        <Section title={S('shift_handover.refund_stats')}>
          <SummaryRow label={S('statistics.refund_total')} value={`-${yuan(record.refundTotal)}`} isBold />
        </Section>
      )}
      <Section title={S('stats.other_stats')}>
        <SummaryRow label={S('statistics.recharge_total')} value={yuan(record.rechargeTotal)} />
        <SummaryRow label={S('statistics.refund_total')} value={yuan(record.refundTotal)} />
        <SummaryRow label={S('statistics.cash_due')} value={<strong style={{ color: colors.wechat }}>{yuan(record.actualCash)}</strong>} isBold />
      </Section>
    </DialogFrame>
  );
});

/**
 * Stands below the dialog that uses it. That works because the dialog looks the name up when it is
 * drawn, after the whole module has run.
 */
const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className={styles.section}>
    <h3>{title}</h3>
    {children}
  </section>
);
